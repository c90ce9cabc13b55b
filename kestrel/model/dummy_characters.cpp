/*
 * Fits the compressed matrix to data in which certain patterns could not have been recorded. For
 * divisions with such a coding, AddDummyChars puts the unobservable patterns in front as dummies
 * with weight 0 and drops observed patterns that contradict the coding. The new layout is first
 * collected in a Rearrangement, while the former matrix can still be read, and Apply then replaces
 * the matrix in one step. Compression must have filled compressedData and the extents of the
 * divisions before. CheckCharCodingType does the classification by treating entries as sets of
 * states.
 */
#include "kestrel/model/dummy_characters.hpp"

#include <algorithm>
#include <bit>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

constexpr int kMostStates = 10;
// One bit for each state, ten in all: 1023.
constexpr int kAllStates = (1 << kMostStates) - 1;

int CountDummies(const ModelParams& settings) {
  const bool isRestriction = settings.dataType == RESTRICTION;
  if ((!isRestriction && settings.dataType != STANDARD) || settings.parsModel == "Yes") return 0;
  if (settings.coding == "Variable") return 2;
  // Two constant patterns, and for each taxon two in which it alone differs: 4 taxa give 10
  // dummies.
  if (settings.coding == "Informative") return 2 * localTaxa.numLocalTaxa + 2;
  // The remaining codings lack one constant pattern, and add it for restriction data only.
  return isRestriction && settings.coding != "All" ? 1 : 0;
}

// First the two constant patterns, then those in which one taxon has state 1, then those in which
// one has state 0.
int DummyEntry(const std::string& coding, int dummy, int taxon) {
  // Entries are sets of states, so state 0 is bit 0 and state 1 is bit 1.
  constexpr int kState0 = 1;
  constexpr int kState1 = 2;
  if (coding == "Noabsencesites") return kState0;
  if (coding == "Nopresencesites") return kState1;
  if (dummy < 2) return dummy == 0 ? kState0 : kState1;
  const int numTaxa = localTaxa.numLocalTaxa;
  // With 4 taxa, dummy 3 gives dummy - 2 = 1: taxon 1 has state 1 and the others state 0. Dummy 7
  // gives 5, which is at least 4 and leaves 1 after division: taxon 1 has state 0 and the others
  // state 1.
  const bool othersHaveState1 = dummy - 2 >= numTaxa;
  const bool isOther = (dummy - 2) % numTaxa != taxon;
  return isOther == othersHaveState1 ? kState1 : kState0;
}

// Whether taxa that have these choices of slots can each get a slot of its own: no set of slots is
// all that more taxa than it has slots can choose from.
bool HaveOwnSlots(std::span<const int> choices) {
  // Tries all 1024 sets of slots. Two taxa that can both choose slot 0 alone fail at the set with
  // just that slot: two are confined to one. The empty set catches a taxon without a choice.
  for (unsigned slots = 0; slots <= kAllStates; ++slots) {
    int confined = 0;
    for (const int choice : choices) confined += (choice & ~slots) == 0 ? 1 : 0;
    if (confined > std::popcount(slots)) return false;
  }
  return true;
}

// Whether parsimony gives a column the same length on every tree if most taxa have this state. Then
// the others must differ from each other; of ordered states, there may be one below and one above.
bool IsUninformative(std::span<const int> sets, int mostHave, bool isOrdered) {
  const int below = (1 << mostHave) - 1;
  const int above = kAllStates & ~below & ~(1 << mostHave);
  std::vector<int> choices;
  for (const int set : sets) {
    // A taxon that may have the common state can be taken to have it, and needs no slot.
    if ((set >> mostHave & 1) != 0) continue;
    // For ordered states there are just two slots, 1 for below and 2 for above; an ambiguous entry
    // can have both. Unordered states are slots themselves.
    choices.push_back(isOrdered ? ((set & below) != 0 ? 1 : 0) | ((set & above) != 0 ? 2 : 0)
                                : set);
    // Only nine states are left besides the common one, so ten differing taxa can't have one each.
    // Stopping here also keeps the list short.
    if (choices.size() >= kMostStates) return false;
  }
  return HaveOwnSlots(choices);
}

// The entries of a column that say anything.
std::vector<int> GetStateSets(int column, int numStates) {
  std::vector<int> sets;
  for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) {
    const int entry = compressedData.Entry(taxon, column);
    // An entry that allows as many states as the character has tells nothing. The minimum of 2
    // keeps single states in a character with one state, which would be dropped otherwise.
    if (entry == MISSING || entry == GAP || NBits(entry) >= std::max(numStates, 2)) continue;
    sets.push_back(entry);
  }
  return sets;
}

bool Contradicts(const ModelParams& settings, int column) {
  const CharInfo& character = characters.charInfo[compressedData.origChar[column]];
  // Reads the former matrix, so this has to run before Apply replaces it.
  const CodingType type = CheckCharCodingType(column, character.ordering, character.numStates);
  if (settings.coding == "Variable") return !type.variable;
  if (settings.coding == "Informative") return !type.informative;
  // Reached only for codings with a dummy. The observed pattern contradicts the coding if its taxa
  // could all share the state of that dummy, 0 or 1.
  return type.constant[settings.coding == "Noabsencesites" ? 0 : 1];
}

void WarnOfRemoved(int count) {
  if (count < 2) {
    PrintMessage("WARNING: There is one character incompatible with the specified\n");
    PrintMessage("         coding bias. This character will be excluded.\n");
  } else {
    PrintMessage("WARNING: There are %d characters incompatible with the specified\n", count);
    PrintMessage("         coding bias. These characters will be excluded.\n");
  }
}

// The patterns as they will be. Columns are those of the former matrix, or dummies.
struct Rearrangement {
  struct Column {
    int division;
    int former;  // -1 for a dummy
    int dummy;
  };
  std::vector<Column> columns;
  std::vector<CondLikeFlt> numSitesOfPat;
  std::vector<int> place;  // [former pattern] its new number, -1 when it is removed
};

void AddDummies(int division, Rearrangement& now) {
  const int count = modelSettings[division].numDummyChars;
  if (count == 0) return;
  PrintMessage("Adding dummy characters (unobserved site patterns) for division %d\n",
               division + 1);
  for (int dummy = 0; dummy < count; ++dummy) {
    now.columns.push_back({division, -1, dummy});
    // No site has this pattern in the data, hence the weight 0. Dummies get no entry in place,
    // which is indexed by former patterns.
    now.numSitesOfPat.push_back(0.0F);
  }
}

void AddPatterns(int division, Rearrangement& now) {
  ModelInfo& info = modelSettings[division];
  int numRemoved = 0;
  for (int pattern = info.firstCompChar; pattern < info.endCompChar; ++pattern) {
    const int column = info.firstCompCol + (pattern - info.firstCompChar) * info.colsPerChar;
    const CondLikeFlt weight = compressedData.numSitesOfPat[pattern];
    if (info.numDummyChars > 0 && Contradicts(modelParams[division], column)) {
      // Counts sites, not patterns: a dropped pattern of weight 3 removes three characters.
      numRemoved += static_cast<int>(weight);
      now.place.push_back(-1);
      continue;
    }
    // The size before the push is the pattern's new number, with dummies counted: after two
    // dummies in the first division, its first kept pattern becomes 2. Entries of place follow the
    // former numbering, so divisions must be visited in the order of their patterns.
    now.place.push_back(static_cast<int>(now.numSitesOfPat.size()));
    now.numSitesOfPat.push_back(weight);
    for (int i = 0; i < info.colsPerChar; ++i) now.columns.push_back({division, column + i, -1});
  }
  if (numRemoved > 0) WarnOfRemoved(numRemoved);
  info.numDivChars -= numRemoved;
}

void Apply(const Rearrangement& now) {
  // Moves the old matrix out and leaves an empty one, to which the loops below can append.
  CompressedData former = std::exchange(compressedData, {});
  CompressedData& data = compressedData;
  data.numLocalChar = former.numLocalChar;
  data.compMatrixRowSize = static_cast<int>(now.columns.size());
  data.numCompressedChars = static_cast<int>(now.numSitesOfPat.size());
  data.numSitesOfPat = now.numSitesOfPat;
  data.compCharPos = std::move(former.compCharPos);
  for (int& pattern : data.compCharPos) {
    // Characters excluded earlier keep their -1, and those of a removed pattern now get -1 too.
    if (pattern >= 0) pattern = now.place[pattern];
  }
  for (const auto& column : now.columns) {
    data.origChar.push_back(column.former < 0 ? -1 : former.origChar[column.former]);
  }
  // Entries are appended taxon by taxon, a full row of columns for each.
  for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) {
    for (const auto& column : now.columns) {
      data.compMatrix.push_back(
          column.former < 0 ? DummyEntry(modelParams[column.division].coding, column.dummy, taxon)
                            : former.Entry(taxon, column.former));
    }
  }
}

}  // namespace

void AddDummyChars() {
  bool hasAny = NO;
  for (int division = 0; division < characters.numCurrentDivisions; ++division) {
    int& count = modelSettings[division].numDummyChars;
    // Stored even when it is 0, which clears a count from an earlier setup.
    count = CountDummies(modelParams[division]);
    hasAny |= count > 0;
  }
  // Without dummies nothing contradicts the coding either, so the matrix stays as it is.
  if (!hasAny) return;
  Rearrangement now;
  for (int division = 0; division < characters.numCurrentDivisions; ++division) {
    ModelInfo& info = modelSettings[division];
    // The new starts must be noted before the division adds its columns, but stored only after
    // AddPatterns, which still needs the former extents to find the patterns.
    const int firstCompCol = static_cast<int>(now.columns.size());
    const int firstCompChar = static_cast<int>(now.numSitesOfPat.size());
    AddDummies(division, now);
    AddPatterns(division, now);
    info.firstCompCol = firstCompCol;
    info.firstCompChar = firstCompChar;
    info.endCompCol = static_cast<int>(now.columns.size());
    info.endCompChar = static_cast<int>(now.numSitesOfPat.size());
    info.numCompChars = info.endCompChar - info.firstCompChar;
  }
  Apply(now);
}

CodingType CheckCharCodingType(int column, int ordering, int numStates) {
  const std::vector<int> sets = GetStateSets(column, numStates);
  // States that every informative entry allows: {0} and {0, 1} share state 0, so the column counts
  // as constant there. A column with no such entries counts as constant in all ten states.
  int shared = kAllStates;
  for (const int set : sets) shared &= set;
  CodingType type;
  for (int state = 0; state < kMostStates; ++state) type.constant[state] = shared >> state & 1;
  type.variable = shared == 0;
  type.informative = type.variable;
  if (!type.variable) return type;
  // The column is uninformative if a single state can serve as the common one. With states 0, 0,
  // 0, 1, taking 0 leaves one other taxon, which is fine; with 0, 0, 1, 1, whichever state is
  // taken leaves at least two taxa that are alike, so the column stays informative.
  for (int state = 0; state < kMostStates; ++state) {
    if (IsUninformative(sets, state, ordering == ORDERED)) type.informative = NO;
  }
  return type;
}

}  // namespace kestrel
