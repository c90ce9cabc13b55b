#include "kestrel/model_commands/prior_lines.hpp"

#include <algorithm>
#include <span>

#include "common/format.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/records/user_trees.hpp"

namespace kestrel {
namespace {

using common::Format;
using Lines = std::vector<std::string>;

// "Uniform(0.00,200.00)"
std::string Form(const std::string& name, std::span<const KesFlt> numbers, int decimals = 2) {
  std::string text;
  for (const KesFlt number : numbers) {
    text += Format("%s%.*f", text.empty() ? "" : ",", decimals, number);
  }
  return name + "(" + text + ")";
}
std::string Form(const std::string& name, KesFlt number, int decimals = 2) {
  return Form(name, {&number, 1}, decimals);
}

// A prior with these forms; any other one fixes the value.
struct Simple {
  const std::string& prior;
  KesFlt fixed = 0.0;
  const std::array<KesFlt, 2>* uniform = nullptr;
  const KesFlt* exponential = nullptr;
};
std::string Describe(const Simple& forms) {
  if (forms.uniform != nullptr && forms.prior == "Uniform") return Form("Uniform", *forms.uniform);
  if (forms.exponential != nullptr && forms.prior == "Exponential") {
    return Form("Exponential", *forms.exponential);
  }
  return Form("Fixed", forms.fixed);
}

Lines RevmatLines(const Param& param, const ModelParams& s) {
  if (param.paramId == kRevmatMixed) {
    return {"All GTR submodels have equal probability",
            "All revmat rates have a " + Form("Symmetric Dirichlet", s.revMatSymDir) + " prior"};
  }
  const bool isFree = param.paramId == kRevmatDirichlet;
  if (param.nValues > 6) return {isFree ? "Dirichlet" : "Fixed(user-specified)"};
  return {isFree ? Form("Dirichlet", s.revMatDir) : Form("Fixed", s.revMatFix)};
}

std::string ClassFreqs(const ModelParams& s, std::size_t count) {
  const bool isFree = s.codonCatFreqPr == "Dirichlet";
  const std::span<const KesFlt> numbers = isFree ? s.codonCatDir : s.codonCatFreqFix;
  return Form(isFree ? "Dirichlet" : "Fixed", numbers.first(count));
}

Lines Ny98Lines(const ModelParams& s) {
  const bool isFree = s.ny98omega1Pr == "Beta";
  const Simple positive = {s.ny98omega3Pr, s.ny98omega3Fix, &s.ny98omega3Uni, &s.ny98omega3Exp};
  return {
      (isFree ? Form("Beta", s.ny98omega1Beta) : Form("Fixed", s.ny98omega1Fix)) + " on omega(1)",
      "Fixed(1.00) on omega(2)", Describe(positive) + " on omega(3)",
      ClassFreqs(s, 3) + " on pi(-), pi(N), and pi(+)"};
}

Lines M3Lines(const ModelParams& s) {
  return {s.m3omegaPr == "Exponential"
              ? "dN1, dN2, dN3, and dS are all exponential random variables"
              : Form("Fixed", s.m3omegaFix) + " for the three selection categories",
          ClassFreqs(s, 3) + " on pi(1), pi(2), and pi(3)"};
}

// The parameters of one of the two distributions of M10.
struct ShapePair {
  const char* name;
  const char* beforeUniform;
  const std::string& prior;
  const std::array<KesFlt, 2>& fixed;
  const std::array<KesFlt, 2>& uniform;
  KesFlt exponential;
};
void AddShapes(const ShapePair& shapes, Lines& lines) {
  const std::string start = Format("The parameters of the %s distribution ", shapes.name);
  if (shapes.prior == "Fixed") {
    lines.push_back(start + "are fixed to ");
    lines.push_back(Format("%.2f and %.2f", shapes.fixed[0], shapes.fixed[1]));
    return;
  }
  const bool isUniform = shapes.prior == "Uniform";
  lines.push_back(start + (isUniform ? shapes.beforeUniform : "each follow "));
  lines.push_back(
      "independent " +
      (isUniform ? Form("Uniform", shapes.uniform) : Form("Exponential", shapes.exponential)) +
      " priors");
}

Lines M10Lines(const ModelParams& s) {
  Lines lines = {"With probability pi(1), omega is drawn from a Beta(alpha1,beta1) ",
                 "distribution and with probability pi(2), omega is drawn from",
                 "a Gamma(alpha2,beta2) distribution."};
  AddShapes({"beta", "each follow ", s.m10betaPr, s.m10betaFix, s.m10betaUni, s.m10betaExp}, lines);
  AddShapes({"gamma", "each follow  ", s.m10gammaPr, s.m10gammaFix, s.m10gammaUni, s.m10gammaExp},
            lines);
  lines.push_back(ClassFreqs(s, 2) + " on pi(1) and pi(2)");
  return lines;
}

Lines OmegaLines(const ModelParams& s) {
  if (s.omegaVar == "Ny98") return Ny98Lines(s);
  if (s.omegaVar == "M3") return M3Lines(s);
  if (s.omegaVar == "M10") return M10Lines(s);
  return {s.omegaPr == "Dirichlet" ? Form("Dirichlet", s.omegaDir) : Form("Fixed", s.omegaFix)};
}

std::string SymmetricDirichlet(const ModelParams& s) {
  const char* const start = "Symmetric dirichlet with ";
  const char* const end = " variance parameter";
  if (s.symPiPr == "Uniform") return start + Form("uniform", s.symBetaUni) + end;
  if (s.symPiPr == "Exponential") return start + Form("exponential", s.symBetaExp) + end;
  if (AreDoublesEqual(s.symBetaFix, -1.0, kZero)) return "State frequencies are equal";
  return start + Form("fixed", s.symBetaFix) + end;
}

std::string AminoAcidFreqs(const ModelParams& s) {
  if (s.aaModelPr != "Fixed") return "Fixed (from mixture of models)";
  const bool hasOwn = s.aaModel == "Equalin" || s.aaModel == "Gtr";
  if (hasOwn && s.stateFreqPr == "Dirichlet") return "Dirichlet";
  if (s.aaModel == "Poisson" || (hasOwn && s.stateFreqsFixType == "Equal")) {
    return "Fixed (equal frequencies)";
  }
  if (!hasOwn) return "Fixed (" + s.aaModel + " frequencies)";
  return s.stateFreqsFixType == "User" ? "Fixed (user-specified)" : "Fixed (empirical frequencies)";
}

std::string StateFreqs(const Param& param, const ModelParams& s) {
  if (s.dataType == STANDARD) return SymmetricDirichlet(s);
  if (ModelOf(param).dataType == PROTEIN) return AminoAcidFreqs(s);
  return s.stateFreqPr == "Dirichlet" ? "Dirichlet" : "Fixed";
}

std::string RateMultipliers(const Param& param) {
  if (param.nValues == 1) return "Fixed(1.0)";
  std::vector<KesFlt> numbers;
  for (const int division : param.relParts) numbers.push_back(modelParams[division].ratePrDir);
  return Form("Dirichlet", numbers);
}

// One number for each gene tree, wrapped at column 100.
Lines GeneRates() {
  Lines lines = {"Dirichlet("};
  const int spacer = static_cast<int>(std::string_view(settings.spacer).size());
  int column = spacer + 35;
  const int count = numTrees() - 1;
  for (int i = 0; i < count; ++i) {
    column += 5;
    if (column > 100) {
      lines.emplace_back(10, ' ');
      column = spacer + 40;
    }
    lines.back() += i + 1 < count ? "1.00," : "1.00)";
  }
  return lines;
}

std::string Topology(const ModelParams& s) {
  if (s.topologyPr == "Uniform") return "All topologies equally probable a priori";
  if (s.topologyPr == "Speciestree") return "Topology constrained to fold within species tree";
  if (s.topologyPr == "Constraints") return "Prior on topologies obeys constraints";
  return "Prior is fixed to the topology of user tree '" + userTree[s.topologyFix]->name + "'";
}

// The age of the whole tree, which some clock priors leave to a prior of its own.
Lines TreeAgeLines(const ModelParams& s, const std::string& indent) {
  const std::string start = indent + "Tree age ";
  if (s.clockPrior == "Birthdeath") return {start + "has a Uniform(0,infinity) distribution"};
  if (s.clockPrior != "Uniform") return {};
  if (s.treeAgePr == "Fixed") return {start + Format("is fixed to %.3f", s.treeAgeFix)};
  if (s.treeAgePr == "Gamma") {
    return {start + "has a " + Form("Gamma", s.treeAgeGamma, 3) + " distribution"};
  }
  return {start + "has an " + Form("Exponential", s.treeAgeExp, 3) + " distribution"};
}

bool HoldsAllTaxa(const BitSet& constraint) {
  for (int i = 0; i < taxa.numTaxa; ++i) {
    if (!taxa.taxaInfo[i].isDeleted && !IsBitSet(i, constraint)) return NO;
  }
  return YES;
}

Lines CalibrationLines(const ModelParams& s) {
  Lines ages;
  for (int i = 0; i < taxa.numTaxa; ++i) {
    const Calibration& calibration = taxa.tipCalibration[i];
    if (taxa.taxaInfo[i].isDeleted || calibration.prior == CALIB_UNCONSTRAINED) continue;
    ages.push_back("-- The age of terminal \"" + taxa.taxaNames[i] + "\" is " + calibration.name);
  }
  bool isRootCalibrated = NO;
  for (int i = 0; i < static_cast<int>(s.activeConstraints.size()); ++i) {
    const Calibration& calibration = constraints.nodeCalibration[i];
    if (!s.activeConstraints[i] || calibration.prior == CALIB_UNCONSTRAINED) continue;
    ages.push_back("-- The age of node '" + constraints.constraintNames[i] + "' is " +
                   calibration.name);
    isRootCalibrated = isRootCalibrated || HoldsAllTaxa(constraints.definedConstraint[i]);
  }
  Lines lines = {ages.size() < 2 ? "Node depths are calibrated by the following age constraint:"
                                 : "Node depths are constrained by the following age constraints:"};
  lines.insert(lines.end(), ages.begin(), ages.end());
  if (isRootCalibrated) return lines;
  const Lines treeAge = TreeAgeLines(s, "-- ");
  lines.insert(lines.end(), treeAge.begin(), treeAge.end());
  return lines;
}

Lines BrlensLines(const ModelParams& s) {
  if (s.parsModel == "Yes") return {"Reconstructed using parsimony"};
  if (s.brlensPr == "Unconstrained") {
    const std::string start = "Unconstrained:";
    return {start + (s.unconstrainedPr == "Uniform" ? Form("Uniform", s.brlensUni, 1)
                                                    : Form("Exponential", s.brlensExp, 1))};
  }
  if (s.brlensPr != "Clock") {
    return {"Fixed, branch lengths are fixed to the ones of the user tree '" +
            userTree[s.brlensFix]->name + "'"};
  }
  Lines lines = {"Clock:" + s.clockPrior};
  const bool isCalibrated = s.nodeAgePr == "Calibrated";
  const Lines ages = isCalibrated ? CalibrationLines(s) : TreeAgeLines(s, "");
  lines.insert(lines.end(), ages.begin(), ages.end());
  if (!isCalibrated) lines.emplace_back("Node ages are not constrained");
  return lines;
}

Lines PopSizeLines(const ModelParams& s) {
  Lines lines = {Describe({s.popSizePr, s.popSizeFix, &s.popSizeUni})};
  if (s.popSizePr == "Lognormal") lines = {Form("Lognormal", s.popSizeLognormal)};
  if (s.popSizePr == "Normal") lines = {Form("Truncated Normal", s.popSizeNormal)};
  if (s.popSizePr == "Gamma") lines = {Form("Gamma", s.popSizeGamma)};
  if (s.topologyPr != "Speciestree") return lines;
  const bool isSame = s.popVarPr == "Equal" || s.popSizePr == "Fixed";
  lines.emplace_back(isSame ? "Population size the same across species tree"
                            : "Population size varies across branches in species tree");
  return lines;
}

Lines AaModelLines(const ModelParams& s) {
  if (s.aaModelPr != "Mixed") return {"Fixed(" + s.aaModel + ")"};
  const bool areEqual = std::ranges::all_of(s.aaModelPrProbs, [&s](KesFlt probability) {
    return AreDoublesEqual(probability, s.aaModelPrProbs[0], kZero);
  });
  return {"Poisson, Jones, Dayhoff, Mtrev, Mtmam, Wag, Rtrev,",
          Format("Cprev, Vt, and Blosum models have %s prior probability",
                 areEqual ? "equal" : "unequal")};
}

std::string ClockRate(const ModelParams& s) {
  if (s.clockRatePr == "Normal") return Form("Normal", s.clockRateNormal, 6);
  if (s.clockRatePr == "Lognormal") return Form("Lognormal", s.clockRateLognormal, 6);
  if (s.clockRatePr == "Gamma") return Form("Gamma", s.clockRateGamma, 6);
  if (s.clockRatePr == "Exponential") return Form("Exponential", s.clockRateExp, 6);
  return Form("Fixed", s.clockRateFix, 6);
}

std::string ClockVariation(const ModelParams& s) {
  if (s.clockVarPr == "Strict") return "The clock rate is constant (strict clock)";
  const std::string start = "The clock rate varies according to ";
  if (s.clockVarPr == "Cpp") return start + "a CPP model";
  if (s.clockVarPr == "TK02") return start + "a Brownian motion model";
  return start + "an independent scaled gamma (white noise) model";
}

}  // namespace

std::vector<std::string> PriorLines(const Param& param) {
  const ModelParams& s = SettingsOf(param);
  const ModelInfo& model = ModelOf(param);
  switch (param.paramType) {
    case PARAM_TRATIO:
      return {s.tratioPr == "Beta" ? Form("Beta", s.tratioBeta) : Form("Fixed", s.tratioFix)};
    case PARAM_REVMAT:
      return RevmatLines(param, s);
    case PARAM_OMEGA:
      return OmegaLines(s);
    case PARAM_STATEFREQ:
      return {StateFreqs(param, s)};
    case PARAM_SHAPE:
      return {Describe({s.shapePr, s.shapeFix, &s.shapeUni, &s.shapeExp})};
    case PARAM_PINVAR:
      return {Describe({s.pInvarPr, s.pInvarFix, &s.pInvarUni})};
    case PARAM_CORRELATION:
      return {Describe({s.rateCorrPr, s.rateCorrFix, &s.rateCorrUni})};
    case PARAM_SWITCHRATES:
      if (s.covSwitchPr == "Fixed") return {Form("Fixed", s.covSwitchFix)};
      return {Describe({s.covSwitchPr, 0.0, &s.covSwitchUni, &s.covSwitchExp})};
    case PARAM_RATEMULT:
      return {RateMultipliers(param)};
    case PARAM_GENETREERATE:
      return GeneRates();
    case PARAM_TOPOLOGY:
      return {Topology(s)};
    case PARAM_BRLENS:
      return BrlensLines(s);
    case PARAM_SPECRATE:
      return {Describe({s.speciationPr, s.speciationFix, &s.speciationUni, &s.speciationExp})};
    case PARAM_EXTRATE:
      return {s.extinctionPr == "Beta" ? Form("Beta", s.extinctionBeta)
                                       : Form("Fixed", s.extinctionFix)};
    case PARAM_POPSIZE:
      return PopSizeLines(s);
    case PARAM_GROWTH:
      if (s.growthPr == "Normal") return {Form("Normal", s.growthNorm)};
      return {Describe({s.growthPr, s.growthFix, &s.growthUni, &s.growthExp})};
    case PARAM_AAMODEL:
      return AaModelLines(s);
    case PARAM_CPPRATE:
      return {Describe({s.cppRatePr, s.cppRateFix, nullptr, &s.cppRateExp})};
    case PARAM_CPPMULTDEV:
      return {Form("Fixed", s.cppMultDevFix)};
    case PARAM_CPPEVENTS:
      return {"Poisson (" + model.cppRateParam->name + ") [Events]",
              Format("Lognormal (0.00,%.2f) [Rate multipliers]", s.cppMultDevFix)};
    case PARAM_TK02VAR:
      return {Describe({s.tk02varPr, s.tk02varFix, &s.tk02varUni, &s.tk02varExp})};
    case PARAM_TK02BRANCHRATES:
      return {"LogNormal (expectation = r_0, variance = " + model.tk02VarParam->name + " * v) ",
              "   [r_0 is beginning rate of branch, v is branch length]"};
    case PARAM_IGRVAR:
      return {Describe({s.igrvarPr, s.igrvarFix, &s.igrvarUni, &s.igrvarExp})};
    case PARAM_IGRBRANCHLENS:
      return {"Scaledgamma (variance = " + model.igrVarParam->name + " * v) ",
              "   [where v is branch length]"};
    case PARAM_CLOCKRATE:
      return {ClockRate(s), ClockVariation(s)};
    default:
      return {"Uniform on topologies and branch lengths"};  // of the species tree
  }
}

}  // namespace kestrel
