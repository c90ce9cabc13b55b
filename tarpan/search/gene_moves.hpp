#pragma once

#include <memory>
#include <vector>

#include "tarpan/search/move_scan.hpp"

namespace tarpan {

class GeneMap;
class GeneMoves;

// Scores moves in the trees of all genes (-C). A gene is computed only where the move changes its
// tree, and only once for the moves that give it the same one.
class GeneTreeMoves : public PrunedTree {
 public:
  // `tr` has just been evaluated. `thorough`: the branches at each place are fitted.
  GeneTreeMoves(treeInstance& tr, bool thorough);
  ~GeneTreeMoves() override;
  void Prune(nodeptr p) override;
  double Score(nodeptr p, nodeptr q) override;
  void Restore(nodeptr p) override;

  // Moves for which no gene had to be computed.
  int terraceCounter() const { return terraceCounter_; }

 private:
  std::unique_ptr<GeneMap> map_;
  std::vector<GeneMoves> genes_;
  nodeptr p1_ = nullptr, p2_ = nullptr;  // the neighbours of the pruned node
  int terraceCounter_ = 0;
};

}  // namespace tarpan
