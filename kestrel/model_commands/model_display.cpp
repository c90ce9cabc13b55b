#include "kestrel/model_commands/model_display.hpp"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <span>
#include <string>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model_commands/parameter_display.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

using common::Format;

constexpr KesFlt kSameValue = 1e-30;
constexpr KesFlt kSameRate = 1e-5;  // among the amino-acid rates

void ShowSetting(const char* name, const std::string& value) {
  PrintMessage("      %-9s = %s\n", name, value.c_str());
}

// Lines under a setting, each aligned with its value.
void ShowDetails(std::initializer_list<std::string> lines) {
  for (const std::string& line : lines) PrintMessage("                  %s\n", line.c_str());
}

// "1.00,2.00"
std::string List(std::span<const KesFlt> values, int decimals = 2) {
  std::string text;
  for (const KesFlt value : values) {
    text += Format("%s%1.*lf", text.empty() ? "" : ",", decimals, value);
  }
  return text;
}
std::string InBrackets(std::span<const KesFlt> values) { return '(' + List(values) + ')'; }

bool IsNucleotide(int dataType) { return dataType == DNA || dataType == RNA; }

void ShowNst(const ModelParams& division) {
  ShowSetting("Nst", division.nst);
  if (division.nst == "2" && division.tratioPr == "Beta") {
    ShowDetails({"Transition and transversion  rates, expressed",
                 "as proportions of the rate sum, have a",
                 "Beta" + InBrackets(division.tratioBeta) + " prior"});
  } else if (division.nst == "2") {
    ShowDetails(
        {Format("Transition/transversion rate ratio is fixed to %1.2lf.", division.tratioFix)});
  } else if (division.nst != "1" && division.revMatPr == "Dirichlet") {
    ShowDetails({"Substitution rates, expressed as proportions",
                 "of the rate sum, have a Dirichlet prior", InBrackets(division.revMatDir)});
  } else if (division.nst != "1") {
    ShowDetails({"Substitution rates are fixed to be ", InBrackets(division.revMatFix) + '.'});
  }
}

void ShowEqualOmega(const ModelParams& division) {
  if (division.omegaPr == "Dirichlet") {
    ShowDetails({"Nonsynonymous and synonymous rates, expressed",
                 "as proportions of the rate sum, have a",
                 "Dirichlet" + InBrackets(division.omegaDir) + " prior"});
  } else {
    ShowDetails(
        {Format("Nonsynonymous/synonymous rate ratio is fixed to %1.2lf.", division.omegaFix)});
  }
}

void ShowNy98Omegas(const ModelParams& division) {
  ShowDetails({"Nonsynonymous/synonymous rate ratio for purifying selection",
               division.ny98omega1Pr == "Beta"
                   ? "(class 1) has a Beta" + InBrackets(division.ny98omega1Beta) +
                         " on the interval (0,1)."
                   : Format("(class 1) is fixed to %1.2lf.", division.ny98omega1Fix),
               "Nonsynonymous/synonymous rate ratio for neutral selection",
               "(class 2) is fixed to 1.0."});
  if (division.ny98omega3Pr == "Uniform") {
    ShowDetails(
        {"Nonsynonymous/synonymous rate ratio for positive selection",
         "is uniformly distributed on the interval " + InBrackets(division.ny98omega3Uni) + '.'});
  } else if (division.ny98omega3Pr == "Exponential") {
    ShowDetails(
        {"Nonsynonymous/synonymous rate ratio for positive selection",
         Format("is exponentially distributed with parameter (%1.2lf).", division.ny98omega3Exp)});
  } else {
    ShowDetails({"Nonsynonymous/synonymous rate ratio for positive ",
                 Format("selection is fixed to %1.2lf.", division.ny98omega3Fix)});
  }
}

void ShowM3Omegas(const ModelParams& division) {
  const std::array<KesFlt, 3>& omegas = division.m3omegaFix;
  if (division.m3omegaPr == "Exponential") {
    ShowDetails({"Nonsynonymous and synonymous rates for the tree classes of",
                 "omega are exponentially distributed random variables."});
  } else {
    ShowDetails(
        {"Nonsynonymous/synonymous rate ratio for the three omega",
         Format("are fixed to %1.2lf, %1.2lf, and %1.2lf.", omegas[0], omegas[1], omegas[2])});
  }
}

void ShowOmegas(const ModelParams& division) {
  if (division.omegaVar == "Equal") {
    ShowEqualOmega(division);
  } else if (division.omegaVar == "Ny98") {
    ShowNy98Omegas(division);
  } else if (division.omegaVar == "M3") {
    ShowM3Omegas(division);
  } else {
    ShowDetails({"Nonsynonymous/synonymous rate ratio for purifying ",
                 "selection (class 1) has a Beta(alpha1,beta1) on the ",
                 "interval (0,1). Nonsynonymous/synonymous rate ratio ",
                 "for positive selection (class 2) has an offset ",
                 "Gamma(alpha2,beta2) on the interval (1,Infinity)."});
  }
}

// The 190 rates of a reversible amino-acid model.
void ShowAaRates(const ModelParams& division) {
  constexpr std::size_t kPerLine = 10;
  const bool isDirichlet = division.aaRevMatPr == "Dirichlet";
  const std::span<const KesFlt> rates = isDirichlet ? division.aaRevMatDir : division.aaRevMatFix;
  const std::string start =
      isDirichlet ? "Substitution rates have a Dirichlet(" : "Substitution rates are fixed to (";
  const int decimals = isDirichlet ? 2 : 1;
  const bool areEqual = std::ranges::all_of(
      rates, [rates](KesFlt rate) { return AreDoublesEqual(rate, rates[0], kSameRate); });
  if (areEqual) {
    const std::string rate = List(rates.first(1), decimals);
    ShowDetails({start + rate + ',' + rate + ",...)" + (isDirichlet ? " prior" : "")});
    return;
  }
  ShowDetails({start});
  for (std::size_t i = 0; i < rates.size(); i += kPerLine) {
    const bool isLast = i + kPerLine == rates.size();
    ShowDetails({"   " + List(rates.subspan(i, kPerLine), decimals) + (isLast ? ") prior" : ",")});
  }
}

void ShowAaModel(const ModelParams& division) {
  if (division.dataType != PROTEIN) ShowSetting("Nucmodel", division.nucModel);
  if (division.aaModelPr == "Mixed") {
    ShowSetting("Aamodel", "Mixture of models with fixed rate matrices");
    ShowDetails({"Substitution rates come from the mixture of models"});
    return;
  }
  ShowSetting("Aamodel", division.aaModel);
  if (division.aaModel == "Poisson" || division.aaModel == "Equalin") {
    ShowDetails({"Substitution rates are fixed to be equal"});
  } else if (division.aaModel == "Gtr") {
    ShowAaRates(division);
  } else {
    ShowDetails({"Substitution rates are fixed to the " + division.aaModel + " rates"});
  }
}

void ShowSubstitutionModel(const ModelParams& division, const ModelInfo& info) {
  if (IsNucleotide(info.dataType)) {
    ShowSetting("Nucmodel", division.nucModel);
    ShowNst(division);
    if (division.nucModel == "Codon") {
      ShowOmegas(division);
      ShowSetting("Code", division.geneticCode);
    }
  } else if (info.dataType == PROTEIN) {
    ShowAaModel(division);
  } else {
    ShowSetting("Coding", division.coding);
  }
}

void ShowCovarion(const ModelParams& division) {
  ShowSetting("Covarion", division.covarionModel);
  if (division.covarionModel != "Yes") return;
  if (division.covSwitchPr == "Uniform") {
    ShowDetails({"Switching rates have independent uniform dist-",
                 "ributions on the interval " + InBrackets(division.covSwitchUni) + '.'});
  } else if (division.covSwitchPr == "Exponential") {
    ShowDetails({"Switching rates have independent exponential",
                 Format("distributions with parameters (%1.2lf).", division.covSwitchExp)});
  } else {
    ShowDetails({Format("Switching rates are fixed to %1.2lf and %1.2lf.", division.covSwitchFix[0],
                        division.covSwitchFix[1])});
  }
}

void ShowNumStates(const ModelInfo& info) {
  if (info.dataType == STANDARD) {
    ShowSetting("# States", "Variable, up to 10");
  } else if (info.numModelStates == info.numStates) {
    ShowSetting("# States", std::to_string(info.numStates));
  } else {
    ShowSetting("# States", std::to_string(info.numModelStates) + " (in the model)");
  }
}

void ShowSymmetricDirichlet(const ModelParams& division) {
  if (division.symPiPr == "Uniform") {
    ShowDetails({"Symmetric Dirichlet has a Uniform" + InBrackets(division.symBetaUni) + " prior"});
  } else if (division.symPiPr == "Exponential") {
    ShowDetails(
        {Format("Symmetric Dirichlet has a Exponential(%1.2lf) prior", division.symBetaExp)});
  } else if (AreDoublesEqual(division.symBetaFix, -1.0, kSameValue)) {
    ShowDetails({"State frequencies are fixed to be equal"});
  } else {
    ShowDetails({Format("Symmetric Dirichlet is fixed to %1.2lf", division.symBetaFix)});
  }
}

// The parameters of Dirichlet frequencies, some to a line.
void ShowDirichlet(const ModelParams& division, std::size_t count, std::size_t perLine) {
  ShowDetails({"State frequencies have a Dirichlet prior"});
  const std::span<const KesFlt> values = division.stateFreqsDir;
  for (std::size_t i = 0; i < count; i += perLine) {
    const char* const end = i + perLine == count ? ")" : ",";
    ShowDetails({(i == 0 ? "(" : "") + List(values.subspan(i, perLine)) + end});
  }
}

void ShowFrequencyPrior(const ModelParams& division, const ModelInfo& info) {
  if (division.stateFreqPr == "Fixed") {
    const std::string& kind = division.stateFreqsFixType;
    ShowDetails({kind == "Equal" ? "State frequencies are fixed to be equal"
                 : kind == "User"
                     ? "State frequencies have been fixed by the user"
                     : "State frequencies have been fixed to the empirical frequencies "
                       "in the data"});
  } else if (info.dataType == RESTRICTION) {
    const std::span<const KesFlt> values = division.stateFreqsDir;
    ShowDetails({"State frequencies have a Dirichlet " + InBrackets(values.first(2)) + " prior"});
  } else if (info.dataType == PROTEIN) {
    ShowDirichlet(division, 20, 10);
  } else if (division.nucModel == "Codon") {
    ShowDetails({"State frequencies have a Dirichlet prior"});
  } else {
    ShowDirichlet(division, division.nucModel == "Doublet" ? 16 : 4, 4);
  }
}

void ShowStateFrequencies(const ModelParams& division, const ModelInfo& info) {
  const bool isPublished =
      division.aaModel != "Poisson" && division.aaModel != "Equalin" && division.aaModel != "Gtr";
  if (info.dataType == STANDARD) {
    ShowSymmetricDirichlet(division);
  } else if (info.dataType == PROTEIN && division.aaModelPr != "Fixed") {
    ShowDetails({"State frequencies come from the mixture of models"});
  } else if (info.dataType == PROTEIN && division.aaModel == "Poisson") {
    ShowDetails({"State frequencies are fixed to be equal"});
  } else if (info.dataType == PROTEIN && isPublished) {
    ShowDetails({"State frequencies are fixed to the " + division.aaModel + " frequencies"});
  } else {
    ShowFrequencyPrior(division, info);
  }
}

void ShowGammaShape(const ModelParams& division) {
  if (division.shapePr == "Uniform") {
    ShowDetails({"Gamma shape parameter is uniformly dist-",
                 "ributed on the interval " + InBrackets(division.shapeUni) + '.'});
  } else if (division.shapePr == "Exponential") {
    ShowDetails({"Gamma shape parameter is exponentially",
                 Format("distributed with parameter (%1.2lf).", division.shapeExp)});
  } else {
    ShowDetails({Format("Gamma shape parameter is fixed to %1.2lf.", division.shapeFix)});
  }
}

void ShowUniformOrFixed(const char* parameter, const std::string& prior,
                        std::span<const KesFlt> bounds, KesFlt value) {
  if (prior == "Uniform") {
    ShowDetails({Format("%s is uniformly dist-", parameter),
                 "ributed on the interval " + InBrackets(bounds) + '.'});
  } else {
    ShowDetails({Format("%s is fixed to %1.2lf.", parameter, value)});
  }
}

// Invariable sites that the covarion model makes are no setting of their own.
void ShowRatesSetting(const ModelParams& division) {
  std::string rates = division.ratesModel;
  if (division.covarionModel != "No") {
    if (rates == "Propinv") rates = "Equal";
    if (rates == "Invgamma") rates = "Gamma";
    rates += " (+ Propinv induced by covarion model)";
  }
  ShowSetting("Rates", rates);
}

void ShowRateVariation(const ModelParams& division, const ModelInfo& info) {
  ShowRatesSetting(division);
  const std::string& rates = division.ratesModel;
  const bool isCorrelated = rates == "Adgamma";
  if (isCorrelated && (info.dataType == RESTRICTION || info.dataType == STANDARD)) return;
  const bool hasGamma = rates == "Gamma" || rates == "Invgamma" || isCorrelated;
  if (hasGamma) ShowGammaShape(division);
  if ((rates == "Propinv" || rates == "Invgamma") && division.covarionModel == "No") {
    ShowUniformOrFixed("Proportion of invariable sites", division.pInvarPr, division.pInvarUni,
                       division.pInvarFix);
  }
  if (isCorrelated) {
    ShowUniformOrFixed("Rate correlation parameter", division.rateCorrPr, division.rateCorrUni,
                       division.rateCorrFix);
  }
  if (!hasGamma) return;
  ShowDetails(
      {Format("Gamma distribution is approximated using %d categories.", division.numGammaCats),
       division.useGibbs == "Yes"
           ? "Rate categories sampled using Gibbs sampling."
           : "Likelihood summarized over all rate categories in each generation."});
}

void ShowDivision(const ModelParams& division, const ModelInfo& info) {
  constexpr auto kDataTypes = std::to_array<const char*>(
      {"", "DNA", "RNA", "Protein", "Restriction", "Standard", "", "Continuous"});
  ShowSetting("Datatype", kDataTypes[division.dataType]);
  if (info.dataType == CONTINUOUS) {
    const bool isIndependent =
        division.brownCorrPr == "Fixed" && AreDoublesEqual(division.brownCorrFix, 0.0, kSameValue);
    ShowSetting("Model",
                isIndependent ? "Independent Brownian motion" : "Correlated Brownian motion");
    return;
  }
  if (division.parsModel == "Yes") {
    ShowSetting("Parsmodel", division.parsModel);
    return;
  }
  ShowSubstitutionModel(division, info);
  const bool isCodon = IsNucleotide(info.dataType) && division.nucModel == "Codon";
  const bool isDoublet = IsNucleotide(info.dataType) && division.nucModel == "Doublet";
  if (info.dataType == PROTEIN || (IsNucleotide(info.dataType) && !isCodon && !isDoublet)) {
    ShowCovarion(division);
  }
  if (isCodon) ShowSetting("Omegavar", division.omegaVar);
  ShowNumStates(info);
  ShowStateFrequencies(division, info);
  if (!isCodon) ShowRateVariation(division, info);
}

}  // namespace

Status DoShowModel() {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before the model can be defined\n");
  }
  if (EnsureAnalysis() != NO_ERROR) return ERROR;
  ShowModel();
  return NO_ERROR;
}

void ShowModel() {
  PrintMessage("Model settings:\n\n");
  const int count = characters.numCurrentDivisions;
  for (int d = 0; d < count; ++d) {
    if (count == 1) {
      PrintMessage("   Data not partitioned --\n");
    } else {
      PrintMessage("   Settings for partition %d --\n", d + 1);
    }
    ShowDivision(modelParams[d], modelSettings[d]);
    KestrelPrint("\n");
  }
  ShowParameters(NO, NO, NO);
}

}  // namespace kestrel
