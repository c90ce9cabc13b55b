#pragma once

#include <string>
#include <string_view>

namespace ormolu {

// Character classes of tree descriptions. The end of the text (NUL) belongs to both.
inline bool IsPunctuation(char c) {
  return c == '\0' ||
         std::string_view("()[]{}/\\,;:=*'+-<>!#\"`").find(c) != std::string_view::npos;
}
inline bool IsWhiteSpace(char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\0'; }
inline bool IsDigit(char c) { return c >= '0' && c <= '9'; }
inline bool IsAscii(char c) { return static_cast<unsigned char>(c) < 0x80; }
// All that lies outside ASCII counts as letters, whatever the encoding.
inline bool IsLetter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || !IsAscii(c);
}
inline bool ContinuesName(char c) { return IsLetter(c) || IsDigit(c) || c == '_' || c == '.'; }

// Decides character by character whether a text is a number.
class NumberScanner {
 public:
  // Whether `c` continues the number. Once it doesn't, IsNumber says what the text before it is.
  bool Accepts(char c) {
    const State next = Next(c);
    if (next == kNone) return false;
    state_ = next;
    return true;
  }
  bool IsNumber() const {
    return state_ == kDigits || state_ == kFraction || state_ == kExponentDigits;
  }
  // A sign behind a whole number begins another one; other characters make a name of it.
  bool EndsBefore(char c) const {
    return IsNumber() && (IsWhiteSpace(c) || IsPunctuation(c)) && (c != '-' || state_ == kDigits);
  }

 private:
  enum State {
    kNone,
    kStart,
    kSign,
    kDigits,
    kFraction,
    kExponent,
    kExponentSign,
    kExponentDigits
  };

  State Next(char c) const {
    if (IsDigit(c)) {
      if (state_ == kStart || state_ == kSign) return kDigits;
      return state_ == kExponent || state_ == kExponentSign ? kExponentDigits : state_;
    }
    if (c == '-' && state_ == kStart) return kSign;
    if ((c == '-' || c == '+') && state_ == kExponent) return kExponentSign;
    if (c == '.' && state_ == kDigits) return kFraction;
    if ((c == 'e' || c == 'E') && (state_ == kDigits || state_ == kFraction)) return kExponent;
    return kNone;
  }

  State state_ = kStart;
};

// Reads a number, or the name that begins like one, into `token`; true for a number. `peek()` is
// the next character, NUL at the end of the text, and `take()` moves behind it.
template <class Peek, class Take>
bool ScanNumber(std::string& token, const Peek& peek, const Take& take) {
  NumberScanner scanner;
  for (; scanner.Accepts(peek()); take()) token += peek();
  if (scanner.EndsBefore(peek())) return true;

  // The character that spoilt the number belongs to the name, unless it can only end one.
  constexpr std::string_view kEnds = ",:;() \t\r\n";
  const auto append = [&] {
    token += peek() == '_' ? ' ' : peek();
    take();
  };
  if (peek() != '\0' && kEnds.find(peek()) == std::string_view::npos) append();
  while (ContinuesName(peek())) append();
  return false;
}

}  // namespace ormolu
