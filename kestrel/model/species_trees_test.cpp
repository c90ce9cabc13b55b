/*
 * Runs small analyses of five sequences from three species and checks the species trees and
 * densities that they lead to. Most tests set up the analysis through Start, then rescale trees or
 * call the density functions directly on the state of chain 0.
 */
#include "kestrel/model/species_trees.hpp"

#include <gmock/gmock.h>

#include "kestrel/model/clock_rate_start.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/clock_trees.hpp"

namespace kestrel {
namespace {

class SpeciesTreesTest : public KestrelTest {
 protected:
  // Commands in `more` run after the common ones, so they can override them. The two genes have
  // two sites each and, being unlinked, a tree of their own.
  void Start(const std::string& more = "") {
    ASSERT_EQ(Execute(DataBlock({"a1 ACGT", "b1 ACGA", "a2 ACCA", "c1 TCCA", "b2 TCCG"}) +
                      "speciespartition species = A: a1 a2, B: b1 b2, C: c1;"
                      "set speciespartition=species;"
                      "partition genes = 2: 1-2, 3-4; set partition=genes;"
                      "unlink topology=(all) brlens=(all);"
                      "prset topologypr=speciestree brlenspr=clock:speciestreecoalescence;" +
                      more),
              NO_ERROR)
        << printed;
  }
  static const Param& Parameter() { return *modelSettings[0].speciesTreeParam; }
  static BinaryTree& SpeciesTree(int chain = 0) { return GetTree(Parameter(), chain, 0); }
  static void Scale(BinaryTree& tree, KesFlt factor) {
    // Depths are changed first because the branch lengths are then set anew from them.
    for (TreeNode* node : tree.allDownPass) node->nodeDepth *= factor;
    SetClockBrlens(tree);
  }
};

TEST_F(SpeciesTreesTest, StartTreesLieBelowAllGeneTrees) {
  // Deleting a taxon makes tip indices differ from taxon numbers, which puts the lookup of species
  // to the test.
  Start("prset clockratepr=normal(0.01,0.005); delete 1;");
  for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
    EXPECT_TRUE(IsSpeciesTreeConsistent(SpeciesTree(chain), {chain, 0}));
    EXPECT_GT(LnSpeciesTreeProb({chain, 0}), kLnZero);
    // A slower clock lowers the gene trees.
    ASSERT_EQ(UpdateClockRate(chain, 0.001), NO_ERROR) << printed;
    EXPECT_TRUE(IsSpeciesTreeConsistent(SpeciesTree(chain), {chain, 0}));
  }
}

// A run isn't possible then, but the trees are whole.
TEST_F(SpeciesTreesTest, MayHoldTheSecondGeneOnly) {
  Start("prset applyto=(1) topologypr=uniform;");
  // Three tips, two interior nodes and the root.
  EXPECT_EQ(GetTree(*FindSpeciesTree(), 0, 0).allDownPass.size(), 6U);
  ASSERT_EQ(Execute("showmcmctrees;"), NO_ERROR) << printed;
}

TEST_F(SpeciesTreesTest, OneSpeciesMakesNoTree) {
  Start(
      "speciespartition one = A: 1-5; set speciespartition=one nowarnings=yes;"
      "prset topologypr=speciestree brlenspr=clock:speciestreecoalescence;");
  EXPECT_EQ(Execute("mcmc ngen=10;"), ERROR);
  EXPECT_THAT(printed, testing::HasSubstr("more than one species"));
}

TEST_F(SpeciesTreesTest, GeneTreesHaveNoDensityAboveTheirSpeciesTree) {
  Start();
  // Start trees are fitted at 0.9 times the smallest gene tree depths, so doubling puts them above
  // at 1.8 times.
  Scale(SpeciesTree(), 2.0);
  EXPECT_EQ(LnSpeciesTreeProb({0, 0}), kLnZero);
  testing::internal::CaptureStdout();
  EXPECT_FALSE(IsSpeciesTreeConsistent(SpeciesTree(), {0, 0}));
  EXPECT_NE(testing::internal::GetCapturedStdout(), "");  // shows it
}

TEST_F(SpeciesTreesTest, DensitiesAreThoseOfAges) {
  Start();
  BinaryTree& geneTree = GetTree(*Parameter().subParams[0], 0, 0);
  // One size for each node except the root, by index: three tips and two interior nodes.
  const std::vector<KesFlt> sizes = {0.1, 0.2, 0.3, 0.4, 0.5};
  const KesFlt lnDensity = LnPriorProbGeneTree(geneTree, SpeciesTree(), sizes, 1.0);
  Scale(geneTree, 0.01);
  Scale(SpeciesTree(), 0.01);
  // Depths and clock rate shrink by the same factor, so the ages, and with them the density, stay
  // the same.
  EXPECT_NEAR(LnPriorProbGeneTree(geneTree, SpeciesTree(), sizes, 0.01), lnDensity, 1e-9);
}

TEST_F(SpeciesTreesTest, EachGeneHasItsPloidy) {
  Start("lset applyto=(2) ploidy=haploid;");
  const auto density = [](int gene, KesFlt size) {
    const std::vector<KesFlt> sizes = {size};
    return LnPriorProbGeneTree(GetTree(*Parameter().subParams[gene], 0, 0), SpeciesTree(), sizes,
                               1.0);
  };
  const KesFlt haploid = density(1, 0.2);
  EXPECT_NE(haploid, density(1, 0.1));
  // The ploidy is read at each call, so the change takes effect without a new setup.
  modelParams[1].ploidy = "Diploid";
  EXPECT_DOUBLE_EQ(density(1, 0.1), haploid);  // 4 * 0.1 = 2 * 0.2
}

TEST_F(SpeciesTreesTest, GroupsJoinAtTheSmallestDepthBetweenThem) {
  Start();
  GetSpeciesTreeFromMinDepths(SpeciesTree(), {3.0, 2.0, 1.0});  // AB, AC, BC
  // B and C join at 1, then A at 2, the smaller of its two depths; the 3 of AB is not used.
  EXPECT_EQ(GetDepthMatrix(SpeciesTree()), (PairDepths{2.0, 2.0, 1.0}));
  // The top node has a gap of min(3.5 - 2, 2.5 - 2) = 0.5 and the lower one 0, which makes 0.25 on
  // average.
  EXPECT_EQ(GetMeanDist(SpeciesTree(), {3.5, 2.5, 1.0}), 0.25);
  // Of equal depths one gives way.
  GetSpeciesTreeFromMinDepths(SpeciesTree(), {1.0, 1.0, 1.0});
  // The lower of the tied nodes has moved down, so all branches but those of the root and the top
  // node have a length.
  for (const TreeNode* node : SpeciesTree().allDownPass) {
    const bool hasBranch = node->anc != nullptr && node->anc->anc != nullptr;
    EXPECT_EQ(node->length > 0.0, hasBranch);
  }
}

}  // namespace
}  // namespace kestrel
