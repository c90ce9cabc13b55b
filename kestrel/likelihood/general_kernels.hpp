#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/node_values.hpp"
#include "kestrel/likelihood/site_sums.hpp"

namespace kestrel {

// Any number of states: amino acids, doublets, codons with one omega, covarion models.
void CondLikeDown_Gen(const NodeUpdate& update, BlockRange blocks);
void CondLikeRoot_Gen(const NodeUpdate& update, BlockRange blocks);
KesFlt Likelihood_Gen(const SiteTask& task);

}  // namespace kestrel
