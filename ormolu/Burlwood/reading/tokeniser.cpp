/*
 * Cuts characters into tokens and counts lines and columns on the way. Peek looks at the next
 * character and GetNextChar takes it, both straight from the stream's buffer, so the place stays
 * right only if characters are taken through GetNextChar. The public methods differ mainly in what
 * ends a name; the text they find stays in token until the next call.
 */
#include "ormolu/Burlwood/reading/tokeniser.hpp"

#include <iostream>
#include <string_view>

#include "ormolu/Burlwood/trees/number_scanner.hpp"

namespace ormolu {
namespace {

constexpr int kEndOfFile = std::char_traits<char>::eof();

// Curly brackets count as parentheses, so a reader needn't tell them apart.
Tokeniser::tokentype TypeOf(char c) {
  switch (c) {
    case '!':
      return Tokeniser::BANG;
    case '"':
      return Tokeniser::DOUBLEQUOTE;
    case '#':
      return Tokeniser::HASH;
    case '(':
    case '{':
      return Tokeniser::LPAR;
    case ')':
    case '}':
      return Tokeniser::RPAR;
    case '*':
      return Tokeniser::ASTERIX;
    case ',':
      return Tokeniser::COMMA;
    case '-':
      return Tokeniser::MINUS;
    case '/':
      return Tokeniser::BACKSLASH;
    case ':':
      return Tokeniser::COLON;
    case ';':
      return Tokeniser::SEMICOLON;
    case '=':
      return Tokeniser::EQUALS;
    default:
      return Tokeniser::OTHER;
  }
}

// Blanks don't end a name here, so Homo sapiens is one token.
bool IsPHYLIPEndOfToken(char c) {
  return c == '\0' || c == ',' || c == ')' || c == '\n' || c == ':' || c == '[';
}

// Behind an inner node's parenthesis.
bool EndsLabel(char c) {
  return IsWhiteSpace(c) || std::string_view("(),:;[").find(c) != std::string_view::npos;
}

// A minus inside a name belongs to it: a-b is one token.
bool EndsName(char c) { return c == '\0' || IsWhiteSpace(c) || (IsPunctuation(c) && c != '-'); }

}  // namespace

// NUL may also be a real character of the stream, so callers that must know the end ask the buffer
// itself.
char Tokeniser::Peek() {
  const int c = in.rdbuf()->sgetc();
  if (c == kEndOfFile) return '\0';
  return c == '\r' ? '\n' : static_cast<char>(c);
}

char Tokeniser::GetNextChar() {
  if (in.bad()) {
    throw XTokeniser("Unknown error reading data file (check to make sure file exists)", 0, 0, 0);
  }
  const int c = in.rdbuf()->sbumpc();
  if (c == kEndOfFile) return '\0';
  ++filepos;
  if (c != '\r' && c != '\n') {
    ++filecol;
    return static_cast<char>(c);
  }
  // A carriage return with a line feed is one line end but two positions.
  if (c == '\r' && in.rdbuf()->sgetc() == '\n') {
    in.rdbuf()->sbumpc();
    ++filepos;
  }
  ++fileline;
  filecol = 1;
  return '\n';
}

Tokeniser::tokentype Tokeniser::GetNextToken() {
  token.clear();
  while (true) {
    const char c = Peek();
    // Has to come before the test for names, which would take digits too. What doesn't scan as a
    // number comes back as STRING.
    if (IsDigit(c)) return ParseNumber();
    if (!IsWhiteSpace(c) && !IsPunctuation(c)) {
      ParseToken();
      return STRING;
    }
    if (GetNextChar() == '\0' && in.rdbuf()->sgetc() == kEndOfFile) return EMPTY;
    if (c == '\'') return ParseString();
    if (c == '[') {
      ParseComment();
    } else if (!IsWhiteSpace(c)) {
      token = c;
      return TypeOf(c);
    }
  }
}

void Tokeniser::SkipToToken() {
  while ((IsWhiteSpace(Peek()) || Peek() == '[') && in.rdbuf()->sgetc() != kEndOfFile) {
    if (GetNextChar() == '[') ParseComment();
  }
}

Tokeniser::tokentype Tokeniser::GetNextLabelToken() {
  SkipToToken();
  // An empty or quoted label is left to GetNextToken, which returns the punctuation mark or the
  // quoted text.
  if (EndsLabel(Peek()) || Peek() == '\'') return GetNextToken();
  token.clear();
  while (!EndsLabel(Peek())) {
    const char c = GetNextChar();
    token += c == '_' ? ' ' : c;
  }
  return STRING;
}

Tokeniser::tokentype Tokeniser::GetNextPHYLIPToken() {
  token.clear();
  SkipToToken();
  if (Peek() == '(') {
    GetNextChar();
    return LPAR;
  }
  if (Peek() == '\'') {
    GetNextChar();
    return ParseString();
  }
  while (!IsPHYLIPEndOfToken(Peek())) token += GetNextChar();
  // For a name of blanks alone the search gives npos, and npos + 1 is 0, so the whole token is
  // erased.
  token.erase(token.find_last_not_of(" \t") + 1);
  return STRING;
}

// The token isn't cleared, so the sign is still in it when the scan begins.
Tokeniser::tokentype Tokeniser::GetNegativeNumber() { return ParseNumber(); }

Tokeniser::tokentype Tokeniser::ParseNumber() {
  return ScanNumber(
             token, [this] { return Peek(); }, [this] { GetNextChar(); })
             ? NUMBER
             : STRING;
}

// Begins behind the opening quote. Two quotes in a row stand for one: 'it''s' gives it's.
Tokeniser::tokentype Tokeniser::ParseString() {
  while (in.rdbuf()->sgetc() != kEndOfFile) {
    const char c = GetNextChar();
    if (c == '\'') {
      if (Peek() != '\'') return STRING;
      GetNextChar();
    }
    token += c == '_' ? ' ' : c;
  }
  return BAD;
}

void Tokeniser::ParseToken() {
  while (!EndsName(Peek())) {
    const char c = GetNextChar();
    token += c == '_' ? ' ' : c;
  }
}

// The first closing bracket ends the comment, so comments don't nest; without one, the rest of the
// stream is taken.
void Tokeniser::ParseComment() {
  comment.clear();
  while (in.rdbuf()->sgetc() != kEndOfFile) {
    const char c = GetNextChar();
    if (c == ']') break;
    comment += c;
  }
  if (comment.starts_with('!')) std::cout << comment.substr(1) << std::flush;
}

}  // namespace ormolu
