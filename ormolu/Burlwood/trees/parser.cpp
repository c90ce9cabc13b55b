/*
 * Cuts a description into names, numbers and single marks, one per call; `pos` moves behind what
 * was read and `token` holds its text. NextLength takes raw text from the same `pos`, so it must
 * be called while the colon is the last token taken.
 */
#include "ormolu/Burlwood/trees/parser.hpp"

#include <algorithm>

#include "ormolu/Burlwood/trees/number_scanner.hpp"

namespace ormolu {
namespace {

Parser::tokentype TypeOf(char c) {
  switch (c) {
    case '\t':
      return Parser::TAB;
    case '\n':
    case '\r':
      return Parser::NEWLINE;
    case ' ':
      return Parser::SPACE;
    case '(':
      return Parser::LPAR;
    case ')':
      return Parser::RPAR;
    case ',':
      return Parser::COMMA;
    case ':':
      return Parser::COLON;
    case ';':
      return Parser::SEMICOLON;
    default:
      return Parser::BAD;
  }
}

}  // namespace

Parser::tokentype Parser::NextToken() {
  token.clear();
  if (pos >= text.size()) return ENDOFSTRING;
  const char c = text[pos];
  if (c == '\'') {
    ReadQuoted();
    return STRING;
  }
  if (IsLetter(c)) {
    for (; ContinuesName(Peek()); ++pos) token += Peek() == '_' ? ' ' : Peek();
    return STRING;
  }
  if (IsDigit(c) || c == '-') return ParseNumber();
  ++pos;
  token = c;
  return TypeOf(c);
}

std::string Parser::NextLength() {
  // A search that finds nothing gives npos, which min turns into the end of the text; the result
  // can be empty.
  const std::size_t start = std::min(text.find_first_not_of(" \t\r\n", pos), text.size());
  pos = std::min(text.find_first_of(" \t\r\n(),:;", start), text.size());
  return text.substr(start, pos - start);
}

// `12S_rRNA` begins like a number but ends as the STRING `12S rRNA`.
Parser::tokentype Parser::ParseNumber() {
  return ScanNumber(
             token, [this] { return Peek(); }, [this] { ++pos; })
             ? NUMBER
             : STRING;
}

void Parser::ReadQuoted() {
  for (++pos; pos < text.size(); ++pos) {
    const char c = text[pos];
    // A doubled quote stands for one: `pos` is then on the second, which is added below, so
    // `'it''s'` gives it's.
    if (c == '\'' && (++pos >= text.size() || text[pos] != '\'')) return;
    if (c != '\n' && c != '\r') token += c;
  }
}

}  // namespace ormolu
