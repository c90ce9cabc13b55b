/*
 * Turns the settings behind a parameter into sentences about its prior. PriorLines fetches the
 * settings and the model that belong to the parameter, chooses by parameter type, and either
 * formats one prior directly or calls the helper for that type. The helpers test the settings in a
 * deliberate order, because one choice can make another irrelevant. They return bare lines,
 * leaving the row label and the common indentation to the caller. The records are read and not
 * changed, so they have to be filled in before the call.
 */
#include "kestrel/model_commands/prior_lines.hpp"

#include <algorithm>

#include "common/format.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/records/priors.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/records/user_trees.hpp"

namespace kestrel {
namespace {

using common::Format;
using Lines = std::vector<std::string>;

Lines RevmatLines(const Param& param, const ModelParams& s) {
  // The mixed case is told by the parameter's id and has to come first, since the checks below
  // would describe a single rate matrix.
  if (param.paramId == kRevmatMixed) {
    return {"All GTR submodels have equal probability",
            "All revmat rates have a " + PriorOf(s, kRevRatePr).Text() + " prior"};
  }
  // With six values the prior is shown with its numbers. For any other count only its kind is
  // named.
  if (param.nValues == 6) return {PriorOf(s, kRevMatPr).Text()};
  return {param.paramId == kRevmatDirichlet ? "Dirichlet" : "Fixed(user-specified)"};
}

// Cuts the prior's numbers down to the classes that the model has, so that M10 with a count of 2
// shows Dirichlet(1.00,1.00) where M3 shows three numbers. The count must not exceed the numbers
// held by the prior.
std::string ClassFreqs(const ModelParams& s, std::size_t count) {
  const Prior prior = PriorOf(s, kCodonCatFreqPr);
  return prior.form->distribution->Text(prior.numbers.first(count));
}

Lines Ny98Lines(const ModelParams& s) {
  // The second class has omega 1 by definition of the model, so its line is constant, while the
  // other two come from settings.
  return {PriorOf(s, kNy98Omega1Pr).Text() + " on omega(1)", "Fixed(1.00) on omega(2)",
          PriorOf(s, kNy98Omega3Pr).Text() + " on omega(3)",
          ClassFreqs(s, 3) + " on pi(-), pi(N), and pi(+)"};
}

Lines M3Lines(const ModelParams& s) {
  const Prior prior = PriorOf(s, kM3OmegaPr);
  // One prior covers all three omegas. Only the fixed form is shown with its numbers, and any
  // other form gets the exponential wording.
  return {prior.Is(kFixed) ? prior.Text() + " for the three selection categories"
                           : "dN1, dN2, dN3, and dS are all exponential random variables",
          ClassFreqs(s, 3) + " on pi(1), pi(2), and pi(3)"};
}

// The parameters of one of the two distributions of M10.
void AddShapes(const char* distribution, const char* beforeUniform, const Prior& prior,
               Lines& lines) {
  const std::string start = Format("The parameters of the %s distribution ", distribution);
  // A fixed prior holds the values of both shape parameters, so they are printed as a pair. Any
  // other prior applies to each of the two parameters separately, hence the plural wording below.
  if (prior.Is(kFixed)) {
    lines.push_back(start + "are fixed to ");
    lines.push_back(Format("%.2f and %.2f", prior.numbers[0], prior.numbers[1]));
    return;
  }
  // The caller's wording is used for uniform priors alone. For gamma it ends in two spaces, which
  // the expected text in the tests contains as well.
  lines.push_back(start + (prior.Is(kUniform) ? beforeUniform : "each follow "));
  lines.push_back("independent " + prior.Text() + " priors");
}

Lines M10Lines(const ModelParams& s) {
  Lines lines = {"With probability pi(1), omega is drawn from a Beta(alpha1,beta1) ",
                 "distribution and with probability pi(2), omega is drawn from",
                 "a Gamma(alpha2,beta2) distribution."};
  // Beta comes before gamma because the opening sentence ties pi(1) to the beta and pi(2) to the
  // gamma distribution.
  AddShapes("beta", "each follow ", PriorOf(s, kM10BetaPr), lines);
  AddShapes("gamma", "each follow  ", PriorOf(s, kM10GammaPr), lines);
  lines.push_back(ClassFreqs(s, 2) + " on pi(1) and pi(2)");
  return lines;
}

Lines OmegaLines(const ModelParams& s) {
  if (s.omegaVar == "Ny98") return Ny98Lines(s);
  if (s.omegaVar == "M3") return M3Lines(s);
  if (s.omegaVar == "M10") return M10Lines(s);
  // Reached for any other setting, where a single omega has a prior of its own. The names above
  // are compared exactly, so they depend on the stored spelling.
  return {PriorOf(s, kOmegaPr).Text()};
}

std::string SymmetricDirichlet(const ModelParams& s) {
  // Equal frequencies leave no variance to describe, so this check comes first. Below, the prior
  // stands in mid-sentence and is therefore put in lower case.
  if (HasEqualStandardFreqs(s)) return "State frequencies are equal";
  return "Symmetric dirichlet with " + Lowered(PriorOf(s, kSymDirPr).Text()) +
         " variance parameter";
}

// The order of the checks decides the answer. A mixture brings the frequencies of its models,
// whatever aaModel holds. The frequency settings count for Equalin and Gtr alone: Gtr with a
// Dirichlet prior gives "Dirichlet", whereas Wag gives "Fixed (Wag frequencies)" even if
// stateFreqPr is Dirichlet.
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
  // This asks the model and not the settings for the data type, so a division whose model works on
  // another type than its data is described by its model.
  if (ModelOf(param).dataType == PROTEIN) return AminoAcidFreqs(s);
  return s.stateFreqPr == "Dirichlet" ? "Dirichlet" : "Fixed";
}

std::string RateMultipliers(const Param& param) {
  // A single multiplier has nothing to vary against. Otherwise each division in relParts
  // contributes its own number, in the order of that list.
  if (param.nValues == 1) return "Fixed(1.0)";
  std::vector<KesFlt> numbers;
  for (const int division : param.relParts) numbers.push_back(modelParams[division].ratePrDir);
  return kDirichlet.Text(numbers);
}

// One number for each gene tree, wrapped at column 100.
Lines GeneRates() {
  Lines lines = {"Dirichlet("};
  const int spacer = static_cast<int>(std::string_view(settings.spacer).size());
  // Each number takes five characters. With a spacer of 5 the count starts at 40, twelve numbers
  // reach column 100, and the thirteenth would make 105 and opens a new line.
  int column = spacer + 35;
  const int count = numTrees() - 1;
  for (int i = 0; i < count; ++i) {
    column += 5;
    if (column > 100) {
      // Ten spaces are the width of "Dirichlet(", which puts the numbers of all lines under each
      // other.
      lines.emplace_back(10, ' ');
      // Five more than the starting column, because the number that caused the break already
      // stands on the new line.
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
  // Any other setting is taken as a fixed topology, so topologyFix has to be the index of an
  // existing user tree.
  return "Prior is fixed to the topology of user tree '" + userTree[s.topologyFix]->name + "'";
}

// The age of the whole tree, which some clock priors leave to a prior of its own.
Lines TreeAgeLines(const ModelParams& s, const std::string& indent) {
  const std::string start = indent + "Tree age ";
  if (s.clockPrior == "Birthdeath") return {start + "has a Uniform(0,infinity) distribution"};
  // Other clock priors get no line at all, and callers append the empty result without a check.
  if (s.clockPrior != "Uniform") return {};
  const Prior prior = PriorOf(s, kTreeAgePr);
  if (prior.Is(kFixed)) return {start + Format("is fixed to %.3f", prior.numbers[0])};
  // The article follows the name of the distribution, as in "an Exponential" but "a Gamma".
  const char* const article = prior.Is(kExponential) ? "an " : "a ";
  return {start + "has " + article + prior.Text(3) + " distribution"};
}

// Tells whether a constraint stands for the root. Deleted taxa do not count: if taxon 4 of 4 is
// deleted, a constraint on 1, 2 and 3 holds all taxa.
bool HoldsAllTaxa(const BitSet& constraint) {
  for (int i = 0; i < taxa.numTaxa; ++i) {
    if (!taxa.taxaInfo[i].isDeleted && !IsBitSet(i, constraint)) return NO;
  }
  return YES;
}

Lines CalibrationLines(const ModelParams& s) {
  // The ages are gathered first because the heading depends on how many there are. Terminals come
  // before nodes.
  Lines ages;
  for (int i = 0; i < taxa.numTaxa; ++i) {
    const Calibration& calibration = taxa.tipCalibration[i];
    if (taxa.taxaInfo[i].isDeleted || calibration.prior == CALIB_UNCONSTRAINED) continue;
    ages.push_back("-- The age of terminal \"" + taxa.taxaNames[i] + "\" is " + calibration.name);
  }
  bool isRootCalibrated = NO;
  // The index i runs in step through the active flags, the calibrations, the names and the taxon
  // sets, so these must keep the same order.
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
  // A calibration on the root already gives the age of the tree, and a second line about it would
  // contradict the first.
  if (isRootCalibrated) return lines;
  const Lines treeAge = TreeAgeLines(s, "-- ");
  lines.insert(lines.end(), treeAge.begin(), treeAge.end());
  return lines;
}

Lines BrlensLines(const ModelParams& s) {
  // Parsimony has to be tested first, since it replaces whatever prior brlensPr still holds. Of
  // the remaining choices only the clock goes on to node and tree ages.
  if (s.parsModel == "Yes") return {"Reconstructed using parsimony"};
  if (s.brlensPr == "Unconstrained") {
    return {"Unconstrained:" + PriorOf(s, kUnconstrainedPr).Text(1)};
  }
  if (s.brlensPr != "Clock") {
    return {"Fixed, branch lengths are fixed to the ones of the user tree '" +
            userTree[s.brlensFix]->name + "'"};
  }
  Lines lines = {"Clock:" + s.clockPrior};
  const bool isCalibrated = s.nodeAgePr == "Calibrated";
  // CalibrationLines adds the tree age itself where it is needed, so just one of the two is
  // called.
  const Lines ages = isCalibrated ? CalibrationLines(s) : TreeAgeLines(s, "");
  lines.insert(lines.end(), ages.begin(), ages.end());
  if (!isCalibrated) lines.emplace_back("Node ages are not constrained");
  return lines;
}

Lines PopSizeLines(const ModelParams& s) {
  Lines lines = {PriorOf(s, kPopSizePr).Text()};
  if (s.topologyPr != "Speciestree") return lines;
  // A fixed population size cannot vary between branches, so it counts as the same even when
  // popVarPr says otherwise.
  const bool isSame = s.popVarPr == "Equal" || PriorOf(s, kPopSizePr).Is(kFixed);
  lines.emplace_back(isSame ? "Population size the same across species tree"
                            : "Population size varies across branches in species tree");
  return lines;
}

Lines AaModelLines(const ModelParams& s) {
  if (s.aaModelPr != "Mixed") return {"Fixed(" + s.aaModel + ")"};
  // Comparing with the first probability is enough to find all equal, and the tolerance absorbs
  // rounding.
  const bool areEqual = std::ranges::all_of(s.aaModelPrProbs, [&s](KesFlt probability) {
    return AreDoublesEqual(probability, s.aaModelPrProbs[0], kZero);
  });
  return {"Poisson, Jones, Dayhoff, Mtrev, Mtmam, Wag, Rtrev,",
          Format("Cprev, Vt, and Blosum models have %s prior probability",
                 areEqual ? "equal" : "unequal")};
}

std::string ClockVariation(const ModelParams& s) {
  if (s.clockVarPr == "Strict") return "The clock rate is constant (strict clock)";
  const std::string start = "The clock rate varies according to ";
  if (s.clockVarPr == "Cpp") return start + "a CPP model";
  if (s.clockVarPr == "TK02") return start + "a Brownian motion model";
  // The remaining choice, reached for any value not named above.
  return start + "an independent scaled gamma (white noise) model";
}

}  // namespace

std::vector<std::string> PriorLines(const Param& param) {
  const ModelParams& s = SettingsOf(param);
  const ModelInfo& model = ModelOf(param);
  switch (param.paramType) {
    case PARAM_TRATIO:
    case PARAM_SHAPE:
    case PARAM_PINVAR:
    case PARAM_CORRELATION:
    case PARAM_SWITCHRATES:
    case PARAM_SPECRATE:
    case PARAM_EXTRATE:
    case PARAM_GROWTH:
    case PARAM_CPPRATE:
    case PARAM_CPPMULTDEV:
    case PARAM_TK02VAR:
    case PARAM_IGRVAR:
      // These types have one prior each, which PriorOf finds from the parameter alone.
      return {PriorOf(param).Text()};
    case PARAM_REVMAT:
      return RevmatLines(param, s);
    case PARAM_OMEGA:
      return OmegaLines(s);
    case PARAM_STATEFREQ:
      return {StateFreqs(param, s)};
    case PARAM_RATEMULT:
      return {RateMultipliers(param)};
    case PARAM_GENETREERATE:
      return GeneRates();
    case PARAM_TOPOLOGY:
      return {Topology(s)};
    case PARAM_BRLENS:
      return BrlensLines(s);
    case PARAM_POPSIZE:
      return PopSizeLines(s);
    case PARAM_AAMODEL:
      return AaModelLines(s);
    case PARAM_CPPEVENTS:
      // The rate is named through the model's link to another parameter, which must be set by now.
      // The same holds for the variances in the next two cases.
      return {"Poisson (" + model.cppRateParam->name + ") [Events]",
              Format("Lognormal (0.00,%.2f) [Rate multipliers]", s.cppMultDevFix)};
    case PARAM_TK02BRANCHRATES:
      return {"LogNormal (expectation = r_0, variance = " + model.tk02VarParam->name + " * v) ",
              "   [r_0 is beginning rate of branch, v is branch length]"};
    case PARAM_IGRBRANCHLENS:
      return {"Scaledgamma (variance = " + model.igrVarParam->name + " * v) ",
              "   [where v is branch length]"};
    case PARAM_CLOCKRATE:
      // Six decimals keep a small rate visible: 0.0001 would come out as 0.00 with two.
      return {PriorOf(s, kClockRatePr).Text(6), ClockVariation(s)};
    default:
      return {"Uniform on topologies and branch lengths"};  // of the species tree
  }
}

}  // namespace kestrel
