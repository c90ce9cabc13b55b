#include "tarpan/search/nni.hpp"

#include <cmath>
#include <cstddef>
#include <span>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/search/search_effort.hpp"
#include "tarpan/trees/group_constraint.hpp"

namespace tarpan {
namespace {

// The branch between the nodes of p and p->back, and the four around it.
class Quartet {
 public:
  Quartet(treeInstance& tr, nodeptr p)
      : tr_(tr),
        ends_{p, p->next, p->next->next, p->back->next, p->back->next->next},
        subtrees_{p->back, ends_[1]->back, ends_[2]->back, ends_[3]->back, ends_[4]->back} {
    Note(0);
  }

  // Joins the subtrees in this way and fits the five branches. The first way comes first: the
  // others start from its lengths.
  void Fit(std::size_t way) {
    if (way > 0) Link(way, values_[0]);
    SmoothBranches(tr_, ends_, kSmoothings);
    Note(way);
  }
  // The same for another way than the first, but gives it up, and returns false, as soon as the
  // tree can hardly become better than `wanted`.
  bool TryToBeat(std::size_t way, double wanted) {
    constexpr double kHope = 5.0;  // times its last gain
    Link(way, values_[0]);
    SmoothBranches(tr_, ends_, 1);
    const double before = evaluateGeneric(tr_, ends_[0]);
    SmoothBranches(tr_, ends_, 1);
    const double gain = std::abs(evaluateGeneric(tr_, ends_[0]) - before);
    if (tr_.likelihood + kHope * gain <= wanted) return false;
    SmoothBranches(tr_, ends_, kSmoothings);
    Note(way);
    return true;
  }
  // Joins them in a way that was fitted.
  void Return(std::size_t way) { Link(way, values_[way]); }

 private:
  static constexpr int kSmoothings = 16;
  // By the end where it hangs, the subtree that each way puts there.
  static constexpr std::array<std::array<std::size_t, 5>, 3> kWays = {
      {{0, 1, 2, 3, 4}, {0, 3, 2, 1, 4}, {0, 3, 1, 2, 4}}};
  using Values = std::array<std::vector<double>, 5>;  // by subtree; the branch between comes first

  void Link(std::size_t way, const Values& values) {
    for (std::size_t i = 0; i < ends_.size(); ++i) {
      const std::size_t subtree = kWays[way][i];
      hookup(ends_[i], subtrees_[subtree], values[subtree]);
    }
    newviewGeneric(tr_, ends_[0]);
    newviewGeneric(tr_, subtrees_[0]);
  }
  void Note(std::size_t way) {
    for (std::size_t i = 0; i < ends_.size(); ++i) {
      values_[way][kWays[way][i]].assign(ends_[i]->z, ends_[i]->z + tr_.numBranches);
    }
  }

  treeInstance& tr_;
  std::array<nodeptr, 5> ends_, subtrees_;
  std::array<Values, 3> values_;
};

// Calls visit(p) for all inner branches, parents before children. What it does to the subtrees
// around a branch doesn't change which ones come next.
template <class Visit>
void VisitInnerBranches(const treeInstance& tr, const Visit& visit) {
  std::vector<nodeptr> waiting = {tr.start->back};
  while (!waiting.empty()) {
    const nodeptr p = waiting.back();
    waiting.pop_back();
    const std::array<nodeptr, 2> below = {p->next->next->back, p->next->back};
    if (!isTip(p->back->number, tr.mxtips)) visit(p);
    for (const nodeptr child : below) {
      if (!isTip(child->number, tr.mxtips)) waiting.push_back(child);
    }
  }
}

}  // namespace

int encapsulateNNIs(treeInstance& tr) {
  int interchanges = 0;
  std::vector<TaxaHash> constrainedTaxa;
  const auto noteTaxa = [&] {
    if (!HasFreeMoves(tr)) constrainedTaxa = ConstrainedTaxa(tr);
  };
  noteTaxa();
  VisitInnerBranches(tr, [&](nodeptr p) {
    if (!constrainedTaxa.empty() && KeepsBranch(tr, p, constrainedTaxa)) return;
    Quartet quartet(tr, p);
    quartet.Fit(0);
    std::size_t best = 0;
    double highest = evaluateGeneric(tr, p);
    for (std::size_t way = 1; way < 3; ++way) {
      if (!quartet.TryToBeat(way, highest) || evaluateGeneric(tr, p) <= highest) continue;
      highest = tr.likelihood;
      best = way;
    }
    quartet.Return(best);
    if (best == 0) return;
    ++interchanges;
    noteTaxa();
  });
  return interchanges;
}

bool Interchange(treeInstance& tr, bestTreeList& best) {
  recallBestTree(best, 1, tr);
  const double before = tr.likelihood;
  encapsulateNNIs(tr);
  treeEvaluate(tr, 0.25);
  if (tr.likelihood - before <= kSmallestGain) return false;
  saveBestTree(best, tr);
  return true;
}

void CompareNNIs(
    treeInstance& tr,
    const std::function<void(nodeptr p, const BranchAlternatives& alternatives)>& take) {
  BranchAlternatives alternatives;
  VisitInnerBranches(tr, [&](nodeptr p) {
    Quartet quartet(tr, p);
    for (std::size_t way = 0; way < 3; ++way) {
      quartet.Fit(way);
      alternatives.likelihoods[way] = evaluateGenericVector(tr, p);
      alternatives.siteLikelihoods[way] = tr.perSiteLL;
    }
    quartet.Return(0);
    take(p, alternatives);
  });
}

}  // namespace tarpan
