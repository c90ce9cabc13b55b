/*
 * Reads the values of two prset options, the topology prior and the branch length prior, one token
 * at a time. Each call acts on the token type in parser.expecting and sets there what may follow,
 * so the grammar lives in those assignments. What was read waits in topology, or in optionValue
 * and lengthsTree, and reaches the target divisions once the value is complete. An '=' clears what
 * an earlier value left and must come first. Unconstrained branch lengths go to the shared
 * TakeToken after the name of their prior.
 */
#include <algorithm>
#include <array>
#include <numeric>
#include <optional>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/user_tree_values.hpp"
#include "kestrel/model_commands/prset_lists.hpp"
#include "kestrel/model_commands/prset_rows.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/records/user_trees.hpp"

namespace kestrel {
namespace {

// Topologypr: Uniform, Speciestree, Constraints(1,3-5,clade), Fixed(1), Fixed(tree). A keyword
// and the list that it needs take effect together.

constexpr ModelOption kTopology = {.name = "Topologypr"};

struct TopologyValue {
  std::string keyword;
  int tree = -1;                 // of Fixed
  std::vector<int> constraints;  // a flag for each
  int fromI = -1;                // the constraint that may start a range, -1 for none
  bool foundDash = NO;
};
TopologyValue topology;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// Replaces the constraint flags whatever the keyword, so Uniform also clears those of an earlier
// Constraints. With five constraints defined, (1,3-5) stores the flags 1,0,1,1,1 and a count of 4.
// The tree is written for Fixed alone.
void StoreTopology() {
  for (const int division : TargetDivisions()) {
    ModelParams& settings = ChangeSettings(division);
    settings.topologyPr = topology.keyword;
    if (topology.keyword == "Fixed") settings.topologyFix = topology.tree;
    settings.activeConstraints = topology.constraints;
    settings.numActiveConstraints =
        std::accumulate(topology.constraints.begin(), topology.constraints.end(), 0);
  }
  parser.expecting = kAfterOption;
}

// Filling topology.keyword also marks the first word as read, so the next word counts as a name.
// Uniform and Speciestree need no list and are stored here. That call has to come last, because
// StoreTopology replaces the expected parenthesis with kAfterOption.
Status TakeTopologyKeyword(const std::string& tkn) {
  if (IsArgValid(tkn, topology.keyword) != NO_ERROR) return RefuseValue(kTopology);
  for (const int division : TargetDivisions()) Confirm(kTopology, topology.keyword, division);
  parser.expecting = Expecting(TOKEN_LEFTPAREN);
  if (topology.keyword == "Uniform" || topology.keyword == "Speciestree") StoreTopology();
  return NO_ERROR;
}

Status TakeConstraint(const std::string& name) {
  int index = 0;
  if (CheckString(constraints.constraintNames, name, index) != NO_ERROR) {
    return Refuse("Could not find constraint named %s\n", name.c_str());
  }
  topology.constraints[index] = YES;
  // No dash may follow a name, unlike a number: only numbers form ranges.
  parser.expecting = Expecting(TOKEN_COMMA) | Expecting(TOKEN_RIGHTPAREN);
  return NO_ERROR;
}

// Users count from 1, the flags from 0. In 3-5 the 3 sets flag 2 and keeps that index in fromI;
// the 5 then sets flags 2 to 4. Closing a range puts fromI back to -1, so the second dash of 1-3-5
// is refused when the 5 arrives.
Status TakeConstraintNumber(const std::string& tkn) {
  const int count = constraints.numDefinedConstraints();
  if (count == 0) return Refuse("No constraints have been defined\n");
  const std::optional<int> number = ReadInteger(tkn);
  if (!number || *number > count) return Refuse("Constraint number is too large\n");
  if (*number < 1) return Refuse("Constraint number is too small\n");
  if (topology.foundDash && topology.fromI < 0) return Refuse("Unexpected dash\n");
  const int first = topology.foundDash ? topology.fromI : *number - 1;
  for (int i = first; i < *number; ++i) topology.constraints[i] = YES;
  topology.fromI = topology.foundDash ? -1 : *number - 1;
  topology.foundDash = NO;
  parser.expecting = Expecting(TOKEN_COMMA) | Expecting(TOKEN_DASH) | Expecting(TOKEN_RIGHTPAREN);
  return NO_ERROR;
}

Status TakeTopologyTree(const std::string& name) {
  parser.expecting = Expecting(TOKEN_RIGHTPAREN);
  if (GetUserTreeFromName(topology.tree, name) == NO_ERROR) return NO_ERROR;
  return Refuse("Could not set fixed topology from user tree '%s'\n", name.c_str());
}

Status TakeTopologyTreeNumber(const std::string& tkn) {
  if (numUserTrees() == 0) return Refuse("No user trees have been defined\n");
  const std::optional<int> number = ReadInteger(tkn);
  if (!number || *number > numUserTrees()) return Refuse("Tree number is too large\n");
  if (*number < 1) return Refuse("Tree number is too small\n");
  // Fixed(1) stores index 0.
  topology.tree = *number - 1;
  parser.expecting = Expecting(TOKEN_RIGHTPAREN);
  return NO_ERROR;
}

// Brlenspr: Unconstrained:Uniform(a,b), Unconstrained:Exponential(r), Fixed(tree),
// Clock:Fixed(tree) and the other priors of clock trees. What stands before the colon is kept as
// the option's word.

constexpr ModelOption kBranchLengths = {.name = "Brlenspr"};

// The tree in the parentheses, -1 before it is read.
int lengthsTree = -1;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

Status RefuseBranchLengths(const std::string& tkn) {
  return Refuse("Do not understand %s\n", tkn.c_str());
}

// Clock:Fixed waits for its tree.
Status TakeClockPrior(const std::string& tkn) {
  static constexpr auto kPriors = std::to_array<const char*>(
      {"Uniform", "Birthdeath", "Coalescence", "Speciestreecoalescence", "Fixed"});
  // The first entry that is not kDifferent wins, so the order of kPriors matters for a token that
  // fits several.
  const auto* const prior = std::ranges::find_if(
      kPriors, [&tkn](const char* name) { return IsSame(name, tkn) != kDifferent; });
  if (prior == kPriors.end()) return RefuseBranchLengths(tkn);
  optionValue.keyword = *prior;
  parser.expecting = Expecting(TOKEN_LEFTPAREN);
  // The parenthesis stays expected, and the keyword left in optionValue makes the next word a tree
  // name. The other priors are complete and are stored below.
  if (optionValue.keyword == "Fixed") return NO_ERROR;
  for (const int division : TargetDivisions()) {
    ModelParams& settings = ChangeSettings(division);
    settings.brlensPr = "Clock";
    settings.clockPrior = *prior;
    Confirm(kBranchLengths, "Clock:" + optionValue.keyword, division);
  }
  parser.expecting = kAfterOption;
  return NO_ERROR;
}

// Only notes the name of the prior. Once it is set, TakeBranchLengthToken hands the parenthesis
// and the numbers to the shared walk.
Status TakeUnconstrainedPrior(const std::string& tkn) {
  if (IsSame("Uniform", tkn) != kDifferent) {
    optionValue.keyword = "Uniform";
  } else if (IsSame("Exponential", tkn) != kDifferent) {
    optionValue.keyword = "Exponential";
  } else {
    return RefuseBranchLengths(tkn);
  }
  parser.expecting = Expecting(TOKEN_LEFTPAREN);
  return NO_ERROR;
}

// A word has one of three roles, told apart by what is already filled. While optionValue.word is
// empty, it is the part before the colon; once the keyword is filled, it names a tree; otherwise
// it is the prior after the colon. Clock:Fixed(t) passes through as Clock, Fixed, t. Plain Fixed
// has no colon, so it fills both fields at once.
Status TakeBranchLengthWord(const std::string& tkn) {
  std::string& prior = optionValue.word;
  if (prior.empty()) {
    if (IsArgValid(tkn, prior) != NO_ERROR) return RefuseValue(kBranchLengths);
    if (prior == "Fixed") optionValue.keyword = prior;
    parser.expecting = Expecting(prior == "Fixed" ? TOKEN_LEFTPAREN : TOKEN_COLON);
    return NO_ERROR;
  }
  if (!optionValue.keyword.empty()) {
    parser.expecting = Expecting(TOKEN_RIGHTPAREN);
    if (GetUserTreeFromName(lengthsTree, tkn) == NO_ERROR) return NO_ERROR;
    return Refuse("Could not set fixed branch lengths from the user tree '%s'\n", tkn.c_str());
  }
  if (prior == "Unconstrained") return TakeUnconstrainedPrior(tkn);
  return prior == "Clock" ? TakeClockPrior(tkn) : RefuseBranchLengths(tkn);
}

Status TakeBranchLengthTreeNumber(const std::string& tkn) {
  const std::optional<int> number = ReadInteger(tkn);
  if (!number || *number < 1 || *number > numUserTrees()) {
    return Refuse("Tree needs to be in the range %d to %d\n", 1, numUserTrees());
  }
  lengthsTree = *number - 1;
  parser.expecting = Expecting(TOKEN_RIGHTPAREN);
  return NO_ERROR;
}

// Runs at the closing parenthesis of Fixed(tree) and Clock:Fixed(tree), when lengthsTree holds a
// valid index. With Clock, brlensPr stays "Clock" and clockPrior records that the tree is fixed;
// brlensFix holds the tree in both cases.
void StoreBranchLengthTree() {
  for (const int division : TargetDivisions()) {
    ModelParams& settings = ChangeSettings(division);
    settings.brlensPr = optionValue.word;
    if (settings.brlensPr == "Clock") settings.clockPrior = "Fixed";
    settings.brlensFix = lengthsTree;
    Confirm(kBranchLengths, "Fixed(" + userTree[lengthsTree]->name + ")", division);
  }
  parser.expecting = kAfterOption;
}

}  // namespace

// The cases compare with single flags, so on entry parser.expecting must hold just the type of
// this token, even where the call before joined several.
Status TakeTopologyToken(const std::string& tkn) {
  const bool isFixed = topology.keyword == "Fixed";
  switch (parser.expecting) {
    case Expecting(TOKEN_EQUALS):
      topology = {};
      // One flag for each defined constraint, all off. The readers index this list and never grow
      // it.
      topology.constraints.resize(constraints.numDefinedConstraints());
      parser.expecting = Expecting(TOKEN_WORD);
      return NO_ERROR;
    case Expecting(TOKEN_WORD):
      if (topology.keyword.empty()) return TakeTopologyKeyword(tkn);
      return isFixed ? TakeTopologyTree(tkn) : TakeConstraint(tkn);
    case Expecting(TOKEN_NUMBER):
      return isFixed ? TakeTopologyTreeNumber(tkn) : TakeConstraintNumber(tkn);
    case Expecting(TOKEN_DASH):
      topology.foundDash = YES;
      parser.expecting = Expecting(TOKEN_NUMBER);
      return NO_ERROR;
    case Expecting(TOKEN_LEFTPAREN):
    case Expecting(TOKEN_COMMA):
      parser.expecting = Expecting(TOKEN_NUMBER) | Expecting(TOKEN_WORD);
      return NO_ERROR;
    case Expecting(TOKEN_RIGHTPAREN):
      StoreTopology();
      return NO_ERROR;
    default:
      return ERROR;
  }
}

Status TakeBranchLengthToken(const std::string& tkn) {
  const bool isUnconstrained = optionValue.word == "Unconstrained" && !optionValue.keyword.empty();
  // Both fields may still be filled from an earlier value, so '=' is let through to the reset
  // below.
  if (isUnconstrained && parser.expecting != Expecting(TOKEN_EQUALS)) {
    // The pointer is used at once, so the table behind FindPriorOption must keep a row of this
    // name.
    return TakeToken(*FindPriorOption("Unconstrained"), tkn);
  }
  switch (parser.expecting) {
    case Expecting(TOKEN_EQUALS):
      optionValue = {};
      parser.expecting = Expecting(TOKEN_WORD);
      return NO_ERROR;
    case Expecting(TOKEN_COLON):
      parser.expecting = Expecting(TOKEN_WORD);
      return NO_ERROR;
    case Expecting(TOKEN_WORD):
      return TakeBranchLengthWord(tkn);
    case Expecting(TOKEN_LEFTPAREN):
      parser.expecting = Expecting(TOKEN_NUMBER) | Expecting(TOKEN_WORD);
      return NO_ERROR;
    case Expecting(TOKEN_NUMBER):
      return TakeBranchLengthTreeNumber(tkn);
    case Expecting(TOKEN_RIGHTPAREN):
      StoreBranchLengthTree();
      return NO_ERROR;
    default:
      return ERROR;
  }
}

}  // namespace kestrel
