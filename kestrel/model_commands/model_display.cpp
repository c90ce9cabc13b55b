/*
 * Prints the model of each division as aligned text, with the priors of its parameters in words.
 * DoShowModel checks that there is a matrix and has the analysis set up, then ShowModel passes
 * each division's modelParams and modelSettings to ShowDivision. This picks the sections that
 * apply to the data type and the model, and they ask PriorOf for the kind and the numbers of a
 * prior. ShowParameters closes the output.
 */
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
#include "kestrel/model/division_models.hpp"
#include "kestrel/model_commands/parameter_display.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/priors.hpp"

namespace kestrel {
namespace {

using common::Format;

constexpr KesFlt kSameValue = 1e-30;
constexpr KesFlt kSameRate = 1e-5;  // among the amino-acid rates

// Six spaces, a name filled up to nine characters and " = " make 18 columns, the indent that
// ShowDetails uses. A name longer than nine would push its value out of line.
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

// An Nst of 1 has nothing to add. An Nst of 2 is described by kTratioPr, and any other value by
// kRevMatPr.
void ShowNst(const ModelParams& division) {
  ShowSetting("Nst", division.nst);
  if (division.nst == "1") return;
  const Prior prior = PriorOf(division, division.nst == "2" ? kTratioPr : kRevMatPr);
  if (division.nst == "2" && !prior.Is(kFixed)) {
    ShowDetails({"Transition and transversion  rates, expressed",
                 "as proportions of the rate sum, have a", prior.Text() + " prior"});
  } else if (division.nst == "2") {
    ShowDetails({"Transition/transversion rate ratio is fixed to " + List(prior.numbers) + '.'});
  } else if (!prior.Is(kFixed)) {
    ShowDetails({"Substitution rates, expressed as proportions",
                 "of the rate sum, have a Dirichlet prior", InBrackets(prior.numbers)});
  } else {
    ShowDetails({"Substitution rates are fixed to be ", InBrackets(prior.numbers) + '.'});
  }
}

// A prior that isn't fixed is on the two rates as shares of their sum, not on their ratio, so the
// two texts differ.
void ShowEqualOmega(const ModelParams& division) {
  const Prior prior = PriorOf(division, kOmegaPr);
  if (prior.Is(kFixed)) {
    ShowDetails({"Nonsynonymous/synonymous rate ratio is fixed to " + List(prior.numbers) + '.'});
  } else {
    ShowDetails({"Nonsynonymous and synonymous rates, expressed",
                 "as proportions of the rate sum, have a", prior.Text() + " prior"});
  }
}

// Class 2 is given as the constant 1.0 and has no prior to look up; classes 1 and 3 each have
// their own.
void ShowNy98Omegas(const ModelParams& division) {
  const Prior purifying = PriorOf(division, kNy98Omega1Pr);
  ShowDetails(
      {"Nonsynonymous/synonymous rate ratio for purifying selection",
       purifying.Is(kFixed) ? "(class 1) is fixed to " + List(purifying.numbers) + '.'
                            : "(class 1) has a " + purifying.Text() + " on the interval (0,1).",
       "Nonsynonymous/synonymous rate ratio for neutral selection", "(class 2) is fixed to 1.0."});
  const Prior positive = PriorOf(division, kNy98Omega3Pr);
  if (positive.Is(kFixed)) {
    return ShowDetails({"Nonsynonymous/synonymous rate ratio for positive ",
                        "selection is fixed to " + List(positive.numbers) + '.'});
  }
  // Whatever is neither fixed nor uniform is described as exponential. The brackets then hold its
  // parameter, and for a uniform prior the two ends of the interval.
  ShowDetails({"Nonsynonymous/synonymous rate ratio for positive selection",
               (positive.Is(kUniform) ? "is uniformly distributed on the interval "
                                      : "is exponentially distributed with parameter ") +
                   InBrackets(positive.numbers) + '.'});
}

void ShowM3Omegas(const ModelParams& division) {
  const Prior prior = PriorOf(division, kM3OmegaPr);
  if (!prior.Is(kFixed)) {
    ShowDetails({"Nonsynonymous and synonymous rates for the tree classes of",
                 "omega are exponentially distributed random variables."});
  } else {
    // A fixed prior must bring three numbers, one for each class.
    ShowDetails({"Nonsynonymous/synonymous rate ratio for the three omega",
                 Format("are fixed to %1.2lf, %1.2lf, and %1.2lf.", prior.numbers[0],
                        prior.numbers[1], prior.numbers[2])});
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
    // Taken for any other omegaVar. The text is constant and doesn't give the numbers of the
    // priors.
    ShowDetails({"Nonsynonymous/synonymous rate ratio for purifying ",
                 "selection (class 1) has a Beta(alpha1,beta1) on the ",
                 "interval (0,1). Nonsynonymous/synonymous rate ratio ",
                 "for positive selection (class 2) has an offset ",
                 "Gamma(alpha2,beta2) on the interval (1,Infinity)."});
  }
}

// The 190 rates of a reversible amino-acid model.
void ShowAaRates(const ModelParams& division) {
  // The 190 rates make 19 lines of ten. Reading a subspan past the end is undefined, so their
  // number has to stay a multiple of this.
  constexpr std::size_t kPerLine = 10;
  const Prior prior = PriorOf(division, kAaRevMatPr);
  const bool isDirichlet = !prior.Is(kFixed);
  const std::span<const KesFlt> rates = prior.numbers;
  const std::string start =
      isDirichlet ? "Substitution rates have a Dirichlet(" : "Substitution rates are fixed to (";
  const int decimals = isDirichlet ? 2 : 1;
  // If the rates agree to within kSameRate, the first stands for them all: a Dirichlet prior of
  // ones gives "Dirichlet(1.00,1.00,...) prior".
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
  // This is reached when the model works on amino acids. The data themselves may be of another
  // type, as division.dataType and info.dataType can differ, and then Nucmodel is shown as well.
  if (division.dataType != PROTEIN) ShowSetting("Nucmodel", division.nucModel);
  // Under a mixture there is no single aaModel to name, so this returns before it is read.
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

// Goes by info.dataType, not by division.dataType. The last branch serves restriction sites and
// standard characters, as ShowDivision has dealt with continuous ones before.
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
  // Without switching there are no rates to describe. Otherwise the prior's numbers are the ends
  // of an interval, the parameters of the exponentials or the two fixed rates.
  if (division.covarionModel != "Yes") return;
  const Prior prior = PriorOf(division, kCovSwitchPr);
  if (prior.Is(kUniform)) {
    ShowDetails({"Switching rates have independent uniform dist-",
                 "ributions on the interval " + InBrackets(prior.numbers) + '.'});
  } else if (prior.Is(kExponential)) {
    ShowDetails({"Switching rates have independent exponential",
                 "distributions with parameters " + InBrackets(prior.numbers) + '.'});
  } else {
    ShowDetails({Format("Switching rates are fixed to %1.2lf and %1.2lf.", prior.numbers[0],
                        prior.numbers[1])});
  }
}

void ShowNumStates(const ModelInfo& info) {
  if (info.dataType == STANDARD) {
    ShowSetting("# States", "Variable, up to 10");
  } else if (info.numModelStates == info.numStates) {
    // The counts differ when the model adds states to those of the data: DNA with covarion has 8
    // in the model for its 4 nucleotides, shown as "8 (in the model)".
    ShowSetting("# States", std::to_string(info.numStates));
  } else {
    ShowSetting("# States", std::to_string(info.numModelStates) + " (in the model)");
  }
}

void ShowSymmetricDirichlet(const ModelParams& division) {
  const Prior prior = PriorOf(division, kSymDirPr);
  if (!prior.Is(kFixed)) {
    ShowDetails({"Symmetric Dirichlet has a " + prior.Text() + " prior"});
  } else if (HasEqualStandardFreqs(division)) {
    ShowDetails({"State frequencies are fixed to be equal"});
  } else {
    ShowDetails({"Symmetric Dirichlet is fixed to " + List(prior.numbers)});
  }
}

// The parameters of Dirichlet frequencies, some to a line.
void ShowDirichlet(const ModelParams& division, std::size_t count, std::size_t perLine) {
  ShowDetails({"State frequencies have a Dirichlet prior"});
  const std::span<const KesFlt> values = division.stateFreqsDir;
  // count must be a multiple of perLine, or the closing bracket never comes: 16 values by 4 make
  // four lines, and i = 12 ends the last. Only the first count values are printed, however long
  // stateFreqsDir is.
  for (std::size_t i = 0; i < count; i += perLine) {
    const char* const end = i + perLine == count ? ")" : ",";
    ShowDetails({(i == 0 ? "(" : "") + List(values.subspan(i, perLine)) + end});
  }
}

void ShowFrequencyPrior(const ModelParams& division, const ModelInfo& info) {
  if (division.stateFreqPr == "Fixed") {
    // A kind other than Equal and User is described as empirical.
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
    // The numbers, one for each of some sixty codons, aren't listed.
    ShowDetails({"State frequencies have a Dirichlet prior"});
  } else {
    ShowDirichlet(division, division.nucModel == "Doublet" ? 16 : 4, 4);
  }
}

void ShowStateFrequencies(const ModelParams& division, const ModelInfo& info) {
  const bool isPublished =
      division.aaModel != "Poisson" && division.aaModel != "Equalin" && division.aaModel != "Gtr";
  // The order matters: a mixture of models is dealt with before aaModel is looked at. Equalin,
  // Gtr, nucleotides and restriction sites are left for ShowFrequencyPrior, since their
  // frequencies have a prior of their own.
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

// The name of the parameter opens the sentence: a shape fixed to 0.5 gives "Gamma shape parameter
// is fixed to 0.50."
void ShowPrior(const std::string& parameter, const Prior& prior) {
  if (prior.Is(kUniform)) {
    ShowDetails({parameter + " is uniformly dist-",
                 "ributed on the interval " + InBrackets(prior.numbers) + '.'});
  } else if (prior.Is(kExponential)) {
    ShowDetails({parameter + " is exponentially",
                 "distributed with parameter " + InBrackets(prior.numbers) + '.'});
  } else {
    ShowDetails({parameter +
                 (prior.Is(kFixed) ? " is fixed to " + List(prior.numbers)
                                   : " has a " + prior.Text() + " prior") +
                 '.'});
  }
}

// Invariable sites that the covarion model makes are no setting of their own.
void ShowRatesSetting(const ModelParams& division) {
  // A copy, changed for display only. Under covarion, Invgamma reads "Gamma (+ Propinv induced by
  // covarion model)".
  std::string rates = division.ratesModel;
  if (HasCovarion(division)) {
    if (rates == "Propinv") rates = "Equal";
    if (rates == "Invgamma") rates = "Gamma";
    rates += " (+ Propinv induced by covarion model)";
  }
  ShowSetting("Rates", rates);
}

void ShowRateVariation(const ModelParams& division, const ModelInfo& info) {
  ShowRatesSetting(division);
  // The stored setting counts here, not the text just shown, so the proportion of invariable sites
  // still has to be left out under covarion below.
  const std::string& rates = division.ratesModel;
  const bool isCorrelated = rates == "Adgamma";
  // ScopeOfRates in the lset command doesn't offer Adgamma to these data types, so nothing follows
  // the Rates line.
  if (isCorrelated && (info.dataType == RESTRICTION || info.dataType == STANDARD)) return;
  const bool hasGamma = rates == "Gamma" || rates == "Invgamma" || isCorrelated;
  if (hasGamma) ShowPrior("Gamma shape parameter", PriorOf(division, kShapePr));
  if ((rates == "Propinv" || rates == "Invgamma") && !HasCovarion(division)) {
    ShowPrior("Proportion of invariable sites", PriorOf(division, kPinvarPr));
  }
  if (isCorrelated) ShowPrior("Rate correlation parameter", PriorOf(division, kRateCorrPr));
  if (!hasGamma) return;
  ShowDetails(
      {Format("Gamma distribution is approximated using %d categories.", division.numGammaCats),
       division.useGibbs == "Yes"
           ? "Rate categories sampled using Gibbs sampling."
           : "Likelihood summarized over all rate categories in each generation."});
}

void ShowDivision(const ModelParams& division, const ModelInfo& info) {
  // Indexed by the value of dataType, so the order must follow those constants; positions 0 and 6
  // have no name to show.
  constexpr auto kDataTypes = std::to_array<const char*>(
      {"", "DNA", "RNA", "Protein", "Restriction", "Standard", "", "Continuous"});
  ShowSetting("Datatype", kDataTypes[division.dataType]);
  if (info.dataType == CONTINUOUS) {
    // Independent means a correlation fixed to 0. A prior that isn't fixed has no fixed value, and
    // the 1.0 put in its place makes it count as correlated.
    const bool isIndependent =
        AreDoublesEqual(FixedValue(division, kBrownCorrPr).value_or(1.0), 0.0, kSameValue);
    ShowSetting("Model",
                isIndependent ? "Independent Brownian motion" : "Correlated Brownian motion");
    return;
  }
  // Under parsimony the substitution model, frequencies and rates are left out.
  if (division.parsModel == "Yes") {
    ShowSetting("Parsmodel", division.parsModel);
    return;
  }
  ShowSubstitutionModel(division, info);
  const bool isCodon = IsNucleotide(info.dataType) && division.nucModel == "Codon";
  const bool isDoublet = IsNucleotide(info.dataType) && division.nucModel == "Doublet";
  // Covarion is shown for amino acids and single nucleotides, not for codons, doublets,
  // restriction sites or standard characters.
  if (info.dataType == PROTEIN || (IsNucleotide(info.dataType) && !isCodon && !isDoublet)) {
    ShowCovarion(division);
  }
  if (isCodon) ShowSetting("Omegavar", division.omegaVar);
  ShowNumStates(info);
  ShowStateFrequencies(division, info);
  // For codons the variation shown is that of omega, so the section on rates is left out.
  if (!isCodon) ShowRateVariation(division, info);
}

}  // namespace

Status DoShowModel() {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before the model can be defined\n");
  }
  // ShowModel reads modelSettings, which the set-up fills from modelParams, so the set-up must
  // succeed first.
  if (EnsureAnalysis() != NO_ERROR) return ERROR;
  ShowModel();
  return NO_ERROR;
}

// Checks nothing itself: a matrix must have been read and the analysis set up before it is called.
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
