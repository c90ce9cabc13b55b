/*
 * Cuts text into tokens. GetToken skips white space and lets the first character choose: a letter,
 * digit, '_' or '.' starts a word or number, and other known characters are tokens by themselves.
 * When a handler has set parser.readWord, the next token is instead taken whole, so that it can
 * hold symbols. The caller keeps the cursor between calls and must pass text that ends in a zero
 * byte.
 */
#include "kestrel/language/tokens.hpp"

#include <array>
#include <cctype>
#include <cstring>
#include <string_view>

#include "kestrel/base/printing.hpp"
#include "kestrel/language/parser.hpp"

namespace kestrel {
namespace {

// A char may be signed, and a byte such as 0xC3 would then give a negative index instead of 195.
constexpr int Place(char c) { return static_cast<unsigned char>(c); }

// The type of the token that a character starts.
constexpr std::array<signed char, 256> kTypes = [] {
  std::array<signed char, 256> types{};
  // Blanks, control characters, the final zero and bytes above 127 keep this type, so the end of
  // the text reads as unknown.
  types.fill(TOKEN_UNKNOWN);
  for (int c = 'A'; c <= 'Z'; ++c) types[c] = types[c - 'A' + 'a'] = TOKEN_WORD;
  for (int c = '0'; c <= '9'; ++c) types[c] = TOKEN_NUMBER;
  types['_'] = TOKEN_WORD;
  types['.'] = TOKEN_NUMBER;
  types['='] = TOKEN_EQUALS;
  types[':'] = TOKEN_COLON;
  types[';'] = TOKEN_SEMICOLON;
  types[','] = TOKEN_COMMA;
  types['#'] = TOKEN_POUND;
  types['?'] = TOKEN_QUESTION;
  types['-'] = TOKEN_DASH;
  types['('] = TOKEN_LEFTPAREN;
  types[')'] = TOKEN_RIGHTPAREN;
  types['['] = TOKEN_LEFTCOMMENT;
  types[']'] = TOKEN_RIGHTCOMMENT;
  types['*'] = TOKEN_ASTERISK;
  types['\''] = types['\\'] = TOKEN_BACKSLASH;
  types['/'] = TOKEN_SLASH;
  types['!'] = TOKEN_EXCLAMATION;
  types['%'] = TOKEN_PERCENT;
  types['"'] = TOKEN_QUOTE;
  types['{'] = TOKEN_LEFTCURL;
  types['}'] = TOKEN_RIGHTCURL;
  types['$'] = TOKEN_DOLLAR;
  types['&'] = TOKEN_AMPERSAND;
  for (const char c : std::string_view("~+^@|`><")) types[Place(c)] = TOKEN_OTHER;
  return types;
}();
int TypeAt(const char* cursor) { return kTypes[Place(*cursor)]; }
bool StartsWord(const char* cursor) {
  return TypeAt(cursor) == TOKEN_WORD || TypeAt(cursor) == TOKEN_NUMBER;
}
bool IsSign(char c) { return c == '-' || c == '+'; }
bool IsPrinting(char c) { return Place(c) > ' ' && c != '\x7F'; }

// The end of the word or number that starts here.
const char* FindWordEnd(const char* start, int& tokenType) {
  // Starts as a number and turns into a word at the first character that doesn't fit: "1e5e" does
  // so at its second 'e', "1+2" at the '+'.
  bool isNumber = TypeAt(start) == TOKEN_NUMBER;
  bool hasExponent = false;
  const char* end = start;
  for (; StartsWord(end) || IsSign(*end); ++end) {
    if (!isNumber || TypeAt(end) == TOKEN_NUMBER) continue;
    // A '-' ends a number but not a word, so "1-2" gives three tokens while "a-b" is one.
    if (*end == '-') break;
    if (ChangeCase(*end) == 'e' && !hasExponent) {
      hasExponent = true;
      // The sign belongs to the exponent, as in "1e-5", and is stepped over before it could end
      // the number.
      if (IsSign(end[1])) ++end;
    } else {
      isNumber = false;
    }
  }
  tokenType = isNumber ? TOKEN_NUMBER : TOKEN_WORD;
  return end;
}

Status RefuseLongToken(std::string& token, int& tokenType, const char* start) {
  constexpr int kShown = 20;
  constexpr int kLimit = static_cast<int>(kLongestToken) - 1;
  tokenType = 0;
  // A token that gets here is far longer than this, so the characters are there to copy.
  token.assign(start, kShown);
  PrintMessage(
      "Error while parsing a string. Token \"%s...[followed by at least %d  more charectors]\" is "
      "too long.\n",
      token.c_str(), kLimit - kShown);
  return Refuse("Maximum allowed lenght of a token is %d\n", kLimit);
}

Status Take(std::string& token, int& tokenType, const char* start, const char* end) {
  if (end - start > static_cast<std::ptrdiff_t>(kLongestToken)) {
    return RefuseLongToken(token, tokenType, start);
  }
  token.assign(start, end);
  return NO_ERROR;
}

// A text between double quotes, or everything up to a blank or a ';'.
Status GetWholeWord(std::string& token, int& tokenType, const char*& cursor) {
  // The request holds for one token.
  parser.readWord = NO;
  tokenType = TOKEN_WORD;
  if (*cursor == '"') {
    const char* const start = cursor + 1;
    const char* const end = start + std::strcspn(start, "\"");
    // Without a closing quote the text runs to the final zero, and the cursor must stay on it.
    cursor = *end == '"' ? end + 1 : end;
    return Take(token, tokenType, start, end);
  }
  const char* const start = cursor;
  while (IsPrinting(*cursor) && *cursor != ';') ++cursor;
  return Take(token, tokenType, start, cursor);
}

}  // namespace

Status GetToken(std::string& token, int& tokenType, const char*& cursor) {
  while (IsWhite(*cursor) != 0) ++cursor;
  token.clear();
  // The word may stand on the next line.
  if (parser.readWord && *cursor != ';' && IsPrinting(*cursor)) {
    return GetWholeWord(token, tokenType, cursor);
  }
  if (StartsWord(cursor)) {
    const char* const start = cursor;
    cursor = FindWordEnd(start, tokenType);
    return Take(token, tokenType, start, cursor);
  }
  tokenType = TypeAt(cursor);
  // The token stays empty and the cursor doesn't move, which is how callers notice the end. A
  // pending readWord survives too.
  if (tokenType == TOKEN_UNKNOWN) return NO_ERROR;
  token = *cursor;
  // A ';' in place of the word is read again: it also ends the command.
  if (!parser.readWord) ++cursor;
  parser.readWord = NO;
  return NO_ERROR;
}

int IsWhite(char c) {
  if (c == ' ' || c == '\t') return 1;
  return c == '\n' || c == '\r' ? 2 : 0;
}

// strchr would also find the zero that ends the text.
bool IsIn(char c, const char* text) { return c != '\0' && std::strchr(text, c) != nullptr; }

char ChangeCase(char c) { return static_cast<char>(std::tolower(Place(c))); }

}  // namespace kestrel
