#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/node_values.hpp"
#include "kestrel/likelihood/site_sums.hpp"

namespace kestrel {

// Standard characters, one group of them after another.
void CondLikeDown_Std(const NodeUpdate& update, BlockRange blocks);
void CondLikeRoot_Std(const NodeUpdate& update, BlockRange blocks);
// Given that every character shows a pattern that the coding of the data lets through.
KesFlt Likelihood_Std(const SiteTask& task);

}  // namespace kestrel
