/*
 * Decides whether a type of model parameter applies to a division and whether two divisions could
 * share one. The table kRules holds, for each type, a predicate on one division's settings, a
 * comparison of two and the set of types that have to be shared as well; IsModelSame looks up the
 * type and runs them in this order. The comparisons read modelParams and, for the types that a
 * rule follows, links.linkTable, so the answer changes with either. WhatParts reuses the
 * comparison of branch lengths to name the setting that keeps two divisions apart.
 */
#include "kestrel/model/parameter_links.hpp"

#include <algorithm>
#include <array>
#include <span>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/model/division_models.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/priors.hpp"

namespace kestrel {
namespace {

using Settings = ModelParams;

// Does a parameter of the type belong to a division with these settings?

bool IsProtein(const Settings& s) { return ModelDataType(s) == PROTEIN; }
bool IsNucleotideModel(const Settings& s) { return IsNucleotide(ModelDataType(s)); }
bool IsSequence(const Settings& s) { return IsProtein(s) || IsNucleotideModel(s); }
bool IsCodon(const Settings& s) { return s.nucModel == "Codon"; }
bool HasLikelihood(const Settings& s) { return s.parsModel != "Yes"; }
bool IsDiscrete(const Settings& s) { return HasLikelihood(s) && s.dataType != CONTINUOUS; }
bool IsContinuous(const Settings& s) { return s.dataType == CONTINUOUS; }
bool IsClock(const Settings& s) { return HasLikelihood(s) && s.brlensPr == "Clock"; }
bool IsBirthDeath(const Settings& s) { return IsClock(s) && s.clockPrior == "Birthdeath"; }
bool IsCoalescent(const Settings& s) { return IsClock(s) && s.clockPrior == "Coalescence"; }
bool IsCpp(const Settings& s) { return IsClock(s) && s.clockVarPr == "Cpp"; }
bool IsTk02(const Settings& s) { return IsClock(s) && s.clockVarPr == "TK02"; }
bool IsIgr(const Settings& s) { return IsClock(s) && s.clockVarPr == "Igr"; }
bool FoldsIntoSpeciesTree(const Settings& s) { return s.topologyPr == "Speciestree"; }
// Under parsimony it would scale nothing, but take its share of the mean rate.
bool HasGeneTreeRate(const Settings& s) { return HasLikelihood(s) && FoldsIntoSpeciesTree(s); }
bool Always(const Settings& /*s*/) { return true; }

bool HasTratio(const Settings& s) {
  return HasLikelihood(s) && IsNucleotideModel(s) && s.nst == "2";
}

bool HasRevMat(const Settings& s) {
  if (!HasLikelihood(s)) return false;
  // With nst 2 a division has a tratio instead, so a nucleotide model doesn't have both types at
  // once.
  if (IsNucleotideModel(s)) return s.nst == "6" || s.nst == "Mixed";
  return IsProtein(s) && s.aaModelPr == "Fixed" && s.aaModel == "Gtr";
}

bool HasOmega(const Settings& s) { return HasLikelihood(s) && IsNucleotideModel(s) && IsCodon(s); }

bool HasShape(const Settings& s) {
  // Names the models without a shape, so Gamma, Adgamma and Invgamma all have one.
  return IsDiscrete(s) && !IsCodon(s) && s.ratesModel != "Equal" && s.ratesModel != "Propinv";
}

bool HasPInvar(const Settings& s) {
  // Under a covarion model Invgamma keeps its shape but has no proportion of invariable sites.
  return IsDiscrete(s) && !IsCodon(s) && !HasCovarion(s) &&
         (s.ratesModel == "Propinv" || s.ratesModel == "Invgamma");
}

bool HasCorrelation(const Settings& s) {
  return HasLikelihood(s) && IsSequence(s) && !IsCodon(s) && s.ratesModel == "Adgamma";
}

bool HasSwitchRates(const Settings& s) {
  return HasLikelihood(s) && IsSequence(s) && HasCovarion(s);
}

bool HasPopSize(const Settings& s) {
  // Both coalescents have population sizes, but growth comes with plain Coalescence alone, through
  // IsCoalescent.
  return IsCoalescent(s) || (IsClock(s) && s.clockPrior == "Speciestreecoalescence");
}

bool HasAaModel(const Settings& s) {
  return HasLikelihood(s) && IsProtein(s) && s.aaModelPr == "Mixed";
}

// Do the settings of two divisions that both have it agree on it?

bool Always(const Settings& /*a*/, const Settings& /*b*/) { return true; }

bool AreEqual(KesFlt x, KesFlt y) { return AreDoublesEqual(x, y, 1e-5); }
bool AreEqual(std::span<const KesFlt> x, std::span<const KesFlt> y) {
  return std::ranges::equal(x, y, [](KesFlt a, KesFlt b) { return AreEqual(a, b); });
}

// The prior has the same form in both, with the same numbers as far as they are used.
bool SamePrior(const Settings& a, const Settings& b, const PriorRow& row,
               std::size_t used = std::dynamic_extent) {
  const Prior ofA = PriorOf(a, row);
  const Prior ofB = PriorOf(b, row);
  // The default is the largest size there is, so it shrinks to the whole list.
  used = std::min(used, ofA.numbers.size());
  // The form is compared first: in another form ofB may hold fewer numbers, and first(used) needs
  // that many.
  return ofA.form == ofB.form && AreEqual(ofA.numbers.first(used), ofB.numbers.first(used));
}
// Binds a prior to a function of two settings, the signature that Rule::same takes.
template <const PriorRow& kRow>
bool SamePrior(const Settings& a, const Settings& b) {
  return SamePrior(a, b, kRow);
}

bool SameKind(const Settings& a, const Settings& b) {
  // Different nucleotide types count as one kind; others must have the same dataType.
  if (IsNucleotideModel(a) || IsNucleotideModel(b)) {
    return IsNucleotideModel(a) && IsNucleotideModel(b);
  }
  return a.dataType == b.dataType;
}

bool SameKindAndForm(const Settings& a, const Settings& b) {
  return SameKind(a, b) && a.nucModel == b.nucModel && a.covarionModel == b.covarionModel;
}

bool SameRevMat(const Settings& a, const Settings& b) {
  if (IsProtein(a) != IsProtein(b)) return false;
  if (IsProtein(a)) return SamePrior(a, b, kAaRevMatPr);
  if (a.nst != b.nst) return false;
  return a.nst == "Mixed" ? SamePrior(a, b, kRevRatePr) : SamePrior(a, b, kRevMatPr);
}

bool SameOmega(const Settings& a, const Settings& b) {
  if (a.omegaVar != b.omegaVar) return false;
  if (a.omegaVar == "Equal") return SamePrior(a, b, kOmegaPr);
  // M10 has two frequencies, so a third number left in the settings makes no difference.
  if (!SamePrior(a, b, kCodonCatFreqPr, a.omegaVar == "M10" ? 2 : 3)) return false;
  if (a.omegaVar == "M3") return SamePrior(a, b, kM3OmegaPr, 2);
  return a.omegaVar == "M10" || (SamePrior(a, b, kNy98Omega1Pr) && SamePrior(a, b, kNy98Omega3Pr));
}

bool SameShape(const Settings& a, const Settings& b) {
  return SameKind(a, b) && a.numGammaCats == b.numGammaCats && SamePrior(a, b, kShapePr);
}

bool SamePInvar(const Settings& a, const Settings& b) {
  return SameKindAndForm(a, b) && SamePrior(a, b, kPinvarPr);
}

bool SameCorrelation(const Settings& a, const Settings& b) {
  return SameKindAndForm(a, b) && SamePrior(a, b, kRateCorrPr);
}

bool SameSwitchRates(const Settings& a, const Settings& b) {
  return IsNucleotideModel(a) == IsNucleotideModel(b) && SamePrior(a, b, kCovSwitchPr);
}

bool SameStandardFreqs(const Settings& a, const Settings& b) {
  // With equal frequencies the number of beta categories plays no part, and the prior alone
  // decides.
  return (HasEqualStandardFreqs(a) || a.numBetaCats == b.numBetaCats) && SamePrior(a, b, kSymDirPr);
}

bool SameFreqPrior(const Settings& a, const Settings& b) {
  const bool isFixed = PriorOf(a, kStateFreqPr).Is(kFixed);
  if (isFixed && a.stateFreqsFixType != b.stateFreqsFixType) return false;
  const bool hasNumbers = !isFixed || a.stateFreqsFixType == "User";
  // A fixed prior of a type other than User is compared by its form and 0 numbers, so numbers left
  // in the settings don't keep divisions apart.
  return SamePrior(a, b, kStateFreqPr, hasNumbers ? a.nStates : 0);
}

bool SameProteinFreqs(const Settings& a, const Settings& b) {
  if (a.aaModelPr != b.aaModelPr) return false;
  // A mixed model passes here; the rule for state frequencies follows PARAM_AAMODEL, which sees to
  // the sharing of the model itself.
  if (a.aaModelPr != "Fixed") return true;
  if (a.aaModel != b.aaModel) return false;
  // Equalin and Gtr take their frequencies from the prior; for the other models it isn't compared.
  return (a.aaModel != "Equalin" && a.aaModel != "Gtr") || SameFreqPrior(a, b);
}

bool SameStateFreqs(const Settings& a, const Settings& b) {
  if (!SameKind(a, b) || a.nucModel != b.nucModel) return false;
  // The genetic code decides which codons are states, so it counts for codon models; the covarion
  // setting counts for the rest.
  if (IsCodon(a) ? a.geneticCode != b.geneticCode : a.covarionModel != b.covarionModel) {
    return false;
  }
  if (a.dataType == STANDARD) return SameStandardFreqs(a, b);
  return IsProtein(a) ? SameProteinFreqs(a, b) : SameFreqPrior(a, b);
}

bool SameRatePrior(const Settings& a, const Settings& b) { return a.ratePr == b.ratePr; }

bool SameTopology(const Settings& a, const Settings& b) {
  if (a.topologyPr != b.topologyPr) return false;
  if (a.topologyPr == "Constraints") return a.activeConstraints == b.activeConstraints;
  // Two fixed topologies must be the same one; under the priors that remain nothing more is
  // compared.
  return a.topologyPr != "Fixed" || a.topologyFix == b.topologyFix;
}

// Both give the setting in which branch lengths differ, null when they are the same.

const char* DifferenceOfClocks(const Settings& a, const Settings& b) {
  if (a.clockPrior != b.clockPrior) return "prset brlenspr";
  if (a.nodeAgePr != b.nodeAgePr) return "prset nodeagepr";
  if (a.clockPrior == "Uniform") {
    // Calibrated nodes date the tree, so the prior on its age isn't compared then.
    const bool isSame = a.nodeAgePr == "Calibrated" || SamePrior(a, b, kTreeAgePr);
    return isSame ? nullptr : "prset treeagepr";
  }
  if (a.clockPrior == "Fixed") return a.brlensFix == b.brlensFix ? nullptr : "prset brlenspr";
  if (a.clockPrior == "Birthdeath") {
    if (!SamePrior(a, b, kSpeciationPr)) return "prset speciationpr";
    if (!SamePrior(a, b, kExtinctionPr)) return "prset extinctionpr";
    if (!AreEqual(a.sampleProb, b.sampleProb)) return "prset sampleprob";
    return a.sampleStrat == b.sampleStrat ? nullptr : "prset samplestrat";
  }
  // Plain and species tree coalescence both get here: growth counts for the first, population size
  // and ploidy for both.
  if (a.clockPrior == "Coalescence" && !SamePrior(a, b, kGrowthPr)) return "prset growthpr";
  if (!SamePrior(a, b, kPopSizePr)) return "prset popsizepr";
  return a.ploidy == b.ploidy ? nullptr : "lset ploidy";
}

const char* DifferenceOfBrlens(const Settings& a, const Settings& b) {
  if (a.brlensPr == "Clock" && b.brlensPr == "Clock") return DifferenceOfClocks(a, b);
  const bool isSame =
      a.brlensPr == b.brlensPr &&
      (a.brlensPr == "Fixed" ? a.brlensFix == b.brlensFix : SamePrior(a, b, kUnconstrainedPr));
  return isSame ? nullptr : "prset brlenspr";
}

bool SameBrlens(const Settings& a, const Settings& b) {
  return DifferenceOfBrlens(a, b) == nullptr;
}

// One row of kRules. IsModelSame calls same after applies has held for both divisions, so a
// comparison needn't deal with settings that lack the parameter. follows is a set of types, with
// bit n for type n. The table is indexed by type, so a new type needs its row at the matching
// place.
struct Rule {
  bool (*applies)(const Settings&) = nullptr;
  bool (*same)(const Settings&, const Settings&) = nullptr;
  // Types whose parameters, where divisions have them, must be one for this one to be.
  unsigned follows = 0;
};
// PARAM_TOPOLOGY, the tenth row of kRules, has index 9, so the set with it alone is 512, bit 9.
// Types must stay below the number of bits in unsigned.
constexpr unsigned Types(std::initializer_list<int> types) {
  unsigned set = 0;
  for (const int type : types) set |= 1U << type;
  return set;
}

// In the order of the types.
constexpr std::array<Rule, kParamTypes> kRules = {{
    {HasTratio, SamePrior<kTratioPr>},
    {HasRevMat, SameRevMat},
    {HasOmega, SameOmega},
    {IsDiscrete, SameStateFreqs, Types({PARAM_AAMODEL})},
    {HasShape, SameShape},
    {HasPInvar, SamePInvar},
    {HasCorrelation, SameCorrelation},
    {HasSwitchRates, SameSwitchRates},
    {HasLikelihood, SameRatePrior, Types({PARAM_BRLENS})},
    {Always, SameTopology},
    {HasLikelihood, SameBrlens, Types({PARAM_TOPOLOGY})},
    {IsBirthDeath, SamePrior<kSpeciationPr>},
    {IsBirthDeath, SamePrior<kExtinctionPr>},
    {HasPopSize, SamePrior<kPopSizePr>},
    {HasAaModel, Always},
    {IsContinuous, SamePrior<kBrownCorrPr>},
    {IsContinuous, SamePrior<kBrownScalePr>},
    {IsCoalescent, SamePrior<kGrowthPr>},
    {IsCpp, SamePrior<kCppMultDevPr>},
    {IsCpp, SamePrior<kCppRatePr>},
    {IsTk02, SamePrior<kTk02VarPr>},
    {IsCpp, Always, Types({PARAM_CPPRATE, PARAM_CPPMULTDEV, PARAM_BRLENS})},
    {IsTk02, Always, Types({PARAM_TK02VAR, PARAM_BRLENS})},
    {IsIgr, SamePrior<kIgrVarPr>},
    {IsIgr, Always, Types({PARAM_IGRVAR, PARAM_BRLENS})},
    {IsClock, Always},
    {FoldsIntoSpeciesTree, Always},
    {HasGeneTreeRate, Always},
}};

}  // namespace

void InitializeLinks() {
  links.linkNum = 0;
  // Divisions are linked where their entries are equal, so zeros throughout link them all.
  for (std::vector<int>& row : links.linkTable) std::ranges::fill(row, 0);
}

const char* WhatParts(int division1, int division2) {
  return DifferenceOfBrlens(modelParams[division1], modelParams[division2]);
}

// Doesn't look at the link table entry of paramType itself, which is left to the caller, as in
// AreLinked, but at those of the types it follows. These are asked recursively: rate multipliers
// lead to branch lengths, and these to topology. The rules must not form a cycle, or the calls
// would not end.
bool IsModelSame(int paramType, int division1, int division2, bool& isApplic1, bool& isApplic2) {
  // Set before the range check, so for an unknown type both flags hold YES while the answer is NO.
  isApplic1 = isApplic2 = YES;
  if (paramType < 0 || paramType >= kParamTypes) {
    PrintMessage("Could not find parameter in IsModelSame\n");
    return NO;
  }
  const Rule& rule = kRules[paramType];
  const Settings& settings1 = modelParams[division1];
  const Settings& settings2 = modelParams[division2];
  isApplic1 = rule.applies(settings1);
  isApplic2 = rule.applies(settings2);
  if (!isApplic1 || !isApplic2 || !rule.same(settings1, settings2)) return NO;
  for (int type = 0; type < kParamTypes; ++type) {
    if ((rule.follows >> type & 1U) == 0) continue;
    bool hasOne1 = NO;
    bool hasOne2 = NO;
    const bool isSame = IsModelSame(type, division1, division2, hasOne1, hasOne2) &&
                        links.linkTable[type][division1] == links.linkTable[type][division2];
    // A followed type that neither division has is no obstacle: two nucleotide divisions have no
    // amino acid model and may still share state frequencies. When just one has it, or both have
    // it but can't share it, the answer is NO.
    if (!isSame && (hasOne1 || hasOne2)) return NO;
  }
  return YES;
}

}  // namespace kestrel
