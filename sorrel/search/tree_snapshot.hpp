#pragma once

#include <memory>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// A topology with its lengths, its model and the log-likelihood that it had.
class Snapshot {
 public:
  explicit Snapshot(const Phylo_Tree& tree);
  double LnL() const { return lnL_; }
  void RestoreTo(Phylo_Tree& tree) const;

 private:
  std::unique_ptr<Phylo_Tree> tree_;
  std::unique_ptr<Subst_Model> model_;
  double lnL_;
};

}  // namespace sorrel
