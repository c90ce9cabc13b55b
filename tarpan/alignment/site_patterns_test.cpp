/*
 * Checks how columns become weighted patterns: their order and weights, the way back to columns,
 * and the partitions and states that result. The main test computes the expected patterns
 * separately with a sorted map, and the others use alignments small enough to trace by hand.
 * makeweights uses up the rows, so whatever is expected from them has to be computed before it is
 * called.
 */
#include "tarpan/alignment/site_patterns.hpp"

#include <map>
#include <random>

#include <gmock/gmock.h>

#include "tarpan/alignment/testing/alignment_test.hpp"

namespace tarpan {
namespace {

using testing::_;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Columns as texts, in the order in which patterns come, with their weights.
using Columns = std::map<std::pair<int, std::string>, int>;

Columns CountColumns(const treeInstance& tr) {
  Columns columns;
  for (int column = 1; column <= tr.rdta.sites; ++column) {
    std::string codes;
    for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
      codes += static_cast<char>(tr.rdta.y[taxon][column]);
    }
    const int weight = tr.rdta.columnWeight[column];
    // The test comes before the lookup, because operator[] would add an entry for a column without
    // weight, and no pattern matches that.
    if (weight > 0) columns[{tr.columnPartition[column], codes}] += weight;
  }
  return columns;
}

std::string PatternCodes(const treeInstance& tr, int pattern) {
  std::string codes;
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    codes += static_cast<char>(tr.cdta.tipPatterns[taxon][pattern]);
  }
  return codes;
}

TEST_F(AlignmentTest, CompressesColumnsWithinTheirPartitions) {
  // The fixed seed gives the same data on each run. Weights are 0, 1 or 2, so columns without
  // weight occur too.
  std::minstd_rand random(1);
  std::string text = "5 400\n", weights;
  for (const char* name : {"a ", "\nb ", "\nc ", "\nd ", "\ne "}) {
    text += name;
    for (int column = 0; column < 400; ++column) text += "ACG-"[random() % 4];
  }
  for (int column = 0; column < 400; ++column) weights += std::to_string(random() % 3) + " ";
  // Odd columns belong to a and even ones to b, so sorting has to pull the two apart. Equal
  // columns from different partitions must stay two patterns.
  GivePartitions("DNA, a = 1-400\\2\nDNA, b = 2-400\\2");
  GiveWeights(weights);
  ReadAlignment(text);
  const Columns expected = CountColumns(tr_);
  makeweights(adef_, tr_);

  ASSERT_EQ(tr_.cdta.endsite, expected.size());
  int pattern = 0;
  // The map iterates by partition and then by codes, which is the order that the patterns must
  // have.
  for (const auto& [column, weight] : expected) {
    EXPECT_EQ(tr_.cdta.patternPartition[pattern], column.first);
    EXPECT_EQ(PatternCodes(tr_, pattern), column.second);
    EXPECT_EQ(tr_.cdta.patternWeight[pattern], weight);
    EXPECT_EQ(tr_.columnPartition[tr_.cdta.patternColumn[pattern]], column.first);
    ++pattern;
  }
  EXPECT_EQ(tr_.partitionData[0].upper, tr_.partitionData[1].lower);
  // The patterns on both sides of the border show that upper is exclusive and that no pattern
  // falls between the partitions.
  EXPECT_EQ(tr_.cdta.patternPartition[tr_.partitionData[1].lower - 1], 0);
  EXPECT_EQ(tr_.cdta.patternPartition[tr_.partitionData[1].lower], 1);
  EXPECT_EQ(tr_.partitionData[1].upper, tr_.cdta.endsite);
}

TEST_F(AlignmentTest, KeepsColumnsApartOnRequest) {
  adef_.compressPatterns = false;
  GivePartitions("DNA, a = 1-5\\2\nDNA, b = 2,4");
  GiveWeights("1 1 0 2 1");
  ReadAlignment("4 5\na AAAAA\nb AAAAA\nc AAAAA\nd AAAAA\n");
  makeweights(adef_, tr_);
  // Partition a has columns 1, 3 and 5, and b has 2 and 4. Column 3 has no weight and makes no
  // pattern, so the patterns 0 to 3 stand for columns 1, 5, 2, 4, and column 3 gets -1 below.
  EXPECT_THAT(tr_.cdta.patternColumn, ElementsAre(1, 5, 2, 4));
  EXPECT_THAT(tr_.cdta.patternWeight, ElementsAre(1, 1, 1, 2));
  EXPECT_THAT(tr_.cdta.columnPattern, IsEmpty());
  EXPECT_THAT(PatternsInFile(tr_), ElementsAre(0, 2, -1, 3, 1));
}

TEST_F(AlignmentTest, ListsThePatternOfEachColumnWithWeight) {
  adef_.mode = SITE_LIKELIHOODS;
  GiveWeights("1 1 0 1 0");
  ReadAlignment("4 5\na CACAT\nb AAAAA\nc AAAAA\nd AAAAA\n");
  makeweights(adef_, tr_);
  // Taxon a sorts the columns into A (2, 4), C (1, 3) and T (5). Column 3 has no weight and is
  // missing from the list although its group is a pattern, and T makes no pattern at all.
  EXPECT_THAT(tr_.cdta.sortedColumn, ElementsAre(2, 4, 1));
  EXPECT_THAT(tr_.cdta.columnPattern, ElementsAre(0, 0, 1));
}

TEST_F(AlignmentTest, DropsPartitionsWithoutData) {
  GivePartitions("DNA, a = 1\nWAG, b = 2\nBIN, c = 3");
  GiveWeights("1 0 2");
  ReadAlignment("4 3\na AA0\nb AA0\nc AA0\nd AA1\n");
  makeweights(adef_, tr_);
  ASSERT_EQ(tr_.NumberOfModels(), 2);
  EXPECT_EQ(tr_.partitionData[1].partitionName, "c");
  EXPECT_EQ(tr_.partitionData[1].states, 2);
  EXPECT_EQ(tr_.partitionData[1].maxTipStates, 4);
  EXPECT_EQ(tr_.partitionData[1].lower, 1);
  EXPECT_THAT(tr_.cdta.patternPartition, ElementsAre(0, 1));
  // Partition b loses its only column to the weight 0, so c moves from number 2 to 1, and column 2
  // belongs to no partition any more.
  EXPECT_THAT(tr_.columnPartition, ElementsAre(_, 0, -1, 1));
  EXPECT_EQ(tr_.perPartitionLH.size(), 2);
}

TEST_F(AlignmentTest, DropsAPartitionWhoseColumnsAllPair) {
  GivePartitions("DNA, a = 1-2\nDNA, b = 3");
  GiveStructure("().");
  adef_.perGeneBranchLengths = true;
  ReadAlignment("4 3\na ATC\nb ATC\nc GCC\nd GCC\n");
  EXPECT_EQ(tr_.numBranches, 2);
  makeweights(adef_, tr_);
  // There are two partitions again, but not the same ones: a lost both columns to the pair, and
  // the partition for pairs was added behind b.
  ASSERT_EQ(tr_.NumberOfModels(), 2);
  EXPECT_EQ(tr_.partitionData[0].partitionName, "b");
  EXPECT_EQ(tr_.partitionData[1].states, 16);
  EXPECT_THAT(tr_.cdta.patternWeight, ElementsAre(1, 1));
}

// states is compared only if the run goes on; an empty message means that it should.
struct StatesCase {
  std::string name, characters;  // of the four taxa
  int multiStateModel, states;
  std::string message;
};
class MultiStateTest : public AlignmentTest, public testing::WithParamInterface<StatesCase> {};

TEST_P(MultiStateTest, CountsTheStatesInUse) {
  const StatesCase& test = GetParam();
  adef_.modelCode = 8;
  tr_.multiStateModel = test.multiStateModel;
  std::string text = "4 1\n";
  for (const char character : test.characters) text += std::string("t ") + character + "\n";
  ReadAlignment(text);
  EXPECT_THAT(OutputOf([&] { makeweights(adef_, tr_); }), HasSubstr(test.message));
  EXPECT_EQ(status_, test.message.empty() ? 0 : -1);
  // After a refusal the number of states was not set to a count, so there is nothing to compare.
  if (status_ != 0) return;
  EXPECT_EQ(tr_.partitionData[0].states, test.states);
}
// "201-" uses the states 0 to 2, whichever taxon has them, and the gap isn't one. "0013" skips 2.
// A single state is enough for MK_MULTI_STATE but not for GTR_MULTI_STATE, and a column of
// question marks has none, which both refuse.
INSTANTIATE_TEST_SUITE_P(
    Data, MultiStateTest,
    testing::Values(StatesCase{"Three", "201-", GTR_MULTI_STATE, 3, ""},
                    StatesCase{"Gap", "0013", GTR_MULTI_STATE, 0, "characters: \n0 1 3 \n"},
                    StatesCase{"OneWithoutRates", "0000", MK_MULTI_STATE, 1, ""},
                    StatesCase{"OneWithRates", "0000", GTR_MULTI_STATE, 0, "uses 1 states"},
                    StatesCase{"None", "????", MK_MULTI_STATE, 0, "uses 0 states"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan
