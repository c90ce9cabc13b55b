/*
 * Reads the constraint command and stores hard, negative and partial constraints on the taxa of a
 * tree. Up to the '=' the tokens go to TakeInHead, which settles the kind; behind it they fill
 * setDefinition.list, where a listed taxon has 1 and the others 0. A partial constraint has two
 * lists, so at the colon the first is copied aside and the list starts over. DoConstraint checks
 * the result and appends it to the tables in constraints, which share one index per constraint.
 */
#include "kestrel/data/constraint_command.hpp"

#include <algorithm>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/data/set_lists.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

constexpr ListStyle kOnlyOrSecondList = {"Taxon", "constraint", kAfterNumber};
// The first list of a partial constraint can't end the command after a number: the semicolon is
// taken out and the colon that opens the second list is let in.
constexpr ListStyle kFirstOfTwoLists = {
    "Taxon", "constraint", (kAfterNumber & ~Expecting(TOKEN_SEMICOLON)) | Expecting(TOKEN_COLON)};

// The current command, beside its name and the list that is being read.
struct ConstraintDefinition {
  ConstraintType consrtainType = HARD_CONSTRAINT;
  bool inList = NO;            // behind the '='
  bool inBrackets = NO;        // of a weight
  std::vector<int> firstList;  // of a partial constraint, when the second one is being read
};
ConstraintDefinition definition;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

Status StartConstraint(const std::string& name) {
  if (name.size() > kLongestName) return Refuse("Constraint name is too long\n");
  int index = 0;
  if (CheckString(constraints.constraintNames, name, index) == NO_ERROR) {
    return Refuse("Constraint name '%s' has been used previously\n", name.c_str());
  }
  setDefinition.tempSetName = name;
  // Drops the kind, the flags and the first list of the command before, which may have been
  // refused halfway.
  definition = {};
  PrintMessage("Defining constraint called '%s'\n", name.c_str());
  // The head may be empty, start with a word, or be a bare weight with or without a minus sign.
  parser.expecting = Expecting(TOKEN_EQUALS) | Expecting(TOKEN_DASH) | kFirstItem;
  return NO_ERROR;
}

// Before the '=' stand a kind of constraint and a weight, which has no effect.
Status TakeHeadWord(const std::string& tkn) {
  // Kinds may follow one another, and the last one counts. The branch for a weight replaces this.
  parser.expecting = Expecting(TOKEN_WORD) | Expecting(TOKEN_EQUALS);
  if (IsSame(tkn, "Hard") == kEqual) {
    definition.consrtainType = HARD_CONSTRAINT;
  } else if (IsSame(tkn, "Negative") == kEqual) {
    definition.consrtainType = NEGATIVE_CONSTRAINT;
  } else if (IsSame(tkn, "Partial") == kEqual) {
    definition.consrtainType = PARTIAL_CONSTRAINT;
  } else if (IsSame(tkn, "Exp") != kDifferent) {
    // Any answer but kDifferent is enough for this word, while the kinds above need kEqual.
    parser.expecting = Expecting(TOKEN_LEFTPAREN);
  } else {
    return Refuse("Do not understand %s\n", tkn.c_str());
  }
  return NO_ERROR;
}

// Walks through the weight without keeping it. For "exp(-2) =" the bracket allows a number or a
// minus, the minus a number, the 2 a closing bracket, and that bracket the '='.
Status TakeInHead(const std::string& tkn) {
  switch (parser.expecting) {
    case Expecting(TOKEN_WORD):
      return TakeHeadWord(tkn);
    case Expecting(TOKEN_LEFTPAREN):
      definition.inBrackets = YES;
      parser.expecting = Expecting(TOKEN_NUMBER) | Expecting(TOKEN_DASH);
      break;
    case Expecting(TOKEN_DASH):
      parser.expecting = Expecting(TOKEN_NUMBER);
      break;
    case Expecting(TOKEN_NUMBER):
      // A bare weight, as in "c 100 = 1 2", has no bracket to close and goes straight to the '='.
      parser.expecting = Expecting(definition.inBrackets ? TOKEN_RIGHTPAREN : TOKEN_EQUALS);
      break;
    default:
      parser.expecting = Expecting(TOKEN_EQUALS);
  }
  return NO_ERROR;
}

void StartList(const ListStyle& style) {
  setDefinition.list.Start(taxa.numTaxa, style);
  parser.expecting = kFirstItem;
}

Status StartSecondList() {
  SetList& list = setDefinition.list;
  // The colon can arrive while the last item is still pending; without this step it would be
  // missing from the copy.
  if (list.AddPending() != NO_ERROR) return ERROR;
  // A copy is needed because the same list is started again for the second set.
  definition.firstList.assign(list.Ids().begin(), list.Ids().end());
  StartList(kOnlyOrSecondList);
  return NO_ERROR;
}

// What the constraint says has to be neither empty nor true of every tree.
Status CheckLists(std::span<const int> one, std::span<const int> two) {
  // Neither list has commas, so a listed taxon has the number 1, and counting the ones gives the
  // size of the set.
  const auto size = std::ranges::count(one, 1);
  if (size == 0) {
    return Refuse("This constraint does not include any taxa and will not be defined\n");
  }
  if (size == 1 && definition.consrtainType == NEGATIVE_CONSTRAINT) {
    return Refuse(
        "Negative constraint should include more than one taxa. Constraint will not be defined\n");
  }
  // The other kinds have to leave here, because their second span is empty and the loop below
  // reads it at every index of the first.
  if (definition.consrtainType != PARTIAL_CONSTRAINT) return NO_ERROR;
  if (size == 1) {
    return Refuse(
        "This partial constraint include only one taxa. It is alwayes satisfied and will not be "
        "defined.\n");
  }
  for (std::size_t i = 0; i < one.size(); ++i) {
    // For "1 2: 2 3" with four taxa the lists are 1 1 0 0 and 0 1 1 0. Both are nonzero for the
    // second taxon, so the constraint is refused.
    if (one[i] == 0 || two[i] == 0) continue;
    return Refuse(
        "Two sets of taxa in partial constraint are not allowed to intersect. Constraint will not "
        "be defined\n");
  }
  if (std::ranges::count(two, 1) == 0) {
    return Refuse(
        "This partial constraint does not include any taxa in the second set and will not be "
        "defined\n");
  }
  return NO_ERROR;
}

// The name comes last: it makes the constraint count, and the lists may be longer until then.
void Store(std::span<const int> one, std::span<const int> two) {
  // The number of constraints so far is the index of the new one.
  const int number = constraints.numDefinedConstraints();
  const std::size_t count = number + 1;
  AddBitfield(constraints.definedConstraint, number, one);
  constraints.definedConstraintTwo.resize(count);
  // Hard and negative constraints keep the empty entry from the resize, so the index fits both
  // tables.
  if (!two.empty()) AddBitfield(constraints.definedConstraintTwo, number, two);
  constraints.definedConstraintsType.resize(count);
  constraints.definedConstraintsType[number] = definition.consrtainType;
  constraints.definedConstraintPruned.resize(count);
  constraints.definedConstraintTwoPruned.resize(count);
  // The calibrate command finds a constraint by name and uses its index here, so the entry must
  // exist as soon as the name does.
  constraints.nodeCalibration.resize(count);
  // Every division keeps its own entries per constraint and has to grow along with the shared
  // tables.
  for (ModelParams& division : modelParams) division.activeConstraints.resize(count);
  constraints.constraintNames.push_back(setDefinition.tempSetName);
}

}  // namespace

Status DoConstraintParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before constraints can be defined\n");
  }
  switch (parser.expecting) {
    case Expecting(TOKEN_PARAMETER):
      return StartConstraint(tkn);
    case Expecting(TOKEN_EQUALS):
      // From here on a word is a taxon or a set of taxa, even if it reads "partial". The kind must
      // be known by now, as it decides whether a colon may follow.
      definition.inList = YES;
      StartList(definition.consrtainType == PARTIAL_CONSTRAINT ? kFirstOfTwoLists
                                                               : kOnlyOrSecondList);
      return NO_ERROR;
    case Expecting(TOKEN_COLON):
      return StartSecondList();
    default:
      break;
  }
  if (!definition.inList) return TakeInHead(tkn);
  // Names are looked up among the taxa; numbers and the signs between them go through the general
  // list reader.
  return parser.expecting == Expecting(TOKEN_WORD) ? setDefinition.list.TakeTaxa(tkn)
                                                   : setDefinition.list.TakeToken(tkn);
}

Status DoConstraint() {
  SetList& list = setDefinition.list;
  // The last item has no token behind it that would add it, so it is added here, before the lists
  // are looked at.
  if (list.AddPending() != NO_ERROR) return ERROR;
  const bool isPartial = definition.consrtainType == PARTIAL_CONSTRAINT;
  // For a partial constraint the list now holds the second set, and the first is the copy made at
  // the colon. Both spans are only views, so neither the list nor the definition may be started
  // again before Store is done.
  const std::span<const int> one = isPartial ? definition.firstList : list.Ids();
  const std::span<const int> two = isPartial ? list.Ids() : std::span<int>();
  if (CheckLists(one, two) != NO_ERROR) return ERROR;
  Store(one, two);
  return NO_ERROR;
}

}  // namespace kestrel
