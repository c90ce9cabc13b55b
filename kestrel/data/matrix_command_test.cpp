/*
 * Runs whole NEXUS blocks through Execute and looks at the stored codes, the messages and what is
 * left after an error. Two parameterized suites build their input with Block: MatrixTest compares
 * the codes of accepted layouts, and RefusedMatrixTest expects a message and empty records. The
 * single tests at the end cover what needs more than one block or command: derived defaults,
 * labels from a taxa block, and matrix commands in the wrong place or given twice.
 */
#include "kestrel/data/matrix_command.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/language/file_execution.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

// Writes a complete data block. The gap and missing symbols are fixed here, so a case adds only
// its data type and options such as matchchar or interleave.
std::string Block(const std::string& dimensions, const std::string& format,
                  const std::string& rows) {
  return "begin data;\ndimensions " + dimensions + ";\nformat " + format +
         " gap=- missing=?;\nmatrix\n" + rows + "\n;\nend;\n";
}

struct MatrixCase {
  std::string name, dimensions, format, rows;
  std::vector<int> codes;  // taxon after taxon
};
class MatrixTest : public KestrelTest, public testing::WithParamInterface<MatrixCase> {};

// The codes are compared as one flat vector, which also checks the number of entries and their
// order. On failure the captured output shows why the block was refused.
TEST_P(MatrixTest, StoresStates) {
  const MatrixCase& test = GetParam();
  ASSERT_EQ(Execute(Block(test.dimensions, test.format, test.rows)), NO_ERROR) << printed;
  EXPECT_EQ(characters.matrix, test.codes);
  EXPECT_TRUE(characters.defMatrix);
}
// DNA states are the bits 1, 2, 4 and 8 for A, C, G and T, so R (A or G) is 5, N is 15 and the set
// (AC , G) is 7. The set (A T) even crosses a line break, giving 9. In the interleaved case b's
// first '.' copies R (2) from row a and its second copies N (4). Continuous values are
// thousandths: -1.2345 is stored as -1234, and "3-4" is read as 3 and -4. In the mixed case the
// first two characters are symbols and the others whole tokens.
INSTANTIATE_TEST_SUITE_P(
    Layouts, MatrixTest,
    testing::Values(MatrixCase{"Symbols",
                               "ntax=3 nchar=6",
                               "datatype=dna",
                               "a ACGT?-\nb NRacgu\nc ACGTAC",
                               {1, 2, 4, 8, MISSING, GAP, 15, 5, 1, 2, 4, 8, 1, 2, 4, 8, 1, 2}},
                    MatrixCase{"SetsOfStates",
                               "ntax=3 nchar=3",
                               "datatype=dna",
                               "a (AG){AG}(A,G)\nb (AC , G)T\n(A\nT)\nc ACG",
                               {5, 5, 5, 7, 8, 9, 1, 2, 4}},
                    MatrixCase{"RowsOfSeveralLines",
                               "ntax=3 nchar=4",
                               "datatype=standard",
                               "a 0 1\n  23\nb 4567\n[4]  c 89\n[[c]]10",
                               {1, 2, 4, 8, 16, 32, 64, 128, 256, 512, 2, 1}},
                    MatrixCase{"Interleaved",
                               "ntax=3 nchar=4",
                               "datatype=protein interleave matchchar=.",
                               "a AR\nb V.\nc R(RN)\n\n[more]\na ND\nB .X\nc C .",
                               {1, 2, 4, 8, 1 << 19, 2, 4, MISSING, 2, 6, 16, 8}},
                    MatrixCase{"Continuous",
                               "ntax=3 nchar=3",
                               "datatype=continuous matchchar=.",
                               "a 1.001 0 2e3\nb -2.25 .5 .\nc -1.2345 3-4",
                               {1001, 0, 2000000, -2250, 500, 2000000, -1234, 3000, -4000}},
                    MatrixCase{"Mixed",
                               "ntax=3 nchar=4",
                               "datatype=mixed(restriction:1,dna:2,continuous:3-4)",
                               "a 1A 1 -2\nb aC 3.5 4\nc BG 0 0",
                               {2, 1, 1000, -2000, 1, 2, 3500, 4000, 2, 4, 0, 0}}),
    [](const auto& test) { return test.param.name; });

// The message is given without its indent and line end, which the test adds.
struct RefusedMatrix {
  std::string name, dimensions, format, rows, message;
};
class RefusedMatrixTest : public KestrelTest, public testing::WithParamInterface<RefusedMatrix> {};

// A refused matrix takes the taxa with it, not just the entries: the names are gone and numTaxa is
// back to 0.
TEST_P(RefusedMatrixTest, LeavesNoData) {
  const RefusedMatrix& test = GetParam();
  EXPECT_EQ(Execute(Block(test.dimensions, test.format, test.rows)), ERROR);
  EXPECT_THAT(printed, HasSubstr("      " + test.message + "\n"));
  EXPECT_TRUE(characters.matrix.empty());
  EXPECT_TRUE(taxa.taxaNames.empty());
  EXPECT_EQ(taxa.numTaxa, 0);
}
// Missing taxa and short rows come to light only when the command ends, but a row or an entry too
// many is refused as it is read. The taxon in the message for a short row is counted from 0, so
// row b is taxon 1.
INSTANTIATE_TEST_SUITE_P(
    Counts, RefusedMatrixTest,
    testing::Values(
        RefusedMatrix{"TooFewTaxa", "ntax=3 nchar=2", "datatype=dna", "a AC\nb AC",
                      "Problem with number of taxa read in (2 taxa read in, while expecting 3)"},
        RefusedMatrix{"TooManyTaxa", "ntax=1 nchar=2", "datatype=dna", "a AC\nb AC",
                      "Too many taxa in matrix"},
        RefusedMatrix{
            "ShortRow", "ntax=2 nchar=4", "datatype=dna", "a ACGT\nb ACG",
            "Problem with number of characters read in (4 expected for taxon 1, 3 read in)"},
        RefusedMatrix{"LongRow", "ntax=2 nchar=4", "datatype=dna", "a ACGT\nb ACGTA",
                      "Found more than 4 characters for taxon b"},
        RefusedMatrix{"LongRowOfValues", "ntax=1 nchar=1", "datatype=continuous", "a 1 2",
                      "Found more than 1 characters for taxon a"}),
    [](const auto& test) { return test.param.name; });
// Names are compared without regard to case, so A repeats a. The longest name allowed has 99
// characters and the case has 100. In the second block of an interleaved matrix, b in the place of
// a is a known name at the wrong position, while c is not known at all; the two messages differ.
INSTANTIATE_TEST_SUITE_P(
    Names, RefusedMatrixTest,
    testing::Values(RefusedMatrix{"Twice", "ntax=2 nchar=2", "datatype=dna", "a AC\nA AC",
                                  "Taxon label 'A' is included twice in list of taxon labels"},
                    RefusedMatrix{"TooLong", "ntax=1 nchar=2", "datatype=dna",
                                  std::string(100, 'a') + " AC",
                                  "Taxon name " + std::string(100, 'a') +
                                      " is too long. Maximun 99 characters is allowed."},
                    RefusedMatrix{"OtherOrder", "ntax=2 nchar=4", "datatype=dna interleave",
                                  "a AC\nb GT\nb AC\na GT",
                                  "Could not find taxon b in correct position in list of taxa"},
                    RefusedMatrix{"Unknown", "ntax=2 nchar=4", "datatype=dna interleave",
                                  "a AC\nb GT\nc AC\nb GT",
                                  "Could not find taxon c in list of taxa"}),
    [](const auto& test) { return test.param.name; });
// In MatchBeforeFirstTaxon row b reaches its third character while row a has two. MissingInSet
// expects the parameter error, because TakeMember refuses the '?' without a message. OpenSet needs
// interleaving, where the line break starts row b inside the set. LargeNumber is just over the
// limit: 2147484 * 1000 is 2147484000, above the largest 32-bit int, 2147483647.
INSTANTIATE_TEST_SUITE_P(
    States, RefusedMatrixTest,
    testing::Values(RefusedMatrix{"Symbol", "ntax=1 nchar=2", "datatype=dna", "a AJ",
                                  "Unrecognized DNA/RNA character 'J'\n"
                                  "      Error while reading character position 2 (charCode -1)"},
                    RefusedMatrix{"MatchInFirstTaxon", "ntax=2 nchar=2", "datatype=dna matchchar=.",
                                  "a A.\nb AC", "Matching characters cannot be in first taxon"},
                    RefusedMatrix{"MatchBeforeFirstTaxon", "ntax=2 nchar=4",
                                  "datatype=dna matchchar=. interleave", "a AC\nb AC.\na GT\nb T",
                                  "The first taxon has no character 3 to match yet"},
                    RefusedMatrix{"SetInSet", "ntax=1 nchar=2", "datatype=dna", "a A(C(G))",
                                  "Found an inappropriate \"(\""},
                    RefusedMatrix{"EmptySet", "ntax=1 nchar=2", "datatype=dna", "a A()",
                                  "Found an empty set of states"},
                    RefusedMatrix{"MissingInSet", "ntax=1 nchar=1", "datatype=dna", "a (A?)",
                                  "Error when setting parameter \"MatrixInfo\" (2)"},
                    RefusedMatrix{"OpenSet", "ntax=2 nchar=2", "datatype=dna interleave",
                                  "a A(C\nb G)A", "Found no \")\" before taxon b"},
                    RefusedMatrix{"NoNumber", "ntax=1 nchar=2", "datatype=continuous", "a 1.5 nan",
                                  "Expecting a number for the continuous character"},
                    RefusedMatrix{"LargeNumber", "ntax=1 nchar=1", "datatype=continuous",
                                  "a 2147484",
                                  "The value 2147484 is too large for a continuous character"}),
    [](const auto& test) { return test.param.name; });

TEST_F(MatrixTest, DescribesCharactersAndSetsDefaults) {
  // The output names derive from this one, which is set by hand as the commands come from a
  // string.
  execution.inputFileName = "apes.nex";
  ASSERT_EQ(
      Execute(Block("ntax=3 nchar=4", "datatype=standard", "ape 0(12)?3\nbob 1000\ncat 1000")),
      NO_ERROR);
  EXPECT_THAT(printed, HasSubstr("      Taxon 3 -> cat\n      Successfully read matrix\n"
                                 "      Setting default partition (does not divide up "
                                 "characters)\n"));
  EXPECT_THAT(printed, HasSubstr("      Setting output file names to \"apes.nex.run<i>.<p|t>\"\n"));
  std::vector<int> states;
  std::vector<bool> uncertain;
  for (const CharInfo& info : characters.charInfo) {
    states.push_back(info.numStates);
    uncertain.push_back(info.isMissAmbig);
  }
  // The second character has the set (12), whose highest state 2 makes three states, 0 to 2. The
  // third has a '?' that does not count and otherwise only 0, hence one state.
  EXPECT_EQ(states, (std::vector<int>{2, 3, 1, 4}));
  // The set marks the second character and the '?' the third.
  EXPECT_EQ(uncertain, (std::vector<bool>{false, true, true, false}));
  EXPECT_EQ(taxa.numSpecies, 3);
  EXPECT_EQ(taxa.speciesNameSets[0].names, taxa.taxaNames);
  EXPECT_EQ(chainParams.chainFileName, "apes.nex");
  EXPECT_EQ(comptreeParams.filename2, "apes.nex.run2.t");
}

// A taxa block with the labels a, b, c and a characters block of two nucleotides.
std::string TaxaAndCharacters(const std::string& rows) {
  return "begin taxa;\ndimensions ntax=3;\ntaxlabels a b c;\nend;\nbegin characters;\n"
         "dimensions nchar=2;\nformat datatype=dna;\nmatrix\n" +
         rows + "\n;\nend;\n";
}

// Here c is the label of another taxon, so the row is refused instead of being taken for b with a
// warning.
TEST_F(MatrixTest, RefusesLabelsOfATaxaBlockInAnotherOrder) {
  EXPECT_EQ(Execute(TaxaAndCharacters("a AC\nc AG\nb AT")), ERROR);
  EXPECT_THAT(printed, HasSubstr("Could not find taxon c in correct position in list of taxa\n"));
}

TEST_F(MatrixTest, GivesTheTaxaOfATaxaBlockTheirCharacters) {
  // A differs from its label only in case and passes silently. b_2 is no label, so it is taken for
  // b by its place in the order.
  ASSERT_EQ(Execute(TaxaAndCharacters("A AC\nb_2 AG\nc AT")), NO_ERROR) << printed;
  EXPECT_EQ(taxa.taxaNames, (std::vector<std::string>{"a", "b", "c"}));
  EXPECT_THAT(printed, HasSubstr("WARNING: Row 'b_2' of the matrix is taken for taxon 'b'\n"));

  // Other characters of the same taxa.
  ASSERT_EQ(Execute("begin characters;\ndimensions nchar=1;\nformat datatype=protein;\nmatrix\n"
                    "a A\nb R\nc N\n;\nend;\n"),
            NO_ERROR)
      << printed;
  // The new block has replaced the nucleotides with one amino acid for each taxon, A, R and N,
  // while the taxa stayed.
  EXPECT_EQ(characters.matrix, (std::vector<int>{1, 2, 4}));
}

// In the second block b_2 is accepted because the first block used it, though the label is b.
TEST_F(MatrixTest, TakesTheSameNamesInLaterBlocks) {
  EXPECT_EQ(Execute("begin taxa;\ndimensions ntax=3;\ntaxlabels a b c;\nend;\n"
                    "begin characters;\ndimensions nchar=2;\nformat datatype=dna interleave;\n"
                    "matrix\na A\nb_2 C\nc C\na G\nb_2 T\nc T\n;"),
            NO_ERROR)
      << printed;
}

TEST_F(MatrixTest, OutsideItsBlockItSparesTheData) {
  ASSERT_EQ(Execute(DataBlock({"a AC", "b AC", "c AC"})), NO_ERROR);
  // The first command fails in DoMatrix and the second already in DoMatrixParm, so both ways into
  // GiveUp are tried.
  for (const char* const command : {"matrix;", "matrix a AC;"}) {
    EXPECT_EQ(Execute(command), ERROR);
    EXPECT_TRUE(characters.defMatrix);
  }
  // The C of the third row is still there.
  EXPECT_EQ(characters.Entry(2, 1), 2);
}

TEST_F(MatrixTest, ABlockHasOneMatrix) {
  const std::string block = DataBlock({"a AC", "b AC", "c AC"});
  // Cuts off the end command, so that the block is still open for a second matrix command.
  const std::string open = block.substr(0, block.find("end;"));
  // With no rows of its own the second command counts 0 taxa, not the 3 that were read before it.
  EXPECT_EQ(Execute(open + "matrix;"), ERROR);
  EXPECT_EQ(Execute(open + "matrix\na AC\nb AC\nc AC\n;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("The matrix has been read already\n"));
  EXPECT_TRUE(characters.matrix.empty());
}

}  // namespace
}  // namespace kestrel
