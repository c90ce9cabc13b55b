/*
 * Places query sequences into the branches of a reference tree by parsimony and reports all
 * branches that tie for the lowest cost. The alignment is packed and scored once for the reference
 * tree, then each query is tried on its own against all branches, spread over threads. What is
 * kept is a score and one bit per branch for each query. The output steps read these bits in both
 * directions, by query for edges and the list, and by branch for the labelled tree.
 */
#include "tarpan/placement/parsimony_placement.hpp"

#include <algorithm>
#include <array>
#include <cassert>
#include <cstdint>
#include <vector>

#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/parsimony/packed_sites.hpp"
#include "tarpan/parsimony/scores.hpp"
#include "tarpan/placement/placement_files.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

// Sequences with few informative columns have many best places, so each takes a bit only.
struct parsimonyPlaces {
  // The score of the reference tree plus the least cost of insertion, so it is the same for all
  // best branches of a query.
  std::int64_t score = 0;    // of the tree with the query
  std::vector<bool> isBest;  // by branch
};

parsimonyPlaces FindPlaces(const referenceTree& reference, const std::vector<PackedBlock>& blocks,
                           nodeptr query, std::int64_t referenceScore) {
  std::vector<int> costs;
  // The costs follow the order of branchInfoArray, so a position in them, and later in isBest, is
  // a branch number.
  for (const branchInfo& branch : reference.branchInfoArray) {
    costs.push_back(InsertionCost(blocks, query, branch.oP, branch.oQ));
  }
  // Needs at least one branch, since the minimum of an empty list can't be read.
  const int least = *std::ranges::min_element(costs);
  parsimonyPlaces places{referenceScore + least, std::vector<bool>(costs.size())};
  // Costs of 4, 2, 2 and 5 mark branches 1 and 2. The costs are whole numbers, so ties are exact
  // and need no tolerance.
  for (std::size_t i = 0; i < costs.size(); ++i) places.isBest[i] = costs[i] == least;
  return places;
}

std::vector<parsimonyPlaces> PlaceQueries(treeInstance& tr, const referenceTree& reference) {
  std::vector<PackedBlock> blocks = compressDNA(tr, determineUninformativeSites(tr));
  // Must come before FindPlaces, which takes the cost of an insertion from the two ends of every
  // branch.
  ComputeAllSets(tr, blocks);
  const std::int64_t score = evaluateParsimony(tr, blocks);
  printBothOpen("\nparsimony score of reference tree: %ld\n\n", score);
  printBothOpen(
      "Tarpan will place %zu Query Sequences into the %d branches of the reference tree with %d "
      "taxa\n\n",
      reference.queryTaxa.size(), reference.numberOfBranches(), tr.ntips);
  // Sized before the threads start. Each item then writes its own element only, so no lock is
  // needed and the results stay in the order of queryTaxa.
  std::vector<parsimonyPlaces> places(reference.queryTaxa.size());
  tr.threads.RunItems(static_cast<int>(places.size()), [&](int /*thread*/, int i) {
    places[i] = FindPlaces(reference, blocks, tr.nodep[reference.queryTaxa[i]], score);
  });
  return places;
}

// Calls visit(branch) for the best places of a query.
template <class Visit>
void ForEachPlace(const parsimonyPlaces& places, const Visit& visit) {
  for (std::size_t branch = 0; branch < places.isBest.size(); ++branch) {
    if (places.isBest[branch]) visit(static_cast<int>(branch));
  }
}

// ListEdges gives its values in this order.
constexpr std::array<placementField, 2> kEdgeFields = {{{"edge_num", 0}, {"parsimony", 0}}};

std::vector<queryPlaces::Edge> ListEdges(const referenceTree& reference,
                                         const parsimonyPlaces& places) {
  // Unlike the placement by likelihood, this has no limit on the number of edges: a query with
  // many ties lists them all.
  std::vector<queryPlaces::Edge> edges;
  ForEachPlace(places, [&](int branch) {
    // A branch that had the root is named by its first half.
    edges.push_back({static_cast<double>(reference.branchData[branch].jointLabel),
                     static_cast<double>(places.score)});
  });
  return edges;
}

// Looks through all queries for each branch asked for, as the bits are stored by query. The
// numbers it returns are positions in queryTaxa, in rising order.
std::vector<int> FindQueries(const std::vector<parsimonyPlaces>& places, int branch) {
  std::vector<int> queries;
  for (std::size_t i = 0; i < places.size(); ++i) {
    if (places[i].isBest[branch]) queries.push_back(static_cast<int>(i));
  }
  return queries;
}

}  // namespace

void classifyMP(treeInstance& tr, const analysisDef& adef) {
  assert(adef.restart);
  printBothOpen("\nTarpan Evolutionary Placement Algorithm using parsimony\n");
  // The branches must be set up before PlaceQueries, which goes through them and prints their
  // number.
  const referenceTree reference = setupBranchInfo(tr, true);
  const std::vector<parsimonyPlaces> places = PlaceQueries(tr, reference);
  printBothOpen("Overall Classification time: %f\n\n", gettime() - tr.masterTime);

  // The third part, the pendant lengths, stays empty, because parsimony counts changes and yields
  // no length for the query's own branch.
  const placementPaths paths =
      WritePlacementFiles(tr, reference,
                          {[&](int branch) { return FindQueries(places, branch); },
                           [&](int query) { return ListEdges(reference, places[query]); },
                           {}},
                          kEdgeFields);
  const std::string listPath = ResultPath("equallyParsimoniousPlacements");
  WriteWhole(listPath, [&](std::FILE* file) {
    for (std::size_t i = 0; i < places.size(); ++i) {
      const char* const name = tr.taxonNames[reference.queryTaxa[i]].c_str();
      // A query gets one line for each of its best branches. One with branches 1 and 2 gets two
      // lines with the same score.
      ForEachPlace(places[i], [&](int branch) {
        std::fprintf(file, "%s I%d %ld\n", name, branch, places[i].score);
      });
    }
  });
  printBothOpen(
      "Equally parsimonious read placements written to file: %s\n\n"
      "Labelled reference tree with branch labels (without query sequences) written to file: "
      "%s\n\n"
      "Labelled reference tree with branch labels in portable placement format (without query "
      "sequences) written to file: %s\n\n"
      "Labelled reference tree including branch labels and query sequences written to file: "
      "%s\n\n",
      listPath.c_str(), paths.originalLabelledTree.c_str(), paths.portableTree.c_str(),
      paths.labelledTree.c_str());
}

}  // namespace tarpan
