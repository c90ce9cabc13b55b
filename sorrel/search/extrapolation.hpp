#pragma once

#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Lengths and parameters that are optimised in turn approach their optimum by ever smaller steps in
// the same direction. This goes ahead in that direction.
class Extrapolation {
 public:
  explicit Extrapolation(Phylo_Tree& tree);

  // Takes a step that is as long as all further rounds would be together, if the tree gains by it.
  // To be called after each round, with an up-to-date `c_lnL`, which it keeps so.
  void GoAhead();

 private:
  std::vector<double> Logarithms() const;
  void SetLogarithms(const std::vector<double>& logarithms);

  Phylo_Tree& tree_;
  std::vector<double*> values_;  // everything that is optimised; positive
  std::vector<double> last_;     // logarithms after the round before
  double lastStep_ = 0.0;
};

}  // namespace sorrel
