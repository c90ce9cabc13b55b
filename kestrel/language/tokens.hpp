#pragma once

#include <cstddef>
#include <string>

#include "kestrel/base/types.hpp"

namespace kestrel {

enum TokenType {
  TOKEN_COMMAND = 1,    // only expected, never read
  TOKEN_PARAMETER = 2,  // only expected, never read
  TOKEN_EQUALS = 3,
  TOKEN_COLON = 4,
  TOKEN_SEMICOLON = 5,
  TOKEN_COMMA = 6,
  TOKEN_POUND = 7,
  TOKEN_QUESTION = 8,
  TOKEN_DASH = 9,
  TOKEN_LEFTPAREN = 10,
  TOKEN_RIGHTPAREN = 11,
  TOKEN_LEFTCOMMENT = 12,
  TOKEN_RIGHTCOMMENT = 13,
  TOKEN_WORD = 14,
  TOKEN_NUMBER = 15,
  TOKEN_NEWLINE = 16,
  TOKEN_ASTERISK = 17,
  TOKEN_BACKSLASH = 18,  // or an apostrophe
  TOKEN_SLASH = 19,
  TOKEN_EXCLAMATION = 20,
  TOKEN_PERCENT = 21,
  TOKEN_QUOTE = 22,
  TOKEN_OTHER = 23,  // ~ + ^ @ | ` > <
  TOKEN_UNKNOWN = 24,
  TOKEN_LEFTCURL = 25,
  TOKEN_RIGHTCURL = 26,
  TOKEN_DOLLAR = 27,
  TOKEN_AMPERSAND = 28,
};
constexpr int Expecting(int tokenType) { return 1 << tokenType; }

inline constexpr std::size_t kLongestToken = 99991;

// Reads the next token at the cursor and moves the cursor past it. ERROR for a token that is too
// long.
Status GetToken(std::string& token, int& tokenType, const char*& cursor);

int IsWhite(char c);  // 1 for a blank or a tab, 2 for a line end, else 0
bool IsIn(char c, const char* text);
char ChangeCase(char c);  // to lower case

}  // namespace kestrel
