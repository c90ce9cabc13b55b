#pragma once

#include <memory>

#include "kestrel/records/move_records.hpp"

namespace kestrel {

// The proposals that apply to the current parameters, with default settings. A message says when
// this loses the user's.
void SetMoves();

// With the default settings for all chains.
std::unique_ptr<McmcMove> AllocateMove(const MoveType& moveType, const Param& param);

}  // namespace kestrel
