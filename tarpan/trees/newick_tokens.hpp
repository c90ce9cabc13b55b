#pragma once

#include <cstdio>
#include <functional>
#include <string>
#include <string_view>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The pieces of a Newick text. What can't be read ends the run with a message.

// The next character that is neither white space nor in a comment, or EOF. Comments stand in
// brackets and can hold others.
int treeGetCh(std::FILE* file);
// The same, but it is left to be read.
int treePeekCh(std::FILE* file);

// Reads the label that begins at the next character; an empty one when there is none. Quotes around
// it are taken off.
std::string treeGetLabel(std::FILE* file);
void treeFlushLabel(std::FILE* file);  // and the white space before it

// Reads the number after a colon.
double treeProcessLength(std::FILE* file);
// Skips a colon and its number, if they come next.
void treeFlushLen(std::FILE* file);

// Takes `expected`, which must come next. `where`: "in" the tree or "at end of" it.
void treeNeedCh(std::FILE* file, char expected, const char* where);

// Goes past the first bracket of the next tree. False when there is none.
bool treeFindStart(std::FILE* file);
// Inside a tree, behind a bracket or comma: hands the taxa that are still to come to `take`, and
// goes past the end of the tree. False when the file ends first.
bool treeScanTaxa(std::FILE* file, const std::function<void(const std::string& name)>& take);
// In the same place: ends the run with a message when a taxon that is still to come is unknown.
void treeCheckLeftTaxa(std::FILE* file, const treeInstance& tr);
// Goes past the last bracket of a tree and what follows it.
void treeFinish(std::FILE* file);

// Reads a taxon's name: its tip, which must not be in the tree yet.
nodeptr treeFindTipName(std::FILE* file, const treeInstance& tr);

// A name as it stands in a Newick text: in quotes if it couldn't be read without them.
std::string QuotedName(std::string_view name);

}  // namespace tarpan
