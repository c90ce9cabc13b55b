/*
 * Checks the SCF reader against files made in memory from one small chromatogram. Open writes the
 * bytes into the test's folder and returns the handle that the getters read from. The
 * parameterized test covers four forms of the format. The other tests walk the comments, compare
 * the printed description, and cut or damage the bytes to see that a getter gives nothing rather
 * than a wrong value.
 */
#include "marram/trace_files/scf_file.hpp"

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"
#include "marram/testing/trace_file_writers.hpp"

namespace marram {
namespace {

using testing::ElementsAre;

// The values probe limits. Version 3 stores differences of differences, and the jumps 0, 255, 1,
// 254 make these overflow a one-byte sample, so they must wrap and come back. The place 70000
// doesn't fit 16 bits.
Chromatogram MakeChromatogram() {
  Chromatogram chromatogram;
  chromatogram.trace = {{{10, 12, 15, 15}, {0, 255, 1, 254}, {7, 7, 7, 7}, {4, 3, 2, 1}}};
  chromatogram.CALL = {{1, 'C'}, {3, 'a'}, {70000, '-'}};
  return chromatogram;
}

class ScfFileTest : public common::ProgramTest, public testing::WithParamInterface<ScfForm> {
 protected:
  std::unique_ptr<ScfHandle> Open(const std::string& bytes) {
    Write("file", bytes);
    return open_scf_file(Folder() / "file", "r");
  }
};

TEST_P(ScfFileTest, ReadsTracesAndCalls) {
  // WriteScf doesn't know of the prefix, so the offsets in the SCF header count from behind it and
  // the reader must add its length.
  for (const std::string& prefix : {std::string(), MacBinaryHeader()}) {
    const auto file = Open(prefix + WriteScf(MakeChromatogram(), GetParam()));
    ASSERT_TRUE(file);
    EXPECT_THAT(*get_scf_data(*file, 'a'), ElementsAre(10, 12, 15, 15));
    EXPECT_THAT(*get_scf_data(*file, 'c'), ElementsAre(0, 255, 1, 254));
    EXPECT_THAT(*get_scf_data(*file, 't'), ElementsAre(4, 3, 2, 1));
    EXPECT_FALSE(get_scf_data(*file, 'n'));
    EXPECT_THAT(*get_scf_seq_data(*file, 'p'), ElementsAre(1, 3, 70000));
    EXPECT_THAT(*get_scf_seq_data(*file, 's'), ElementsAre('C', 'a', '-'));
    EXPECT_THAT(*get_scf_seq_data(*file, 'g'), ElementsAre(7, 7, 7));
    // A base record has 12 bytes, so 11 is the last one in it and 12 lies outside.
    EXPECT_THAT(*get_scf_seq_data(*file, 11), ElementsAre(0, 0, 0));
    EXPECT_FALSE(get_scf_seq_data(*file, 12));
  }
}

INSTANTIATE_TEST_SUITE_P(Forms, ScfFileTest,
                         testing::Values(ScfForm{2, 1}, ScfForm{2, 2}, ScfForm{3, 1},
                                         ScfForm{3, 2}),
                         [](const auto& test) {
                           return "Version" + std::to_string(test.param.version) + "With" +
                                  std::to_string(test.param.sampleSize) + "Bytes";
                         });

TEST_F(ScfFileTest, WalksTheComments) {
  // A line without = is skipped, only the first = splits, and blanks around it go. The zero byte
  // ends a comment as a line break does, so END= is a third comment, with an empty value.
  const std::string comments =
      std::string("MACH=ABI 377\nno value\nNAME =  x=y", 33) + '\0' + "END=";
  const auto file = Open(WriteScf(MakeChromatogram(), {3, 1, comments}));
  for (int round = 0; round < 2; ++round) {
    const auto first = next_scf_comment(*file), second = next_scf_comment(*file);
    EXPECT_EQ(first->name + "|" + first->value, "MACH|ABI 377");
    EXPECT_EQ(second->name + "|" + second->value, "NAME|x=y");
    EXPECT_EQ(next_scf_comment(*file)->value, "");
    EXPECT_FALSE(next_scf_comment(*file));
    rewind_scf_comment(*file);
  }
}

TEST_F(ScfFileTest, DescribesTheFile) {
  const auto file = Open(WriteScf(MakeChromatogram(), {3, 2, "a=b\n"}));
  // The expected offsets follow from the sizes: 0x80 + 4 samples * 4 traces * 2 bytes = 0xa0, and
  // 0xa0 + 3 bases * 12 bytes = 0xc4.
  testing::internal::CaptureStdout();
  print_scf_file_info(file.get());
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "Version: 3.00\nSamples: 4 entries (of width 2) at 0x80\n"
            "Bases: 3 entries (code_set 0) at 0xa0\nComments: 4 bytes at 0xc4\n"
            "Private Data: 0 bytes at 0x0\n");
}

TEST_F(ScfFileTest, GivesOnlyWhatTheFileHoldsWhole) {
  const std::string bytes = WriteScf(MakeChromatogram(), {3, 2});
  EXPECT_FALSE(Open(bytes.substr(0, 127)));
  EXPECT_FALSE(Open("RIFF" + bytes.substr(4)));
  EXPECT_FALSE(open_scf_file(Folder() / "file", "w"));

  // Version 3 stores the peak places together, 3 * 4 = 12 bytes, in front of the bases.
  const auto cut = Open(bytes.substr(0, 128 + 32 + 12));  // behind the peak places
  EXPECT_TRUE(get_scf_data(*cut, 't'));
  EXPECT_TRUE(get_scf_seq_data(*cut, 'p'));
  EXPECT_FALSE(get_scf_seq_data(*cut, 's'));
  EXPECT_FALSE(next_scf_comment(*cut));

  for (const std::size_t offset : {4, 8, 40}) {  // samples, their offset and their size
    std::string damaged = bytes;
    damaged.replace(offset, 4, BigEndian(0xffffffff, 4));
    EXPECT_FALSE(get_scf_data(*Open(damaged), 'a')) << offset;
  }
}

}  // namespace
}  // namespace marram
