/*
 * Reads one bracketed comment of a tree description, token by token, into a PolyTree. Open starts
 * a comment, Take handles each token and leaves in expected_ the types that may come next, and the
 * closing bracket ends it. Take doesn't compare a token with expected_ itself. Comments before the
 * '=' declare named sets, and comments at a node fill in that node's entry, so a set must be
 * declared before a node uses it.
 */
#include "kestrel/language/tree_comments.hpp"

#include <algorithm>

#include "common/parse_number.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/language/tokens.hpp"

namespace kestrel {
namespace {

// More rate changes on a branch are an error in the file.
constexpr int kMostEvents = 1'000'000;

constexpr int kEnd = Expecting(TOKEN_RIGHTCOMMENT);

// The set of this name, null when the tree has none.
template <class Set>
Set* FindSet(std::vector<Set>& sets, const std::string& name) {
  const auto found = std::ranges::find(sets, name, &Set::name);
  return found == sets.end() ? nullptr : &*found;
}

}  // namespace

void TreeComment::Open(PolyTree& tree, Place place, int nodeIndex, bool isSample) {
  *this = {};
  tree_ = &tree;
  place_ = place;
  nodeIndex_ = nodeIndex;
  isSample_ = isSample;
  isOpen_ = YES;
  expected_ = Expecting(TOKEN_AMPERSAND);
}

// The order of the tests matters: the first token after '&' is the keyword, and numbers and commas
// inside braces belong to the name. "[&E x{1,2} 2: (0.5 1.2,0.7 0.9)]" gives the set name
// "x{1,2}", the count 2 and two pairs of position and rate.
Status TreeComment::Take(int tokenType, const std::string& token) {
  if (tokenType == TOKEN_AMPERSAND) {
    expected_ = Expecting(TOKEN_WORD);
  } else if (keyword_.empty()) {
    TakeKeyword(token);
  } else if (inBraces_ || tokenType == TOKEN_WORD || tokenType == TOKEN_LEFTCURL) {
    TakeNamePart(tokenType, token);
  } else if (tokenType == TOKEN_NUMBER) {
    return TakeNumber(token);
  } else if (tokenType == TOKEN_COLON) {
    // For a sample the list already holds numEvents_ blank entries. They must go, or the pairs
    // would be added behind them.
    events_->clear();
    expected_ = Expecting(TOKEN_LEFTPAREN);
  } else if (tokenType == TOKEN_RIGHTPAREN) {
    expected_ = kEnd;
  } else if (tokenType == TOKEN_RIGHTCOMMENT) {
    isOpen_ = NO;
    if (place_ == Place::kBeforeEquals) return Declare();
  } else {  // an '=', '(' or ','
    expected_ = Expecting(TOKEN_NUMBER);
  }
  return NO_ERROR;
}

void TreeComment::TakeKeyword(const std::string& token) {
  keyword_ = token;
  if (place_ == Place::kBeforeTree && (token == "R" || token == "U")) {
    tree_->isRooted = tree_->isClock = token == "R";
    expected_ = kEnd;
  } else if (place_ == Place::kBeforeTree && token == "clockrate") {
    expected_ = Expecting(TOKEN_EQUALS);
  } else if ((place_ == Place::kBeforeEquals || place_ == Place::kAtNode) &&
             (token == "E" || token == "B" || token == "N")) {
    expected_ = Expecting(TOKEN_WORD);
  } else {
    // An unknown keyword is no error. The comment is marked as foreign and closed here, before its
    // ']' has come.
    isOpen_ = NO;
    isForeign_ = YES;
  }
}

// A name is a word, which may have the numbers of its divisions, or "all", in braces.
void TreeComment::TakeNamePart(int tokenType, const std::string& token) {
  setName_ += token;
  // A declaration ends after the name, while at a node the value or the number of events follows.
  const int afterName = place_ == Place::kBeforeEquals ? kEnd : Expecting(TOKEN_NUMBER);
  switch (tokenType) {
    case TOKEN_LEFTCURL:
      inBraces_ = YES;
      expected_ = Expecting(TOKEN_WORD) | Expecting(TOKEN_NUMBER);
      break;
    case TOKEN_NUMBER:
      expected_ = Expecting(TOKEN_COMMA) | Expecting(TOKEN_RIGHTCURL);
      break;
    case TOKEN_COMMA:
      expected_ = Expecting(TOKEN_NUMBER);
      break;
    case TOKEN_RIGHTCURL:
      inBraces_ = NO;
      expected_ = afterName;
      break;
    default:
      // A word in braces, such as "all", stands alone there.
      expected_ = inBraces_ ? Expecting(TOKEN_RIGHTCURL) : afterName | Expecting(TOKEN_LEFTCURL);
  }
}

Status TreeComment::TakeNumber(const std::string& token) {
  // The first number after an event set's name is the count. Once it has set events_, further
  // numbers are positions and rates.
  if (keyword_ == "E" && events_ == nullptr) return TakeNumEvents(token);
  const std::optional<KesFlt> value = common::ParseNumber<KesFlt>(token);
  if (!value) return Refuse("Wrong number '%s' in tree '%s'\n", token.c_str(), tree_->name.c_str());
  // This suits the single values. TakeEventValue overrides it, so it has to come first.
  expected_ = kEnd;
  if (keyword_ == "E") {
    TakeEventValue(*value);
  } else if (keyword_ == "B") {
    BranchLengthSet* const set = FindSet(tree_->bSets, setName_);
    if (set == nullptr) {
      return Refuse("Could not find effective branch length set '%s'\n", setName_.c_str());
    }
    set->effectiveBrLen[nodeIndex_] = *value;
  } else if (keyword_ == "N") {
    if (!tree_->popSizeSet || tree_->popSizeSetName != setName_) {
      return Refuse("Could not find population size set '%s'\n", setName_.c_str());
    }
    tree_->popSize[nodeIndex_] = *value;
  } else {
    tree_->clockRate = *value;
    tree_->clockRateGiven = tree_->isClock = YES;
  }
  return NO_ERROR;
}

Status TreeComment::TakeNumEvents(const std::string& token) {
  EventSet* const set = FindSet(tree_->eSets, setName_);
  if (set == nullptr) return Refuse("Could not find event set '%s'\n", setName_.c_str());
  // A text that isn't a whole number becomes -1 and is refused together with negative counts.
  numEvents_ = common::ParseNumber<int>(token).value_or(-1);
  if (numEvents_ < 0 || numEvents_ > kMostEvents) {
    return Refuse("Wrong number of events (%s) for event set '%s'\n", token.c_str(),
                  setName_.c_str());
  }
  // Points into the set itself, so eSets must not grow while this comment is being read.
  events_ = &set->events[nodeIndex_];
  if (isSample_) events_->resize(numEvents_);
  // A sample may give the count alone. Otherwise the list must follow, unless the count is 0.
  expected_ = numEvents_ == 0 ? kEnd : Expecting(TOKEN_COLON) | (isSample_ ? kEnd : 0);
  return NO_ERROR;
}

void TreeComment::TakeEventValue(KesFlt value) {
  // Positions and rates take turns. The pair is complete with the rate, and then the count decides
  // between ',' and ')'.
  if (!isRateDue_) {
    events_->push_back({.position = value});
    expected_ = Expecting(TOKEN_NUMBER);
  } else {
    events_->back().rateMult = value;
    const bool isLast = static_cast<int>(events_->size()) == numEvents_;
    expected_ = Expecting(isLast ? TOKEN_RIGHTPAREN : TOKEN_COMMA);
  }
  isRateDue_ = !isRateDue_;
}

Status TreeComment::Declare() {
  // The sets get one entry per node, so the tree must have all its nodes by now.
  const std::size_t numNodes = tree_->nodes.size();
  if (keyword_ == "E") {
    tree_->eSets.push_back({setName_, std::vector<BranchEvents>(numNodes)});
  } else if (keyword_ == "B") {
    tree_->bSets.push_back({setName_, std::vector<KesFlt>(numNodes, 1.0)});
  } else {
    if (tree_->popSizeSet) return Refuse("Cannot hold more than one population size set\n");
    tree_->popSizeSet = YES;
    tree_->popSizeSetName = setName_;
    tree_->popSize.assign(numNodes, 0.0);
    // Leaves early because a population size set doesn't make the tree relaxed.
    return NO_ERROR;
  }
  tree_->isRelaxed = YES;
  return NO_ERROR;
}

}  // namespace kestrel
