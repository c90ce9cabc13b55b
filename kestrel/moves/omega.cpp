#include "kestrel/moves/omega.hpp"

#include <algorithm>
#include <span>

#include "kestrel/model/parameter_types.hpp"
#include "kestrel/moves/value_steps.hpp"
#include "kestrel/numerics/special_functions.hpp"

namespace kestrel {
namespace {

constexpr Range kOmegas = {0.01F, 1000.0};
constexpr Range kShapes = {0.05, 100.0};

// What M10 keeps behind its classes: two frequencies and their Dirichlet parameters, the shapes of
// the beta distribution and those of the gamma distribution.
std::span<KesFlt> DistributionsOfM10(const ParamRow& row) {
  return row.subValues.subspan(row.values.size());
}

void MultiplyShape(std::span<KesFlt> shapes, bool isUniform, const std::array<KesFlt, 2>& bounds,
                   Try& attempt) {
  KesFlt& shape = shapes[RandomIndex(2, attempt.seed)];
  MultiplyValue(shape, isUniform ? Within(kShapes, bounds) : kShapes, attempt);
}

}  // namespace

void Move_Omega(Try& attempt) {
  SlideValue(attempt.now.Change(attempt.param).values[0], kOmegas, attempt);
}

void Move_Omega_M(Try& attempt) {
  MultiplyValue(attempt.now.Change(attempt.param).values[0], kOmegas, attempt);
}

void Move_OmegaPur(Try& attempt) {
  const std::span<KesFlt> omegas = attempt.now.Change(attempt.param).values;
  SlideValue(omegas[0], {0.0, omegas[1]}, attempt);
}

void Move_OmegaPos(Try& attempt) {
  const std::span<KesFlt> omegas = attempt.now.Change(attempt.param).values;
  const ModelParams& settings = SettingsOf(attempt.param);
  const Range limits = {omegas[1], kOmegas.max};
  const bool isUniform = settings.ny98omega3Pr == "Uniform";
  SlideValue(omegas[2], isUniform ? Within(limits, settings.ny98omega3Uni) : limits, attempt);
}

// The three stay in order.
void Move_OmegaM3(Try& attempt) {
  const std::span<KesFlt> omegas = attempt.now.Change(attempt.param).values;
  const int picked = RandomIndex(3, attempt.seed);
  const KesFlt min = picked == 0 ? 0.0 : omegas[picked - 1];
  const KesFlt max = picked == 2 ? 1e6 : omegas[picked + 1];
  SlideValue(omegas[picked], {min, max}, attempt);
}

void Move_OmegaCat(Try& attempt) {
  const ParamRow row = attempt.now.Change(attempt.param);
  const bool isM10 = attempt.param.paramId >= kOmegaM10;
  DrawShares(isM10 ? DistributionsOfM10(row).first(2) : row.subValues.first(3), attempt.tuning[0],
             1e-4, attempt);
}

void Move_OmegaBeta_M(Try& attempt) {
  const ModelParams& settings = SettingsOf(attempt.param);
  const std::span<KesFlt> shapes =
      DistributionsOfM10(attempt.now.Change(attempt.param)).subspan(4, 2);
  MultiplyShape(shapes, settings.m10betaPr == "Uniform", settings.m10betaUni, attempt);
}

void Move_OmegaGamma_M(Try& attempt) {
  const ModelParams& settings = SettingsOf(attempt.param);
  const std::span<KesFlt> shapes =
      DistributionsOfM10(attempt.now.Change(attempt.param)).subspan(6, 2);
  MultiplyShape(shapes, settings.m10gammaPr == "Uniform", settings.m10gammaUni, attempt);
  if (QuantileGamma(0.95, shapes[0], shapes[1]) > 100.0) attempt.abortMove = YES;
}

}  // namespace kestrel
