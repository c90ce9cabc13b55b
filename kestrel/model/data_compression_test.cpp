/*
 * Runs small data matrices through SetUpAnalysis and compares the resulting compressed matrix with
 * expected patterns. A test executes a data block first, then changes settings or characters in
 * the global records, and then sets up the analysis, since the changes have to act on data already
 * read but before it is compressed. The parameterized test also walks back from characters to
 * compressed columns, so that a wrong mapping shows even where the weights agree. The tests after
 * it cover continuous data, paired sites and a division left without sites.
 */
#include "kestrel/model/data_compression.hpp"

#include <functional>

#include <gmock/gmock.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The change runs between reading and setup. There is one weight for each expected pattern and one
// pattern number for each character, -1 if the character is excluded.
struct CompressionCase {
  std::string name;
  std::string format;
  std::vector<std::string> rows;
  std::function<void()> change;
  std::vector<CondLikeFlt> weights;
  std::vector<int> patterns;  // of the characters
};

// Sets the field in every division, so a case needn't know how many divisions its format makes.
void ForAll(std::string ModelParams::*field, const char* value) {
  for (ModelParams& model : modelParams) model.*field = value;
}
void Exclude(std::initializer_list<int> list) {
  for (const int character : list) characters.charInfo[character].isExcluded = YES;
}

// The parameter interface is added to the common fixture so that TEST_P and TEST_F can share it;
// GetParam has a value in the former kind only.
class CompressDataTest : public KestrelTest, public testing::WithParamInterface<CompressionCase> {};

TEST_P(CompressDataTest, KeepsEachPatternOnce) {
  ASSERT_EQ(Execute(DataBlock(GetParam().rows, GetParam().format)), NO_ERROR) << printed;
  GetParam().change();
  ASSERT_EQ(SetUpAnalysis(settings.globalSeed), NO_ERROR);
  EXPECT_EQ(compressedData.numSitesOfPat, GetParam().weights);
  EXPECT_EQ(compressedData.compCharPos, GetParam().patterns);
  // The last division must end where the whole matrix ends, in patterns here and in columns below.
  EXPECT_EQ(compressedData.numCompressedChars, modelSettings.back().endCompChar);
  EXPECT_EQ(compressedData.compMatrixRowSize, modelSettings.back().endCompCol);

  for (int c = 0; c < characters.numChar; ++c) {
    const int pattern = compressedData.compCharPos[c];
    // Excluded characters have no column to compare.
    if (pattern < 0) continue;
    const ModelInfo& info = modelSettings[characters.DivisionOf(c)];
    // Patterns are numbered over the whole matrix, so the division's first one is subtracted
    // before scaling to columns. In the codon case, pattern 1 starts at column 3.
    int column = info.firstCompCol + (pattern - info.firstCompChar) * info.colsPerChar;
    // Codons in these cases are consecutive triplets from character 0, so c % 3 is the position
    // within one: character 4 is in column 3 + 1 = 4.
    if (info.colsPerChar == 3) column += c % 3;
    // Compressed rows skip deleted taxa, so they need a counter apart from the taxon's index in
    // the full matrix.
    int localTaxon = 0;
    for (int taxon = 0; taxon < taxa.numTaxa; ++taxon) {
      if (taxa.taxaInfo[taxon].isDeleted) continue;
      EXPECT_EQ(compressedData.Entry(localTaxon++, column), characters.Entry(taxon, c));
    }
  }
}
// Equal columns merge within a division but not across divisions: in DivisionsApart, character 4
// reads AAAA like pattern 0, yet gets pattern 3. Codons merge as whole triplets. With augmented
// data, the two CCN columns stay apart with weight 1 each, while the three columns of A still
// merge to weight 3.
INSTANTIATE_TEST_SUITE_P(
    Data, CompressDataTest,
    testing::Values(CompressionCase{"Nucleotides",
                                    "datatype=dna gap=- missing=?",
                                    {"ape ACGAT", "bat ACGAT", "cat AGGA-", "dog ACGAN"},
                                    [] {},
                                    {2, 1, 1, 1},
                                    {0, 1, 2, 0, 3}},
                    CompressionCase{"WithoutADeletedTaxonAndAnExcludedCharacter",
                                    "datatype=dna",
                                    {"ape ACGCT", "bat ACGCT", "cat AGGCT", "dog ACGCA"},
                                    [] {
                                      // The G of this taxon is what sets character 1 apart from
                                      // character 3; without it both read CCC and share pattern 0
                                      // with weight 2.
                                      taxa.taxaInfo[2].isDeleted = YES;
                                      Exclude({0});
                                    },
                                    {2, 1, 1},
                                    {-1, 0, 1, 0, 2}},
                    CompressionCase{"DivisionsApart",
                                    "datatype=mixed(dna:1-2,protein:3-4,dna:5)",
                                    {"ape AAARA", "bat AARRA", "cat AAARA", "dog AAARA"},
                                    [] {},
                                    {2, 1, 1, 1},
                                    {0, 0, 1, 2, 3}},
                    CompressionCase{
                        "Codons",
                        "datatype=dna",
                        {"ape ACGACTACG", "bat ACGACTACG", "cat ACGACTACG", "dog AAGACTAAG"},
                        [] { ForAll(&ModelParams::nucModel, "Codon"); },
                        {2, 1},
                        {0, 0, 0, 1, 1, 1, 0, 0, 0}},
                    CompressionCase{"AugmentedData",
                                    "datatype=dna",
                                    {"ape ACACA", "bat ACACA", "cat ANANA"},
                                    [] { ForAll(&ModelParams::augmentData, "Yes"); },
                                    {3, 1, 1},
                                    {0, 1, 0, 2, 0}}),
    [](const auto& test) { return test.param.name; });

// Both characters read 1, 2, 3 down the taxa, yet each keeps a pattern of its own.
TEST_F(CompressDataTest, NeverMergesContinuousCharacters) {
  ASSERT_EQ(Execute("begin data;\ndimensions ntax=3 nchar=2;\nformat datatype=continuous;\n"
                    "matrix\nape 1 1\nbat 2 2\ncat 3 3\n;\nend;\n"),
            NO_ERROR)
      << printed;
  EXPECT_THAT(compressedData.numSitesOfPat, ElementsAre(1, 1));
}

TEST_F(CompressDataTest, JoinsPairedSites) {
  ASSERT_EQ(Execute(DataBlock({"ape ACCTAG", "bat ACCTAG", "cat ACCTAG"}, "datatype=rna")),
            NO_ERROR)
      << printed;
  ForAll(&ModelParams::nucModel, "Doublet");
  // Characters c and c + 3 get the same pair number, so partners lie three apart and compression
  // has to bring them together: hence the order 0, 3, 1, 4, 2, 5.
  for (int c = 0; c < 6; ++c) characters.charInfo[c].pairNumber = c % 3 + 1;  // A-T, C-A, C-G
  ASSERT_EQ(SetUpAnalysis(settings.globalSeed), NO_ERROR);
  EXPECT_THAT(compressedData.origChar, ElementsAre(0, 3, 1, 4, 2, 5));
  EXPECT_THAT(compressedData.compCharPos, ElementsAre(0, 1, 2, 0, 1, 2));
  // GetNumDivisionChars adds 2 for each of the six characters.
  EXPECT_EQ(modelSettings[0].numDivChars, 12);
}

TEST_F(CompressDataTest, NeedsASiteInEachDivision) {
  ASSERT_EQ(Execute(DataBlock({"ape AA10", "bat AA11", "cat AA10"},
                              "datatype=mixed(dna:1-2,restriction:3-4)")),
            NO_ERROR)
      << printed;
  // These are the two characters of the restriction division, which is left empty while the first
  // one keeps its sites.
  Exclude({2, 3});
  testing::internal::CaptureStdout();
  EXPECT_EQ(SetUpAnalysis(settings.globalSeed), ERROR);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              HasSubstr("   You must have at least one site in a partition. Partition 2\n"
                        "   has 0 site patterns.\n"));
}

}  // namespace
}  // namespace kestrel
