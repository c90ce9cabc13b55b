#pragma once

#include <exception>
#include <istream>
#include <string>
#include <utility>

namespace ormolu {

// What is wrong with a tree file, and where. Lines and columns count from 1.
class XTokeniser : public std::exception {
 public:
  XTokeniser(std::string message, long position, int fileLine, int fileColumn)
      : msg(std::move(message)), pos(position), line(fileLine), col(fileColumn) {}
  const char* what() const noexcept override { return msg.c_str(); }

  std::string msg;
  long pos;
  int line;
  int col;
};

// Splits a stream into tokens and knows the place it has reached. Comments in brackets are passed
// over; one that begins with '!' is written to standard output.
class Tokeniser {
 public:
  enum tokentype {
    EMPTY,
    STRING,
    NUMBER,
    OTHER,
    BAD,
    SPACE,
    LPAR,
    RPAR,
    COMMA,
    SEMICOLON,
    EQUALS,
    MINUS,
    ASTERIX,
    BACKSLASH,
    LCURLY,
    RCURLY,
    DOUBLEQUOTE,
    BANG,
    HASH,
    COLON
  };

  explicit Tokeniser(std::istream& stream) : in(stream) {}
  Tokeniser(const Tokeniser&) = delete;
  Tokeniser& operator=(const Tokeniser&) = delete;

  tokentype GetNextToken();  // EMPTY at the end of the stream
  // A leaf name, which may hold blanks and most punctuation, or LPAR.
  tokentype GetNextPHYLIPToken();
  // As GetNextToken, but the label of an inner node may hold most punctuation, such as 95/99.
  tokentype GetNextLabelToken();
  // Reads a number whose sign was the last token.
  tokentype GetNegativeNumber();
  const std::string& GetToken() const { return token; }

  long GetFilePosition() const { return filepos; }
  int GetFileLine() const { return fileline; }
  int GetFileColumn() const { return filecol; }

 private:
  char Peek();  // a line feed for any line end, NUL at the end of the stream
  char GetNextChar();
  void SkipToToken();  // over white space and comments
  tokentype ParseNumber();
  tokentype ParseString();  // BAD when the closing quote is missing
  void ParseToken();
  void ParseComment();

  std::istream& in;
  std::string token;
  std::string comment;
  long filepos = 0;
  int fileline = 1;
  int filecol = 1;
};

}  // namespace ormolu
