/*
 * Places query sequences into the branches of a reference tree by likelihood and reports the
 * results. The model is fitted first, then a BranchQueue tries the queries in batches, Rank turns
 * the raw values of each query into an ordered list with weights, and PlacementReport gathers text
 * and edges from these lists. Queries are known by their position alone, so they must reach the
 * report in the order of queryTaxa. The weights are appended to their file after each batch, and
 * the other results are written at the end.
 */
#include "tarpan/placement/likelihood_placement.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "common/format.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/placement/branch_queue.hpp"
#include "tarpan/placement/placement_files.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/unknown_nodes.hpp"

namespace tarpan {
namespace {

using common::Format;

// The results of so many queries on all branches are held at a time: less than the vectors take.
inline constexpr int kQueriesTogether = 1000;

// These match the values from DescribeEdge by position, so a change here needs the same change
// there.
constexpr std::array<placementField, 5> kEdgeFields = {{{"edge_num", 0},
                                                        {"likelihood", 6},
                                                        {"like_weight_ratio", 6},
                                                        {"distal_length", 6},
                                                        {"pendant_length", 6}}};

struct RankedBranch : queryPlacement {
  int branch = 0;
  double weight = 0.0;  // its share in the likelihood of all
};

// Branches that a query's genes can't tell apart have nearly equal likelihoods. The one where the
// other genes have the best place comes first.
inline constexpr double kTie = 0.01;

// The branches where query i of `count` was tried and has a likelihood, the best first.
std::vector<RankedBranch> Rank(const std::vector<queryPlacement>& placements, std::size_t count,
                               std::size_t i) {
  std::vector<RankedBranch> ranked;
  // The results lie branch after branch, with `count` queries in each. For 1000 queries, those of
  // query 3 are at 3, 1003, 2003 and so on, and 2003 / 1000 gives branch 2.
  for (std::size_t place = i; place < placements.size(); place += count) {
    if (placements[place].likelihood == unlikely) continue;
    ranked.push_back({placements[place], static_cast<int>(place / count)});
  }
  // A likelihood of -100.00 with offset 2 sorts as -100.02, behind one of -100.01 with offset 0.
  // On equal keys the stable sort keeps the lower branch number first.
  std::ranges::stable_sort(ranked, std::greater(), [](const RankedBranch& place) {
    return place.likelihood - kTie * place.offset;
  });
  double sum = 0.0;
  for (RankedBranch& place : ranked) {
    // The exponential of a plain log likelihood would often underflow to 0. Relative to the first
    // branch, that one gets 1, so the sum below can't be 0.
    sum += place.weight = std::exp(place.likelihood - ranked.front().likelihood);
  }
  for (RankedBranch& place : ranked) place.weight /= sum;
  return ranked;
}

// How evenly the weight is spread: from 0, all on one branch, to 1.
double GetEntropy(const std::vector<RankedBranch>& ranked) {
  // With one branch the division below would be by log(1), which is 0.
  if (ranked.size() == 1) return 0.0;
  double entropy = 0.0;
  for (const RankedBranch& place : ranked) {
    // A branch far behind the best can have a weight of exactly 0, and 0 times log(0) would make
    // the whole sum NaN.
    if (place.weight > 0.0) entropy -= place.weight * std::log(place.weight);
  }
  // The logarithm of the count is the greatest entropy possible, reached when all weights are
  // equal. Two branches with 0.5 each give 0.693 / 0.693 = 1.
  return entropy / std::log(static_cast<double>(ranked.size()));
}

// Gathers the results of all queries. The entries of edges_ and pendantLengths_ are by query and
// those of bestQueries_ by branch, and all use positions in queryTaxa rather than taxon numbers.
class PlacementReport {
 public:
  PlacementReport(const treeInstance& tr, const referenceTree& reference)
      : tr_(tr), reference_(reference), bestQueries_(reference.numberOfBranches()) {}

  // Queries come in their order.
  void Add(const std::vector<RankedBranch>& ranked);
  // What takes much room is written at once.
  void WriteWeights() { AppendResult(weightsPath_, std::exchange(weights_, "")); }
  // To be called once, after the last Add. It doesn't write the weights, which WriteWeights has to
  // put out before.
  void WriteFiles() const;

 private:
  std::vector<queryPlaces::Edge> ListEdges(const std::vector<RankedBranch>& ranked) const;
  queryPlaces::Edge DescribeEdge(const RankedBranch& place) const;

  const treeInstance& tr_;
  const referenceTree& reference_;
  std::vector<std::vector<int>> bestQueries_;  // of each branch
  std::vector<double> pendantLengths_;
  std::string weightsPath_ = ResultPath("classificationLikelihoodWeights");
  std::string classification_, entropies_, weights_;
  std::vector<std::vector<queryPlaces::Edge>> edges_;  // of each query
};

void PlacementReport::Add(const std::vector<RankedBranch>& ranked) {
  // Each call adds one entry to edges_ further down, so its size up to then is the position of
  // this query.
  const int query = static_cast<int>(edges_.size());
  const char* const name = tr_.taxonNames[reference_.queryTaxa[query]].c_str();
  // Refuse has to end the run here, since front() below needs an element.
  if (ranked.empty()) {
    Refuse("The likelihood of sequence %s can not be computed on any branch, exiting ...\n", name);
  }
  const RankedBranch& best = ranked.front();
  bestQueries_[best.branch].push_back(query);
  pendantLengths_.push_back(best.pendantLength);
  classification_ += Format("%s I%d %d %8.20f\n", name, best.branch, 1, best.pendantLength);
  entropies_ += Format("%s\t%f\n", name, GetEntropy(ranked));
  edges_.push_back(ListEdges(ranked));

  constexpr double kEnough = 0.95;
  double sum = 0.0;
  for (const RankedBranch& place : ranked) {
    sum += place.weight;
    weights_ += Format("%s I%d %f %f\n", name, place.branch, place.weight, sum);
    // The check comes after the line is added, so the branch that passes the limit is still
    // listed. Weights of 0.6, 0.3, 0.08 and 0.02 give three lines, with sums of 0.6, 0.9 and 0.98.
    if (sum > kEnough) break;
  }
}

std::vector<queryPlaces::Edge> PlacementReport::ListEdges(
    const std::vector<RankedBranch>& ranked) const {
  constexpr std::size_t kMostEdges = 7;
  constexpr double kLeastShare = 0.01;  // of the best one's weight
  std::vector<queryPlaces::Edge> edges;
  for (std::size_t i = 0; i < std::min(ranked.size(), kMostEdges); ++i) {
    // Weights are exponentials of likelihood differences, so this ends the list at a branch more
    // than about 4.6 log units, log(100), below the best one.
    if (ranked[i].weight < kLeastShare * ranked.front().weight) break;
    edges.push_back(DescribeEdge(ranked[i]));
  }
  return edges;
}

// In the order of kEdgeFields.
queryPlaces::Edge PlacementReport::DescribeEdge(const RankedBranch& place) const {
  const placementBranchData& branch = reference_.branchData[place.branch];
  int edge = branch.jointLabel;
  double distal = place.distalLength;
  if (edge == reference_.rootLabel) {
    // The root is in its middle, and both halves begin there.
    const double fromRoot = distal - 0.5 * branch.originalBranchLength;
    // The number after the last branch index stands for the second half. With a length of 0.4, a
    // distal length of 0.3 becomes 0.1 on that half, while 0.05 becomes 0.15 on the half that
    // keeps the joint label.
    if (fromRoot > 0.0) edge = reference_.numberOfBranches();
    distal = std::abs(fromRoot);
  }
  return {static_cast<double>(edge), place.likelihood, place.weight, distal, place.pendantLength};
}

void PlacementReport::WriteFiles() const {
  const std::string entropyPath = ResultPath("entropy");
  const std::string classificationPath = ResultPath("classification");
  // The two functions give the best queries of a branch and the edges of a query. They read the
  // members of this report, which stay unchanged meanwhile.
  const placementPaths paths =
      WritePlacementFiles(tr_, reference_,
                          {[&](int branch) { return bestQueries_[branch]; },
                           [&](int query) { return edges_[query]; }, pendantLengths_},
                          kEdgeFields);
  WriteWhole(classificationPath, classification_);
  WriteWhole(entropyPath, entropies_);
  printBothOpen(
      "\n\nLabelled reference tree including branch labels and query sequences written to file: "
      "%s\n\n"
      "Labelled reference tree with branch labels (without query sequences) written to file: "
      "%s\n\n"
      "Labelled reference tree with branch labels in portable placement format (without query "
      "sequences) written to file: %s\n\n"
      "Classification result file written to file: %s\n\n"
      "Classification result file using likelihood wieghts written to file: %s\n\n"
      "Classification entropy result file using likelihood wieghts written to file: %s\n\n",
      paths.labelledTree.c_str(), paths.originalLabelledTree.c_str(), paths.portableTree.c_str(),
      classificationPath.c_str(), weightsPath_.c_str(), entropyPath.c_str());
}

// Leaves the tree ready for placing. The steps depend on each other: the model is optimised from a
// full evaluation, and unknown nodes are placed with the fitted model.
void FitReferenceTree(treeInstance& tr, const analysisDef& adef) {
  tr.saveMemory = false;  // the vectors of whole branches are needed
  evaluateGenericInitrav(tr, tr.start);
  modOpt(tr, adef, true, false, 1.0);
  PlaceUnknownNodes(tr);
  // Evaluated again after PlaceUnknownNodes, so that the likelihood printed is computed from the
  // tree as that left it.
  evaluateGenericInitrav(tr, tr.start);
  printBothOpen("\nLikelihood of reference tree: %f\n\n", tr.likelihood);
}

// Without the heuristics all branches are candidates. Otherwise a share of them is, rounded, but
// at least five: a threshold of 0.1 gives 20 for 197 branches and 5 for 30.
int CountCandidates(const treeInstance& tr, int branches) {
  if (!tr.useEpaHeuristics) return branches;
  constexpr int kFewest = 5;
  const int candidates =
      std::max(kFewest, static_cast<int>(std::lround(branches * tr.epaHeuristicThreshold)));
  printBothOpen("EPA heuristics: determining %d out of %d most promising insertion branches\n",
                candidates, branches);
  return candidates;
}

}  // namespace

void classifyML(treeInstance& tr, const analysisDef& adef) {
  printBothOpen("\nTarpan Evolutionary Placement Algorithm\n");
  // Must come before setupBranchInfo, so that the reference is taken from the fitted tree.
  FitReferenceTree(tr, adef);
  const referenceTree reference = setupBranchInfo(tr, false);
  // A view into `reference`, which therefore has to outlive the loop below.
  const std::span<const int> queries = reference.queryTaxa;
  printBothOpen(
      "Tarpan will place %zu Query Sequences into the %d branches of the reference tree with %d "
      "taxa\n\n",
      queries.size(), reference.numberOfBranches(), tr.ntips);
  const int candidates = CountCandidates(tr, reference.numberOfBranches());

  BranchQueue queue(tr, reference);
  PlacementReport report(tr, reference);
  for (std::size_t start = 0; start < queries.size(); start += kQueriesTogether) {
    // The last batch may be smaller: 2500 queries make batches of 1000, 1000 and 500.
    const std::size_t count = std::min<std::size_t>(kQueriesTogether, queries.size() - start);
    const std::vector<queryPlacement> placements =
        queue.Place(queries.subspan(start, count), candidates);
    // The index i starts at 0 in each batch, but Add counts on across batches, so the order of
    // both loops gives each query its number.
    for (std::size_t i = 0; i < count; ++i) report.Add(Rank(placements, count, i));
    report.WriteWeights();
  }
  printBothOpen("Overall Classification time: %f\n\n", gettime() - tr.masterTime);
  report.WriteFiles();
}

}  // namespace tarpan
