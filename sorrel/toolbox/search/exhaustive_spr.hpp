#pragma once

#include <memory>
#include <vector>

#include "sorrel/records/tree_records.hpp"
#include "sorrel/toolbox/search/regraft_ranking.hpp"
#include "sorrel/toolbox/search/subtree_distances.hpp"

namespace sorrel {

enum SprMethod {
  kAllMoves = 1,  // every move that pays, until none does
  kBestMove = 2,  // the best one of all
  kOneMove = 3,   // the first one that pays
};

// An SPR search that looks at every subtree and every place for it. Places are ranked by the
// balanced tree length and then scored by likelihood, with the lengths around them taken from
// distances. Only when no score promises a gain are lengths optimised for the most promising moves.
class SprEngine {
 public:
  explicit SprEngine(Phylo_Tree& tree);

  // Improves the tree, its lengths and the model. Only subtrees of at most `limit` tips move, or
  // all when it is 0. True when an interchange was made at the end, so that it may pay to go on.
  bool Optim_SPR(int limit, int method);

  // One pass over all subtrees; false when nothing has moved. The tree's likelihood must be up to
  // date.
  bool Perform_SPR_Moves(int limit) { return Perform(limit, kAllMoves); }
  bool Perform_Best_SPR(int limit) { return Perform(limit, kBestMove); }
  bool Perform_One_SPR(int limit) { return Perform(limit, kOneMove); }

 private:
  bool Perform(int limit, SprMethod method);
  bool MoveSubtrees(int limit, SprMethod method);
  bool MoveSubtree(Phylo_Edge* edge, Phylo_Node* v, SprMethod method);

  void EstimateLengths(Regraft_Candidate& move) const;
  void EstimateGain(Regraft_Candidate& move, bool refine);
  Regraft_Candidate* Est_Lk_Change(std::vector<Regraft_Candidate>& moves);
  void Best_Lk_Change(std::vector<Regraft_Candidate>& moves);
  void KeepPromising(const Regraft_Candidate& move);

  bool Find_Optim_Local();
  bool Find_Optim_Globl();
  template <class Optimise>
  bool MoveFirstThatPays(int count, const Optimise& optimise);

  void Make_Move(const Regraft_Candidate& move, const std::vector<double>& lengths);
  void OptimiseLengths();

  Phylo_Tree& tree_;
  Optim_Settings& optim_;
  SubtreeDistances distances_;
  std::vector<Regraft_Candidate> promising_;  // the best of a pass by `lnl_gain`
  double lnL_ = kUnsetLnL;                    // of the tree as it is
};

// Makes the engine for a tree that is ready for likelihoods. Settings of the search that weren't
// given get values that suit the size of the tree.
std::unique_ptr<SprEngine> Init_SPR(Phylo_Tree& tree);
void Clean_SPR(std::unique_ptr<SprEngine>& engine);  // leaves the caller's pointer null

}  // namespace sorrel
