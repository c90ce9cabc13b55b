/*
 * Turns the settings of each division into the numbers that describe its model: data type,
 * categories, states, eigen systems and reports. SetModelInfo runs the steps in a fixed order,
 * because later ones read what earlier ones stored, and it needs links.activeParams and the
 * nStates setting filled beforehand. The report step also gathers flags for the whole analysis.
 * GetNumDivisionChars relies on the data types set there, whereas NumStates works from the
 * settings alone and can run before.
 */
#include "kestrel/model/division_models.hpp"

#include <algorithm>

#include "kestrel/base/printing.hpp"
#include "kestrel/records/amino_acid_models.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/priors.hpp"

namespace kestrel {
namespace {

bool HasParam(int paramType, int division) { return links.activeParams[paramType][division] > 0; }

// A name that matches none of those tested counts as the codon model.
int NucModelId(const std::string& nucModel) {
  if (nucModel == "4by4") return NUCMODEL_4BY4;
  if (nucModel == "Doublet") return NUCMODEL_DOUBLET;
  return nucModel == "Protein" ? NUCMODEL_AA : NUCMODEL_CODON;
}

Status SetSubstitutionModel(const ModelParams& settings, ModelInfo& info) {
  info.dataType = ModelDataType(settings);
  info.nucModelId = NucModelId(settings.nucModel);
  // The setting is a single digit as text unless it is Mixed, so subtracting '0' gives its number:
  // "6" becomes 6.
  info.nst = settings.nst == "Mixed" ? kNstMixed : settings.nst[0] - '0';
  info.parsModelId = settings.parsModel == "Yes";
  // Without a fixed model there is no name to look up, and aaModelId keeps its default.
  if (settings.aaModelPr != "Fixed") return NO_ERROR;
  const auto* const model = std::ranges::find(kAaModelNames, settings.aaModel);
  if (model == kAaModelNames.end()) return Refuse("Uncertain amino acid model\n");
  // The position in kAaModelNames is the model's id, so that list and the ids must keep the same
  // order.
  info.aaModelId = static_cast<int>(model - kAaModelNames.begin());
  return NO_ERROR;
}

int NumOmegaCats(const ModelParams& settings, const ModelInfo& info) {
  if (!IsNucleotide(info.dataType) || info.nucModelId != NUCMODEL_CODON) return 1;
  if (settings.omegaVar == "M10") return settings.numM10BetaCats + settings.numM10GammaCats;
  // The codon models that vary omega, other than M10, have three classes.
  return settings.omegaVar == "Equal" ? 1 : 3;
}

void SetCategories(const ModelParams& settings, int division, ModelInfo& info) {
  info.numOmegaCats = NumOmegaCats(settings, info);
  // Several omega classes take the place of gamma and beta categories, whose counts then stay at
  // their default of 1. A codon model with three classes and gamma rates thus has 1 * 1 * 3 = 3
  // categories in numTiCats, not 12.
  if (info.numOmegaCats == 1) {
    if (HasParam(PARAM_SHAPE, division)) info.numGammaCats = settings.numGammaCats;
    if (info.dataType == STANDARD && !HasEqualStandardFreqs(settings)) {
      info.numBetaCats = settings.numBetaCats;
    }
  }
  info.numTiCats = info.numBetaCats * info.numGammaCats * info.numOmegaCats;
}

void SetStates(const ModelParams& settings, ModelInfo& info) {
  // Covarion models double the states, so that each state exists in two forms: 20 amino acids give
  // 40.
  const bool isCovarion = settings.covarionModel == "Yes";
  switch (info.dataType) {
    case STANDARD:
      info.numModelStates = 10;  // the characters say how many each of them needs
      break;
    case CONTINUOUS:
      break;
    case PROTEIN:
      info.numStates = 20;
      info.numModelStates = isCovarion ? 40 : 20;
      break;
    default:
      // The nStates setting must already be up to date, since it is copied here without a check.
      info.numStates = settings.nStates;
      info.numModelStates = settings.nStates;
      // Only the 4by4 model doubles here, from 4 to 8. Doublets and codons keep their states even
      // if covarion is set for them.
      if (isCovarion && IsNucleotide(info.dataType) && info.nucModelId == NUCMODEL_4BY4) {
        info.numModelStates *= 2;
      }
  }
}

// Standard characters have eigen systems of their own, which their tables count.
void SetEigenSystems(int division, ModelInfo& info) {
  if (info.parsModelId || info.dataType == STANDARD || info.dataType == CONTINUOUS) return;
  const bool isCovarion = HasParam(PARAM_SWITCHRATES, division);
  // Covarion models need an eigen system for each gamma category, others one for each omega class.
  // With four gamma categories and 8 states, the space is 4 * CijkSize(8).
  info.numCijkParts = isCovarion ? info.numGammaCats : info.numOmegaCats;
  info.cijkSpaceSize = info.numCijkParts * CijkSize(info.numModelStates);
}

bool CanPrintAncStates(const ModelParams& settings, const ModelInfo& info) {
  const bool isCovarion = settings.covarionModel == "Yes";
  switch (info.dataType) {
    case RESTRICTION:
    case STANDARD:
      return true;
    case PROTEIN:
      return !isCovarion;
    case CONTINUOUS:
      return false;
    default:
      if (info.nucModelId == NUCMODEL_4BY4) return !isCovarion;
      // Codon models can report ancestral states only if omega is the same for all sites.
      return info.nucModelId == NUCMODEL_DOUBLET || settings.omegaVar == "Equal";
  }
}

void SetReports(const ModelParams& settings, int division, ModelInfo& info) {
  if (settings.reportAncStates == "Yes") {
    // A report that the model can't give is dropped with a message; setup goes on.
    info.printAncStates = CanPrintAncStates(settings, info);
    if (!info.printAncStates) {
      PrintMessage("Print out of ancestral states is not applicable for devision %d.\n", division);
    }
  }
  // The reports below need more than one category to tell sites apart, and are dropped silently
  // otherwise.
  info.printSiteRates = settings.reportSiteRates == "Yes" && info.numGammaCats > 1;
  info.printPosSel = settings.reportPosSel == "Yes" && info.numOmegaCats > 1;
  info.printSiteOmegas = settings.reportSiteOmegas == "Yes" && info.numOmegaCats > 1;
  // The flags of the analysis are set if one division or more has the report, so they must be
  // cleared before the first division.
  analysis.inferAncStates |= info.printAncStates;
  analysis.inferSiteRates |= info.printSiteRates;
  analysis.inferPosSel |= info.printPosSel;
  analysis.inferSiteOmegas |= info.printSiteOmegas;
}

// A code that isn't a set of these states allows all of them.
void GetPossibleStates(int code, std::span<int> states) {
  // With 4 states, codes 1 to 15 are sets; 0 and 16 or more allow all four.
  const bool isSet = code > 0 && code < 1 << states.size();
  // Bit i stands for state i, so code 5 gives 1, 0, 1, 0.
  for (std::size_t i = 0; i < states.size(); ++i) states[i] = isSet ? code >> i & 1 : 1;
}

}  // namespace

Status SetModelInfo() {
  analysis.inferAncStates = analysis.inferSiteRates = NO;
  analysis.inferPosSel = analysis.inferSiteOmegas = NO;
  for (int division = 0; division < characters.numCurrentDivisions; ++division) {
    const ModelParams& settings = modelParams[division];
    ModelInfo& info = modelSettings[division];
    // Starting from defaults matters, because the steps below leave fields alone that don't apply.
    // It also clears numDivChars, so GetNumDivisionChars has to run afterwards.
    info = {};
    info.division = division;
    // A failure leaves this division and those after it without a complete model.
    if (SetSubstitutionModel(settings, info) != NO_ERROR) return ERROR;
    SetCategories(settings, division, info);
    SetStates(settings, info);
    SetEigenSystems(division, info);
    SetReports(settings, division, info);
  }
  return NO_ERROR;
}

void GetNumDivisionChars() {
  for (ModelInfo& info : modelSettings) info.numDivChars = 0;
  for (int c = 0; c < characters.numChar; ++c) {
    if (characters.charInfo[c].isExcluded) continue;
    ModelInfo& info = modelSettings[characters.DivisionOf(c)];
    const bool isNucleotide = IsNucleotide(info.dataType);
    // The model decides how much a character counts, not the data type alone: six included
    // characters of a doublet division count 12.
    if (isNucleotide && info.nucModelId == NUCMODEL_DOUBLET) {
      info.numDivChars += 2;
    } else if (isNucleotide && info.nucModelId == NUCMODEL_CODON) {
      info.numDivChars += 3;
    } else {
      ++info.numDivChars;
    }
  }
}

int ModelDataType(const ModelParams& settings) {
  const bool isTranslated = IsNucleotide(settings.dataType) && settings.nucModel == "Protein";
  return isTranslated ? PROTEIN : settings.dataType;
}

bool IsNucleotide(int dataType) { return dataType == DNA || dataType == RNA; }

bool HasCovarion(const ModelParams& settings) {
  return settings.covarionModel == "Yes" && settings.nucModel != "Doublet" &&
         settings.nucModel != "Codon";
}

int NumStates(int division) {
  const ModelParams& settings = modelParams[division];
  switch (ModelDataType(settings)) {
    case DNA:
    case RNA:
      if (settings.nucModel == "4by4") return 4;
      if (settings.nucModel == "Doublet") return 16;
      // Entries of 21 in the division's code don't count as states. Three of them leave 61 states,
      // four leave 60.
      return 64 - static_cast<int>(std::ranges::count(settings.codon, 21));
    case PROTEIN:
      return 20;
    case RESTRICTION:
      return 2;
    case STANDARD:
      return 10;
    default:
      return -1;
  }
}

int DataType(int division) {
  // The division must have at least one character, because finding one is the only way out of the
  // loop. The result is the type as read, so translated nucleotides are still nucleotides here.
  int c = 0;
  while (characters.DivisionOf(c) != division) ++c;
  return characters.charInfo[c].charType;
}

int NumNonExcludedChar() {
  return static_cast<int>(std::ranges::count(characters.charInfo, NO, &CharInfo::isExcluded));
}

void GetPossibleNucs(int code, std::span<int, 4> nuc) { GetPossibleStates(code, nuc); }
void GetPossibleAAs(int code, std::span<int, 20> aa) { GetPossibleStates(code, aa); }
void GetPossibleRestrictionSites(int code, std::span<int, 2> sites) {
  GetPossibleStates(code, sites);
}

}  // namespace kestrel
