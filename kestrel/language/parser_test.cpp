/*
 * Runs the parser on a small command language whose handlers write down what they were given. The
 * fixture installs two tables in the global commandTables. The tests feed lines through Parse and
 * compare the status, the notes in calls and the printed text. Handlers and parser talk through
 * the global parser object: a handler can read the mask that let its token in, and it leaves the
 * mask for the next one. These globals outlive a test, so the fixture's destructor puts them back.
 */
#include "kestrel/language/parser.hpp"

#include <array>
#include <new>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/language/character_check.hpp"
#include "kestrel/language/file_execution.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// A small language of its own: every handler notes what it gets.
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
std::vector<std::string> calls;

constexpr int kOptionOrEnd = Expecting(TOKEN_PARAMETER) | Expecting(TOKEN_SEMICOLON);

// Gets one token per call and tells its step from the mask that let the token in. For "autoc=y"
// the parameter name leads to '=', the '=' leads to a word, and the word is matched against the
// values of the current parameter. After that another parameter or a ';' may come.
Status SetOption(std::string_view name, const std::string& token) {
  calls.push_back(std::string(name) + ":" + token);
  if (parser.expecting == Expecting(TOKEN_PARAMETER)) {
    parser.expecting = Expecting(TOKEN_EQUALS);
  } else if (parser.expecting == Expecting(TOKEN_EQUALS)) {
    parser.expecting = Expecting(TOKEN_WORD);
  } else {
    parser.expecting = kOptionOrEnd;
    std::string value;
    if (IsArgValid(token, value) != NO_ERROR) return ERROR;
    // The full value replaces the typed one in the note, "Yes" for "y". When no value matches, the
    // note stays as typed.
    calls.back() = std::string(name) + ":" + value;
  }
  return NO_ERROR;
}
Status TakeAll(std::string_view /*name*/, const std::string& token) {
  calls.push_back(parser.isFirstMatrixRead ? "first " + token : token);
  parser.isFirstMatrixRead = NO;
  // -1 has all bits set, so a token of any type may follow. That is what lets "?" and "=" reach
  // this handler.
  parser.expecting = -1;
  return NO_ERROR;
}
Status OpenBlock(std::string_view name, const std::string& token) {
  calls.push_back(std::string(name) + ":" + token);
  execution.inForeignBlock = name == "Xxxxxxxxxx";
  parser.expecting = Expecting(TOKEN_SEMICOLON);
  return NO_ERROR;
}
Status Finish() {
  // The name comes from the table, so "HELP" is noted as "Help;" and "se" as "Set;".
  calls.push_back(parser.commandPtr->name + std::string(";"));
  return NO_ERROR;
}
Status Fail() { return ERROR; }
// Throws as a failed allocation inside a command would. The parser is expected to turn it into
// messages and ERROR.
Status RunOut() { throw std::bad_alloc(); }
Status Leave() { return QUIT_REQUESTED; }
Status RunHelp() {
  // The inner text begins with a command, so the mask has to allow one before the parser is called
  // again.
  parser.expecting = Expecting(TOKEN_COMMAND);
  const std::string inner = "help;";
  return ParseCommand(inner);
}

// The row lists below refer to these entries by position, so an entry put in the middle shifts the
// numbers they need.
constexpr auto kParameters = std::to_array<ParamTableEntry>({
    {"Autoclose", "Yes|No|", SetOption},
    {"Autoreplace", "Equal|Exponential|Gamma|Gammamean|", SetOption},
    {"Xxxxxxxxxx", "", TakeAll},
    {"Data", "", OpenBlock},
    {"Xxxxxxxxxx", "", OpenBlock},
});
constexpr auto kSetRows = std::to_array<short>({0, 1});
constexpr auto kAllRows = std::to_array<short>({2});
constexpr auto kBlockRows = std::to_array<short>({3, 4});
constexpr int kParameter = Expecting(TOKEN_PARAMETER);
constexpr int kEnd = Expecting(TOKEN_SEMICOLON);
// The names overlap on purpose: "s" begins Set, Ss and Ssp, while "ss" is one name in full and the
// beginning of another. Begin has no function to run, so the note of its parameter is all it
// leaves.
constexpr auto kCommands = std::to_array<CommandEntry>({
    {"Begin", nullptr, NO, kBlockRows, kParameter, 1, YES, ""},
    {"Fail", Fail, NO, {}, kEnd, 0, YES, ""},
    {"Fill", RunOut, NO, {}, kEnd, 0, YES, ""},
    {"Help", Finish, NO, {}, kEnd, 0, YES, ""},
    {"Leave", Leave, NO, {}, kEnd, 0, YES, ""},
    {"Matrix", Finish, YES, kAllRows, Expecting(TOKEN_WORD), 0, YES, ""},
    {"Run", RunHelp, NO, {}, kEnd, 0, YES, ""},
    {"Set", Finish, NO, kSetRows, kParameter, 0, YES, ""},
    {"Ss", Finish, NO, {}, kEnd, 0, YES, ""},
    {"Ssp", Finish, NO, {}, kEnd, 0, YES, ""},
});

class ParserTest : public testing::Test {
 protected:
  ParserTest() { commandTables = {kCommands, kParameters}; }
  ~ParserTest() override {
    // A command left open or a block being skipped would otherwise carry over into the next test.
    commandTables = {};
    parser = {};
    execution = {};
    calls.clear();
  }

  // Parses line after line as a file would, up to the first failure. Keeps what is printed.
  Status Parse(const std::vector<std::string>& lines) {
    // gtest allows one capture at a time. A failure therefore doesn't return from the loop: the
    // remaining lines are passed over and the capture is ended below.
    testing::internal::CaptureStdout();
    Status status = NO_ERROR;
    for (const std::string& line : lines) {
      // The characters are checked before the line is parsed, so a line refused here runs none of
      // its commands.
      if (status == NO_ERROR) status = CheckStringValidity(line);
      if (status == NO_ERROR) status = ParseCommand(line);
    }
    printed = testing::internal::GetCapturedStdout();
    return status;
  }

  std::string printed;
};

// The name becomes part of the test's name, so it must be unique in its list and hold just
// letters, digits or underscores.
struct GoodCase {
  std::string name;
  std::vector<std::string> lines, calls;
};
class GoodLinesTest : public ParserTest, public testing::WithParamInterface<GoodCase> {};

TEST_P(GoodLinesTest, CallHandlers) {
  EXPECT_EQ(Parse(GetParam().lines), NO_ERROR);
  EXPECT_EQ(calls, GetParam().calls);
  EXPECT_EQ(printed, "");
}
// In NestedComments the depth goes 1, 2, 1, 0 before the first help. The second comment stays open
// over three lines and swallows "fail;". In SkippedBlock neither "[end;]" nor "ending;" ends the
// block, but "EndBlock;" does, whatever its case.
INSTANTIATE_TEST_SUITE_P(
    Lines, GoodLinesTest,
    testing::Values(GoodCase{"Beginnings",
                             {"se autoc=y autor=eq;"},
                             {"Autoclose:autoc", "Autoclose:=", "Autoclose:Yes",
                              "Autoreplace:autor", "Autoreplace:=", "Autoreplace:Equal", "Set;"}},
                    GoodCase{"SeveralOnOneLine", {"help; HELP;"}, {"Help;", "Help;"}},
                    GoodCase{"OneOverSeveralLines",
                             {"set autoclose", "=yes", ";"},
                             {"Autoclose:autoclose", "Autoclose:=", "Autoclose:Yes", "Set;"}},
                    GoodCase{"EmptyCommands", {";; help;;", "", ";"}, {"Help;"}},
                    GoodCase{"ExactNameBeforeLongerOne", {"ss;"}, {"Ss;"}},
                    GoodCase{"AllTokensToOneHandler",
                             {"matrix a ?", "= b;"},
                             {"first a", "?", "=", "b", "Matrix;"}},
                    GoodCase{"NestedComments",
                             {"[a [b] c] help;", "[", "fail;", "] help;"},
                             {"Help;", "Help;"}},
                    GoodCase{"AnythingInComments", {"[\xC3\xA9 [\x01] \xFF] help;"}, {"Help;"}},
                    GoodCase{"KnownBlock", {"begin data; help;"}, {"Data:data", "Help;"}},
                    GoodCase{"SkippedBlock",
                             {"begin sets;", "fail; \xC3\xA9 [end;] ending;", "EndBlock; help;"},
                             {"Xxxxxxxxxx:sets", "Help;"}},
                    GoodCase{"GoesOnAfterInnerText", {"run; help;"}, {"Help;", "Help;"}}),
    [](const auto& test) { return test.param.name; });

struct BadCase {
  std::string name, line, message;
};
class BadLinesTest : public ParserTest, public testing::WithParamInterface<BadCase> {};

TEST_P(BadLinesTest, AreRefused) {
  EXPECT_EQ(Parse({GetParam().line}), ERROR);
  EXPECT_EQ(printed, GetParam().message);
  // Several lines have a help after the fault. It must not run once the command before it has
  // failed.
  EXPECT_THAT(calls, Not(Contains("Help;")));
}
// The position counts from 1: in "set autoclose=5;" the '=' is character 14 and the '5' is 15.
// Values get no preference for an exact match, so "gamma" is ambiguous beside Gammamean, whereas
// the command "ss" wins over Ssp.
INSTANTIATE_TEST_SUITE_P(
    Lines, BadLinesTest,
    testing::Values(
        BadCase{"UnknownCommand", "frobnicate; help;",
                "   Could not find command \"frobnicate\"\n"},
        BadCase{"AmbiguousCommand", "s;", "   Ambiguous command \"s\"\n"},
        BadCase{"UnknownParameter", "set speed=1;", "   Could not find parameter \"speed\"\n"},
        BadCase{"AmbiguousParameter", "set auto=yes;", "   Ambiguous parameter \"auto\"\n"},
        BadCase{"ShortenedBlockName", "begin dat;", "   Ambiguous parameter \"dat\"\n"},
        BadCase{"EndsTooEarly", "set autoclose;", "   Expecting  =\n"},
        BadCase{"WrongType", "set autoclose=5;",
                "   Expecting '<name>'\n   Instead found '5' in command 'Set' at position 15\n"},
        BadCase{"WrongValue", "set autoclose=maybe;",
                "   No valid match for argument \"maybe\"\n"
                "   Error when setting parameter \"Autoclose\" (2)\n"},
        BadCase{
            "AmbiguousValue", "set autoreplace=e;",
            "   Argument \"e\" is ambiguous\n   Error when setting parameter \"Autoreplace\" (2)\n"},
        BadCase{
            "ExactValueThatBeginsALongerOne", "set autoreplace=gamma;",
            "   Argument \"gamma\" is ambiguous\n   Error when setting parameter \"Autoreplace\" (2)\n"},
        BadCase{"FailedCommand", "fail; help;", "   Error in command \"Fail\"\n"},
        BadCase{
            "StrayBracket", "] help;",
            "   Could not find command \"]\"\n   Found \"]\", without having previously found \"[\"\n"}),
    [](const auto& test) { return test.param.name; });

TEST_F(ParserTest, StopsAtAQuit) {
  // The quit comes back as its own status, not as ERROR.
  EXPECT_EQ(Parse({"leave; help;"}), QUIT_REQUESTED);
  EXPECT_THAT(calls, IsEmpty());
}

TEST_F(ParserTest, ReportsMemoryThatACommandCannotGet) {
  EXPECT_EQ(Parse({"fill;"}), ERROR);
  EXPECT_THAT(printed, testing::StartsWith("   Out of memory."));
  EXPECT_THAT(printed, HasSubstr("   Error in command \"Fill\"\n"));
}

TEST_F(ParserTest, NamesWhatMayFollow) {
  EXPECT_EQ(WhatVariableExp(0), " nothing");
  EXPECT_EQ(WhatVariableExp(kOptionOrEnd), " parameter or ;");
  // The slash (19) is named before the backslash (18), so the texts don't simply follow the type
  // numbers.
  EXPECT_EQ(WhatVariableExp(Expecting(TOKEN_WORD) | Expecting(TOKEN_BACKSLASH) |
                            Expecting(TOKEN_LEFTCURL) | Expecting(TOKEN_SLASH)),
            " <name> or / or \\ or {");
}

TEST_F(ParserTest, ComparesNames) {
  EXPECT_EQ(IsSame("All", "aLL"), kEqual);
  EXPECT_EQ(IsSame("a", "all"), kPrefix);
  // An empty text is a beginning of any name, and the order of the two arguments doesn't matter.
  EXPECT_EQ(IsSame("all", ""), kPrefix);
  EXPECT_EQ(IsSame("all", "alt"), kDifferent);
  int index = 0;
  // Both "Two" and "two" match, and the first place is the one reported. A mere beginning such as
  // "on" below is not a match.
  EXPECT_EQ(CheckString(std::array<std::string, 3>{"one", "Two", "two"}, "TWO", index), NO_ERROR);
  EXPECT_EQ(index, 1);
  EXPECT_EQ(CheckString(std::array<std::string, 1>{"one"}, "on", index), ERROR);
  EXPECT_EQ(index, -1);
}

TEST_F(ParserTest, ReportsUnknownCharacters) {
  EXPECT_EQ(Parse({"help \xC3\xA9;"}), ERROR);
  EXPECT_EQ(printed, "");  // the prompt has its own line for it

  EXPECT_EQ(Parse({"help;", "help \xC3;"}), ERROR);
  // The byte 0xC3 is 195, which is 195 - 256 = -61 as a signed char. Five characters stand before
  // it, hence position 6.
  EXPECT_EQ(printed, "   Unknown character \"\xC3\" (ASCII code -61)\n");
  EXPECT_EQ(parser.position, 6);

  parser.atFileStart = YES;
  // The three bytes are the UTF-8 byte order mark. At the start of a file they cost a message but
  // not the file; after these lines the same first byte is an error.
  EXPECT_EQ(Parse({"\xEF\xBB\xBF#NEXUS", "help;"}), NO_ERROR);
  EXPECT_THAT(printed, HasSubstr("   Assuming irrelevant characters at beginning of file; "
                                 "processing continues\n"));
  EXPECT_EQ(Parse({"\xEF"}), ERROR);
}

TEST_F(ParserTest, TellsWhereInTheMatrixTheyAre) {
  taxa.numTaxa = 3;
  taxa.taxaNames = {"ape", "bee"};
  taxa.taxaInfo.resize(3);
  characters.numChar = 8;
  // The command is left without its ';', so the lines that follow count as rows of the matrix.
  ASSERT_EQ(Parse({"matrix a"}), NO_ERROR);
  const auto place = [this](const std::string& line) {
    EXPECT_EQ(Parse({line}), ERROR);
    // Drops the first printed line, which names the character, and keeps what is said about the
    // place.
    return printed.substr(printed.find('\n') + 1);
  };
  EXPECT_EQ(place("  \x80pe ACGT"), "   The error is in the first taxon name\n");
  EXPECT_EQ(place("ape  AC\x80T"), "   The error is in character 3 for taxon ???\n");
  taxa.taxaInfo[0].charCount = 8;
  taxa.taxaInfo[1].charCount = 4;
  // The first taxon has all 8 characters and the second has 4, so the line goes on with the second
  // one's data: 4 + 3 = 7.
  EXPECT_EQ(place("AC\x80T"), "   The error is in character 7 for taxon ???\n");
  taxa.taxaInfo[1].charCount = 8;
  EXPECT_EQ(place("\x80"), "   The error is in the name of the taxon following taxon bee\n");
  // With equal counts short of 8, the interleaved format expects a taxon name next.
  taxa.taxaInfo[0].charCount = taxa.taxaInfo[1].charCount = 4;
  characters.isInterleaved = YES;
  EXPECT_EQ(place("\x80"),
            "   The error is in the name of the taxon following taxon bee\n"
            "   in one of the interleaved data blocks\n");
  // The fixture doesn't reset these two.
  taxa = {};
  characters = {};
}

}  // namespace
}  // namespace kestrel
