/*
 * Runs BuildParsTrees on a small data set read through the program's own commands. The sites are
 * chosen so that one topology explains each with a single change, which makes the smallest length
 * known in advance. An independent count checks the trees of all chains under several models, and
 * a constrained topology must come out untouched.
 */
#include "kestrel/likelihood/parsimony_start_trees.hpp"

#include <gmock/gmock.h>

#include "kestrel/likelihood/parsimony.hpp"
#include "kestrel/likelihood/site_weights.hpp"
#include "kestrel/likelihood/testing/textbook_parsimony.hpp"
#include "kestrel/likelihood/tip_states.hpp"
#include "kestrel/model/tree_consistency.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {
namespace {

class ParsimonyStartTreesTest : public KestrelTest,
                                public testing::WithParamInterface<const char*> {
 protected:
  // The sets outlive a test unless freed, as they are global.
  ~ParsimonyStartTreesTest() override { FreeParsSets(); }

  // Each site separates some taxa from the others, and all fit on one tree.
  void Prepare(const std::string& settings) {
    // The sites split the taxa in a nested way: a, ab, abc, abcd, abcde and abcdef each stand
    // against the rest. That makes six different patterns, and six changes on the best tree.
    ASSERT_EQ(Execute(DataBlock({"a AAAAAA", "b AAAAAC", "c AAAACC", "d AAACCC", "e CAACCC",
                                 "f CCACCC", "g CCCCCC", "h CCCCCC"}) +
                      "begin kestrel; " + settings + "; end;"),
              NO_ERROR)
        << printed;
    // This setting makes InitParsSets fill the sets even if no parsimony move is in use. The site
    // weights must be there first, because the sets take them in.
    chainParams.startTree = "Parsimony";
    ASSERT_EQ(FillNumSitesOfPat(), NO_ERROR);
    InitParsSets();
  }

  static std::vector<std::string> TreesOfAllChains() {
    std::vector<std::string> trees;
    for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
      trees.push_back(TextOf(GetTreeFromIndex(0, chain, 0)));
    }
    return trees;
  }
};

int NumChanges(const BinaryTree& tree) {
  int changes = 0;
  for (int i = 0; i < modelSettings[0].numCompChars; ++i) {
    std::vector<std::uint64_t> tips;
    for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) {
      tips.push_back(TipStates(modelSettings[0], taxon, i));
    }
    // Weights are left out, which is right here as no two sites share a pattern.
    changes += TextbookParsimony(tips).Length(tree);
  }
  return changes;
}

TEST_P(ParsimonyStartTreesTest, NeedTheFewestChanges) {
  Prepare(GetParam());
  Seed seed = 1;
  ASSERT_EQ(BuildParsTrees(seed), NO_ERROR);
  ASSERT_EQ(chainStates.numGlobalChains, 8);
  for (int chain = 0; chain < 8; ++chain) {
    EXPECT_EQ(NumChanges(GetTreeFromIndex(0, chain, 0)), 6);
    // A new topology also touches the trees with branch lengths, so all parameters are checked and
    // not just the topology.
    for (const Param& param : params) EXPECT_TRUE(IsTreeConsistent(param, {chain, 0}));
  }
}

INSTANTIATE_TEST_SUITE_P(Models, ParsimonyStartTreesTest,
                         testing::Values("prset brlenspr=unconstrained:exp(10)",
                                         "prset brlenspr=clock:uniform", "lset parsmodel=yes"));

TEST_F(ParsimonyStartTreesTest, LeaveConstrainedTreesAlone) {
  Prepare("constraint c = 1 5; prset topologypr=constraints(c)");
  const std::vector<std::string> before = TreesOfAllChains();
  Seed seed = 1;
  testing::internal::CaptureStdout();
  EXPECT_EQ(BuildParsTrees(seed), NO_ERROR);
  // One message for all chains, since the build returns at the first constrained tree.
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Tree Tau is constrained and parsimony-based starting trees are not implemented "
            "for constrained trees (yet)\n");
  EXPECT_EQ(TreesOfAllChains(), before);
}

}  // namespace
}  // namespace kestrel
