/*
 * Tries the file functions on real files in the test's own folder. The fixture points the global
 * working directory there and clears it afterwards, so later tests don't inherit it. One table of
 * texts covers the kinds of line ends; the other tests look at messages, the search for trees, and
 * closing after a failed write.
 */
#include "kestrel/base/files.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common/testing/program_test.hpp"
#include "kestrel/base/settings.hpp"

namespace kestrel {
namespace {

class FilesTest : public common::ProgramTest {
 protected:
  // The slash is needed because names are appended directly.
  FilesTest() { settings.workingDir = Folder().string() + "/"; }
  ~FilesTest() override { settings.workingDir.clear(); }

  File With(const std::string& text) {
    Write("file", text);
    return OpenTextFileR("file");
  }
};

TEST_F(FilesTest, ReportsTheFullPathOnlyWhenReading) {
  // No such folder exists, so every opening fails, even one for writing.
  settings.workingDir += "missing/";
  testing::internal::CaptureStdout();
  EXPECT_FALSE(OpenTextFileR("x.nex"));
  EXPECT_FALSE(OpenTextFileW("y.nex"));
  EXPECT_FALSE(TestOpenTextFileR("z.nex"));
  // z.nex is absent from the output: TestOpenTextFileR says nothing.
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Could not open file \"" + settings.workingDir +
                "x.nex\"\n   Could not open file \"y.nex\"\n");
}

struct LineEndCase {
  std::string name, text;
  int longest, type;
  std::vector<std::string> lines;
};
class LineEndTest : public FilesTest, public testing::WithParamInterface<LineEndCase> {};

TEST_P(LineEndTest, ReadsAndMeasuresLines) {
  const File file = With(GetParam().text);
  // Both measuring functions rewind, so ReadLine below starts at the first line.
  EXPECT_EQ(LongestLine(file.get()), GetParam().longest);
  EXPECT_EQ(LineTermType(file.get()), GetParam().type);
  std::vector<std::string> lines;
  for (std::string line; ReadLine(file.get(), line);) lines.push_back(line);
  EXPECT_EQ(lines, GetParam().lines);
}
// "Dos" gives 5: three letters, one for the LF, plus 1. "OneOpenLine" gives 1, as a line without
// an end isn't measured, though ReadLine returns it.
INSTANTIATE_TEST_SUITE_P(
    Files, LineEndTest,
    testing::Values(LineEndCase{"Unix", "abc\nde", 4, LINETERM_UNIX, {"abc", "de"}},
                    LineEndCase{"Dos", "abc\r\n\r\nd\r\n", 5, LINETERM_DOS, {"abc", "", "d"}},
                    LineEndCase{"Mac", "a\rbcd\r", 4, LINETERM_MAC, {"a", "bcd"}},
                    LineEndCase{"OneOpenLine", "abc", 1, LINETERM_UNIX, {"abc"}},
                    LineEndCase{"Empty", "", 1, LINETERM_UNIX, {}}),
    [](const auto& test) { return test.param.name; });

TEST_F(FilesTest, FindsTheLastBlockAndItsFirstTree) {
  const std::string start = "begin trees;\n tree a = 1;\nend;\n\n\tbegin trees;\n";
  // These lines must not match: "tree;" isn't the first word of its line, and "beginning" isn't
  // the word "begin".
  const File file = With(start + "translate 1 tree;\n  tree b = 2;\nbeginning\n");
  EXPECT_EQ(LastBlock(file.get()), static_cast<long>(start.size()));
  std::fseek(file.get(), static_cast<long>(start.size()), SEEK_SET);
  // 18 is the length of the translate line with its line end.
  EXPECT_EQ(FirstTree(file.get()), static_cast<long>(start.size() + 18));
  EXPECT_EQ(FirstTree(file.get()), 0);
}

TEST_F(FilesTest, ClosingTellsOfAFullDisk) {
  // Linux's /dev/full can be opened, but every write to it fails for lack of space. The short text
  // waits in the buffer, so the failure shows only on closing.
  settings.workingDir = "/dev/";
  File file = OpenTextFileW("full");
  ASSERT_TRUE(file);
  std::fputs("text", file.get());
  EXPECT_EQ(SafeFclose(file), EOF);
  EXPECT_FALSE(file);
  EXPECT_EQ(SafeFclose(file), EOF);
}

}  // namespace
}  // namespace kestrel
