/*
 * Checks the final values of DivisionLikelihoods against a direct computation: for each interior
 * node, the share of the likelihood that one state contributes must equal the ratio of the
 * likelihood with the node forced into that state to the unforced one. Both sets of kernels run on
 * the same data, so they are held to the same numbers, on unrooted and rooted trees.
 */
#include "kestrel/likelihood/division_likelihoods.hpp"

#include <cmath>

#include <gmock/gmock.h>

#include "kestrel/likelihood/general_kernels.hpp"
#include "kestrel/likelihood/nucleotide_kernels.hpp"
#include "kestrel/likelihood/testing/engine_test.hpp"

namespace kestrel {
namespace {

class DivisionLikelihoodsTest : public EngineTest {
 protected:
  // The share of the site's likelihood that comes from a state of the node.
  static KesFlt Share(const CondLikes& node, const TextbookModel& model, int site, int state) {
    KesFlt sum = 0.0;
    KesFlt part = 0.0;
    const int states = node.shape.states;
    // Entries run over categories, then states, and each holds kBlockSites sites side by side.
    // With four states, i = 6 is state 2 of category 1. Only the first block is read, so `site`
    // must be below kBlockSites.
    for (int i = 0; i < node.shape.categories * states; ++i) {
      const KesFlt value = model.pi[i % states] * node.values[i * kBlockSites + site];
      sum += value;
      if (i % states == state) part += value;
    }
    return part / sum;
  }
};

TEST_F(DivisionLikelihoodsTest, FinalValuesGiveTheStatesOfEveryNode) {
  const DivisionKernels nucleotides = {CondLikeDown_NUC4, CondLikeRoot_NUC4, Likelihood_NUC4,
                                       TiProbs_Gen, YES};
  const DivisionKernels general = {CondLikeDown_Gen, CondLikeRoot_Gen, Likelihood_Gen, TiProbs_Gen};
  const TextbookModel model = GtrWithGamma();
  for (const bool isRooted : {NO, YES}) {
    const std::vector<SitePattern> sites = SetUp(9, 3, isRooted);
    TextbookPruning pruning(model, 4);
    for (const DivisionKernels& kernels : {nucleotides, general}) {
      DivisionLikelihoods likelihoods(Info(), kernels);
      ASSERT_EQ(likelihoods.Update(State()), NO_ERROR);
      likelihoods.Accept();
      likelihoods.UpdateFinalValues(State());
      for (const TreeNode* node : Tree().intDownPass) {
        pruning.Force(-1, 0);
        const KesFlt whole = pruning.LnLikelihood(Tree(), sites[2]);
        pruning.Force(node->index, 1);
        const KesFlt expected = std::exp(pruning.LnLikelihood(Tree(), sites[2]) - whole);
        EXPECT_NEAR(Share(likelihoods.FinalValues(*node, State())[0], model, 2, 1), expected, 1e-6);
      }
    }
  }
}

}  // namespace
}  // namespace kestrel
