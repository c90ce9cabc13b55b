/*
 * Scans a tree file once to find its last trees block, then goes back to the start of that block
 * and hands out its trees singly. The scan checks the structure, counts blocks and trees and reads
 * the translate table. The tree reader is built from that table, so Open has to succeed before
 * Skip or Next is called. Skip and Next both move forwards through the same statements by way of
 * FindTree, so calls to them can be mixed.
 */
#include "kestrel/samples/tree_files.hpp"

#include <string_view>
#include <utility>
#include <vector>

#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/language/tip_labels.hpp"
#include "kestrel/language/tokens.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

bool Is(const std::string& word, const char* command) { return IsSame(word, command) == kEqual; }

// Finds the parameter's name in a comment such as "[Param: tree{1,2}]".
void TakeParamName(const std::string& text, std::string& name) {
  const std::string_view kOpening = "[param:";
  // The search ignores case, but the name is cut from the text as written, so both must have their
  // characters at the same places.
  const std::size_t found = Lowered(text).find(kOpening);
  if (found == std::string::npos) return;
  const std::size_t start = found + kOpening.size();
  // Without a ']' the count becomes huge, and substr stops at the end of the text.
  name = text.substr(start, text.find(']', start) - start);
  std::erase(name, ' ');
}

// Reads entries such as "1 ape, 2 'bat-2'".
Status ReadTranslation(std::string text, TranslateTable& table) {
  table = {};
  StripComments(text);
  const char* cursor = text.c_str();
  std::vector<std::string> entry;
  std::string token;
  int tokenType = 0;
  // A comma closes an entry, and so does the empty token at the end of the text; `continue` goes
  // to the loop's condition, which holds for a token that isn't empty. "1 ape, 2 cat" gives the
  // entries {1, ape} and {2, cat}. A comma at the very end leaves an entry of size 0, which is
  // refused.
  do {
    if (GetToken(token, tokenType, cursor) != NO_ERROR) return ERROR;
    if (!token.empty() && tokenType != TOKEN_COMMA) {
      if (tokenType != TOKEN_BACKSLASH) entry.push_back(token);
      continue;
    }
    if (entry.size() != 2) {
      return Refuse("Entries of a translation table need a label and a taxon name\n");
    }
    if (AddTranslateName(table.transTo, entry[0]) != NO_ERROR) return ERROR;
    if (AddTranslateName(table.transFrom, entry[1]) != NO_ERROR) return ERROR;
    entry.clear();
  } while (!token.empty());
  if (table.numTranslates() > taxa.numTaxa) {
    return Refuse(
        "Too many entries in translation table. Maximum number of taxon names to translate is "
        "%d\n",
        taxa.numTaxa);
  }
  table.isTranslateDef = YES;
  CompareWithTaxa(table);
  return NO_ERROR;
}

}  // namespace

Status TreeFile::Open(const std::string& name) {
  *this = {};
  name_ = name;
  paramName_ = "tree";
  File file = OpenTextFileR(name);
  if (file == nullptr) return ERROR;
  statements_ = NexusStatements(std::move(file));
  if (FindLastBlock() != NO_ERROR) return ERROR;
  reader_ = TreeReader(table_);
  return NO_ERROR;
}

Status TreeFile::FindLastBlock() {
  const char* const name = name_.c_str();
  long start = 0;
  bool isOpen = NO;       // a trees block
  bool isElsewhere = NO;  // in or behind another block, whose commands don't matter
  bool isWellFormed = YES;
  while (statements_.Next()) {
    const std::string command = statements_.Word();
    if (Is(command, "begin")) {
      // The comment may stand before any block: a name found at an earlier "begin" lasts until a
      // later one replaces it.
      TakeParamName(statements_.Text(), paramName_);
      isElsewhere = !Is(statements_.Word(), "trees");
      if (isElsewhere) continue;
      isOpen = YES;
      start = statements_.Position();
      // Count and table start afresh with each trees block, which leaves those of the last one
      // when the scan ends. The number of blocks keeps growing.
      numTrees_ = 0;
      table_ = {};
    } else if (isElsewhere) {
      // The "End" of another block is passed over here, so it doesn't reach the check for an "End"
      // without a trees block.
      continue;
    } else if (Is(command, "end")) {
      if (isOpen) ++numTreeBlocks_;
      if (!isOpen) PrintMessage("Found inappropriate \"End\" statement in file\n");
      isWellFormed = isWellFormed && isOpen;
      isOpen = NO;
    } else if (Is(command, "tree")) {
      if (!isOpen) PrintMessage("Found a \"Tree\" statement that is not in a tree block\n");
      isWellFormed = isWellFormed && isOpen;
      if (numTrees_ == 0) hasBrlens_ = statements_.Text().find(':') != std::string::npos;
      ++numTrees_;
    } else if (isOpen && Is(command, "translate")) {
      if (ReadTranslation(statements_.Rest(), table_) != NO_ERROR) return ERROR;
    }
  }
  if (isOpen) {
    PrintMessage("Unterminated tree block in file %s. You probably need to\n", name);
    return Refuse("add a new line to the end of the file with \"End;\" on it.\n");
  }
  if (statements_.EndsInComment()) return Refuse("Unterminated comment in file %s\n", name);
  if (!isWellFormed) return Refuse("Found formatting errors in file %s\n", name);
  if (numTrees_ == 0) return Refuse("No trees were found in last tree block of file %s\n", name);
  statements_.GoTo(start);
  return NO_ERROR;
}

bool TreeFile::FindTree() {
  while (statements_.Next()) {
    const std::string command = statements_.Word();
    if (Is(command, "tree")) return true;
    if (Is(command, "end")) break;
  }
  return false;
}

// The count is tested first: once it is spent, FindTree isn't called and the next tree stays
// unread.
void TreeFile::Skip(int trees) {
  while (trees > 0 && FindTree()) --trees;
}

bool TreeFile::Next(PolyTree& tree, Status& status) {
  status = NO_ERROR;
  if (!FindTree()) return false;
  status = reader_.Read(statements_.Rest(), tree);
  return status == NO_ERROR;
}

}  // namespace kestrel
