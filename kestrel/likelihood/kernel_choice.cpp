/*
 * Decides how the likelihood of each division is computed and makes the engines for it. The data
 * type, the model and the requested reports lead to a parsimony engine, to BEAGLE, to an engine
 * for correlated rates or to the kernels picked by ChooseKernels. SetLikeFunctions only checks the
 * divisions and prints notes; InitChainCondLikes makes the engines and appends them to
 * divisionEngines. An engine may serve several divisions, so there can be fewer engines than
 * divisions.
 */
#include "kestrel/likelihood/kernel_choice.hpp"

#include <algorithm>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/likelihood/beagle_engine.hpp"
#include "kestrel/likelihood/binary_kernels.hpp"
#include "kestrel/likelihood/correlated_gamma.hpp"
#include "kestrel/likelihood/general_kernels.hpp"
#include "kestrel/likelihood/kernel_engine.hpp"
#include "kestrel/likelihood/nucleotide_kernels.hpp"
#include "kestrel/likelihood/parsimony.hpp"
#include "kestrel/likelihood/standard_kernels.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

bool IsNucleotide(const ModelInfo& info) { return info.dataType == DNA || info.dataType == RNA; }
bool IsFourByFour(const ModelInfo& info) {
  // A nucleotide model with more than 4 states fails the last test and gets the general kernels.
  return IsNucleotide(info) && info.nucModelId == NUCMODEL_4BY4 && info.numModelStates <= 4;
}

bool IsReported(const ModelInfo& info) {
  return info.printAncStates || info.printSiteRates || info.printPosSel || info.printSiteOmegas;
}

// Families that the messages call SSE unless something is reported.
bool HasSseFamily(const ModelInfo& info) {
  return !info.parsModelId && (IsFourByFour(info) || info.dataType == RESTRICTION ||
                               (IsNucleotide(info) && info.nucModelId == NUCMODEL_CODON));
}

TiProbsKernel ChooseTiProbs(const ModelInfo& info) {
  if (info.dataType == RESTRICTION) return TiProbs_Res;
  if (IsFourByFour(info) && info.nst == 1) return TiProbs_Fels;
  if (IsFourByFour(info) && info.nst == 2) return TiProbs_Hky;
  return info.numCijkParts > 1 ? TiProbs_GenCov : TiProbs_Gen;
}

// All divisions whose site rates depend on each other.
std::vector<int> DivisionsOfCorrelatedModel(const ModelInfo& info) {
  std::vector<int> divisions;
  for (const int division : info.correlation->relParts) {
    // Sharing the correlation isn't enough: the division must also have the very same shape
    // parameter, compared by address.
    if (modelSettings[division].shape == info.shape) divisions.push_back(division);
  }
  return divisions;
}

bool MayUseBeagle(const ModelInfo& info) {
  return beagleSettings.tryToUseBEAGLE && info.dataType != STANDARD && info.correlation == nullptr;
}

std::unique_ptr<DivisionEngine> MakeEngine(const ModelInfo& info) {
  if (info.parsModelId) return MakeParsimonyEngine(info);
  // A null engine from BEAGLE is no error: control falls through to the choices below. Divisions
  // with correlated rates never get in here, as MayUseBeagle rules them out.
  if (MayUseBeagle(info) && !IsReported(info)) {
    if (auto engine = MakeBeagleEngine(info, ChooseKernels(info).Likelihood)) return engine;
  }
  // Only the message depends on this; the choice of kernels doesn't.
  const bool isSse = HasSseFamily(info) && !IsReported(info) && info.correlation == nullptr;
  PrintMessage("Using standard %s likelihood calculator for division %d (single-precision)\n",
               isSse ? "SSE" : "non-SSE", info.division + 1);
  if (info.correlation != nullptr) return MakeAdgammaEngine(DivisionsOfCorrelatedModel(info));
  return std::make_unique<KernelEngine>(info, ChooseKernels(info));
}

void PrintReportNote(const char* version, int division) {
  PrintMessage(
      "Non-%s version of conditional liklihood calculator will be used for devision %d due to "
      "request\n",
      version, division + 1);
  PrintMessage(
      "of reprting 'ancestaral states', 'site rates', 'pos selection' or 'site omegas'.\n");
}

}  // namespace

DivisionKernels ChooseKernels(const ModelInfo& info) {
  // Comes first because the standard kernels bring their own transition kernel, so ChooseTiProbs
  // is never asked about such a division.
  if (info.dataType == STANDARD) {
    return {CondLikeDown_Std, CondLikeRoot_Std, Likelihood_Std, TiProbs_Std};
  }
  const TiProbsKernel tiProbs = ChooseTiProbs(info);
  if (IsFourByFour(info)) {
    return {CondLikeDown_NUC4, CondLikeRoot_NUC4, Likelihood_NUC4, tiProbs, YES};
  }
  if (info.dataType == RESTRICTION) {
    return {CondLikeDown_Bin, CondLikeRoot_Bin, Likelihood_Res, tiProbs, YES};
  }
  // Classes of omega take the place of rate categories.
  return {CondLikeDown_Gen, CondLikeRoot_Gen, Likelihood_Gen, tiProbs};
}

Status SetLikeFunctions() {
  for (const ModelInfo& info : modelSettings) {
    // Taken out before the range test below to get a message of its own. That test relies on the
    // order of the data type constants.
    if (info.dataType == CONTINUOUS) {
      return Refuse("There is no likelihood model for the continuous characters of division %d\n",
                    info.division + 1);
    }
    if (info.dataType < DNA || info.dataType > STANDARD) {
      return Refuse("ERROR: Data should be one of these types!\n");
    }
    if (HasSseFamily(info) && IsReported(info)) PrintReportNote("SSE", info.division);
  }
  return NO_ERROR;
}

Status InitChainCondLikes() {
  for (const ModelInfo& info : modelSettings) {
    PrintMessage("Division %d has %d unique site patterns\n", info.division + 1, info.numCompChars);
    // The conditions under which MakeEngine would try BEAGLE if nothing had to be reported.
    if (!info.parsModelId && MayUseBeagle(info) && IsReported(info)) {
      PrintReportNote("beagle", info.division);
    }
  }
  if (!std::ranges::all_of(modelSettings, &ModelInfo::parsModelId)) {
    PrintMessage("Initializing conditional likelihoods\n");
  }
  std::vector<bool> isServed(modelSettings.size());
  for (const ModelInfo& info : modelSettings) {
    // Skips a division that an earlier engine took along: if the engine made for division 0 lists
    // 0 and 2, no second one is made for 2.
    if (isServed[info.division]) continue;
    std::unique_ptr<DivisionEngine> engine = MakeEngine(info);
    if (engine == nullptr) return ERROR;
    for (const int served : engine->Divisions()) isServed[served] = true;
    divisionEngines.push_back(std::move(engine));
  }
  // Only the message depends on this; the engines have been made by now.
  if (std::ranges::any_of(modelSettings,
                          [](const ModelInfo& info) { return info.pInvar != nullptr; })) {
    PrintMessage("Initializing invariable-site conditional likelihoods\n");
  }
  return NO_ERROR;
}

}  // namespace kestrel
