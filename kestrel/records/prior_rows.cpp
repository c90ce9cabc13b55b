/*
 * Holds the constant tables that tie the prior options of prset to the settings: the keyword that
 * selects a form, the field that keeps its numbers, its id and the limits on the numbers. Helpers
 * turn a pointer to a member into a pair of accessors, or a limit and a message into a check, and
 * the rows are put together from these. A check reduces the numbers read so far to one value,
 * which has to lie between two limits. Checks rely on the order of a form's numbers, such as lower
 * before upper or shape before rate.
 */
#include <algorithm>
#include <limits>
#include <numeric>
#include <type_traits>

#include "kestrel/records/param_ids.hpp"
#include "kestrel/records/priors.hpp"

// What prset takes for each prior, and where it goes.
namespace kestrel {
namespace {

using Numbers = std::span<const KesFlt>;
using enum NumberCheck::Moment;
using M = ModelParams;

// The numbers of a settings field.
template <auto Field, class Settings>
auto NumbersOf(Settings& settings) {
  // A field that is one plain number becomes a span of length 1, so callers treat it like an
  // array. Either way the span is a view of the settings and must not outlive them.
  if constexpr (std::is_same_v<decltype(Field), KesFlt M::*>) {
    return std::span(&(settings.*Field), 1);
  } else {
    return std::span(settings.*Field);
  }
}
// Lambdas without captures convert to the plain function pointers of NumberField, which lets the
// rows be constants. Field is a template argument because such a lambda could not carry it as a
// value.
template <auto Field>
constexpr NumberField kAt = {
    [](const M& settings) -> Numbers { return NumbersOf<Field>(settings); },
    [](M& settings) -> std::span<KesFlt> { return NumbersOf<Field>(settings); }};

// This and the next three need at least one number, since front, back, min and max are undefined
// for an empty span.
KesFlt First(Numbers numbers) { return numbers.front(); }
KesFlt Last(Numbers numbers) { return numbers.back(); }
KesFlt Smallest(Numbers numbers) { return std::ranges::min(numbers); }
KesFlt Largest(Numbers numbers) { return std::ranges::max(numbers); }
KesFlt Sum(Numbers numbers) { return std::accumulate(numbers.begin(), numbers.end(), 0.0); }
// Needs at least two numbers. The result is positive exactly when each number is greater than the
// one before: 0.1, 1.0, 0.5 has the steps 0.9 and -0.5, so -0.5 comes back.
KesFlt SmallestStep(Numbers numbers) {
  KesFlt smallest = numbers[1] - numbers[0];
  for (std::size_t i = 2; i < numbers.size(); ++i) {
    smallest = std::min(smallest, numbers[i] - numbers[i - 1]);
  }
  return smallest;
}

// The limits of a check are themselves allowed, so "greater than 0" is written as "at least the
// smallest positive number".
constexpr KesFlt kAboveZero = std::numeric_limits<KesFlt>::denorm_min();
// Numbers just under 1 in size are half an epsilon apart, so this is the nearest one above -1;
// adding a whole epsilon would skip one.
constexpr KesFlt kAboveMinusOne = -1.0 + std::numeric_limits<KesFlt>::epsilon() / 2.0;
constexpr KesFlt kAboveTiny = kZero * (1.0 + std::numeric_limits<KesFlt>::epsilon());
constexpr KesFlt kNoLimit = std::numeric_limits<KesFlt>::max();

// While numbers are still coming in, Last is the newest one and is judged alone; once all are
// there, First is the lower bound. The comparison relies on kComplete and kStored being the last
// moments in the enum.
constexpr NumberCheck AtLeast(KesFlt limit, const char* refusal,
                              NumberCheck::Moment moment = kEachRead) {
  return {moment, moment >= kComplete ? First : Last, limit, kNoLimit, refusal};
}
// Last serves at every moment: it is the newest number during reading and the upper bound at the
// end.
constexpr NumberCheck AtMost(KesFlt limit, const char* refusal,
                             NumberCheck::Moment moment = kEachRead) {
  return {moment, Last, -kNoLimit, limit, refusal};
}
constexpr NumberCheck Within(KesFlt least, KesFlt most, const char* refusal) {
  return {kEachRead, Last, least, most, refusal};
}
constexpr NumberCheck Positive(const char* refusal, NumberCheck::Moment moment = kEachRead) {
  return AtLeast(kAboveZero, refusal, moment);
}
// Equal neighbours give a step of 0 and are refused. The check has to wait for kComplete, as
// SmallestStep reads numbers[1].
constexpr NumberCheck Rising(const char* refusal) {
  return {kComplete, SmallestStep, kAboveZero, kNoLimit, refusal};
}

constexpr NumberCheck kBounds =
    Rising("Lower value for uniform should be greater than upper value");
constexpr NumberCheck kRate = Positive("Rate of the exponential must be positive");
// Largest also looks at numbers read earlier, so the moment decides which ones count. Gamma forms
// pass kFirstRead, when only the shape is there; later, a large rate would be held to the limit of
// the shape.
constexpr NumberCheck HighestShape(NumberCheck::Moment moment = kEachRead) {
  return {moment, Largest, 0.0, kMostShape,
          "Shape of a prior cannot be greater than 10000000000.00"};
}
// The moments follow the order in the field, shape first and rate second, which StartAtMean relies
// on too: shape 2 and rate 4 start at 0.5.
constexpr NumberCheck kGammaShape = Positive("Shape of the gamma must be positive", kFirstRead);
constexpr NumberCheck kGammaRate =
    Positive("Rate (inverse scale) of the gamma must be positive", kSecondRead);
constexpr NumberCheck kHighestDirichlet =
    AtMost(10000.0, "Dirichlet parameter cannot be greater than 10000.00");
constexpr NumberCheck kLowestDirichlet =
    AtLeast(0.0001F, "Dirichlet parameter cannot be less than 0.00");
constexpr NumberCheck kHighestRate = AtMost(1000.0, "Rate value cannot be greater than 1000.00");
constexpr NumberCheck kLowestRate = AtLeast(0.0001, "Rate value cannot be less than 0.00");
// Checked on the complete pair, so Last is the upper bound: Uniform(0.5,1.2) fails by its 1.2.
constexpr NumberCheck kUpperToOne =
    AtMost(1.0, "Upper value for uniform should be less than or equal to 1.0", kComplete);
constexpr NumberCheck kLowerFromMinusOne =
    AtLeast(-1.0, "Lower value for uniform should be greater than or equal to -1.0", kComplete);

// Distributions of a single prior.
constexpr Distribution kSymmetricDirichlet = {.keyword = "Symdir",
                                              .form = "Symmetric Dirichlet(#)"};
// The numbers are mean and variance, not the shape and rate of kGamma: mean 2 and variance 4
// correspond to shape 1 and rate 0.5. LnDensity and Start are null and must not be called through
// a Prior.
constexpr Distribution kGammaByMean = {.keyword = "Gamma", .form = "Gamma Mean=# Var=#"};
constexpr Distribution kGammaOfMeans = {.keyword = "Gammamean",
                                        .form = "Gamma Mean=<char. ave.> Var=#"};

}  // namespace

// Substitution.

constexpr PriorRow kTratioPr = {
    "Tratiopr",
    &M::tratioPr,
    {{{&kBeta,
       kAt<&M::tratioBeta>,
       kTratioBeta,
       {AtMost(10000.0, "Beta parameter cannot be greater than 10000.00"),
        AtLeast(0.0001F, "Beta parameter cannot be less than 0.00")}},
      {&kFixed,
       kAt<&M::tratioFix>,
       kTratioFixed,
       {AtMost(1000.0, "Tratio cannot be greater than 1000.00", kStored)}}}}};

constexpr PriorRow kRevMatPr = {
    "Revmatpr",
    &M::revMatPr,
    {{{.distribution = &kDirichlet,
       .field = kAt<&M::revMatDir>,
       .id = kRevmatDirichlet,
       .checks = {kHighestDirichlet, kLowestDirichlet},
       .isShared = YES},
      {&kFixed, kAt<&M::revMatFix>, kRevmatFixed, {kHighestRate, kLowestRate}}}}};

// With a null keyword, PriorOf takes the first form without a search. A second form would need a
// keyword member in the settings for PriorOf to reach it.
constexpr PriorRow kRevRatePr = {
    "Revratepr",
    nullptr,
    {{{&kSymmetricDirichlet,
       kAt<&M::revMatSymDir>,
       kRevmatMixed,
       {Positive("Symmetric Dirichlet parameter must be positive"), HighestShape()}}}}};

constexpr PriorRow kAaRevMatPr = {
    "Aarevmatpr",
    &M::aaRevMatPr,
    {{{.distribution = &kDirichlet,
       .field = kAt<&M::aaRevMatDir>,
       .id = kRevmatDirichlet,
       .checks = {kHighestDirichlet, kLowestDirichlet},
       .isShared = YES},
      {&kFixed, kAt<&M::aaRevMatFix>, kRevmatFixed, {kHighestRate, kLowestRate}}}}};

// A division uses the first numbers, one for each state.
constexpr PriorRow kStateFreqPr = {"Statefreqpr",
                                   &M::stateFreqPr,
                                   {{{&kDirichlet, kAt<&M::stateFreqsDir>, kStateFreqDirichlet},
                                     {&kFixed, kAt<&M::stateFreqsFix>, kStateFreqUser}}}};

// HasEqualStandardFreqs takes a negative fixed number for infinity, so Positive also keeps a typed
// negative number from gaining that meaning.
constexpr PriorRow kSymDirPr = {
    "Symdirihyperpr",
    &M::symPiPr,
    {{{&kUniform, kAt<&M::symBetaUni>, kSymDirUniform, {kBounds}},
      {&kExponential, kAt<&M::symBetaExp>, kSymDirExponential, {kRate}},
      {&kFixed,
       kAt<&M::symBetaFix>,
       kSymDirFixed,
       {Positive("Symmetric Dirichlet parameter must be positive"), HighestShape()}}}}};

// Codon models.

constexpr PriorRow kOmegaPr = {
    "Omegapr",
    &M::omegaPr,
    {{{&kDirichlet, kAt<&M::omegaDir>, kOmegaDirichlet, {kHighestDirichlet, kLowestDirichlet}},
      {&kFixed,
       kAt<&M::omegaFix>,
       kOmegaFixed,
       {AtMost(1000.0, "Omega ratio cannot be greater than 1000.00", kStored)}}}}};

// The ids are offsets that add up over this row, kNy98Omega3Pr and kCodonCatFreqPr to one of 12
// values. Fixed here, Exponential there and Fixed category frequencies give 6 + 2 + 1 = 9; a
// changed offset can make two combinations coincide.
constexpr PriorRow kNy98Omega1Pr = {"Ny98omega1pr",
                                    &M::ny98omega1Pr,
                                    {{{&kBeta,
                                       kAt<&M::ny98omega1Beta>,
                                       0,
                                       {NumberCheck{kComplete, Smallest, kAboveZero, kNoLimit,
                                                    "Beta parameter should be greater than 0"},
                                        HighestShape(kComplete)}},
                                      {&kFixed, kAt<&M::ny98omega1Fix>, 6}}}};

constexpr PriorRow kNy98Omega3Pr = {"Ny98omega3pr",
                                    &M::ny98omega3Pr,
                                    {{{&kUniform, kAt<&M::ny98omega3Uni>, 0, {kBounds}},
                                      {&kExponential, kAt<&M::ny98omega3Exp>, 2, {kRate}},
                                      {&kFixed, kAt<&M::ny98omega3Fix>, 4}}}};

// The exponential form has no field, so PriorOf gives it an empty span; Start must not be called
// on it, since DrawExponential reads the first number. In the fixed form 0.1, 1.0, 2.0 passes with
// a smallest step of 0.9.
constexpr PriorRow kM3OmegaPr = {
    "M3omegapr",
    &M::m3omegaPr,
    {{{&kExponential},
      {&kFixed,
       kAt<&M::m3omegaFix>,
       2,
       {Rising("The three omega values must be ordered, such that omega1 < omega2 < omega3")}}}}};

// No option sets these two.
constexpr PriorRow kM10BetaPr = {"",
                                 &M::m10betaPr,
                                 {{{&kUniform, kAt<&M::m10betaUni>, 0},
                                   {&kExponential, kAt<&M::m10betaExp>, 6},
                                   {&kFixed, kAt<&M::m10betaFix>, 12}}}};
// The offsets of the row before go up by 6, since 4 + 1 is the most that this one and
// kCodonCatFreqPr add: fixed, exponential and fixed give 12 + 2 + 1 = 15.
constexpr PriorRow kM10GammaPr = {"",
                                  &M::m10gammaPr,
                                  {{{&kUniform, kAt<&M::m10gammaUni>, 0},
                                    {&kExponential, kAt<&M::m10gammaExp>, 2},
                                    {&kFixed, kAt<&M::m10gammaFix>, 4}}}};

// The sum is judged once all are there, as partial sums fall short of 1. The margin takes in
// rounded input: three times 0.3334 gives 1.0002 and passes, three times 0.33 gives 0.99 and
// fails.
constexpr PriorRow kCodonCatFreqPr = {
    "Codoncatfreqs",
    &M::codonCatFreqPr,
    {{{&kDirichlet,
       kAt<&M::codonCatDir>,
       0,
       {kHighestDirichlet, Positive("Dirichlet parameter must be positive")}},
      {&kFixed,
       kAt<&M::codonCatFreqFix>,
       1,
       {NumberCheck{kComplete, Sum, 0.999, 1.001, "Codon category frequencies must sum to 1"}}}}}};

// Rates over sites.

constexpr PriorRow kShapePr = {
    "Shapepr",
    &M::shapePr,
    {{{&kUniform,
       kAt<&M::shapeUni>,
       kShapeUniform,
       {kBounds, AtMost(200.0, "Upper value for uniform cannot be greater than 200.00", kStored),
        AtLeast(0.0001F, "Lower value for uniform cannot be less than 0.00", kStored)}},
      {&kExponential, kAt<&M::shapeExp>, kShapeExponential, {kRate}},
      {&kFixed,
       kAt<&M::shapeFix>,
       kShapeFixed,
       {AtMost(200.0, "Shape parameter cannot be greater than 200.00"),
        AtLeast(0.0001F, "Shape parameter cannot be less than 0.00")}}}}};

constexpr PriorRow kPinvarPr = {
    "Pinvarpr",
    &M::pInvarPr,
    {{{&kUniform, kAt<&M::pInvarUni>, kPinvarUniform, {kBounds, kUpperToOne}},
      {&kFixed,
       kAt<&M::pInvarFix>,
       kPinvarFixed,
       {AtMost(1.0, "Value for Pinvar should be in the interval (0, 1)")}}}}};

constexpr PriorRow kRateCorrPr = {
    "Ratecorrpr",
    &M::rateCorrPr,
    {{{&kUniform,
       kAt<&M::rateCorrUni>,
       kCorrelationUniform,
       {kBounds, kUpperToOne, kLowerFromMinusOne}},
      {&kFixed,
       kAt<&M::rateCorrFix>,
       kCorrelationFixed,
       {Within(kAboveMinusOne, 1.0, "Value for Ratecorrpr should be in the interval (-1, +1)")}}}}};

constexpr PriorRow kCovSwitchPr = {
    "Covswitchpr",
    &M::covSwitchPr,
    {{{&kUniform, kAt<&M::covSwitchUni>, kSwitchUniform, {kBounds}},
      {&kExponential, kAt<&M::covSwitchExp>, kSwitchExponential, {kRate}},
      {.distribution = &kFixed,
       .field = kAt<&M::covSwitchFix>,
       .id = kSwitchFixed,
       .checks = {Positive("Rate from off to on must be positive", kFirstRead)},
       .decimals = 4}}}};

// Continuous characters.

constexpr PriorRow kBrownCorrPr = {
    "Browncorrpr",
    &M::brownCorrPr,
    {{{&kUniform, kAt<&M::brownCorrUni>, 0, {kBounds, kUpperToOne, kLowerFromMinusOne}},
      {&kFixed,
       kAt<&M::brownCorrFix>,
       0,
       {Within(-1.0, 1.0, "Value for Browncorrpr should be in the interval (-1, +1)")}}}}};

constexpr PriorRow kBrownScalePr = {
    "Brownscalepr",
    &M::brownScalePr,
    {{{&kUniform, kAt<&M::brownScaleUni>, 0, {kBounds}},
      {&kGammaByMean,
       kAt<&M::brownScaleGamma>,
       0,
       {Positive("Mean of the gamma must be positive", kFirstRead),
        Positive("Variance of the gamma must be positive", kSecondRead)}},
      {&kGammaOfMeans,
       kAt<&M::brownScaleGammaMean>,
       0,
       {Positive("Variance of the gamma must be positive")}},
      {&kFixed, kAt<&M::brownScaleFix>, 0}}}};

// Trees.

constexpr PriorRow kUnconstrainedPr = {
    "Unconstrained",
    &M::unconstrainedPr,
    {{{&kUniform,
       kAt<&M::brlensUni>,
       kBrlensUniform,
       {NumberCheck{kComplete, First, 0.0, 1e-6, "Lower value for uniform must equal 0.0"},
        kBounds}},
      {&kExponential, kAt<&M::brlensExp>, kBrlensExponential, {kRate}}}}};

// The ids are all 0, so a form has to be recognised by its distribution, as Prior::Is does.
constexpr PriorRow kTreeAgePr = {
    "Treeagepr",
    &M::treeAgePr,
    {{{&kExponential, kAt<&M::treeAgeExp>, 0, {kRate}},
      {&kGamma, kAt<&M::treeAgeGamma>, 0, {kGammaShape, kGammaRate, HighestShape(kFirstRead)}},
      {&kFixed, kAt<&M::treeAgeFix>, 0, {Positive("Fixed tree age must be positive")}}}}};

// A fixed rate has to exceed kZero, not just 0, so positive numbers up to kZero are refused as
// well.
constexpr PriorRow kSpeciationPr = {
    "Speciationpr",
    &M::speciationPr,
    {{{&kUniform, kAt<&M::speciationUni>, kSpeciationUniform, {kBounds}},
      {&kExponential, kAt<&M::speciationExp>, kSpeciationExponential, {kRate}},
      {&kFixed,
       kAt<&M::speciationFix>,
       kSpeciationFixed,
       {AtLeast(kAboveTiny, "Speciation rate cannot be fixed to 0.0")}}}}};

constexpr PriorRow kExtinctionPr = {
    "Extinctionpr",
    &M::extinctionPr,
    {{{&kBeta,
       kAt<&M::extinctionBeta>,
       kExtinctionBeta,
       {Positive("Beta parameter must be positive"), HighestShape()}},
      {&kFixed,
       kAt<&M::extinctionFix>,
       kExtinctionFixed,
       {AtMost(1.0, "Relative extinction rate must be in the range [0,1]")}}}}};

// The five forms fill the array, so a sixth needs a larger one. The lognormal checks just its
// second number: the first is a logarithm, as StartAtMedian shows, and may be negative. For the
// uniform, a positive lower bound and rising bounds make the upper one positive too.
constexpr PriorRow kPopSizePr = {
    "Popsizepr",
    &M::popSizePr,
    {{{&kLognormal,
       kAt<&M::popSizeLognormal>,
       kPopSizeLognormal,
       {Positive("Standard deviation of Lognormal must be a positive number", kSecondRead)}},
      {&kGamma,
       kAt<&M::popSizeGamma>,
       kPopSizeGamma,
       {Positive("Shape (alpha) of Gamma must be a positive number", kFirstRead),
        Positive("Rate (beta) of Gamma must be a positive number", kSecondRead),
        HighestShape(kFirstRead)}},
      {&kUniform,
       kAt<&M::popSizeUni>,
       kPopSizeUniform,
       {Positive("Lower value for Uniform must be a positive number", kFirstRead),
        Rising("Lower value for Uniform should be greater than upper value")}},
      {&kTruncatedNormal,
       kAt<&M::popSizeNormal>,
       kPopSizeNormal,
       {Positive("Mean of Truncated Normal must be a positive number", kFirstRead),
        Positive("Standard deviation of Truncated Normal must be a positive number", kSecondRead)}},
      {&kFixed,
       kAt<&M::popSizeFix>,
       kPopSizeFixed,
       {AtLeast(kAboveTiny, "Popsizepr cannot be fixed to 0.0")}}}}};

// A '-' before the exponential's number is ignored, so -5 is read as the rate 5, whereas the
// uniform and fixed forms keep the sign.
constexpr PriorRow kGrowthPr = {
    "Growthpr",
    &M::growthPr,
    {{{&kUniform, kAt<&M::growthUni>, kGrowthUniform, {kBounds}},
      {.distribution = &kExponential,
       .field = kAt<&M::growthExp>,
       .id = kGrowthExponential,
       .checks = {kRate},
       .isMagnitude = YES},
      {&kFixed, kAt<&M::growthFix>, kGrowthFixed},
      {&kNormal,
       kAt<&M::growthNorm>,
       kGrowthNormal,
       {Positive("Variance for normal distribution should be greater than zero", kSecondRead)}}}}};

// Clocks.

constexpr PriorRow kClockRatePr = {
    "Clockratepr",
    &M::clockRatePr,
    {{{&kFixed,
       kAt<&M::clockRateFix>,
       kClockRateFixed,
       {Positive("Fixed clock rate must be positive")},
       6},
      {&kNormal,
       kAt<&M::clockRateNormal>,
       kClockRateNormal,
       {Positive("Mean of the normal must be positive", kFirstRead),
        Positive("Standard deviation of the normal must be positive", kSecondRead)},
       6},
      {&kLognormal,
       kAt<&M::clockRateLognormal>,
       kClockRateLognormal,
       {Positive("Standard deviation of the lognormal must be positive", kSecondRead)},
       6},
      {&kExponential, kAt<&M::clockRateExp>, kClockRateExponential, {kRate}, 6},
      {&kGamma,
       kAt<&M::clockRateGamma>,
       kClockRateGamma,
       {kGammaShape, kGammaRate, HighestShape(kFirstRead)},
       6}}}};

constexpr PriorRow kCppRatePr = {
    "Cppratepr",
    &M::cppRatePr,
    {{{&kFixed,
       kAt<&M::cppRateFix>,
       kCppRateFixed,
       {Within(1e-5F, 100.0, "CPP rate must be in the range 0.000010 - 100.000000")}},
      {&kExponential, kAt<&M::cppRateExp>, kCppRateExponential, {kRate}}}}};

// The message shows 1e25F in full: the nearest float lies below 1e25. The row has one form but
// also a keyword member, so PriorOf looks the form up by keyword, unlike for kRevRatePr.
constexpr PriorRow kCppMultDevPr = {
    "Cppmultdevpr",
    &M::cppMultDevPr,
    {{{&kFixed,
       kAt<&M::cppMultDevFix>,
       kCppMultDevFixed,
       {Within(1e-25F, 1e25F,
               "The log standard deviation of rate multipliers must be in the range "
               "0.000000 - 9999999562023526247432192.000000")}}}}};

// Keywords keeps the order of the forms and gives "Fixed/Exponential/Uniform" here for '/'.
constexpr PriorRow kTk02VarPr = {
    "TK02varpr",
    &M::tk02varPr,
    {{{&kFixed,
       kAt<&M::tk02varFix>,
       kTk02VarFixed,
       {Within(1e-5F, 100000.0, "Ratevar (nu) must be in the range 0.000010 - 100000.000000")}},
      {&kExponential, kAt<&M::tk02varExp>, kTk02VarExponential, {kRate}},
      {&kUniform, kAt<&M::tk02varUni>, kTk02VarUniform, {kBounds}}}}};

constexpr PriorRow kIgrVarPr = {
    "Igrvarpr",
    &M::igrvarPr,
    {{{&kFixed,
       kAt<&M::igrvarFix>,
       kIgrVarFixed,
       {Within(1e-5F, 100000.0, "Igrvar must be in the range 0.000010 - 100000.000000")}},
      {&kExponential, kAt<&M::igrvarExp>, kIgrVarExponential, {kRate}},
      {&kUniform, kAt<&M::igrvarUni>, kIgrVarUniform, {kBounds}}}}};

}  // namespace kestrel
