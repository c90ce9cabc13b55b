/*
 * Reads the parts of a tree's text from a stream: marks, labels, lengths and comments. It looks
 * one character ahead and puts that back, so the functions share no state but the position in the
 * file. treeGetCh skips white space and comments, and the calls built on it do so too;
 * treeGetLabel skips nothing, so whoever calls it must have done that before. Text that doesn't
 * fit ends the run through Refuse.
 */
#include "tarpan/trees/newick_tokens.hpp"

#include <cmath>
#include <cstdlib>
#include <utility>

#include "tarpan/base/run_end.hpp"

namespace tarpan {
namespace {

bool IsWhite(int c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }

// A comment's bracket isn't among these, so treeProcessLength looks for it itself: .5[7] is read
// as 0.5.
bool EndsLabel(int c) {
  return IsWhite(c) || c == '(' || c == ')' || c == ',' || c == ':' || c == ';' || c == '\0' ||
         c == EOF;
}

// Skips the comment whose first bracket was just read.
void treeFinishCom(std::FILE* file) {
  for (int depth = 1; depth > 0;) {
    const int c = getc_unlocked(file);
    // An open comment swallows the rest of the file, and the next read meets the end again.
    if (c == EOF) return;
    if (c == '[') ++depth;
    if (c == ']') --depth;
  }
}

// Up to 40 characters that come next, after what was read already. White space counts as one blank.
std::string treeEchoContext(std::FILE* file, std::string text) {
  constexpr std::size_t kLength = 40;
  bool isAfterWhite = text.empty();
  while (text.size() < kLength) {
    const int c = getc_unlocked(file);
    if (c == EOF) break;
    const bool isWhite = IsWhite(c);
    if (!isWhite || !isAfterWhite) text += isWhite ? ' ' : static_cast<char>(c);
    isAfterWhite = isWhite;
  }
  return text;
}

std::string QuotedLabel(std::FILE* file) {
  std::string label;
  for (int c = getc_unlocked(file); c != EOF; c = getc_unlocked(file)) {
    if (c == '\'') {
      c = getc_unlocked(file);
      // Two apostrophes stand for one, so 'it''s' gives it's. After a single one the label is over
      // and the next character goes back.
      if (c != '\'') {
        std::ungetc(c, file);
        break;
      }
    }
    label += static_cast<char>(c);
  }
  return label;
}

// The number of a taxon, which must be one of the data.
int FindTaxon(const std::string& name, const treeInstance& tr) {
  const auto taxon = tr.taxonNameTable.find(name);
  if (taxon == tr.taxonNameTable.end()) {
    Refuse("ERROR: Cannot find tree species: %s\n", name.c_str());
  }
  return taxon->second;
}

}  // namespace

int treeGetCh(std::FILE* file) {
  int c = getc_unlocked(file);
  while (IsWhite(c) || c == '[') {
    if (c == '[') treeFinishCom(file);
    c = getc_unlocked(file);
  }
  return c;
}

// What was skipped stays skipped. At the end of the file ungetc puts nothing back and returns EOF,
// which callers can test for.
int treePeekCh(std::FILE* file) { return std::ungetc(treeGetCh(file), file); }

std::string treeGetLabel(std::FILE* file) {
  int c = getc_unlocked(file);
  if (c == '\'') return QuotedLabel(file);
  std::string label;
  while (!EndsLabel(c)) {
    label += static_cast<char>(c);
    c = getc_unlocked(file);
  }
  std::ungetc(c, file);
  return label;
}

void treeFlushLabel(std::FILE* file) {
  treePeekCh(file);
  treeGetLabel(file);
}

double treeProcessLength(std::FILE* file) {
  std::string text;
  int c = treeGetCh(file);
  while (c != '[' && !EndsLabel(c)) {
    text += static_cast<char>(c);
    c = getc_unlocked(file);
  }
  std::ungetc(c, file);
  char* end = nullptr;
  const double length = std::strtod(text.c_str(), &end);
  // strtod must use up the whole text: with 1x it stops at x. Infinity and NaN are refused as
  // well. The text is handed on to the message, as it's gone from the file.
  if (text.empty() || *end != '\0' || !std::isfinite(length)) {
    Refuse("ERROR: treeProcessLength: Problem reading branch length\n%s\n",
           treeEchoContext(file, text).c_str());
  }
  return length;
}

void treeFlushLen(std::FILE* file) {
  if (treePeekCh(file) != ':') return;
  treeGetCh(file);
  treeProcessLength(file);
}

void treeNeedCh(std::FILE* file, char expected, const char* where) {
  const int c = treePeekCh(file);
  if (c == expected) {
    treeGetCh(file);
    return;
  }
  const std::string found = c == EOF ? "End-of-File" : treeEchoContext(file, {});
  Refuse(
      "ERROR: Expecting '%c' %s tree; found:%s\n"
      "Tarpan may be expecting to read a tree that contains branch lengths\n",
      expected, where, found.c_str());
}

bool treeFindStart(std::FILE* file) {
  int c = treeGetCh(file);
  while (c != '(' && c != EOF) c = treeGetCh(file);
  return c == '(';
}

bool treeScanTaxa(std::FILE* file, const std::function<void(const std::string& name)>& take) {
  // True at first, for a scan that begins right after one of these. From B:2)95,C; it takes B and
  // C, but not 2 or 95.
  bool isTaxonNext = true;  // after a bracket or comma
  for (int c = '('; c != ';';) {
    c = treePeekCh(file);
    if (c == EOF) return false;
    // The length is given because '\0' is one of the marks. treeGetLabel stops at it without
    // taking it, so the loop would never end if it weren't read here.
    if (std::string_view("(),:;\0", 6).find(static_cast<char>(c)) != std::string_view::npos) {
      treeGetCh(file);
      isTaxonNext = c == '(' || c == ',';
    } else {
      const std::string label = treeGetLabel(file);
      if (std::exchange(isTaxonNext, false)) take(label);
    }
  }
  return true;
}

void treeFinish(std::FILE* file) {
  treeNeedCh(file, ')', "in");
  treeFlushLabel(file);
  treeFlushLen(file);
  treeNeedCh(file, ';', "at end of");
}

void treeCheckLeftTaxa(std::FILE* file, const treeInstance& tr) {
  treeScanTaxa(file, [&](const std::string& name) { FindTaxon(name, tr); });
}

nodeptr treeFindTipName(std::FILE* file, const treeInstance& tr) {
  const std::string name = treeGetLabel(file);
  const nodeptr tip = tr.nodep[FindTaxon(name, tr)];
  // Relies on ClearTree having removed all neighbours, and on the caller joining the tip before it
  // looks for the next.
  if (tip->back) Refuse("ERROR: Taxon %s appears twice in a tree\n", name.c_str());
  return tip;
}

std::string QuotedName(std::string_view name) {
  constexpr std::string_view kNeedQuotes{" \t\n\r(),:;[]'\0", 13};
  if (!name.empty() && name.find_first_of(kNeedQuotes) == std::string_view::npos) {
    return std::string(name);
  }
  std::string quoted = "'";
  // The reverse of QuotedLabel: it's becomes 'it''s'.
  for (const char c : name) quoted.append(c == '\'' ? 2 : 1, c);
  return quoted + "'";
}

}  // namespace tarpan
