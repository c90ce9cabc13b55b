/*
 * Checks how GetToken cuts text, first in its usual way and then with parser.readWord set. Each
 * case gives a text and the types and tokens expected from it. Further tests cover a word that
 * waits for the next line and the limit on length.
 */
#include "kestrel/language/tokens.hpp"

#include <utility>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/language/parser.hpp"

namespace kestrel {
namespace {

using Tokens = std::vector<std::pair<int, std::string>>;

struct TokenCase {
  std::string name, text;
  Tokens tokens;
};
class TokenTest : public testing::TestWithParam<TokenCase> {};

TEST_P(TokenTest, CutsTheText) {
  const char* cursor = GetParam().text.c_str();
  Tokens tokens;
  std::string token;
  int type = 0;
  // An empty token marks the stop, at the end of the text as well as at an unknown byte. The type
  // is therefore TOKEN_UNKNOWN in both cases.
  while (GetToken(token, type, cursor) == NO_ERROR && !token.empty()) {
    tokens.emplace_back(type, token);
  }
  EXPECT_EQ(tokens, GetParam().tokens);
  EXPECT_EQ(type, TOKEN_UNKNOWN);
}
constexpr int W = TOKEN_WORD;
constexpr int N = TOKEN_NUMBER;
// A leading '-' is a token of its own, so "-0.5" gives a dash and 0.5. "1.2.3" has just digits and
// dots and stays a number. In "1e5x-2" the 'x' has already made a word of it, so the '-' no longer
// cuts.
INSTANTIATE_TEST_SUITE_P(
    Texts, TokenTest,
    testing::Values(
        TokenCase{"Command",
                  " lset\tnst=6;\r\n",
                  {{W, "lset"}, {W, "nst"}, {TOKEN_EQUALS, "="}, {N, "6"}, {TOKEN_SEMICOLON, ";"}}},
        TokenCase{
            "Numbers",
            "1e-5 2.5E+3 .5 1.2.3 -0.5",
            {{N, "1e-5"}, {N, "2.5E+3"}, {N, ".5"}, {N, "1.2.3"}, {TOKEN_DASH, "-"}, {N, "0.5"}}},
        TokenCase{"Ranges",
                  "1-2e5-3",
                  {{N, "1"}, {TOKEN_DASH, "-"}, {N, "2e5"}, {TOKEN_DASH, "-"}, {N, "3"}}},
        TokenCase{"Words",
                  "1+2 1e5e 4by4 _abc.d-e+f 1e5x-2",
                  {{W, "1+2"}, {W, "1e5e"}, {W, "4by4"}, {W, "_abc.d-e+f"}, {W, "1e5x-2"}}},
        TokenCase{"WordBesideSymbol", "a#b", {{W, "a"}, {TOKEN_POUND, "#"}, {W, "b"}}},
        TokenCase{"Symbols",
                  "':,?()[]*\\/!%{}\"$&~>",
                  {{TOKEN_BACKSLASH, "'"},   {TOKEN_COLON, ":"},        {TOKEN_COMMA, ","},
                   {TOKEN_QUESTION, "?"},    {TOKEN_LEFTPAREN, "("},    {TOKEN_RIGHTPAREN, ")"},
                   {TOKEN_LEFTCOMMENT, "["}, {TOKEN_RIGHTCOMMENT, "]"}, {TOKEN_ASTERISK, "*"},
                   {TOKEN_BACKSLASH, "\\"},  {TOKEN_SLASH, "/"},        {TOKEN_EXCLAMATION, "!"},
                   {TOKEN_PERCENT, "%"},     {TOKEN_LEFTCURL, "{"},     {TOKEN_RIGHTCURL, "}"},
                   {TOKEN_QUOTE, "\""},      {TOKEN_DOLLAR, "$"},       {TOKEN_AMPERSAND, "&"},
                   {TOKEN_OTHER, "~"},       {TOKEN_OTHER, ">"}}},
        TokenCase{"StopsAtUnknownByte", "a \xC3\xA9 b", {{W, "a"}}}),
    [](const auto& test) { return test.param.name; });

// The first token is read as one whole word, the second one as usual.
struct WholeWordCase {
  std::string name, text;
  Tokens tokens;
};
class WholeWordTest : public testing::TestWithParam<WholeWordCase> {
 protected:
  // readWord lives in the global parser and would change how the next test reads.
  ~WholeWordTest() override { parser = {}; }
};

TEST_P(WholeWordTest, TakesFileNames) {
  parser.readWord = YES;
  const char* cursor = GetParam().text.c_str();
  Tokens tokens(2);
  // Two reads show that the request ends with the first token.
  for (auto& [type, token] : tokens) ASSERT_EQ(GetToken(token, type, cursor), NO_ERROR);
  EXPECT_EQ(tokens, GetParam().tokens);
}
// In MissingWord the ';' comes twice: the first read reports it in place of the word without
// moving on, and the second takes it as the end of the command. EmptyQuotes gives an empty token
// that is still a word, unlike the empty one at the end of QuotedToTheEnd.
INSTANTIATE_TEST_SUITE_P(
    Texts, WholeWordTest,
    testing::Values(
        WholeWordCase{
            "EndsAtBlank", " ../my-[1]=#.nex file", {{W, "../my-[1]=#.nex"}, {W, "file"}}},
        WholeWordCase{"EndsAtSemicolon", "a.nex;", {{W, "a.nex"}, {TOKEN_SEMICOLON, ";"}}},
        WholeWordCase{"Quoted", "\"my; file\"b", {{W, "my; file"}, {W, "b"}}},
        WholeWordCase{"QuotedToTheEnd", "\"my file", {{W, "my file"}, {TOKEN_UNKNOWN, ""}}},
        WholeWordCase{"EmptyQuotes", "\"\"b", {{W, ""}, {W, "b"}}},
        WholeWordCase{"MissingWord", ";b", {{TOKEN_SEMICOLON, ";"}, {TOKEN_SEMICOLON, ";"}}}),
    [](const auto& test) { return test.param.name; });

TEST_F(WholeWordTest, WaitsForTheNextLine) {
  parser.readWord = YES;
  std::string token;
  int type = 0;
  const char* cursor = " \n";
  // Nothing but white space was found, so the request stays open and the next text is read whole,
  // with its '-' and '/'.
  ASSERT_EQ(GetToken(token, type, cursor), NO_ERROR);
  EXPECT_EQ(type, TOKEN_UNKNOWN);
  cursor = "a-b/c";
  ASSERT_EQ(GetToken(token, type, cursor), NO_ERROR);
  EXPECT_EQ(token, "a-b/c");
}

TEST(Tokens, AreRefusedWhenTooLong) {
  std::string text(99'991, 'a');
  std::string token;
  int type = 0;
  const char* cursor = text.c_str();
  EXPECT_EQ(GetToken(token, type, cursor), NO_ERROR);
  EXPECT_EQ(token, text);

  text += 'b';
  cursor = text.c_str();
  testing::internal::CaptureStdout();
  EXPECT_EQ(GetToken(token, type, cursor), ERROR);
  // The message shows the first 20 characters and counts the rest from the limit it names: 99990 -
  // 20 = 99970.
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "   Error while parsing a string. Token \"aaaaaaaaaaaaaaaaaaaa...[followed by at least "
            "99970  more charectors]\" is too long.\n"
            "   Maximum allowed lenght of a token is 99990\n");
}

}  // namespace
}  // namespace kestrel
