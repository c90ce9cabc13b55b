/*
 * Rewrites a NEXUS stream while its reader pulls on it. For each chunk that underflow fetches,
 * Take sorts the characters into comments, quotations, words and marks. A word is held back until
 * a mark or the end of the source follows, and EndWord then passes it on, in quotes if need be.
 * The block and the first word of a command decide whether further words are names. This state
 * outlives a chunk, so a word or comment may span two.
 */
#include "ormolu/Burlwood/collection/nexus_buffer.hpp"

#include <algorithm>
#include <string_view>

#include "ormolu/Burlwood/trees/number_scanner.hpp"

namespace ormolu {
namespace {

constexpr char kLastByte = '\xff';
constexpr char kStandIn = '\x01';

std::string InCapitals(std::string word) {
  std::ranges::transform(word, word.begin(), [](char c) {
    return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
  });
  return word;
}

bool IsPlain(const std::string& name) {
  return (IsLetter(name[0]) || IsDigit(name[0])) && std::ranges::all_of(name, ContinuesName);
}

// Between quotes an underscore would no longer mean a blank, so it becomes one: Darwin's_finch
// turns into 'Darwin''s finch'.
std::string InQuotes(const std::string& name) {
  std::string text = "'";
  for (const char c : name) text.append(c == '\'' ? 2 : 1, c == '_' ? ' ' : c);
  return text + "'";
}

}  // namespace

std::string NexusBuffer::Original(std::string text) {
  std::ranges::replace(text, kStandIn, kLastByte);
  return text;
}

NexusBuffer::int_type NexusBuffer::underflow() {
  passed_.clear();
  // A chunk may end up wholly in word_ and pass nothing on, so reading continues until there is a
  // character to return. At the end of the source a last word is flushed first, and the next call
  // reports the end.
  while (passed_.empty()) {
    const std::streamsize count = source_.sgetn(read_.data(), read_.size());
    for (std::streamsize i = 0; i < count; ++i) {
      const char c = read_[static_cast<std::size_t>(i)];
      Take(c == kLastByte ? kStandIn : c);
    }
    if (count > 0) continue;
    if (word_.empty()) return traits_type::eof();
    EndWord();
  }
  setg(passed_.data(), passed_.data(), passed_.data() + passed_.size());
  return traits_type::to_int_type(passed_[0]);
}

void NexusBuffer::Take(char c) {
  if (commentDepth_ > 0) return TakeInComment(c);
  if (isQuoted_) {
    // A doubled apostrophe needs no case of its own: the first ends the quotation, and the second,
    // with word_ still empty, begins it again.
    isQuoted_ = c != '\'';
    passed_ += c;
  } else if (c == '\'' && word_.empty()) {
    isQuoted_ = true;
    passed_ += c;
  } else if (EndsWord(c)) {
    // The word goes first, because TakeMark changes the state it is judged by: a colon would make
    // the name before it a length, and a semicolon would forget the command.
    EndWord();
    TakeMark(c);
  } else {
    // What other blocks hold is skipped. There an apostrophe mustn't begin a quotation.
    word_ += c == '\'' && !hasNames_ ? '_' : c;
  }
}

void NexusBuffer::TakeInComment(char c) {
  if (c == '[') ++commentDepth_;
  if (c == ']') --commentDepth_;
  if (c == ']' && lastInComment_ == '[') passed_ += ' ';
  passed_ += lastInComment_ = c;
}

bool NexusBuffer::EndsWord(char c) const {
  constexpr std::string_view kEnds = " \t\r\n(),:;[";
  if (kEnds.find(c) != std::string_view::npos) return true;
  if (c == '=') return !hasNames_ || isTreeName_;
  return c == '*' && !hasNames_;
}

void NexusBuffer::TakeMark(char c) {
  // EndsWord takes * for a mark only while hasNames_ is false, so the EndWord just before has set
  // it.
  if (c == '*' && hasNames_) {  // it stands directly behind TREE
    word_ = c;
    return;
  }
  passed_ += c;
  if (c == '=') isTreeName_ = false;
  if (!IsWhiteSpace(c) && c != '\r') isLength_ = c == ':';
  if (c == '[') {
    commentDepth_ = 1;
    lastInComment_ = c;
  }
  if (c == ';') {
    if (command_ == "END" || command_ == "ENDBLOCK") block_.clear();
    command_.clear();
    hasNames_ = isTreeName_ = false;
  }
}

void NexusBuffer::EndWord() {
  if (word_.empty()) return;
  // A length such as 1e-05 must stay bare, though a name with a hyphen gets quotes.
  if (hasNames_ && !isLength_) {
    PassName();
  } else {
    passed_ += word_;
    if (command_.empty()) {
      BeginCommand();
    } else if (command_ == "BEGIN" && block_.empty()) {
      block_ = InCapitals(word_);
    }
  }
  isLength_ = false;
  word_.clear();
}

void NexusBuffer::BeginCommand() {
  command_ = InCapitals(word_);
  if (command_ == "#NEXUS") command_.clear();  // no semicolon ends it
  isTreeName_ = block_ == "TREES" && command_ == "TREE";
  hasNames_ = isTreeName_ || (block_ == "TREES" && command_ == "TRANSLATE") ||
              (block_ == "TAXA" && command_ == "TAXLABELS");
}

void NexusBuffer::PassName() {
  if (isTreeName_ && word_[0] == '*') {  // marks the default tree
    passed_ += '*';
    word_.erase(0, 1);
    if (word_.empty()) return;
  }
  passed_ += IsPlain(word_) ? word_ : InQuotes(word_);
}

}  // namespace ormolu
