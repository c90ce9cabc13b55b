/*
 * Builds a tree in the nodes of a PolyTree from one token after the other, where each token sets
 * the mask of what may come next. Read takes its tokens from a text and tests them against that
 * mask; a caller with tokens of its own calls Start once, then Take, and has to make the same
 * test. The current node moves to a first child on '(', to a sibling on ',' and back to the
 * ancestor on ')', and closing the root checks the whole tree. While a comment is open, its tokens
 * go to the TreeComment.
 */
#include "kestrel/language/tree_reader.hpp"

#include "common/parse_number.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/language/tokens.hpp"
#include "kestrel/trees/polytomous_tree.hpp"

namespace kestrel {
namespace {

constexpr int kComment = Expecting(TOKEN_LEFTCOMMENT);
constexpr int kLabel = Expecting(TOKEN_WORD) | Expecting(TOKEN_NUMBER);
constexpr int kFirstInClade = Expecting(TOKEN_LEFTPAREN) | kLabel | kComment;
constexpr int kAfterLength = Expecting(TOKEN_RIGHTPAREN) | Expecting(TOKEN_COMMA) | kComment;
constexpr int kAfterLabel =
    Expecting(TOKEN_RIGHTPAREN) | Expecting(TOKEN_COMMA) | Expecting(TOKEN_COLON);

// Moves behind the ']' that closes the comment, or to the end of the text.
void SkipComment(const char*& cursor) {
  // Depth starts at 1 for the '[' that has been read already. Brackets inside count, so in "x
  // [y]]" depth goes 1, 2, 1, 0 and the cursor ends behind the second ']'.
  for (int depth = 1; depth > 0 && *cursor != '\0'; ++cursor) {
    if (*cursor == '[') ++depth;
    if (*cursor == ']') --depth;
  }
}

int NumChildren(const PolyNode& node) {
  int count = 0;
  for (const PolyNode* child = node.left; child != nullptr; child = child->sib) ++count;
  return count;
}

}  // namespace

Status TreeReader::Read(const std::string& text, PolyTree& tree) {
  const char* cursor = text.c_str();
  std::string token;
  int tokenType = 0;
  if (GetToken(token, tokenType, cursor) != NO_ERROR) return ERROR;
  const bool isDefaultTree = tokenType == TOKEN_ASTERISK;
  if (isDefaultTree && GetToken(token, tokenType, cursor) != NO_ERROR) return ERROR;
  Start(token, tree);
  // Start has just set this to NO, so it can't come earlier.
  isSample_ = YES;
  while (true) {
    if (GetToken(token, tokenType, cursor) != NO_ERROR) return ERROR;
    // Taken before Take changes the mask. Only the bare ';' mask means a finished tree, where the
    // end of the text will do as well.
    const bool isEndDue = expected_ == Expecting(TOKEN_SEMICOLON);
    if (tokenType == TOKEN_LEFTCOMMENT && *cursor != '&') {
      SkipComment(cursor);
      continue;
    }
    if (isEndDue && (token.empty() || tokenType == TOKEN_SEMICOLON)) return NO_ERROR;
    if ((expected_ & Expecting(tokenType)) != 0) {
      if (Take(tokenType, token) != NO_ERROR) return ERROR;
      if (SkipsComment()) SkipComment(cursor);
    } else if (isEndDue && tokenType == TOKEN_LEFTCOMMENT) {
      SkipComment(cursor);
    } else {
      PrintMessage("Expecting '%s'\n", WhatVariableExp(expected_).erase(0, 1).c_str());
      return Refuse("Instead found '%s' in tree '%s'\n", token.c_str(), tree.name.c_str());
    }
  }
}

void TreeReader::Start(const std::string& name, PolyTree& tree) {
  ResetPolyTree(tree);
  tree.name = name;
  tree.root = current_ = tree.nodes.data();
  tree.nNodes = 1;
  tree_ = &tree;
  isSample_ = foundEqual_ = isLengthDue_ = isComplete_ = NO;
  // Clades are numbered behind the tips: with 4 labels the tips have 0 to 3 and the root gets 4.
  nextInterior_ = static_cast<int>(labels_.Names().size());
  isInTree_.assign(labels_.Names().size(), NO);
  comment_ = {};
  expected_ = Expecting(TOKEN_EQUALS) | kComment;
}

Status TreeReader::Take(int tokenType, const std::string& token) {
  if (comment_.IsOpen()) return TakeInComment(tokenType, token);
  // By now the caller has passed over the rest of the foreign comment. If it stayed, SkipsComment
  // would have the text behind this token passed over too.
  if (comment_.IsForeign()) comment_ = {};
  switch (tokenType) {
    case TOKEN_LEFTCOMMENT:
      OpenComment();
      return NO_ERROR;
    case TOKEN_EQUALS:
      foundEqual_ = YES;
      expected_ = Expecting(TOKEN_LEFTPAREN) | kComment;
      return NO_ERROR;
    case TOKEN_LEFTPAREN:
      return OpenClade();
    case TOKEN_COMMA:
      return StartSibling();
    case TOKEN_RIGHTPAREN:
      return CloseClade();
    case TOKEN_COLON:
      isLengthDue_ = YES;
      expected_ = Expecting(TOKEN_NUMBER) | kComment;
      return NO_ERROR;
    default:
      return isLengthDue_ ? TakeLength(token) : TakeLabel(tokenType, token);
  }
}

void TreeReader::OpenComment() {
  using Place = TreeComment::Place;
  // The order of the tests counts: '(' may also follow in front of the tree, where a comment does
  // have a meaning.
  Place place = Place::kAtNode;
  if (!foundEqual_) {
    place = Place::kBeforeEquals;
  } else if (current_ == tree_->root && !isComplete_) {
    place = Place::kBeforeTree;
  } else if ((expected_ & Expecting(TOKEN_LEFTPAREN)) != 0) {
    place = Place::kElsewhere;  // the node isn't known yet
  }
  afterComment_ = isComplete_ ? Expecting(TOKEN_SEMICOLON) : expected_;
  comment_.Open(*tree_, place, current_->index, isSample_);
  expected_ = comment_.Expected();
}

Status TreeReader::TakeInComment(int tokenType, const std::string& token) {
  const Status status = comment_.Take(tokenType, token);
  expected_ = comment_.IsOpen() ? comment_.Expected() : afterComment_;
  return status;
}

Status TreeReader::AddNode(PolyNode*& link, PolyNode* ancestor) {
  // Clade indexes start above those of the tips, so a run of '(' uses them up before the nodes.
  // The second test stops that.
  if (tree_->nNodes == tree_->memnodes() || nextInterior_ == tree_->memnodes()) {
    return Refuse("Too many nodes on tree '%s'\n", tree_->name.c_str());
  }
  current_ = link = &tree_->nodes[tree_->nNodes++];
  current_->anc = ancestor;
  expected_ = kFirstInClade;
  return NO_ERROR;
}

Status TreeReader::OpenClade() {
  PolyNode* const clade = current_;
  clade->index = nextInterior_;
  if (AddNode(clade->left, clade) != NO_ERROR) return ERROR;
  ++nextInterior_;
  return NO_ERROR;
}

Status TreeReader::StartSibling() { return AddNode(current_->sib, current_->anc); }

Status TreeReader::CloseClade() {
  PolyNode* const clade = current_->anc;
  // StartSibling moves current_ to the newest child, so a first child here is the only one.
  if (clade->left == current_) {
    PrintMessage(
        "Incorrect tree format: all nodes except tips should have more then one child. Either a "
        "single\n");
    return Refuse(
        "taxon is surrounded with brackets or there is a clade surrounded by double "
        "brackets.\n");
  }
  current_ = clade;
  expected_ = kAfterLabel | kComment | kLabel;  // a label is refused by name
  return clade == tree_->root ? Complete() : NO_ERROR;
}

Status TreeReader::TakeLength(const std::string& token) {
  const std::optional<KesFlt> length = common::ParseNumber<KesFlt>(token);
  if (!length) {
    return Refuse("Wrong branch length '%s' in tree '%s'\n", token.c_str(), tree_->name.c_str());
  }
  current_->length = *length;
  tree_->hasBrlens = YES;
  isLengthDue_ = NO;
  expected_ = kAfterLength;
  return NO_ERROR;
}

Status TreeReader::TakeLabel(int tokenType, const std::string& token) {
  if (current_->left != nullptr) {
    PrintMessage(
        "Tree '%s' has the label '%s' on an inner node. Remove such labels, which may be\n",
        tree_->name.c_str(), token.c_str());
    return Refuse("supports: only taxa can have labels here.\n");
  }
  const bool isNumber = tokenType == TOKEN_NUMBER;
  expected_ = isNumber ? kAfterLabel | kComment : kAfterLabel;
  // Names come first, so the number 2 finds a taxon called "2" before it can mean the second
  // taxon. With a table, no number stands for a taxon's place.
  const std::optional<int> tip = labels_.Find(token);
  if (!tip) {
    if (labels_.IsTranslated()) {
      return Refuse("Could not find token '%s' in taxon translation table\n", token.c_str());
    }
    if (isNumber) return TakeTaxonNumber(token);
    return Refuse("Could not find taxon '%s' in list of taxa\n", token.c_str());
  }
  if (isInTree_[*tip]) {
    if (isNumber && !labels_.IsTranslated()) {
      return Refuse("Taxon %d has already been used in tree '%s'\n", *tip + 1, tree_->name.c_str());
    }
    return Refuse("Taxon name '%s' already used in tree\n", token.c_str());
  }
  TakeTip(*tip);
  return NO_ERROR;
}

Status TreeReader::TakeTaxonNumber(const std::string& token) {
  // Text that is no int, or too large for one, becomes 0 and is refused as out of range.
  const int number = common::ParseNumber<int>(token).value_or(0);
  if (number < 1 || number > static_cast<int>(isInTree_.size())) {
    return Refuse("Taxon number %s is out of range\n", token.c_str());
  }
  if (isInTree_[number - 1]) {
    return Refuse("Taxon name %d has already been used in tree '%s'\n", number,
                  tree_->name.c_str());
  }
  TakeTip(number - 1);
  return NO_ERROR;
}

void TreeReader::TakeTip(int index) {
  isInTree_[index] = YES;
  current_->index = index;
  // The spelling of the list, not of the token, so "APE" is stored as "ape" when the list has it
  // so.
  current_->label = labels_.Names()[index];
}

// All clades have two children, only that of an unrooted tree's root may have a third. Samples may
// be less resolved.
Status TreeReader::Complete() {
  PolyTree& tree = *tree_;
  GetPolyDownPass(tree);
  tree.nIntNodes = static_cast<int>(tree.intDownPass.size());
  const bool isRooted = NumChildren(*tree.root) == 2;
  // Two children for each clade make 2n + 1 nodes for n clades, and a third one at the root makes
  // 2n + 2: ((1,2),3) has 2 clades and 5 nodes. As CloseClade lets no single child through, a
  // clade with too many can't be offset by one with too few.
  if (!isSample_ && tree.nNodes != 2 * tree.nIntNodes + (isRooted ? 1 : 2)) {
    return Refuse("Taxa missing in tree\n");
  }
  // Until here isRooted holds what the comments declared, so it is compared before the shape
  // replaces it. The other way round is no error: under [&U], a root with two children still makes
  // the tree rooted.
  if (tree.isRooted && !isRooted) {
    PrintMessage("The tree is declared as rooted (by comment [&R]) but\n");
    return Refuse("the given tree has unrooted structure.\n");
  }
  tree.isRooted = isRooted;
  if (tree.isClock && !tree.isRooted) {
    return Refuse("Tree has clock rate but is not rooted\n");
  }
  if (tree.isRelaxed && !tree.isClock) {
    return Refuse("Tree has relaxed clock rates but is not a clock tree\n");
  }
  isComplete_ = YES;
  // With population sizes the root needs one too, so ';' is not yet allowed.
  expected_ = tree.popSizeSet ? kComment : Expecting(TOKEN_SEMICOLON);
  return NO_ERROR;
}

}  // namespace kestrel
