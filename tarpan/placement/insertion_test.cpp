/*
 * Checks placements from BranchQueue against the same queries inserted into the tree itself.
 * MakeReference builds an example tree and prunes its last two taxa, which become the queries;
 * setupBranchInfo then lists the branches, and the tree is evaluated before placing. Results are
 * ordered by branch and then by query, which the index arithmetic here relies on. The tests cover
 * fitted values, branches that one partition sees merged, likelihoods with several peaks, and the
 * choice of branches when only some are tried.
 */
#include "tarpan/placement/insertion.hpp"

#include <algorithm>

#include <gtest/gtest.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/placement/branch_queue.hpp"
#include "tarpan/placement/testing/tree_insertion.hpp"
#include "tarpan/records/data_coverage.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/threads/worker_threads.hpp"

namespace tarpan {
namespace {

// Takes the last taxon and its inner node out of the tree.
void PruneLastTaxon(treeInstance& tr) {
  // The count goes down with the lookup, so a second call takes the taxon before.
  const nodeptr p = tr.nodep[tr.ntips--]->back;
  const nodeptr q = p->next->back;
  // The joined branch takes the values of one of its two parts; the other part is dropped, so the
  // tree gets shorter here.
  hookup(q, p->next->next->back, std::vector<double>(q->z, q->z + tr.numBranches));
  --tr.nextnode;
}

// A read of a few neighbouring sites.
void KeepSites(treeInstance& tr, int taxon, int from, int to) {
  for (const partitionInfo& partition : tr.partitionData) {
    for (int i = partition.lower; i < partition.upper; ++i) {
      // The range counts from the start of each partition, so with 10 and 90 every partition that
      // is long enough keeps 80 patterns.
      if (i - partition.lower >= from && i - partition.lower < to) continue;
      tr.cdta.tipPatterns[taxon][i] =
          static_cast<std::uint8_t>(getUndetermined(partition.dataType));
    }
  }
}

// The alignment keeps the pruned taxa, so their data is still there for placing. The inner nodes
// that they had are free again, and FitInTree attaches a query with one of them.
treeInstance MakeReference(JobRunner& threads, const ExampleSettings& settings) {
  treeInstance tr = MakeExampleTree(threads, settings);
  // EndVectors::Load asserts this, as it copies the scaling of each site.
  tr.useFastScaling = false;
  tr.fracchange = 0.8;
  tr.fracchanges.assign(tr.partitionData.size(), 0.8);
  tr.partitionContributions.assign(tr.partitionData.size(), 1.0 / tr.NumberOfModels());
  // Only the last taxon is cut down to a short read, so one query is tested with few sites and the
  // other with what the example gave it.
  KeepSites(tr, settings.taxa, 10, 90);
  threadFixModelIndices(tr);
  PruneLastTaxon(tr);
  PruneLastTaxon(tr);
  return tr;
}

// The best of several fits, with one of two queries in the tree itself. `i` counts the queries of
// the first branch, then those of the next.
queryPlacement FitInTree(treeInstance& tr, const referenceTree& reference, std::size_t i) {
  queryPlacement best;
  // A single start could end on a lower peak. These go from a length of about 0.0001 to one of
  // about 27.6, being minus the logarithm of the value.
  for (const double own : {0.9999, 0.99, 0.9, 0.5, 0.1, 1e-4, 1e-12}) {
    // For example, i = 5 is the second query on branch 2.
    TreeInsertion insertion(tr, reference.branchInfoArray[i / 2], tr.nodep[tr.nextnode],
                            reference.queryTaxa[i % 2]);
    const nodeptr p = insertion.Point();
    hookup(p, p->back, std::vector(tr.numBranches, own));
    const queryPlacement placement = insertion.Fit();
    if (placement.likelihood > best.likelihood) best = placement;
  }
  return best;
}

struct PlacementCase {
  // Ends up in the name of the test, so it has to be unique and made of letters and digits.
  std::string name;
  ExampleSettings settings;
};
class PlacementTest : public testing::TestWithParam<PlacementCase> {};

TEST_P(PlacementTest, GivesWhatTheTreeGivesWithTheQueryInIt) {
  WorkerThreads threads(3);
  treeInstance tr = MakeReference(threads, GetParam().settings);
  const referenceTree reference = setupBranchInfo(tr, false);
  ASSERT_EQ(reference.queryTaxa, (std::vector<int>{7, 8}));
  evaluateGenericInitrav(tr, tr.start);
  // With as many tries as there are branches, none is left out and every result can be compared.
  const std::vector<queryPlacement> placements =
      BranchQueue(tr, reference).Place(reference.queryTaxa, reference.numberOfBranches());
  // Six taxa remain, which gives 2 * 6 - 3 = 9 branches for each of two queries.
  ASSERT_EQ(placements.size(), 18U);
  for (std::size_t i = 0; i < placements.size(); ++i) {
    const queryPlacement expected = FitInTree(tr, reference, i);
    EXPECT_NEAR(placements[i].likelihood, expected.likelihood, 1e-3);
    if (expected.pendantLength > 5.0) continue;  // so far away, nothing is left of the place
    EXPECT_NEAR(placements[i].pendantLength, expected.pendantLength, 1e-3);
    EXPECT_NEAR(placements[i].distalLength, expected.distalLength, 0.02);
  }
}

// The first partition lacks taxon 3, so it has one branch where the tree has a node.
class MergedBranchesTest : public testing::TestWithParam<double> {};

TEST_P(MergedBranchesTest, ScoreTheSame) {
  OneThread threads;
  treeInstance tr = MakeReference(threads, {.taxa = 8,
                                            .dataTypes = {DNA_DATA, DNA_DATA},
                                            .patterns = 200,
                                            .rateHetModel = CAT,
                                            .multiBranch = true,
                                            .missingTaxon = 3});
  // Replaces the rates of the first partition, the only one in which the query will have data.
  tr.partitionData[0].perSiteRates = {0.01, 0.1, 2.0};
  const partitionInfo& other = tr.partitionData[1];
  // The second partition has taxon 3 and could tell the three branches apart. With no data for the
  // query there, the scores have to agree.
  std::fill_n(tr.cdta.tipPatterns[7].begin() + other.lower, other.Width(),
              getUndetermined(DNA_DATA));
  // Has to follow the change of the patterns, since coverage depends on them.
  FindCoverage(tr);
  const nodeptr tip = tr.nodep[3], node = tip->back;
  for (const nodeptr p : {node->next, node->next->next}) {
    // Both ends of a branch hold its value. Set 0 belongs to the first partition, which sees the
    // product of the two: 0.9 gives 0.81, and 1e-12 gives a length of about 55.
    p->z[0] = p->back->z[0] = GetParam();
  }
  const referenceTree reference = setupBranchInfo(tr, false);
  evaluateGenericInitrav(tr, tr.start);
  const std::vector<queryPlacement> placements =
      BranchQueue(tr, reference).Place(std::vector{7}, reference.numberOfBranches());

  // With one query there is one result for each branch, so the branch's index finds it.
  const auto getPlacement = [&](nodeptr p) { return placements[p->bInf->epa->branchIndex]; };
  const queryPlacement own = getPlacement(tip), first = getPlacement(node->next),
                       second = getPlacement(node->next->next);
  EXPECT_NEAR(own.likelihood, first.likelihood, 1e-3);
  EXPECT_NEAR(own.likelihood, second.likelihood, 1e-3);
  // The best place is on one of the two branches that the gene has as one.
  EXPECT_EQ(std::min(first.offset, second.offset), 0.0);
  // The other branch and that of the tip both miss the place by its distance from the node. With
  // the node at 0.5 of the joint branch and the best place at 0.3, both are off by 0.2.
  EXPECT_NEAR(std::max(first.offset, second.offset), own.offset, 1e-3);
}

// Two of the last length are longer than one branch may be.
INSTANTIATE_TEST_SUITE_P(BranchValues, MergedBranchesTest, testing::Values(0.9, 1e-12));

// Few sites change, but these often: so near relatives look under CAT.
TEST(InsertionTest, FindsTheHighestOfSeveralPeaks) {
  OneThread threads;
  treeInstance tr = MakeReference(
      threads,
      {.taxa = 8, .patterns = 200, .rateHetModel = CAT, .minBranch = 0.9, .maxBranch = 0.999});
  // Rates this far apart make the likelihood of the query's own branch rise at very different
  // lengths.
  tr.partitionData[0].perSiteRates = {0.001, 0.1, 40.0};
  const referenceTree reference = setupBranchInfo(tr, false);
  evaluateGenericInitrav(tr, tr.start);
  const std::vector<queryPlacement> placements =
      BranchQueue(tr, reference).Place(reference.queryTaxa, reference.numberOfBranches());
  for (std::size_t i = 0; i < placements.size(); ++i) {
    // One-sided, because the fits in the tree may themselves stop on a lower peak, and a better
    // placement is no error.
    EXPECT_GT(placements[i].likelihood, FitInTree(tr, reference, i).likelihood - 0.05) << i;
  }
}

TEST_P(PlacementTest, TriesTheBranchesWithTheBestMiddle) {
  OneThread threads;
  treeInstance tr = MakeReference(threads, GetParam().settings);
  const referenceTree reference = setupBranchInfo(tr, false);
  evaluateGenericInitrav(tr, tr.start);
  const std::vector<queryPlacement> placements =
      BranchQueue(tr, reference).Place(reference.queryTaxa, 3);
  for (const int query : {0, 1}) {
    // Log likelihoods lie below 0 and above `unlikely`, so the first score of either kind replaces
    // its start.
    double worstTried = 0.0, bestLeftOut = unlikely;
    int tried = 0;
    for (int branch = 0; branch < reference.numberOfBranches(); ++branch) {
      const double score = TreeInsertion(tr, reference.branchInfoArray[branch],
                                         tr.nodep[tr.nextnode], reference.queryTaxa[query])
                               .Score();
      // A branch that was passed over keeps the default likelihood, which tells it from one that
      // was fitted.
      if (placements[2 * branch + query].likelihood != unlikely) {
        worstTried = std::min(worstTried, score);
        ++tried;
      } else {
        bestLeftOut = std::max(bestLeftOut, score);
      }
    }
    EXPECT_EQ(tried, 3);
    // Ranks by the score in the tree: no branch left out may beat one that was tried, save for
    // rounding or a tie.
    EXPECT_GT(worstTried, bestLeftOut - 1e-9);
  }
}

// Each case runs both tests of PlacementTest. They differ in the model of rates, in the data
// types, and in whether partitions have branch lengths of their own.
INSTANTIATE_TEST_SUITE_P(
    Data, PlacementTest,
    testing::Values(
        PlacementCase{"Gamma", {.taxa = 8, .patterns = 200, .minBranch = 0.85}},
        PlacementCase{"Cat", {.taxa = 8, .patterns = 200, .rateHetModel = CAT, .minBranch = 0.85}},
        PlacementCase{"InvariableSites",
                      {.taxa = 8, .patterns = 200, .rateHetModel = GAMMA_I, .minBranch = 0.85}},
        PlacementCase{"OwnLengthsForPartitions",
                      {.taxa = 8,
                       .dataTypes = {AA_DATA, DNA_DATA, GENERIC_32},
                       .patterns = 200,
                       .multiBranch = true,
                       .minBranch = 0.85}},
        PlacementCase{
            "JointLengths",
            {.taxa = 8, .dataTypes = {DNA_DATA, BINARY_DATA}, .patterns = 200, .minBranch = 0.85}}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan
