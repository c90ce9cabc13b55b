/*
 * Feeds texts through a temporary file to Get_Seq and compares the taxa, or the message with which
 * the run ends. The fixture keeps one set of options per test, so ReadNext goes on in the same
 * file while ReadText starts a new one. The cases of malformed input come from a table.
 */
#include "sorrel/alignment/phylip_reader.hpp"

#include <string>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

using testing::HasSubstr;

class PhylipReaderTest : public testing::Test {
 protected:
  // Reads one alignment of the text; "name=CHARACTERS" for each taxon.
  std::vector<std::string> ReadNext() {
    std::vector<std::string> taxa;
    const auto records = Get_Seq(*options);
    // An empty result stands for the end of the file.
    if (!records) return taxa;
    for (const Seq_Record& record : *records) taxa.push_back(record.name + "=" + record.state);
    return taxa;
  }
  std::vector<std::string> ReadText(const std::string& text) {
    options->fp_seq.reset(std::tmpfile());
    // The size is passed along so that zero bytes reach the file too. Without the rewind the
    // reader would start at the end.
    std::fwrite(text.data(), 1, text.size(), options->fp_seq.get());
    std::rewind(options->fp_seq.get());
    return ReadNext();
  }

  std::unique_ptr<Run_Options> options = Make_Input();
};

TEST_F(PhylipReaderTest, ReadsInterleavedBlocksAndTheDataSetBehindThem) {
  const std::vector<std::string> expected{"ant=ACGTXXA", "bee=ACTTAXA", "cat=XXXXXXX"};
  // In bee, "..T." takes A, C and U from ant, and "A.." adds A, N and A; then U becomes T and N
  // becomes X. The empty line inside the second block is passed over, and once all rows are
  // complete "3 1" is left to the next call.
  EXPECT_EQ(ReadText("3 7\nant acg u\nbee ..T.\ncat ----\n\n?NA\nA..\n\n???\n\n3 1\na A\nb C\nc G"),
            expected);
  EXPECT_EQ(options->model->n_taxa, 3);
  EXPECT_EQ(ReadNext(), (std::vector<std::string>{"a=A", "b=C", "c=G"}));
  EXPECT_TRUE(ReadNext().empty());
}

TEST_F(PhylipReaderTest, TakesEveryKindOfLineEnd) {
  const std::vector<std::string> expected{"a=ACGT", "b=ACGA", "c=AAAA"};
  EXPECT_EQ(ReadText("3 4\r\na AC\r\nb AC\r\nc AA\r\n\r\nGT\r\nGA\r\nAA\r\n"), expected);
  // The last row ends with the file instead of a line end.
  EXPECT_EQ(ReadText("3 4\ra ACGT\rb ACGA\rc AAAA"), expected);
}

TEST_F(PhylipReaderTest, ReadsSequentialFilesAndKeepsNOfProteins) {
  options->interleaved = false;
  options->model->alphabet = kAminoAcids;
  // The characters of b begin on the line after its name, and those of c are split by a blank and
  // a line end.
  EXPECT_EQ(ReadText("3 4\na AN\nGT\nb\nACGA\nc AA A\nA\n"),
            (std::vector<std::string>{"a=ANGT", "b=ACGA", "c=AAAA"}));
}

TEST_F(PhylipReaderTest, WarnsOfSequencesThatCountForNothing) {
  const auto outputOf = [this](const std::string& text) {
    testing::internal::CaptureStdout();
    ReadText(text);
    WarnOfMoreText(options->fp_seq.get());
    return testing::internal::GetCapturedStdout();
  };
  // The warnings have to appear in a quiet run as well. AN still has one known character, while N-
  // has none.
  options->quiet = true;
  EXPECT_EQ(outputOf("3 2\na AC\nb AN\nc AC\n\n \n"), "");
  EXPECT_THAT(outputOf("3 2\na AC\nb N-\nc AC\n"),
              HasSubstr("WARNING: the sequence of b is undet"));
  EXPECT_THAT(outputOf("3 2\na AC\nb AC\nc AC\nd AC\n"),
              HasSubstr("WARNING: the sequence file goes"));
}

struct BadCase {
  std::string name;
  bool interleaved;
  std::string text, message;
};
class BadPhylipTest : public PhylipReaderTest, public testing::WithParamInterface<BadCase> {};

TEST_P(BadPhylipTest, EndsTheRunWithAMessage) {
  options->interleaved = GetParam().interleaved;
  testing::internal::CaptureStdout();
  std::string message;
  try {
    ReadText(GetParam().text);
  } catch (const RunEnd& end) {
    message = end.Message();
  }
  // Some errors print their details and end with an empty message, others carry the text in
  // RunEnd, so the two are joined. If the run doesn't end, the message stays empty.
  EXPECT_THAT(testing::internal::GetCapturedStdout() + message, HasSubstr(GetParam().message));
}
// MissingTaxon fails at the third name, which comes out empty. DotBehindFirst fails at position 2,
// since the first row has just positions 0 and 1. ZeroByteInName needs its length of 21, as the
// string would otherwise end at the zero byte.
INSTANTIATE_TEST_SUITE_P(
    Files, BadPhylipTest,
    testing::Values(
        BadCase{"NoNumbers", true, "ant bee\n", "\n. Problem with sequence format\n"},
        BadCase{"HugeNumber", true, "99999999999 3\n", "\n. Problem with sequence format\n"},
        BadCase{"MissingTaxon", true, "3 2\na AA\nb AA\n", "\n. Problem with sequence format\n"},
        BadCase{"BadSymbol", true, "3 5\na ACGT1\nb A\nc A\n",
                "\n. Err: bad symbol: \"1\" at position 4 of species a\n"},
        BadCase{"DotInFirst", true, "3 2\na A.\nb AA\nc AA\n",
                "\n. Err: Symbol \".\" should not appear in the first sequence\n"},
        BadCase{"DotBehindFirst", true, "3 3\na AC\nb AC.\nc AA\n", "position 2 of species b"},
        BadCase{"ShortRow", true, "3 4\na ACGT\nb ACG\nc ACGT\n", "\n. Check sequence 'b' length"},
        BadCase{"MissingSequenceInBlock", true, "3 4\na AC\nb AC\nc AC\nGT\nGT\nGT\n",
                "\n. One or more missing sequences in block 1\n"},
        BadCase{"LongSequential", false, "3 2\na AC\nb ACG\nc AC\n",
                "\n. Err: Problem with species b's sequence (check the format)\n"},
        BadCase{"EndsInSequential", false, "3 2\na AC\nb AC\nc A\n", "species c's sequence (check"},
        BadCase{"NameThatEndsInATree", true, "3 2\na AC\nlane_5#45 AC\nc AC\n",
                "\n. Err: the name 'lane_5#45' can't stand in a tree, since it has '#'\n"},
        BadCase{"ZeroByteInName", true, std::string("3 2\na AC\nb\0x AC\nc AC\n", 21),
                "the name 'b' can't stand in a tree, since it has a zero byte"},
        BadCase{"NameTwice", true, "3 2\na AC\nb AC\na AC\n", "two sequences have the name 'a'"},
        BadCase{"TwoTaxa", true, "2 2\na AC\nb AC\n", "the alignment has 2 taxa"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace sorrel
