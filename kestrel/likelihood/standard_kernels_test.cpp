/*
 * Compares the likelihoods and site reports of standard characters with a slow, direct
 * computation. Start sends a small data set through the program's own commands, fixes rates and
 * branch lengths, and prepares the engines. The helpers then work out the same values per
 * character with TextbookPruning, reading frequencies and rates from the program's current
 * parameters, so both sides use the same model. Every test has to call Start before it uses them.
 */
#include "kestrel/likelihood/standard_kernels.hpp"

#include <algorithm>
#include <array>
#include <cmath>

#include <gmock/gmock.h>

#include "kestrel/likelihood/log_likelihood.hpp"
#include "kestrel/likelihood/run_preparation.hpp"
#include "kestrel/likelihood/testing/likelihood_test.hpp"
#include "kestrel/model/chain_copies.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"

namespace kestrel {
namespace {

struct StandardCase {
  std::string name, commands;
  int leftOut;  // patterns that the coding can't contain
};

// What a likelihood takes for known.
struct Given {
  // -1 matches no node, so nothing is forced.
  int node = -1;
  int state = 0;
  int category = -1;  // of rates
};

// Each case runs the same data under other commands. The Likelihood overloads build on each other:
// the one for a character turns its entries into state sets and picks the frequencies, and the one
// for a pattern averages over the rates.
class StandardKernelsTest : public KestrelTest, public testing::WithParamInterface<StandardCase> {
 protected:
  static constexpr int kTaxa = 5;

  ~StandardKernelsTest() override { divisionEngines.clear(); }

  void Start() {
    ASSERT_EQ(
        Execute(DataBlock({"ape 000000", "bat 000110", "cat 1110?1", "dog 112111", "eel 122201"},
                          "datatype=standard missing=? gap=-") +
                "begin kestrel; constraint de = dog eel; prset topologypr=constraints(de); "
                "report siterates=yes ancstates=yes; lset rates=gamma ngammacat=3; " +
                GetParam().commands + " showparams; end;"),
        NO_ERROR)
        << printed;
    chainStates.numLocalChains = 1;
    // Set by hand so that the expected values don't hang on how rates follow from a shape. Their
    // mean is 1.
    std::ranges::copy(std::array{0.2, 0.8, 2.0},
                      GetParamSubVals(*modelSettings[0].shape, 0, 0).begin());
    BinaryTree& tree = GetTreeFromIndex(0, 0, 0);
    // Each node gets a length of its own, such as 0.2 for index 3, so that mixed-up branches show.
    for (TreeNode* node : tree.allDownPass) node->length = 0.05 * (1 + node->index);
    ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
    TouchAllPartitions();
  }

  static const BinaryTree& Tree() { return GetTreeFromIndex(0, 0, 0); }

  // With these frequencies, averaged over the rates.
  static KesFlt Likelihood(const SitePattern& site, const Frequencies& pi, int ordering,
                           const Given& given) {
    const DoubleMatrix q = Rates(pi, [ordering](int i, int j) {
      // Ordered characters can only move to a neighbouring state: 0 to 2 has rate 0 and must pass
      // through 1.
      return ordering == ORDERED && std::abs(i - j) != 1 ? 0.0 : 1.0;
    });
    TextbookModel model = {{}, {}, pi};
    const std::span<const KesFlt> rates = GetParamSubVals(*modelSettings[0].shape, 0, 0);
    for (int i = 0; i < static_cast<int>(rates.size()); ++i) {
      // A given category leaves the others out but keeps its share of 1/3. The result is thus the
      // joint probability with that category, and dividing by the whole likelihood gives the
      // posterior one.
      if (given.category >= 0 && given.category != i) continue;
      model.rates.push_back(Times(q, rates[i]));
      model.shares.push_back(1.0 / static_cast<KesFlt>(rates.size()));
    }
    TextbookPruning pruning(model, static_cast<int>(pi.size()));
    pruning.Force(given.node, given.state);
    return std::exp(pruning.LnLikelihood(Tree(), site));
  }

  static KesFlt BinaryLikelihood(const SitePattern& site, const Given& given = {}) {
    const std::span<const KesFlt> freqs = GetParamStdStateFreqs(*modelSettings[0].stateFreq, 0, 0);
    const int categories = modelSettings[0].numBetaCats;
    KesFlt sum = 0.0;
    for (int k = 0; k < categories; ++k) {
      // Each beta category has its own pair of frequencies, at 2k and 2k + 1, and all count
      // equally.
      sum += Likelihood(site, {freqs[2 * k], freqs[2 * k + 1]}, UNORDERED, given) / categories;
    }
    return sum;
  }

  static KesFlt Likelihood(int character, const Given& given = {}) {
    const CharInfo& info = characters.charInfo[character];
    SitePattern site;
    for (int taxon = 0; taxon < kTaxa; ++taxon) {
      const int entry = characters.Entry(taxon, character);
      // Missing data allow every state of the character: with three states the set is 7.
      site.push_back(entry == MISSING ? (1 << info.numStates) - 1 : entry);
    }
    if (info.numStates == 2) return BinaryLikelihood(site, given);
    Frequencies pi(info.numStates, 1.0 / info.numStates);
    const Param& param = *modelSettings[0].stateFreq;
    // Without equal frequencies each multistate character has its own place in the parameter's
    // values, found through its compressed position.
    if (param.paramId != kSymDirEqual) {
      const int at = modelSettings[0].stdCharacters[compressedData.compCharPos[character]].bsIndex;
      const auto row = GetParamStdStateFreqs(param, 0, 0).subspan(at, info.numStates);
      pi.assign(row.begin(), row.end());
    }
    return Likelihood(site, pi, info.ordering, given);
  }

  // Both constant patterns, then those in which one taxon differs.
  static KesFlt LeftOut(int count) {
    KesFlt sum = 0.0;
    for (int i = 0; i < count; ++i) {
      // Even i start from all taxa in the first state, odd i from all in the second.
      SitePattern site(kTaxa, i % 2 == 0 ? 1 : 2);
      // From i = 2 on, taxon i / 2 - 1 gets the other state. With 12 patterns i runs to 11, which
      // reaches the last of the five taxa.
      if (i >= 2) site[i / 2 - 1] = i % 2 == 0 ? 2 : 1;
      sum += BinaryLikelihood(site);
    }
    return sum;
  }
};

TEST_P(StandardKernelsTest, AgreesWithTheTextbook) {
  Start();
  KesFlt expected = 0.0;
  for (int character = 0; character < characters.numChar; ++character) {
    expected += std::log(Likelihood(character));
  }
  // Given that a character can be seen at all, its likelihood is divided by 1 minus the
  // probability of the patterns left out, once per character.
  expected -= characters.numChar * std::log(1.0 - LeftOut(GetParam().leftOut));
  EXPECT_NEAR(LogLike({0, 0}, 0), expected, 2e-5);
}

TEST_P(StandardKernelsTest, ReportsAgreeWithTheTextbook) {
  Start();
  // The reports below are taken from an evaluated and accepted state.
  LogLike({0, 0}, 0);
  AcceptLikelihoods();
  // The constraint on dog and eel is there to give the tree such a node, the one whose ancestral
  // states are compared.
  const auto locked = std::ranges::find_if(Tree().intDownPass, &TreeNode::isLocked);
  ASSERT_NE(locked, Tree().intDownPass.end());
  std::vector<KesFlt> rates;
  std::vector<KesFlt> states;
  for (int character = 0; character < characters.numChar; ++character) {
    const KesFlt whole = Likelihood(character);
    rates.push_back(0.0);
    for (int i = 0; i < 3; ++i) {
      // The posterior mean of the rate: each category's rate times its share in the likelihood of
      // the character.
      rates.back() += GetParamSubVals(*modelSettings[0].shape, 0, 0)[i] *
                      Likelihood(character, {.category = i}) / whole;
    }
    for (int state = 0; state < characters.charInfo[character].numStates; ++state) {
      const Given given = {.node = (*locked)->index, .state = state};
      // Forcing the node into one state gives the joint probability, so the values of a character
      // sum to 1 over its states.
      states.push_back(Likelihood(character, given) / whole);
    }
  }
  std::vector<KesFlt> reported;
  divisionEngines[0]->AddReportValues(SiteReport::kSiteRates, {0, 0}, reported);
  EXPECT_THAT(reported, testing::Pointwise(testing::DoubleNear(1e-5), rates));
  reported.clear();
  divisionEngines[0]->AddReportValues(SiteReport::kAncStates, {0, 0}, reported);
  EXPECT_THAT(reported, testing::Pointwise(testing::DoubleNear(1e-5), states));
}

// For informative coding the constant patterns (2) and those with one deviating taxon (2 * 5) are
// left out. The ordered cases cover both equal and beta-distributed frequencies.
INSTANTIATE_TEST_SUITE_P(
    Codings, StandardKernelsTest,
    testing::Values(StandardCase{"All", "lset coding=all;", 0},
                    StandardCase{"Variable", "lset coding=variable;", 2},
                    StandardCase{"Informative", "lset coding=informative;", 2 + 2 * 5},
                    StandardCase{"Ordered", "lset coding=variable; ctype ordered: 1 3 4;", 2},
                    StandardCase{"BetaCategories",
                                 "lset coding=informative nbetacat=4; ctype ordered: 2 3; "
                                 "prset symdirihyperpr=fixed(0.7);",
                                 2 + 2 * 5}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
