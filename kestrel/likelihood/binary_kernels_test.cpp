/*
 * Checks that likelihoods corrected for the coding of the data are true probabilities: over all
 * patterns that a coding lets through they must sum to one. Data, partition and model are set up
 * through the program's own commands, SetUpLikelihoods then makes the global engines, and the
 * parts of the model have to be touched before an engine is asked for a value.
 */
#include "kestrel/likelihood/binary_kernels.hpp"

#include <cmath>

#include <gtest/gtest.h>

#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/likelihood/run_preparation.hpp"
#include "kestrel/model/chain_copies.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

struct CodingCase {
  std::string name, type, coding;
  int numPatterns;  // that can be observed
};

class CodedSitesTest : public KestrelTest {
 protected:
  // The engines are global and would otherwise still be there in the next test.
  ~CodedSitesTest() override { divisionEngines.clear(); }
};
class ObservablePatternsTest : public CodedSitesTest,
                               public testing::WithParamInterface<CodingCase> {};

// All patterns of four taxa, each in a division of its own.
TEST_P(ObservablePatternsTest, HaveAProbabilityOfOne) {
  // Read downwards, the characters of the matrix count in binary from 0000 to 1111: the sixth is
  // 0101, or 5.
  std::string partition = "partition each = 16: 1";
  for (int i = 2; i <= 16; ++i) partition += ", " + std::to_string(i);
  ASSERT_EQ(Execute(DataBlock({"ape 0000000011111111", "bat 0000111100001111",
                               "cat 0011001100110011", "dog 0101010101010101"},
                              "datatype=" + GetParam().type) +
                    "begin kestrel; " + partition +
                    "; set partition=each; lset rates=gamma coding=" + GetParam().coding +
                    "; showparams; end;"),
            NO_ERROR)
      << printed;
  chainStates.numLocalChains = 1;
  ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
  // The shorter the branches, the less is left beside the constant patterns.
  for (const KesFlt length : {0.3, 1e-3, 1e-7}) {
    for (TreeNode* node : GetTreeFromIndex(0, 0, 0).allDownPass) node->length = length;
    // The lengths were written straight into the nodes, which tells the engines nothing, so all
    // has to be flagged for computing anew.
    TouchAllPartitions();
    int numPatterns = 0;
    KesFlt sum = 0.0;
    for (int division = 0; division < 16; ++division) {
      // A pattern that the coding rules out leaves its division without characters. For "variable"
      // these are the first and the last, 0000 and 1111.
      if (modelSettings[division].numDivChars == 0) continue;
      ++numPatterns;
      // With one character in a division, its likelihood is the probability of that one pattern.
      sum += std::exp(divisionEngines[division]->LogLike({0, 0}, 0));
    }
    EXPECT_EQ(numPatterns, GetParam().numPatterns);
    EXPECT_NEAR(sum, 1.0, 1e-5) << length;
  }
}
// Four taxa with two states have 2^4 = 16 patterns. Variable coding loses the two constant ones,
// and ruling out only one of them leaves 15. Informative patterns show each state in two taxa:
// there are 6 ways to choose two out of four.
INSTANTIATE_TEST_SUITE_P(
    Codings, ObservablePatternsTest,
    testing::Values(CodingCase{"SitesAll", "restriction", "all", 16},
                    CodingCase{"SitesVariable", "restriction", "variable", 14},
                    CodingCase{"SitesNotAllAbsent", "restriction", "noabsencesites", 15},
                    CodingCase{"SitesNotAllPresent", "restriction", "nopresencesites", 15},
                    CodingCase{"SitesInformative", "restriction", "informative", 6},
                    CodingCase{"StandardVariable", "standard", "variable", 14},
                    CodingCase{"StandardInformative", "standard", "informative", 6}),
    [](const auto& test) { return test.param.name; });

// Informative needs two taxa of each state, so at least four taxa. No character is left, and the
// logarithm of an empty product is exactly 0.
TEST_F(CodedSitesTest, ThreeTaxaShowNothingInformative) {
  ASSERT_EQ(Execute(DataBlock({"ape 001", "bat 011", "cat 100"}, "datatype=restriction") +
                    "begin kestrel; lset coding=informative; showparams; end;"),
            NO_ERROR)
      << printed;
  chainStates.numLocalChains = 1;
  ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
  TouchAllPartitions();
  EXPECT_EQ(divisionEngines[0]->LogLike({0, 0}, 0), 0.0);
}

}  // namespace
}  // namespace kestrel
