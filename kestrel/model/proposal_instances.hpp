#pragma once

#include <memory>

#include "kestrel/base/types.hpp"
#include "kestrel/records/move_records.hpp"

namespace kestrel {

void SetMoves();  // the proposals that apply to the current parameters

// With the default settings for all chains.
std::unique_ptr<McmcMove> AllocateMove(const MoveType& moveType, const Param& param);

}  // namespace kestrel
