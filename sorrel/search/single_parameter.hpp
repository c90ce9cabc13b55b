#pragma once

#include <vector>

#include "sorrel/models/model_family.hpp"
#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Moves one parameter of the model to its best value between two bounds, starting from its current
// value. `c_lnL` must be up to date; it is again afterwards.
void Optimize_Single_Param_Generic(Phylo_Tree& tree, double& parameter, double lower, double upper,
                                   double tol);

// The same for the proportion of invariable sites.
void OptimisePinvar(Phylo_Tree& tree);

// Changes that proportion. Lengths that aren't optimised stay the same over all sites.
class PinvarSetter {
 public:
  explicit PinvarSetter(Phylo_Tree& tree);
  void operator()(double pinvar) const;

 private:
  Phylo_Tree& tree_;
  std::vector<double> lengths_;  // over all sites; none when lengths are optimised
};

}  // namespace sorrel
