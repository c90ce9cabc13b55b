/*
 * Measures for each site how far from its true branch a taxon lands when only a window of nearby
 * sites is used to place it. Each taxon in turn is pruned, tried on all branches of the remaining
 * tree, and put back. For every window the best branch is found and its distance to the old place
 * counted in nodes. BiasOfSites spreads these distances over the sites of the windows and adds
 * them up over the taxa, so the tree must be whole again before the next one.
 */
#include "tarpan/placement/placement_bias.hpp"

#include <algorithm>
#include <numeric>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "common/format.hpp"
#include "tarpan/alignment/site_patterns.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/placement/branch_queue.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/search/spr_moves.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

// The best branch for one window.
struct bestPlacement {
  double likelihood = unlikely;
  int branch = -1;

  // Equal values keep the branch that comes first.
  void Take(const bestPlacement& other) {
    // The rule for ties makes the result independent of the order in which threads finish their
    // branches.
    const bool isBetter =
        other.likelihood > likelihood || (other.likelihood == likelihood && other.branch < branch);
    if (isBetter) *this = other;
  }
};

// The number of nodes between the branch of p and each of the others.
std::vector<int> getNodeDistance(nodeptr p, int branches, int mxtips) {
  std::vector<int> distances(branches);
  // Both ends of the starting branch get 0 and the walk goes outwards from there, so adjacent
  // branches get 1. A tree has one path to each branch, so the order of the visits doesn't matter.
  std::vector<std::pair<nodeptr, int>> waiting = {{p, 0}, {p->back, 0}};
  while (!waiting.empty()) {
    const auto [q, distance] = waiting.back();
    waiting.pop_back();
    distances[q->bInf->epa->branchIndex] = distance;
    if (isTip(q->number, mxtips)) continue;
    waiting.emplace_back(q->next->back, distance + 1);
    waiting.emplace_back(q->next->next->back, distance + 1);
  }
  return distances;
}

class BiasOfSites {
 public:
  BiasOfSites(treeInstance& tr, int window)
      : tr_(tr), window_(window), order_(tr.cdta.endsite), bias_(tr.cdta.endsite) {
    std::iota(order_.begin(), order_.end(), 0);
    // Site likelihoods come by pattern, but a window needs neighbours in the alignment. This order
    // translates between the two.
    std::ranges::stable_sort(order_, {}, [&](int i) { return tr.cdta.patternColumn[i]; });
  }

  void AddTaxon(int taxon);
  // A mean over all taxa, so it is right only after AddTaxon has run for each of them.
  double Get(int pattern) const { return bias_[pattern] / tr_.mxtips; }

 private:
  // Ten sites and a window of 3 make 8 windows, which start at sites 0 to 7.
  int CountWindows() const { return tr_.cdta.endsite - window_ + 1; }
  std::vector<bestPlacement> PlaceWindows(const referenceTree& reference, int taxon);
  void AddDistances(const std::vector<int>& windowDistance);

  treeInstance& tr_;
  int window_;
  std::vector<int> order_;    // the patterns, each a column, in the order of the alignment
  std::vector<double> bias_;  // of each pattern
};

std::vector<bestPlacement> BiasOfSites::PlaceWindows(const referenceTree& reference, int taxon) {
  // A table for each thread, so that the callbacks can run at the same time without locks. They
  // are merged below.
  std::vector<std::vector<bestPlacement>> bests(tr_.threads.Threads(),
                                                std::vector<bestPlacement>(CountWindows()));
  BranchQueue(tr_, reference)
      .InsertEverywhere(taxon, [&](int thread, int branch, std::span<const double> siteLogs) {
        std::vector<double> sums = {0.0};  // of all sites before
        for (const int i : order_) {
          sums.push_back(sums.back() + tr_.cdta.patternWeight[i] * siteLogs[i]);
        }
        for (int k = 0; k < CountWindows(); ++k) {
          // The difference of two running sums gives the window's likelihood without adding up its
          // sites again for each k.
          bests[thread][k].Take({sums[k + window_] - sums[k], branch});
        }
      });
  for (std::size_t thread = 1; thread < bests.size(); ++thread) {
    for (int k = 0; k < CountWindows(); ++k) bests[0][k].Take(bests[thread][k]);
  }
  return bests[0];
}

// Each site gets the mean over the windows that it is in.
void BiasOfSites::AddDistances(const std::vector<int>& windowDistance) {
  std::vector<double> sums = {0.0};
  for (const int distance : windowDistance) sums.push_back(sums.back() + distance);
  for (int site = 0; site < tr_.cdta.endsite; ++site) {
    // With ten sites and a window of 3, site 0 is in window 0 only, site 4 in windows 2 to 4, and
    // site 9 in window 7 only. So `end - first` is at least 1.
    const int first = std::max(0, site - window_ + 1);
    const int end = std::min(site, CountWindows() - 1) + 1;
    bias_[order_[site]] += (sums[end] - sums[first]) / (end - first);
  }
}

void BiasOfSites::AddTaxon(int taxon) {
  const auto getValues = [&](nodeptr node) {
    return std::vector<double>(node->z, node->z + tr_.numBranches);
  };
  const nodeptr p = tr_.nodep[taxon]->back;
  const nodeptr q = p->next->back, r = p->next->next->back;
  // Copied before the pruning, which joins q and r and so changes the values of their branches.
  const std::vector<double> zq = getValues(q), zr = getValues(r);
  removeNodeBIG(tr_, p);
  --tr_.ntips;
  // The start may have been the pruned taxon, so a tip that is still in the tree takes its place.
  tr_.start = findAnyTip(q, tr_.mxtips);

  // Has to come before getNodeDistance, which finds the branch numbers through the node records.
  const referenceTree reference = setupBranchMetaInfo(tr_, false);
  // After the pruning, q lies on the branch that the taxon was taken from, so a distance of 0
  // means that a window finds the true place.
  const std::vector<int> distances = getNodeDistance(q, reference.numberOfBranches(), tr_.mxtips);
  std::vector<int> windowDistance;
  for (const bestPlacement& best : PlaceWindows(reference, taxon)) {
    windowDistance.push_back(distances[best.branch]);
  }
  AddDistances(windowDistance);

  // These two calls undo the pruning. Each neighbour goes back to the link it had, with the branch
  // values saved above.
  hookup(p->next, q, zq);
  hookup(p->next->next, r, zr);
  ++tr_.ntips;
  tr_.start = tr_.nodep[1];
  onlyInitrav(tr_, tr_.start);  // other vectors lack the taxon
}

}  // namespace

// To be run before computePlacementBias, whose number of windows, sites - window + 1, must be at
// least 1.
void checkSlidingWindow(const treeInstance& tr, const analysisDef& adef) {
  const int sites = tr.cdta.endsite;
  const int window = adef.slidingWindowSize;
  if (sites < window) {
    printBothOpen(
        "The size of your sliding window is %d while the number of sites in the alignment is "
        "%d\n\n",
        window, sites);
    errorExit(-1);
  }
  // The conversion drops the fraction: for 105 sites, 0.9 * 105 is 94.5, so windows of 94 sites or
  // more get the warning.
  if (window >= static_cast<int>(0.9 * sites)) {
    printBothOpen(
        "WARNING: your sliding window of size %d is only slightly smaller than you alignment that "
        "has %d sites\n\n",
        window, sites);
  }
}

void computePlacementBias(treeInstance& tr, const analysisDef& adef) {
  printBothOpen("Likelihood of comprehensive tree %f\n\n", tr.likelihood);
  printBothOpen("Sliding window size: %d\n\n", adef.slidingWindowSize);
  tr.saveMemory = false;  // the vectors of whole branches are needed
  onlyInitrav(tr, tr.start);
  BiasOfSites bias(tr, adef.slidingWindowSize);
  // Taxa are numbered from 1.
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    printBothOpen("Pruning taxon Number %d [%s]\n", taxon, tr.taxonNames[taxon].c_str());
    bias.AddTaxon(taxon);
  }
  const std::string path = ResultPath("SiteSpecificPlacementBias");
  std::string text;
  const std::vector<int> patterns = PatternsInFile(tr);
  for (std::size_t column = 0; column < patterns.size(); ++column) {
    // Columns left out still count, so the numbers written are positions in `patterns`, from 0,
    // and may have gaps.
    if (patterns[column] < 0) continue;  // it has no weight
    text += common::Format("%zu %f\n", column, bias.Get(patterns[column]));
  }
  WriteWhole(path, text);
  printBothOpen("\nTime for EPA-based site-specific placement bias calculation: %f\n",
                gettime() - tr.masterTime);
  printBothOpen("Site-specific placement bias statistics written to file %s\n", path.c_str());
}

}  // namespace tarpan
