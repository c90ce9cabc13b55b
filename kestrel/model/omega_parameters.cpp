#include <algorithm>
#include <numeric>

#include "common/format.hpp"
#include "kestrel/model/parameter_types.hpp"

// The ratio of nonsynonymous and synonymous rates. Models with classes of sites keep the
// frequencies of the classes and their Dirichlet parameters in the sub-values. Under M10 the
// classes of two distributions of omegas come first there, then the frequencies of the
// distributions, their Dirichlet parameters, and the shapes of the beta and of the gamma
// distribution.
namespace kestrel {
namespace {

void DefineClasses(Param& param, int numClasses, const std::vector<std::string>& columns) {
  param.nValues = numClasses;
  param.nSubValues = 2 * numClasses;
  param.paramHeader = columns;
}

void DefineM10(Param& param) {
  const ModelParams& settings = SettingsOf(param);
  param.nValues = settings.numM10BetaCats + settings.numM10GammaCats;
  param.nSubValues = param.nValues + 8;
  for (int i = 1; i <= param.nValues; ++i) {
    param.paramHeader.push_back(common::Format("omega(%d)", i));
  }
  param.paramHeader.insert(param.paramHeader.end(), {"beta(alpha)", "beta(beta)", "gamma(alpha)",
                                                     "gamma(beta)", "pi(1)", "pi(2)"});
}

void DefineOmega(Param& param) {
  const ModelParams& settings = SettingsOf(param);
  if (settings.omegaVar == "Equal") {
    param.nValues = 1;
    param.paramHeader = {"omega"};
    SetPrior(param, settings.omegaPr, {{"Dirichlet", kOmegaDirichlet}}, kOmegaFixed);
    return;
  }
  int firstId = kOmegaM10;
  int combination = 0;  // of the forms of the priors of the omegas
  int allFixed = 8;
  if (settings.omegaVar == "Ny98") {
    firstId = kOmegaNy98;
    combination = 3 * FormOf(settings.ny98omega1Pr, {"Beta", "Fixed"}) +
                  FormOf(settings.ny98omega3Pr, {"Uniform", "Exponential", "Fixed"});
    allFixed = 5;
    DefineClasses(param, 3, {"omega(-)", "omega(N)", "omega(+)", "pi(-)", "pi(N)", "pi(+)"});
  } else if (settings.omegaVar == "M3") {
    firstId = kOmegaM3;
    combination = FormOf(settings.m3omegaPr, {"Exponential", "Fixed"});
    allFixed = 1;
    DefineClasses(param, 3, {"omega(1)", "omega(2)", "omega(3)", "pi(1)", "pi(2)", "pi(3)"});
  } else {
    combination = 3 * FormOf(settings.m10betaPr, {"Uniform", "Exponential", "Fixed"}) +
                  FormOf(settings.m10gammaPr, {"Uniform", "Exponential", "Fixed"});
    DefineM10(param);
  }
  const int fixedFreqs = FormOf(settings.codonCatFreqPr, {"Dirichlet", "Fixed"});
  param.paramId = firstId + 2 * combination + fixedFreqs;
  param.printParam = combination != allFixed || fixedFreqs == 0;
}

// M10 takes the first two numbers that the user gave for three classes.
void StartFreqs(const ModelParams& settings, std::span<KesFlt> freqs, std::span<KesFlt> dirichlet,
                Seed& seed) {
  if (settings.codonCatFreqPr == "Dirichlet") {
    std::copy_n(settings.codonCatDir.begin(), dirichlet.size(), dirichlet.begin());
    DirichletRandomVariable(dirichlet, freqs, seed);
    return;
  }
  std::ranges::fill(dirichlet, 0.0);
  std::copy_n(settings.codonCatFreqFix.begin(), freqs.size(), freqs.begin());
  const KesFlt sum = std::accumulate(freqs.begin(), freqs.end(), KesFlt{0.0});
  for (KesFlt& freq : freqs)
    freq = sum > 0.0 ? freq / sum : 1.0 / static_cast<KesFlt>(freqs.size());
}

void StartNy98(const ModelParams& settings, std::span<KesFlt> omegas, Seed& seed) {
  omegas[0] = settings.ny98omega1Pr == "Fixed" ? settings.ny98omega1Fix : RandomNumber(seed);
  omegas[1] = 1.0;
  omegas[2] = settings.ny98omega3Fix;
  if (settings.ny98omega3Pr == "Uniform") omegas[2] = DrawUniform(settings.ny98omega3Uni, seed);
  if (settings.ny98omega3Pr == "Exponential") {
    omegas[2] = 1.0 + DrawExponential(settings.ny98omega3Exp, seed);
  }
}

Status StartOmega(const Param& param, const ParamRow& row, Seed& seed) {
  const ModelParams& settings = SettingsOf(param);
  if (settings.omegaVar == "Equal") {
    row.values[0] = param.paramId == kOmegaFixed ? settings.omegaFix : 1.0;
    return NO_ERROR;
  }
  if (settings.omegaVar == "M10") {
    const std::span<KesFlt> rest = row.subValues.subspan(row.values.size());
    const std::array<KesFlt, 2> ones = {1.0, 1.0};
    const auto& beta = settings.m10betaPr == "Fixed" ? settings.m10betaFix : ones;
    const auto& gamma = settings.m10gammaPr == "Fixed" ? settings.m10gammaFix : ones;
    StartFreqs(settings, rest.first(2), rest.subspan(2, 2), seed);
    std::ranges::copy(beta, rest.begin() + 4);
    std::ranges::copy(gamma, rest.begin() + 6);
    return NO_ERROR;  // the omegas follow from the shapes
  }
  if (settings.omegaVar == "Ny98") {
    StartNy98(settings, row.values, seed);
  } else {
    const std::array<KesFlt, 3> spread = {0.1, 1.0, 3.0};
    std::ranges::copy(settings.m3omegaPr == "Fixed" ? settings.m3omegaFix : spread,
                      row.values.begin());
  }
  StartFreqs(settings, row.subValues.first(3), row.subValues.subspan(3, 3), seed);
  return NO_ERROR;
}

}  // namespace

const ParamDefinition omegaParam = {
    "Omega", "Positive selection (omega) model", 0.0, kInfinity, DefineOmega, StartOmega};

}  // namespace kestrel
