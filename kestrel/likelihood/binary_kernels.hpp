#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/node_values.hpp"
#include "kestrel/likelihood/site_sums.hpp"

namespace kestrel {

// Restriction sites: absence and presence.
void CondLikeDown_Bin(const NodeUpdate& update, BlockRange blocks);
void CondLikeRoot_Bin(const NodeUpdate& update, BlockRange blocks);
// Given that every character shows a pattern that the coding of the data lets through.
KesFlt Likelihood_Res(const SiteTask& task);

}  // namespace kestrel
