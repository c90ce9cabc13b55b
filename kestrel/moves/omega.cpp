/*
 * Proposes new omegas, class frequencies and distribution shapes for codon models. Each move takes
 * the parameter's row from attempt.now.Change, picks the value to alter and hands it to a shared
 * step together with its limits. Where omegas are ordered, the neighbouring values serve as
 * limits, so a proposal cannot swap classes.
 */
#include "kestrel/moves/omega.hpp"

#include <span>

#include "kestrel/model/parameter_types.hpp"
#include "kestrel/moves/value_steps.hpp"
#include "kestrel/numerics/special_functions.hpp"
#include "kestrel/records/m10_sub_values.hpp"

namespace kestrel {
namespace {

// The suffix makes this the float nearest to 0.01, so dropping it can shift the limit slightly.
constexpr Range kOmegas = {0.01F, 1000.0};
constexpr Range kShapes = {0.05, 100.0};

void MultiplyShape(std::span<KesFlt> shapes, const Prior& prior, Try& attempt) {
  MultiplyValue(shapes[RandomIndex(2, attempt.seed)], Within(kShapes, prior), attempt);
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
  const Prior prior = PriorOf(SettingsOf(attempt.param), kNy98Omega3Pr);
  // The lower limit is the middle omega, as it is the upper one in Move_OmegaPur; together they
  // keep the three in order.
  SlideValue(omegas[2], Within({omegas[1], kOmegas.max}, prior), attempt);
}

// The three stay in order.
void Move_OmegaM3(Try& attempt) {
  const std::span<KesFlt> omegas = attempt.now.Change(attempt.param).values;
  const int picked = RandomIndex(3, attempt.seed);
  // With omegas 0.1, 1.0 and 3.0, the middle one may move between 0.1 and 3.0, the first between 0
  // and 1.0, and the last between 1.0 and 1e6.
  const KesFlt min = picked == 0 ? 0.0 : omegas[picked - 1];
  const KesFlt max = picked == 2 ? 1e6 : omegas[picked + 1];
  SlideValue(omegas[picked], {min, max}, attempt);
}

void Move_OmegaCat(Try& attempt) {
  const ParamRow row = attempt.now.Change(attempt.param);
  // Relies on the order of the ids: each id from kOmegaM10 upwards is read with the M10 layout,
  // the others as three leading frequencies.
  const bool isM10 = attempt.param.paramId >= kOmegaM10;
  DrawShares(isM10 ? M10SubValues(row.subValues).freqs : row.subValues.first(3), attempt.tuning[0],
             1e-4, attempt);
}

void Move_OmegaBeta_M(Try& attempt) {
  const std::span<KesFlt> shapes =
      M10SubValues(attempt.now.Change(attempt.param).subValues).betaShapes;
  MultiplyShape(shapes, PriorOf(SettingsOf(attempt.param), kM10BetaPr), attempt);
}

void Move_OmegaGamma_M(Try& attempt) {
  const std::span<KesFlt> shapes =
      M10SubValues(attempt.now.Change(attempt.param).subValues).gammaShapes;
  MultiplyShape(shapes, PriorOf(SettingsOf(attempt.param), kM10GammaPr), attempt);
  // The quantile depends on both shapes, so the range of a single shape cannot express this limit
  // and it is tested after the change.
  if (QuantileGamma(0.95, shapes[0], shapes[1]) > 100.0) attempt.abortMove = YES;
}

}  // namespace kestrel
