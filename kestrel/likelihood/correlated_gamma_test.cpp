/*
 * Checks the forward algorithm of the correlated gamma engine against a plain sum over all
 * assignments of rate categories to sites. Each case runs commands on a small matrix and lists by
 * hand the sites and distances that should follow from them. The test then overwrites the rates
 * and the transition matrix, builds the engines and compares the first one with the recursive Sum,
 * which takes each site's likelihood from a textbook pruning. A second test compares divisions
 * that share a correlation with divisions that each have their own.
 */
#include "kestrel/likelihood/correlated_gamma.hpp"

#include <cmath>

#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/likelihood/log_likelihood.hpp"
#include "kestrel/likelihood/run_preparation.hpp"
#include "kestrel/likelihood/testing/likelihood_test.hpp"
#include "kestrel/likelihood/tip_states.hpp"
#include "kestrel/model/chain_copies.hpp"
#include "kestrel/numerics/discrete_gamma.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"

namespace kestrel {
namespace {

struct HiddenSite {
  int character;  // from 1
  int distance;   // to the site before it, 0 when its rate doesn't depend on that one
};

struct CorrelationCase {
  std::string name, commands;
  std::vector<HiddenSite> sites;
};

class CorrelatedGammaTest : public KestrelTest,
                            public testing::WithParamInterface<CorrelationCase> {
 protected:
  // The engines are global and refer to the model settings, so they go before the destructor of
  // the base class runs.
  ~CorrelatedGammaTest() override { divisionEngines.clear(); }

  // All rates of substitution and all frequencies are equal.
  static KesFlt Likelihood(int character, KesFlt rate) {
    const int division = characters.DivisionOf(character);
    const ModelInfo& info = modelSettings[division];
    const int n = info.numModelStates;
    const Frequencies pi(n, 1.0 / n);
    // The rate of the category scales the whole matrix, so all branches of the tree run at that
    // rate.
    const DoubleMatrix q = Times(Rates(pi, [](int, int) { return 1.0; }), rate);
    SitePattern site;
    for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) {
      const int pattern = compressedData.compCharPos[character] - info.firstCompChar;
      site.push_back(TipStates(info, taxon, pattern));
    }
    return std::exp(
        TextbookPruning({{q}, {1.0}, pi}, n).LnLikelihood(GetTreeFromIndex(0, 0, 0), site));
  }

  // Sums over the categories of this site and of all after it.
  static KesFlt Sum(const std::vector<HiddenSite>& sites, std::size_t i, int before) {
    if (i == sites.size()) return 1.0;
    const std::span<const KesFlt> rates = GetParamSubVals(*modelSettings[0].shape, 0, 0);
    DoubleMatrix next(2);
    std::ranges::copy(GetParamSubVals(*modelSettings[0].correlation, 0, 0),
                      next.Elements().begin());
    DoubleMatrix probabilities(2);
    SetToIdentity(probabilities);
    // A distance of 4 multiplies the identity four times by the matrix of one step. The copy is
    // needed because the product is written over its own factor.
    for (int step = 0; step < sites[i].distance; ++step) {
      const DoubleMatrix steps = probabilities;
      MultiplyMatrices(steps, next, probabilities);
    }
    KesFlt sum = 0.0;
    for (int category = 0; category < 2; ++category) {
      // `before` has no effect at distance 0, where both categories are equally likely. The first
      // call can therefore pass any category.
      const KesFlt probability = sites[i].distance == 0 ? 0.5 : probabilities[before][category];
      sum += probability * Likelihood(sites[i].character - 1, rates[category]) *
             Sum(sites, i + 1, category);
    }
    return sum;
  }
};

TEST_P(CorrelatedGammaTest, SumsOverAllHiddenRates) {
  ASSERT_EQ(
      Execute(DataBlock({"ape ACGATGTTA", "bat ACGTTGTTC", "cat ACATTGGTA", "dog GCATTGGTC"}) +
              "begin kestrel; " + GetParam().commands + " showparams; end;"),
      NO_ERROR)
      << printed;
  // Must come before SetUpLikelihoods, since engines make one slot for each local chain when they
  // are built.
  chainStates.numLocalChains = 1;
  const Param& correlation = *modelSettings[0].correlation;
  AutodGamma(GetParamSubVals(correlation, 0, 0), 0.6, 2);
  // The two rates average 1 and lie far apart, so a wrong category or distance shows in the
  // result.
  std::ranges::copy(std::array{0.2, 1.8}, GetParamSubVals(*modelSettings[0].shape, 0, 0).begin());
  ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
  TouchAllPartitions();
  EXPECT_NEAR(divisionEngines[0]->LogLike({0, 0}, 0), std::log(Sum(GetParam().sites, 0, 0)), 1e-5);
}

using SharedCorrelationTest = KestrelTest;

// One correlation then has to serve matrices of 2 * 2 and 5 * 5 values, and each engine must find
// its own among them. As the correlation is fixed at 0.6, unlinking it may not change the
// likelihood.
TEST_F(SharedCorrelationTest, DivisionsMayHaveDifferentNumbersOfCategories) {
  ASSERT_EQ(
      Execute(DataBlock({"ape ACGATGTTA", "bat ACGTTGTTC", "cat ACATTGGTA", "dog GCATTGGTC"}) +
              "begin kestrel; partition genes = 2: 1-5, 6-9; set partition=genes; "
              "lset applyto=(1) rates=adgamma ngammacat=2; "
              "lset applyto=(2) rates=adgamma ngammacat=5; "
              "prset ratecorrpr=fixed(0.6) shapepr=fixed(0.5); end;"),
      NO_ERROR)
      << printed;
  // Builds the engines anew for each call and frees them at the end, because the command can
  // change which parameters the divisions use. The data and settings carry over from one call to
  // the next, so the shared case has to run first.
  const auto lnL = [this](const char* command) {
    settings.globalSeed = 5;  // for the same start tree
    EXPECT_EQ(Execute(std::string(command) + " showparams;"), NO_ERROR) << printed;
    chainStates.numLocalChains = 1;
    EXPECT_EQ(SetUpLikelihoods(), NO_ERROR);
    TouchAllPartitions();
    const KesFlt result = LogLike({0, 0}, 0);
    FreeLikelihoods();
    return result;
  };
  const KesFlt shared = lnL("");
  EXPECT_NEAR(lnL("unlink correlation=(all);"), shared, 1e-5);
}

// Distances follow the matrix, not the list of sites. In GapsAndBreaks, 3 is 1 away from the
// excluded 2, 8 is 4 away from 4, and the break after 8 makes 9 independent. In
// BreakInAnotherDivision, 7 is 2 away from 5 as 6 belongs to the other division, yet the break
// after 3 still counts for 4. TranslatedCodons turns 9 characters into 3 sites that are 1 apart.
INSTANTIATE_TEST_SUITE_P(
    Models, CorrelatedGammaTest,
    testing::Values(
        CorrelationCase{"GapsAndBreaks",
                        "partition genes = 2: 1-4 8-9, 5-7; set partition=genes; exclude 2; "
                        "databreaks 8; lset applyto=(1) rates=adgamma ngammacat=2;",
                        {{1, 0}, {3, 1}, {4, 1}, {8, 4}, {9, 0}}},
        CorrelationCase{"BreakInFrontOfAnExcludedCharacter",
                        "databreaks 3; exclude 4; lset rates=adgamma ngammacat=2;",
                        {{1, 0}, {2, 1}, {3, 1}, {5, 0}, {6, 1}, {7, 1}, {8, 1}, {9, 1}}},
        CorrelationCase{"BreakInAnotherDivision",
                        "partition codons = 2: 1-9\\3 2-9\\3, 3-9\\3; set partition=codons; "
                        "databreaks 3; lset applyto=(1) rates=adgamma ngammacat=2;",
                        {{1, 0}, {2, 1}, {4, 0}, {5, 1}, {7, 2}, {8, 1}}},
        CorrelationCase{"SeveralDivisions",
                        "partition genes = 2: 1-4 8-9, 5-7; set partition=genes; "
                        "lset rates=adgamma ngammacat=2;",
                        {{1, 0}, {2, 1}, {3, 1}, {4, 1}, {5, 1}, {6, 1}, {7, 1}, {8, 1}, {9, 1}}},
        CorrelationCase{"TranslatedCodons",
                        "lset nucmodel=protein rates=adgamma ngammacat=2;",
                        {{1, 0}, {4, 1}, {7, 1}}}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
