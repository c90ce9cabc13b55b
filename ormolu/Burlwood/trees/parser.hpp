#pragma once

#include <string>
#include <utility>

namespace ormolu {

// Splits a tree description into tokens.
class Parser {
 public:
  enum tokentype {
    STRING,
    NUMBER,
    OTHER,
    ENDOFSTRING,
    BAD,
    SPACE,
    LPAR,
    RPAR,
    COMMA,
    SEMICOLON,
    COLON,
    TAB,
    NEWLINE
  };

  explicit Parser(std::string description) : text(std::move(description)) {}

  tokentype NextToken();
  // What stands between a colon and the next mark or blank.
  std::string NextLength();
  const std::string& GetToken() const { return token; }
  int GetPos() const { return static_cast<int>(pos); }  // behind the last token

 private:
  char Peek() const { return pos < text.size() ? text[pos] : '\0'; }
  tokentype ParseNumber();
  void ReadQuoted();

  std::string text;
  std::string token;
  std::size_t pos = 0;
};

}  // namespace ormolu
