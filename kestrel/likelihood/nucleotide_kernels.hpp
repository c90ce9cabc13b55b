/*
 * Declares the kernels for four states: two compute a node's values from its neighbours, one sums
 * likelihoods over sites.
 */
#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/node_values.hpp"
#include "kestrel/likelihood/site_sums.hpp"

namespace kestrel {

// Four nucleotides.
void CondLikeDown_NUC4(const NodeUpdate& update, BlockRange blocks);
void CondLikeRoot_NUC4(const NodeUpdate& update, BlockRange blocks);
KesFlt Likelihood_NUC4(const SiteTask& task);

}  // namespace kestrel
