/*
 * Handles the commands that define and show user trees. The parameter functions run token by
 * token: they read the type of the token just met from parser.expecting and leave in it the types
 * that may come next, and the command's closing function finishes the work. A translate command
 * fills translateTable, which the reader of a later tree command is built with; a finished tree
 * moves from definition into userTree.
 */
#include "kestrel/data/tree_commands.hpp"

#include <algorithm>
#include <bit>
#include <optional>

#include "kestrel/base/printing.hpp"
#include "kestrel/data/set_lists.hpp"
#include "kestrel/language/file_execution.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/language/tip_labels.hpp"
#include "kestrel/language/tree_reader.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/records/user_trees.hpp"
#include "kestrel/trees/consensus_drawings.hpp"
#include "kestrel/trees/polytomous_tree.hpp"

namespace kestrel {
namespace {

constexpr int kDrawingWidth = 70;

// The tree that the current tree command defines.
struct TreeDefinition {
  // The reader fills this tree through the reference that Start gets, so the two are made and
  // cleared together.
  PolyTreePtr tree;
  std::optional<TreeReader> reader;
};
TreeDefinition definition;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

Status StartTree(const std::string& name) {
  if (!taxa.isTaxsetDef) {
    return Refuse("Taxon labels must be specified before a tree could be red in\n");
  }
  if (!execution.inTreesBlock) return Refuse("You must be in a trees block to read a tree\n");
  definition.tree = AllocatePolyTree(taxa.numTaxa);
  definition.reader.emplace(translateTable);
  definition.reader->Start(name.substr(0, kLongestName), *definition.tree);
  return NO_ERROR;
}

// Whether a division's trees are fixed to this one.
bool IsInUse(int tree) {
  // Both indices count userTree from 0. Branch lengths are fixed to a tree either outright or
  // through a clock prior that is fixed; with brlensPr Clock and another clockPrior, brlensFix has
  // no bearing.
  return std::ranges::any_of(modelParams, [tree](const ModelParams& settings) {
    const bool hasFixedLengths = settings.brlensPr == "Fixed" ||
                                 (settings.brlensPr == "Clock" && settings.clockPrior == "Fixed");
    return (settings.topologyPr == "Fixed" && settings.topologyFix == tree) ||
           (hasFixedLengths && settings.brlensFix == tree);
  });
}

}  // namespace

Status DoTranslateParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (!execution.inTreesBlock) {
    return Refuse("You must be in a trees block to read a translate command\n");
  }
  if (translateTable.isTranslateDef) {
    return Refuse("A translation has already been defined for this tree block\n");
  }
  if (!taxa.isTaxsetDef) {
    return Refuse("Data matrix should be defined before translation table could be set.\n");
  }
  if (!parser.foundFirst) ResetTranslateTable();  // a refused command may have left entries
  parser.foundFirst = YES;
  TranslateTable& table = translateTable;
  constexpr int kApostrophe = Expecting(TOKEN_BACKSLASH);
  constexpr int kEntryEnd = Expecting(TOKEN_COMMA) | Expecting(TOKEN_SEMICOLON);
  if (parser.expecting == Expecting(TOKEN_COMMA)) {
    parser.expecting = kFirstItem;
    return NO_ERROR;
  }
  // True for a key that still lacks its name: for 1 ape the token 1 goes to transTo, making the
  // sizes 1 and 0, and ape then goes to transFrom, making them equal again.
  const bool awaitsName = table.transFrom.size() < table.transTo.size();
  // An apostrophe adds nothing to the table. Ahead of the name it leads to the name, after the
  // name to the end of the entry.
  if (parser.expecting == kApostrophe) {
    parser.expecting = awaitsName ? kFirstItem : kEntryEnd;
    return NO_ERROR;
  }
  if (awaitsName) {
    parser.expecting = kEntryEnd | kApostrophe;
    return AddTranslateName(table.transFrom, tkn);
  }
  if (table.numTranslates() == taxa.numTaxa) {
    return Refuse(
        "Too many entries in translation table. Maximum number of taxon names to translate is "
        "%d\n",
        taxa.numTaxa);
  }
  parser.expecting = kFirstItem | kApostrophe;
  return AddTranslateName(table.transTo, tkn);
}

Status DoTranslate() {
  // Set at the end of the command, so one that was refused halfway doesn't count as defined.
  translateTable.isTranslateDef = YES;
  CompareWithTaxa(translateTable);
  return NO_ERROR;
}

Status DoTreeParm(std::string_view /*parmName*/, const std::string& tkn) {
  Status status = NO_ERROR;
  if (parser.expecting == Expecting(TOKEN_PARAMETER)) {
    if (tkn == "*") return NO_ERROR;  // marks the default tree; the name follows
    status = StartTree(tkn);
  } else {
    // expecting has one bit set, that of the token just read, and the number of the bit is the
    // token type.
    const int tokenType = std::countr_zero(static_cast<unsigned>(parser.expecting));
    status = definition.reader->Take(tokenType, tkn);
  }
  if (status != NO_ERROR) {
    // The half-read tree is dropped; userTree isn't touched until DoTree, so a former tree of this
    // name stays.
    definition = {};
    return ERROR;
  }
  const TreeReader& reader = *definition.reader;
  parser.expecting = reader.Expected();
  parser.readComment = parser.expecting != Expecting(TOKEN_SEMICOLON);
  // When the reader wants the comment it has met skipped, the parser is put inside a comment, one
  // level deep.
  if (reader.SkipsComment()) {
    parser.inComment = YES;
    parser.numComments = 1;
  }
  return NO_ERROR;
}

Status DoTree() {
  const std::string& name = definition.tree->name;
  // Case counts in this comparison, so One and one are two trees.
  const auto former = std::ranges::find(userTree, name, &PolyTree::name);
  if (former != userTree.end()) PrintMessage("Overwriting tree '%s'.\n", name.c_str());
  PrintMessage("Successfully read tree '%s'\n", name.c_str());
  if (former != userTree.end()) {
    *former = std::move(definition.tree);
    // A run that is continued has been set up already.
    const bool isOutOfDate = IsInUse(static_cast<int>(former - userTree.begin()));
    // The tree took its predecessor's place, so settings that hold this index now mean another
    // tree and the analysis must be set up again.
    if (isOutOfDate && !chainParams.isResuming) analysis.setUpAnalysisSuccess = NO;
  } else {
    userTree.push_back(std::move(definition.tree));
  }
  definition = {};
  return NO_ERROR;
}

// Steps through a tree description, which the command then refuses.
Status DoUserTreeParm(std::string_view /*parmName*/, const std::string& /*tkn*/) {
  // Parentheses aren't counted and names aren't looked up: the order of the tokens is enough,
  // since DoUserTree refuses the command in the end. In (a:1,b) the name a and the length 1 both
  // fall to the default case, after which a comma, a colon or a closing parenthesis may follow.
  constexpr int kCloses = Expecting(TOKEN_RIGHTPAREN);
  constexpr int kOpens = Expecting(TOKEN_LEFTPAREN) | kFirstItem;
  constexpr int kAfterTip = kCloses | Expecting(TOKEN_COMMA) | Expecting(TOKEN_COLON);
  constexpr int kEnd = Expecting(TOKEN_SEMICOLON);
  switch (parser.expecting) {
    case Expecting(TOKEN_EQUALS):
      parser.expecting = kOpens | kCloses | Expecting(TOKEN_COLON) | kEnd;
      break;
    case Expecting(TOKEN_LEFTPAREN):
    case Expecting(TOKEN_COMMA):
      parser.expecting = kOpens;
      break;
    case Expecting(TOKEN_RIGHTPAREN):
      parser.expecting = kAfterTip | kEnd;
      break;
    case Expecting(TOKEN_COLON):
      parser.expecting = Expecting(TOKEN_NUMBER);
      break;
    default:
      parser.expecting = kAfterTip;
  }
  return NO_ERROR;
}

Status DoUserTree() {
  return Refuse(
      "Usertree command deprecated. Define the tree in a treeblock and use 'Startvals' instead.\n");
}

Status DoShowUserTrees() {
  if (userTree.empty()) PrintMessage("No user trees have been defined\n");
  for (int i = 0; i < numUserTrees(); ++i) {
    KestrelPrint("\n   Tree #%d -- '%s':\n\n", i + 1, userTree[i]->name.c_str());
    ShowConTree(nullptr, *userTree[i], kDrawingWidth, NO);
    KestrelPrint("\n");
  }
  return NO_ERROR;
}

}  // namespace kestrel
