/*
 * Defines the omega parameter and gives it starting values under the Equal, Ny98, M3 and M10
 * settings of omegaVar. DefineOmega sets the numbers of values and sub-values, the headers and an
 * id; StartOmega then fills a row laid out that way, so the two must agree on the layout. Both
 * read the priors from SettingsOf(param), and omegaParam hands them to the code that works with
 * parameters.
 */
#include <algorithm>
#include <numeric>

#include "common/format.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/records/m10_sub_values.hpp"

// The ratio of nonsynonymous and synonymous rates. Models with classes of sites keep the
// frequencies of the classes and their Dirichlet parameters in the sub-values, M10 what
// M10SubValues lists.
namespace kestrel {
namespace {

void DefineClasses(Param& param, const std::vector<std::string>& columns) {
  constexpr int kClasses = 3;
  param.nValues = kClasses;
  // Three frequencies, then their three Dirichlet parameters, the order in which StartOmega splits
  // the row.
  param.nSubValues = 2 * kClasses;
  param.paramHeader = columns;
}

void DefineM10(Param& param) {
  const ModelParams& settings = SettingsOf(param);
  // With 2 beta and 3 gamma categories there are 5 values, headed omega(1) to omega(5).
  param.nValues = settings.numM10BetaCats + settings.numM10GammaCats;
  param.nSubValues = param.nValues + M10SubValues<KesFlt>::kBehindClasses;
  for (int i = 1; i <= param.nValues; ++i) {
    param.paramHeader.push_back(common::Format("omega(%d)", i));
  }
  param.paramHeader.insert(param.paramHeader.end(), {"beta(alpha)", "beta(beta)", "gamma(alpha)",
                                                     "gamma(beta)", "pi(1)", "pi(2)"});
}

void DefineOmega(Param& param) {
  const ModelParams& settings = SettingsOf(param);
  if (settings.omegaVar == "Equal") return DefineValue(param);
  if (settings.omegaVar == "Ny98") {
    param.paramId = kOmegaNy98;
    DefineClasses(param, {"omega(-)", "omega(N)", "omega(+)", "pi(-)", "pi(N)", "pi(+)"});
  } else if (settings.omegaVar == "M3") {
    param.paramId = kOmegaM3;
    DefineClasses(param, {"omega(1)", "omega(2)", "omega(3)", "pi(1)", "pi(2)", "pi(3)"});
  } else {
    param.paramId = kOmegaM10;
    DefineM10(param);
  }
  for (const PriorRow* row : PriorRowsOf(param)) {
    const Prior prior = PriorOf(settings, *row);
    // The ids of the prior forms are added to that of the model, so the sum depends on which forms
    // were chosen. One prior that isn't fixed is enough to set printParam.
    param.paramId += prior.form->id;
    param.printParam = param.printParam || !prior.Is(kFixed);
  }
}

// M10 takes the first two numbers that the user gave for three classes.
void StartFreqs(const ModelParams& settings, std::span<KesFlt> freqs, std::span<KesFlt> dirichlet,
                Seed& seed) {
  const Prior prior = PriorOf(settings, kCodonCatFreqPr);
  if (!prior.Is(kFixed)) {
    std::copy_n(prior.numbers.begin(), dirichlet.size(), dirichlet.begin());
    DirichletRandomVariable(dirichlet, freqs, seed);
    return;
  }
  std::ranges::fill(dirichlet, 0.0);
  std::copy_n(prior.numbers.begin(), freqs.size(), freqs.begin());
  const KesFlt sum = std::accumulate(freqs.begin(), freqs.end(), KesFlt{0.0});
  // The user's numbers needn't add up to 1: 1, 1, 2 become 0.25, 0.25, 0.5. When they add up to 0,
  // equal shares avoid a division by zero.
  for (KesFlt& freq : freqs)
    freq = sum > 0.0 ? freq / sum : 1.0 / static_cast<KesFlt>(freqs.size());
}

void StartNy98(const ModelParams& settings, std::span<KesFlt> omegas, Seed& seed) {
  const Prior negative = PriorOf(settings, kNy98Omega1Pr);
  const Prior positive = PriorOf(settings, kNy98Omega3Pr);
  // A prior that isn't fixed isn't drawn from; a plain random number does for a start.
  omegas[0] = negative.Is(kFixed) ? negative.Start(seed) : RandomNumber(seed);
  omegas[1] = 1.0;
  // The exponential prior is on the excess over 1, so a draw of 0.7 starts the class at 1.7, above
  // the neutral 1.
  omegas[2] = positive.Start(seed) + (positive.Is(kExponential) ? 1.0 : 0.0);
}

void CopyFixed(const Prior& prior, std::span<const KesFlt> otherwise, std::span<KesFlt> values) {
  // The target must have room for as many numbers as the chosen source holds.
  std::ranges::copy(prior.Is(kFixed) ? prior.numbers : otherwise, values.begin());
}

Status StartOmega(const Param& param, const ParamRow& row, Seed& seed) {
  const ModelParams& settings = SettingsOf(param);
  if (settings.omegaVar == "Equal") return StartNear(param, row, seed);
  if (settings.omegaVar == "M10") {
    const M10SubValues m10(row.subValues);
    StartFreqs(settings, m10.freqs, m10.dirichlet, seed);
    CopyFixed(PriorOf(settings, kM10BetaPr), std::array{1.0, 1.0}, m10.betaShapes);
    CopyFixed(PriorOf(settings, kM10GammaPr), std::array{1.0, 1.0}, m10.gammaShapes);
    return NO_ERROR;  // the omegas follow from the shapes
  }
  if (settings.omegaVar == "Ny98") {
    StartNy98(settings, row.values, seed);
  } else {
    CopyFixed(PriorOf(settings, kM3OmegaPr), std::array{0.1, 1.0, 3.0}, row.values);
  }
  // Shared by Ny98 and M3; M10 has returned by now, since M10SubValues lays out its sub-values.
  StartFreqs(settings, row.subValues.first(3), row.subValues.subspan(3, 3), seed);
  return NO_ERROR;
}

}  // namespace

const ParamDefinition omegaParam = {"Omega",     "Positive selection (omega) model",
                                    0.0,         kInfinity,
                                    DefineOmega, StartOmega,
                                    &kOmegaPr,   "omega",
                                    1.0};

}  // namespace kestrel
