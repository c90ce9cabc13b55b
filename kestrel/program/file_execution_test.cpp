/*
 * Runs small files through the execute command and checks the status, the messages and the
 * precision that is left in the settings. The precision shows which commands took effect: 15 means
 * that none did. Three more tests cover files that execute other files, errors and quits that pass
 * through several files, and files that can't be opened or read.
 */
#include "kestrel/language/file_execution.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/base/settings.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"

namespace kestrel {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

struct FileCase {
  // The name becomes part of the test's name, so it has to be unique and made of letters, digits
  // or underscores.
  std::string name, text;
  Status status;
  int precision;  // what the commands of the file have set it to
  std::string message;
};
// The TEST_F tests below share this class but have no parameter, so they must not call GetParam.
class FileTest : public KestrelTest, public testing::WithParamInterface<FileCase> {};

TEST_P(FileTest, Runs) {
  Write("a.nex", GetParam().text);
  EXPECT_EQ(Execute("execute a.nex;"), GetParam().status);
  EXPECT_EQ(settings.precision, GetParam().precision);
  EXPECT_THAT(printed, HasSubstr(GetParam().message));
  // Nothing that a file leaves open reaches the next one.
  Write("b.nex", "#NEXUS\nset precision=9;");
  EXPECT_EQ(Execute("execute b.nex;"), NO_ERROR);
  // No case above expects 9, so a value left over from a.nex can't pass for success.
  EXPECT_EQ(settings.precision, 9);
}
const std::string kError = "   There was an error on at least one processor\n";
INSTANTIATE_TEST_SUITE_P(
    Files, FileTest,
    testing::Values(
        FileCase{"Unix", "#NEXUS\nset precision=5;\n", NO_ERROR, 5,
                 "   Executing file \"a.nex\"\n"
                 "   UNIX line termination\n"
                 "   Longest line length = 17\n"
                 "   Parsing file\n"
                 "   Expecting NEXUS formatted file\n"
                 "   Setting Precision to 5\n"
                 "   Reached end of file\n"},
        FileCase{"DosCountsLinesTwice", "#NEXUS\r\nset\r\nprecision=5; frob;\r\n", ERROR, 5,
                 "   Could not find command \"frob\"\n" + kError +
                     "   The error occurred when reading char. 14 on line 5\n"
                     "      in the file 'a.nex'\n"
                     "   Error in command \"Execute\"\n"},
        FileCase{"Macintosh", "#NEXUS\rset precision=5;\rfrob;", ERROR, 5, "char. 1 on line 3\n"},
        FileCase{"ByteOrderMark", "\xEF\xBB\xBF#NEXUS\nset precision=5;\n", NO_ERROR, 5,
                 "Assuming irrelevant characters at beginning of file; processing continues\n"},
        FileCase{
            "Utf16", std::string("\xFF\xFE#\0N\0E\0X\0U\0S\0\n\0", 16), ERROR, 15,
            "   No command could be read: the file must be plain text (ASCII or UTF-8)\n" + kError},
        FileCase{"OnlyComments", "\n[nothing\nelse]\n", NO_ERROR, 15, "Reached end of file\n"},
        FileCase{"UnknownByte", "#NEXUS\nset precision=5;\nset \xE9;\n", ERROR, 5,
                 "char. 5 on line 3\n"},
        FileCase{"OpenComment", "set precision=5; [\nset precision=6;\n", ERROR, 5,
                 "   Reached end of file\n" + kError +
                     "   ERROR: Reached end of file while in comment.\n"},
        FileCase{"OpenBlock", "begin kestrel;\nset precision=5;\n", NO_ERROR, 5,
                 "      Setting Precision to 5\n"},
        FileCase{"OpenSkippedBlock", "begin sets;\nset precision=6;\n", NO_ERROR, 15,
                 "   The last block was skipped up to the end of the file\n"},
        FileCase{"EndWithoutSemicolon", "begin kestrel;\nset precision=5;\nend\n", NO_ERROR, 5,
                 "   Exiting kestrel block\n"},
        FileCase{"CutOff", "set precision=5 prec", ERROR, 5,
                 "   The file ends in the middle of command \"Set\"\n"},
        FileCase{"EndWithoutBlock", "end;", ERROR, 15, "   Unknown \"end\" statement\n"}),
    [](const auto& test) { return test.param.name; });

TEST_F(FileTest, ReturnsToItsCaller) {
  Write("outer.nex",
        "begin trees;\n"
        "execute \"in ner.nex\"; end;\n"
        "begin kestrel; execute\n"
        "inner.nex; set precision=7; end;\n");
  Write("in ner.nex", "begin kestrel;\nset precision=5; end;\n");
  // This block is left open on purpose. The caller must still be in its own kestrel block
  // afterwards, or its precision=7 wouldn't be carried out.
  Write("inner.nex", "begin taxa;");
  ASSERT_EQ(Execute("execute outer.nex;"), NO_ERROR);
  EXPECT_THAT(printed, HasSubstr("\n      Executing file \"in ner.nex\"...\n\n   UNIX"));
  // The trees block of the caller is still the open one, although the inner file has opened and
  // closed a kestrel block in between.
  EXPECT_THAT(printed, HasSubstr("   Reached end of file\n\n"
                                 "   Returning execution to calling file ...\n\n"
                                 "   Exiting trees block\n"));
  EXPECT_THAT(printed,
              HasSubstr("...\n\n      Setting Precision to 7\n   Exiting kestrel block\n"));
  EXPECT_EQ(execution.inputFileName, "outer.nex");
  EXPECT_EQ(execution.numOpenExeFiles, 0);
}

TEST_F(FileTest, PassesErrorsAndQuitsOn) {
  Write("outer.nex", "set precision=5; execute inner.nex; set precision=6;");
  Write("inner.nex", "frob;");
  EXPECT_EQ(Execute("execute outer.nex;"), ERROR);
  // The inner error is reported first, then the outer one. Char. 35 is the semicolon after
  // "inner.nex", because the inner file runs only when the execute command ends.
  EXPECT_THAT(printed, EndsWith("   Error in command \"Execute\"\n" + kError +
                                "   The error occurred when reading char. 35 on line 1\n"
                                "      in the file 'outer.nex'\n"
                                "   Error in command \"Execute\"\n"));
  Write("inner.nex", "quit;");
  EXPECT_EQ(Execute("execute outer.nex; set precision=6;"), QUIT_REQUESTED);
  // Both the rest of outer.nex and the rest of the typed line would set 6, so 5 proves that the
  // quit stopped both.
  EXPECT_EQ(settings.precision, 5);
}

TEST_F(FileTest, RefusesWhatItCannotRead) {
  EXPECT_EQ(Execute("execute missing.nex;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("   Could not open file \"missing.nex\"\n" + kError));
  // A directory can be opened but not read, which leads to a different message than a missing
  // file.
  EXPECT_EQ(Execute("execute \".\";"), ERROR);
  EXPECT_THAT(printed, HasSubstr("   Could not read file \".\"\n"));
  Write("self.nex", "execute self.nex;");
  EXPECT_EQ(Execute("execute self.nex;"), ERROR);
  EXPECT_THAT(printed,
              HasSubstr("   Too many files execute each other, the last one \"self.nex\"\n"));
  // One character more than the longest name allowed.
  const std::string name(100, 'x');
  EXPECT_EQ(Execute("execute " + name + ";"), ERROR);
  EXPECT_EQ(printed,
            "   Maximum allowed length of file name is 99 characters. The given name:\n"
            "      '" +
                name +
                "'\n"
                "   has 100 characters.\n"
                "   Error when setting parameter \"Filename\" (2)\n");
}

}  // namespace
}  // namespace kestrel
