/*
 * Gives divisions their default model settings and numbers the model parameters they have.
 * SetUpLinkTable walks the types in order, and the divisions within each type, writing
 * links.activeParams as it goes: EarlierParam reads the entries already written to decide whether
 * a division reuses a number, gets a new one or has none. Types that belong to a tree look up the
 * finished PARAM_BRLENS row, so that type has to come before them. The settings must be in place
 * before the numbering, since IsModelSame compares them.
 */
#include "kestrel/model/link_table.hpp"

#include <string>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/model/division_models.hpp"
#include "kestrel/model/genetic_codes.hpp"
#include "kestrel/model/parameter_links.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

const char* DefaultCoding(int dataType) {
  if (dataType == STANDARD) return "Variable";
  return dataType == RESTRICTION ? "Noabsencesites" : "All";
}

// The Brownian motion of continuous characters is described but never sampled.
bool HasParameters(int paramType) {
  // Leaves out the types between PARAM_AAMODEL and PARAM_GROWTH, which EarlierParam then marks
  // with -1 even where their rules apply.
  return paramType <= PARAM_AAMODEL || paramType >= PARAM_GROWTH;
}

bool AreLinked(int paramType, int division1, int division2) {
  const std::vector<int>& row = links.linkTable[paramType];
  bool isApplic1 = NO;
  bool isApplic2 = NO;
  // IsModelSame says YES only when the type applies to both divisions, so the two flags need no
  // look here.
  return row[division1] == row[division2] &&
         IsModelSame(paramType, division1, division2, isApplic1, isApplic2);
}

// What lies behind the lengths of a clock tree.
bool BelongsToTree(int paramType) {
  return paramType == PARAM_SPECRATE || paramType == PARAM_EXTRATE || paramType == PARAM_POPSIZE ||
         paramType == PARAM_GROWTH;
}

// Populations belong to the species tree where there is one.
bool HaveSameTree(int paramType, int division1, int division2) {
  const auto isInSpeciesTree = [](int division) {
    return modelParams[division].topologyPr == "Speciestree";
  };
  if (paramType == PARAM_POPSIZE && isInSpeciesTree(division1) && isInSpeciesTree(division2)) {
    return YES;
  }
  const std::vector<int>& trees = links.activeParams[PARAM_BRLENS];
  // Two divisions without branch lengths both hold -1, which must not count as sharing a tree.
  return trees[division1] > 0 && trees[division1] == trees[division2];
}

// The number of the parameter that the division shares with an earlier one, 0 when it needs its
// own and -1 when it has none.
int EarlierParam(int paramType, int division) {
  bool applies = NO;
  bool appliesToo = NO;
  // Compared with itself, the division is asked just whether the type applies to it.
  IsModelSame(paramType, division, division, applies, appliesToo);
  if (!applies || !HasParameters(paramType)) return -1;
  const std::vector<int>& numbers = links.activeParams[paramType];
  // The tree goes before the link table: divisions on one tree share the number even when they are
  // unlinked.
  for (int earlier = 0; BelongsToTree(paramType) && earlier < division; ++earlier) {
    if (numbers[earlier] > 0 && HaveSameTree(paramType, earlier, division)) return numbers[earlier];
  }
  for (int earlier = 0; earlier < division; ++earlier) {
    // Being linked means that the type applies to both, so the number found here is above 0.
    if (AreLinked(paramType, earlier, division)) return numbers[earlier];
  }
  return 0;
}

// A rate multiplier is reported in one way for all its divisions.
void AgreeOnRatemultFormat() {
  const std::vector<int>& row = links.activeParams[PARAM_RATEMULT];
  for (std::size_t i = 0; i < row.size(); ++i) {
    if (row[i] < 0) continue;
    const std::string& format = modelParams[i].ratemultFormat;
    bool varies = NO;
    for (std::size_t j = i + 1; j < row.size(); ++j) {
      if (row[j] != row[i] || modelParams[j].ratemultFormat == format) continue;
      // format refers to division i and j lies behind it, so the text stays put while others are
      // overwritten. Later rounds find them equal, which leaves one warning per parameter.
      modelParams[j].ratemultFormat = format;
      varies = YES;
    }
    if (!varies) continue;
    PrintMessage("WARNING: Report format for ratemult (parameter %d) varies across partitions.\n",
                 row[i]);
    PrintMessage("   Kestrel will use the format for the first partition, which is %s.\n",
                 format.c_str());
  }
}

}  // namespace

Status SetModelDefaults() {
  PrintMessage("Setting model defaults\n");
  PrintMessage("Seed (for generating default start values) = %d\n", settings.globalSeed);
  InitializeLinks();
  if (modelParams.empty()) return Refuse("Model not allocated in SetModelDefaults\n");
  for (int division = 0; division < characters.numCurrentDivisions; ++division) {
    ModelParams& model = modelParams[division];
    // Overwrites the whole record, so the values that depend on the data come after it; coding, in
    // turn, needs dataType.
    model = defaultModel;
    model.dataType = DataType(division);
    model.coding = DefaultCoding(model.dataType);
    SetCode(division);
    model.nStates = NumStates(division);
    model.activeConstraints.assign(constraints.numDefinedConstraints(), NO);
  }
  return NO_ERROR;
}

void SetUpLinkTable() {
  int numParams = 0;
  for (int type = 0; type < kParamTypes; ++type) {
    for (int division = 0; division < characters.numCurrentDivisions; ++division) {
      const int earlier = EarlierParam(type, division);
      links.activeParams[type][division] = earlier == 0 ? ++numParams : earlier;
    }
  }
  AgreeOnRatemultFormat();
}

bool IsTiedToTree(int paramType, int division) {
  if (!BelongsToTree(paramType)) return NO;
  // Looks at later divisions too, unlike EarlierParam, and needs the branch length numbers that
  // SetUpLinkTable leaves.
  for (int other = 0; other < characters.numCurrentDivisions; ++other) {
    if (other != division && HaveSameTree(paramType, other, division)) return YES;
  }
  return NO;
}

}  // namespace kestrel
