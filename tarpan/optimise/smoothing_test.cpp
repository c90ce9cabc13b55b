/*
 * Checks that smoothing reaches an optimum and leaves the tree in order. The parameterised test
 * starts twice from poor lengths and expects the same score and lengths, for shared and for
 * separate sets. The gene test compares trees without the missing taxon with the full tree, then
 * repairs one disturbed branch. The last test looks at a single node and tries lengths around the
 * result.
 */
#include "tarpan/optimise/smoothing.hpp"

#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/gene_trees.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/threads/worker_threads.hpp"

namespace tarpan {
namespace {

using testing::Each;

// Writes both ends of each branch in all sets. The vectors still belong to the old lengths, so a
// full evaluation has to follow.
void SetAllBranches(treeInstance& tr, double value) {
  for (double& z : tr.storage.z) z = value;
}

// The branch values by the node below each, set after set.
std::vector<double> GetBranches(const treeInstance& tr) {
  std::vector<double> values;
  // Nodes count from 1: with 12 taxa these are 1 to 22, the 12 tips and 10 inner nodes.
  for (int node = 1; node < 2 * tr.mxtips - 1; ++node) {
    values.insert(values.end(), tr.nodep[node]->z, tr.nodep[node]->z + tr.numBranches);
  }
  return values;
}

struct SmoothingCase {
  std::string name;
  ExampleSettings settings;
};
class SmoothingTest : public testing::TestWithParam<SmoothingCase> {};

TEST_P(SmoothingTest, FindsTheSameBranchLengthsFromAnyStart) {
  WorkerThreads threads(2);
  treeInstance tr = MakeExampleTree(threads, GetParam().settings);
  SetAllBranches(tr, 0.9);
  const double start = evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 2.0);
  const double score = tr.likelihood;
  const std::vector<double> branches = GetBranches(tr);
  EXPECT_GT(score, start + 1.0);
  // What smoothing left is what the tree has.
  EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), score, 1e-8);

  SetAllBranches(tr, 0.5);
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 2.0);
  // Looser than the check above, since rounds end once moves are small and the two starts stop at
  // slightly different lengths.
  EXPECT_NEAR(tr.likelihood, score, 1e-4);
  EXPECT_THAT(GetBranches(tr), testing::Pointwise(testing::DoubleNear(1e-3), branches));
  // Flags left set would make later work skip these sets.
  EXPECT_THAT(tr.partitionConverged, Each(0));
  EXPECT_THAT(tr.executeModel, Each(1));
}

INSTANTIATE_TEST_SUITE_P(
    Models, SmoothingTest,
    testing::Values(SmoothingCase{"Gamma", {.taxa = 12, .patterns = 300}},
                    SmoothingCase{"Cat", {.taxa = 12, .patterns = 300, .rateHetModel = CAT}},
                    SmoothingCase{"ASetForEachPartition",
                                  {.taxa = 12,
                                   .dataTypes = {DNA_DATA, BINARY_DATA, DNA_DATA},
                                   .patterns = 300,
                                   .multiBranch = true}}),
    [](const auto& test) { return test.param.name; });

// A taxon without data doesn't change how well the others can fit.
TEST(GeneSmoothingTest, TreesOfGenesFitAsWellAsTheFullTree) {
  OneThread threads;
  ExampleSettings settings{.taxa = 7,
                           .dataTypes = {DNA_DATA, DNA_DATA},
                           .patterns = 200,
                           .multiBranch = true,
                           .missingTaxon = 4};
  treeInstance full = MakeExampleTree(threads, settings);
  evaluateGenericInitrav(full, full.start);
  treeEvaluate(full, 2.0);

  settings.multiGene = true;
  treeInstance genes = MakeExampleTree(threads, settings);
  // The gene trees have to be linked up before the first evaluation, which already walks them.
  makeMissingData(genes);
  setupPointerMesh(genes);
  evaluateGenericInitrav(genes, genes.start);
  treeEvaluate(genes, 2.0);
  EXPECT_NEAR(genes.likelihood, full.likelihood, 1e-3);

  const nodeptr p = genes.startVector[1]->backs[1];
  const double before = p->z[1];
  // Both ends of a branch hold its value and have to agree; in a gene's tree the other end is
  // found through `backs`.
  p->z[1] = p->backs[1]->z[1] = 0.5;
  EXPECT_TRUE(localSmoothMulti(genes, p, 32, 1));
  EXPECT_NEAR(p->z[1], before, 1e-3);
}

TEST(LocalSmoothTest, MovesTheThreeBranchesOfANode) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 8, .patterns = 100});
  evaluateGenericInitrav(tr, tr.start);
  const std::vector<double> before = tr.storage.z;
  // The start node is a tip, which has no three branches to smooth, so nothing may change.
  EXPECT_FALSE(localSmooth(tr, tr.start, 10));
  EXPECT_EQ(tr.storage.z, before);

  // Inner nodes follow the tips: with 8 taxa they begin at 9, and this is number 10.
  const nodeptr p = tr.nodep[tr.mxtips + 2];
  EXPECT_TRUE(localSmooth(tr, p, 32));
  int changed = 0;
  for (std::size_t i = 0; i < before.size(); ++i) changed += tr.storage.z[i] != before[i];
  EXPECT_EQ(changed, 6);  // both ends of each
  // Taken at p, where the changed branches meet.
  const double score = evaluateGeneric(tr, p);
  for (const nodeptr end : {p, p->next, p->next->next}) {
    const double best = *end->z;
    // A step of 1% either way must lower the score, so each length is at a maximum and not just on
    // a slope. The best value is put back before the next branch is tried.
    for (const double factor : {0.99, 1.01}) {
      *end->z = *end->back->z = best * factor;
      // The length was written directly, so all vectors are computed anew.
      EXPECT_LT(evaluateGenericInitrav(tr, tr.start), score);
    }
    *end->z = *end->back->z = best;
  }
}

}  // namespace
}  // namespace tarpan
