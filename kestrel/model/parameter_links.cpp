#include "kestrel/model/parameter_links.hpp"

#include <algorithm>
#include <array>
#include <span>
#include <string_view>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/model/division_models.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"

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
bool Always(const Settings& /*s*/) { return true; }

bool HasTratio(const Settings& s) {
  return HasLikelihood(s) && IsNucleotideModel(s) && s.nst == "2";
}

bool HasRevMat(const Settings& s) {
  if (!HasLikelihood(s)) return false;
  if (IsNucleotideModel(s)) return s.nst == "6" || s.nst == "Mixed";
  return IsProtein(s) && s.aaModelPr == "Fixed" && s.aaModel == "Gtr";
}

bool HasOmega(const Settings& s) { return HasLikelihood(s) && IsNucleotideModel(s) && IsCodon(s); }

bool HasShape(const Settings& s) {
  return IsDiscrete(s) && !IsCodon(s) && s.ratesModel != "Equal" && s.ratesModel != "Propinv";
}

bool HasPInvar(const Settings& s) {
  return IsDiscrete(s) && !IsCodon(s) && s.covarionModel == "No" &&
         (s.ratesModel == "Propinv" || s.ratesModel == "Invgamma");
}

bool HasCorrelation(const Settings& s) {
  return HasLikelihood(s) && IsSequence(s) && !IsCodon(s) && s.ratesModel == "Adgamma";
}

bool HasSwitchRates(const Settings& s) {
  return HasLikelihood(s) && IsSequence(s) && !IsCodon(s) && s.nucModel != "Doublet" &&
         s.covarionModel == "Yes";
}

bool HasPopSize(const Settings& s) {
  return IsCoalescent(s) || (IsClock(s) && s.clockPrior == "Speciestreecoalescence");
}

bool HasAaModel(const Settings& s) {
  return HasLikelihood(s) && IsProtein(s) && s.aaModelPr == "Mixed";
}

// Do the settings of two divisions that both have it agree on it?

bool Always(const Settings& /*a*/, const Settings& /*b*/) { return true; }

// A form of a prior and the field with its numbers.
template <class Numbers>
struct Form {
  std::string_view keyword;
  Numbers Settings::*numbers;
};
template <class Numbers>
Form(std::string_view, Numbers Settings::*) -> Form<Numbers>;

bool AreEqual(KesFlt x, KesFlt y) { return AreDoublesEqual(x, y, 1e-5); }
bool AreEqual(std::span<const KesFlt> x, std::span<const KesFlt> y) {
  return std::ranges::equal(x, y, [](KesFlt a, KesFlt b) { return AreEqual(a, b); });
}

// The prior has the same form in both, one of these, with the same numbers.
template <class... Numbers>
bool SamePrior(const Settings& a, const Settings& b, std::string Settings::*prior,
               Form<Numbers>... forms) {
  return a.*prior == b.*prior &&
         ((a.*prior == forms.keyword && AreEqual(a.*forms.numbers, b.*forms.numbers)) || ...);
}

bool SameKind(const Settings& a, const Settings& b) {
  if (IsNucleotideModel(a) || IsNucleotideModel(b)) {
    return IsNucleotideModel(a) && IsNucleotideModel(b);
  }
  return a.dataType == b.dataType;
}

bool SameKindAndForm(const Settings& a, const Settings& b) {
  return SameKind(a, b) && a.nucModel == b.nucModel && a.covarionModel == b.covarionModel;
}

bool SameTratio(const Settings& a, const Settings& b) {
  return SamePrior(a, b, &Settings::tratioPr, Form{"Beta", &Settings::tratioBeta},
                   Form{"Fixed", &Settings::tratioFix});
}

bool SameRevMat(const Settings& a, const Settings& b) {
  if (IsProtein(a) != IsProtein(b)) return false;
  if (IsProtein(a)) {
    return SamePrior(a, b, &Settings::aaRevMatPr, Form{"Dirichlet", &Settings::aaRevMatDir},
                     Form{"Fixed", &Settings::aaRevMatFix});
  }
  if (a.nst != b.nst) return false;
  if (a.nst == "Mixed") return AreEqual(a.revMatSymDir, b.revMatSymDir);
  return SamePrior(a, b, &Settings::revMatPr, Form{"Dirichlet", &Settings::revMatDir},
                   Form{"Fixed", &Settings::revMatFix});
}

bool SameCodonCatFreqs(const Settings& a, const Settings& b, std::size_t classes) {
  if (a.codonCatFreqPr != b.codonCatFreqPr) return false;
  const auto numbers = [classes](const Settings& s) {
    return std::span(s.codonCatFreqPr == "Fixed" ? s.codonCatFreqFix : s.codonCatDir)
        .first(classes);
  };
  return AreEqual(numbers(a), numbers(b));
}

bool SameNy98(const Settings& a, const Settings& b) {
  return SamePrior(a, b, &Settings::ny98omega1Pr, Form{"Beta", &Settings::ny98omega1Beta},
                   Form{"Fixed", &Settings::ny98omega1Fix}) &&
         SamePrior(a, b, &Settings::ny98omega3Pr, Form{"Uniform", &Settings::ny98omega3Uni},
                   Form{"Exponential", &Settings::ny98omega3Exp},
                   Form{"Fixed", &Settings::ny98omega3Fix}) &&
         SameCodonCatFreqs(a, b, 3);
}

bool SameM3(const Settings& a, const Settings& b) {
  if (a.m3omegaPr != b.m3omegaPr || !SameCodonCatFreqs(a, b, 3)) return false;
  return a.m3omegaPr == "Exponential" ||
         AreEqual(std::span(a.m3omegaFix).first(2), std::span(b.m3omegaFix).first(2));
}

bool SameOmega(const Settings& a, const Settings& b) {
  if (a.omegaVar != b.omegaVar) return false;
  if (a.omegaVar == "Ny98") return SameNy98(a, b);
  if (a.omegaVar == "M3") return SameM3(a, b);
  if (a.omegaVar == "M10") return SameCodonCatFreqs(a, b, 2);
  return SamePrior(a, b, &Settings::omegaPr, Form{"Dirichlet", &Settings::omegaDir},
                   Form{"Fixed", &Settings::omegaFix});
}

bool SameShape(const Settings& a, const Settings& b) {
  return SameKind(a, b) && a.numGammaCats == b.numGammaCats &&
         SamePrior(a, b, &Settings::shapePr, Form{"Uniform", &Settings::shapeUni},
                   Form{"Exponential", &Settings::shapeExp}, Form{"Fixed", &Settings::shapeFix});
}

bool SamePInvar(const Settings& a, const Settings& b) {
  return SameKindAndForm(a, b) &&
         SamePrior(a, b, &Settings::pInvarPr, Form{"Uniform", &Settings::pInvarUni},
                   Form{"Fixed", &Settings::pInvarFix});
}

bool SameCorrelation(const Settings& a, const Settings& b) {
  return SameKindAndForm(a, b) &&
         SamePrior(a, b, &Settings::rateCorrPr, Form{"Uniform", &Settings::rateCorrUni},
                   Form{"Fixed", &Settings::rateCorrFix});
}

bool SameSwitchRates(const Settings& a, const Settings& b) {
  return IsNucleotideModel(a) == IsNucleotideModel(b) &&
         SamePrior(a, b, &Settings::covSwitchPr, Form{"Uniform", &Settings::covSwitchUni},
                   Form{"Exponential", &Settings::covSwitchExp},
                   Form{"Fixed", &Settings::covSwitchFix});
}

bool SameSpeciation(const Settings& a, const Settings& b) {
  return SamePrior(a, b, &Settings::speciationPr, Form{"Uniform", &Settings::speciationUni},
                   Form{"Exponential", &Settings::speciationExp},
                   Form{"Fixed", &Settings::speciationFix});
}

bool SameExtinction(const Settings& a, const Settings& b) {
  return SamePrior(a, b, &Settings::extinctionPr, Form{"Beta", &Settings::extinctionBeta},
                   Form{"Fixed", &Settings::extinctionFix});
}

bool SamePopSize(const Settings& a, const Settings& b) {
  return SamePrior(a, b, &Settings::popSizePr, Form{"Uniform", &Settings::popSizeUni},
                   Form{"Lognormal", &Settings::popSizeLognormal},
                   Form{"Normal", &Settings::popSizeNormal}, Form{"Gamma", &Settings::popSizeGamma},
                   Form{"Fixed", &Settings::popSizeFix});
}

bool SameBrownianCorrelation(const Settings& a, const Settings& b) {
  return SamePrior(a, b, &Settings::brownCorrPr, Form{"Uniform", &Settings::brownCorrUni},
                   Form{"Fixed", &Settings::brownCorrFix});
}

bool SameBrownianScale(const Settings& a, const Settings& b) {
  return SamePrior(a, b, &Settings::brownScalePr, Form{"Uniform", &Settings::brownScaleUni},
                   Form{"Fixed", &Settings::brownScaleFix},
                   Form{"Gamma", &Settings::brownScaleGamma},
                   Form{"Gammamean", &Settings::brownScaleGammaMean});
}

bool SameGrowth(const Settings& a, const Settings& b) {
  return SamePrior(a, b, &Settings::growthPr, Form{"Uniform", &Settings::growthUni},
                   Form{"Exponential", &Settings::growthExp}, Form{"Fixed", &Settings::growthFix},
                   Form{"Normal", &Settings::growthNorm});
}

bool SameCppMultDev(const Settings& a, const Settings& b) {
  return SamePrior(a, b, &Settings::cppMultDevPr, Form{"Fixed", &Settings::cppMultDevFix});
}

bool SameCppRate(const Settings& a, const Settings& b) {
  return SamePrior(a, b, &Settings::cppRatePr, Form{"Exponential", &Settings::cppRateExp},
                   Form{"Fixed", &Settings::cppRateFix});
}

bool SameTk02Var(const Settings& a, const Settings& b) {
  return SamePrior(a, b, &Settings::tk02varPr, Form{"Uniform", &Settings::tk02varUni},
                   Form{"Exponential", &Settings::tk02varExp},
                   Form{"Fixed", &Settings::tk02varFix});
}

bool SameIgrVar(const Settings& a, const Settings& b) {
  return SamePrior(a, b, &Settings::igrvarPr, Form{"Uniform", &Settings::igrvarUni},
                   Form{"Exponential", &Settings::igrvarExp}, Form{"Fixed", &Settings::igrvarFix});
}

bool SameStandardFreqs(const Settings& a, const Settings& b) {
  const bool hasEqualFreqs = a.symPiPr == "Fixed" && AreEqual(a.symBetaFix, -1.0);
  return (hasEqualFreqs || a.numBetaCats == b.numBetaCats) &&
         SamePrior(a, b, &Settings::symPiPr, Form{"Uniform", &Settings::symBetaUni},
                   Form{"Exponential", &Settings::symBetaExp},
                   Form{"Fixed", &Settings::symBetaFix});
}

bool SameFreqPrior(const Settings& a, const Settings& b) {
  const auto areEqual = [&](const auto Settings::*numbers) {
    return AreEqual(std::span(a.*numbers).first(a.nStates), std::span(b.*numbers).first(a.nStates));
  };
  if (a.stateFreqPr != b.stateFreqPr) return false;
  if (a.stateFreqPr == "Dirichlet") return areEqual(&Settings::stateFreqsDir);
  return a.stateFreqsFixType == b.stateFreqsFixType &&
         (a.stateFreqsFixType != "User" || areEqual(&Settings::stateFreqsFix));
}

bool SameProteinFreqs(const Settings& a, const Settings& b) {
  if (a.aaModelPr != b.aaModelPr) return false;
  if (a.aaModelPr != "Fixed") return true;
  if (a.aaModel != b.aaModel) return false;
  return (a.aaModel != "Equalin" && a.aaModel != "Gtr") || SameFreqPrior(a, b);
}

bool SameStateFreqs(const Settings& a, const Settings& b) {
  if (!SameKind(a, b) || a.nucModel != b.nucModel) return false;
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
  return a.topologyPr != "Fixed" || a.topologyFix == b.topologyFix;
}

bool SameTreeAge(const Settings& a, const Settings& b) {
  return SamePrior(a, b, &Settings::treeAgePr, Form{"Fixed", &Settings::treeAgeFix},
                   Form{"Exponential", &Settings::treeAgeExp},
                   Form{"Gamma", &Settings::treeAgeGamma});
}

bool SameClock(const Settings& a, const Settings& b) {
  if (a.clockPrior != b.clockPrior || a.nodeAgePr != b.nodeAgePr) return false;
  if (a.clockPrior == "Uniform") return a.nodeAgePr == "Calibrated" || SameTreeAge(a, b);
  if (a.clockPrior == "Fixed") return a.brlensFix == b.brlensFix;
  if (a.clockPrior == "Birthdeath") {
    return SameSpeciation(a, b) && SameExtinction(a, b) && AreEqual(a.sampleProb, b.sampleProb) &&
           a.sampleStrat == b.sampleStrat;
  }
  if (a.clockPrior == "Coalescence" && !SameGrowth(a, b)) return false;
  return SamePopSize(a, b) && a.ploidy == b.ploidy;
}

bool SameBrlens(const Settings& a, const Settings& b) {
  if (a.brlensPr != b.brlensPr) return false;
  if (a.brlensPr == "Clock") return SameClock(a, b);
  if (a.brlensPr == "Fixed") return a.brlensFix == b.brlensFix;
  return SamePrior(a, b, &Settings::unconstrainedPr, Form{"Uniform", &Settings::brlensUni},
                   Form{"Exponential", &Settings::brlensExp});
}

struct Rule {
  bool (*applies)(const Settings&) = nullptr;
  bool (*same)(const Settings&, const Settings&) = nullptr;
  // Types whose parameters, where divisions have them, must be one for this one to be.
  unsigned follows = 0;
};
constexpr unsigned Types(std::initializer_list<int> types) {
  unsigned set = 0;
  for (const int type : types) set |= 1U << type;
  return set;
}

// In the order of the types.
constexpr std::array<Rule, kParamTypes> kRules = {{
    {HasTratio, SameTratio},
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
    {IsBirthDeath, SameSpeciation},
    {IsBirthDeath, SameExtinction},
    {HasPopSize, SamePopSize},
    {HasAaModel, Always},
    {IsContinuous, SameBrownianCorrelation},
    {IsContinuous, SameBrownianScale},
    {IsCoalescent, SameGrowth},
    {IsCpp, SameCppMultDev},
    {IsCpp, SameCppRate},
    {IsTk02, SameTk02Var},
    {IsCpp, Always, Types({PARAM_CPPRATE, PARAM_CPPMULTDEV, PARAM_BRLENS})},
    {IsTk02, Always, Types({PARAM_TK02VAR, PARAM_BRLENS})},
    {IsIgr, SameIgrVar},
    {IsIgr, Always, Types({PARAM_IGRVAR, PARAM_BRLENS})},
    {IsClock, Always},
    {FoldsIntoSpeciesTree, Always},
    {FoldsIntoSpeciesTree, Always},
}};

}  // namespace

void InitializeLinks() {
  links.linkNum = 0;
  for (std::vector<int>& row : links.linkTable) std::ranges::fill(row, 0);
}

bool IsModelSame(int paramType, int division1, int division2, bool& isApplic1, bool& isApplic2) {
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
    if (!isSame && (hasOne1 || hasOne2)) return NO;
  }
  return YES;
}

}  // namespace kestrel
