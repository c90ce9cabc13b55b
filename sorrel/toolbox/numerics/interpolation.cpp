/*
 * Extrapolates with polynomials, for values between or beyond points and for slopes at a step of
 * 0. The slope functions change a parameter where it lives, call the objective and put the old
 * value back, so the objective has to read the parameters through the same storage. The gradient
 * takes the single-parameter function in its rough form for one entry after another.
 */
#include "sorrel/toolbox/numerics/interpolation.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "sorrel/base/console.hpp"

namespace sorrel {

Estimate Polint(std::span<const double> xa, std::span<const double> ya, double x) {
  const int n = static_cast<int>(xa.size());
  int nearest = 0;
  for (int i = 1; i < n; ++i) {
    if (std::abs(x - xa[i]) < std::abs(x - xa[nearest])) nearest = i;
  }
  // What the polynomials through one more point add, from below and from above.
  std::vector<double> c(ya.begin(), ya.end());
  std::vector<double> d = c;
  Estimate result{ya[nearest], 0.0};
  int left = nearest;  // points before the nearest one that are still to come
  for (int m = 1; m < n; ++m) {
    // After round m, c[i] and d[i] belong to the polynomial through points i to i + m. Going
    // upwards, c[i + 1] is still the value of the round before.
    for (int i = 0; i + m < n; ++i) {
      const double gap = xa[i] - xa[i + m];
      if (gap == 0.0) Exit("\n. Error in routine POLINT.\n");
      const double share = (c[i + 1] - d[i]) / gap;
      d[i] = (xa[i + m] - x) * share;
      c[i] = (xa[i] - x) * share;
    }
    // The path stays near the middle of the points left. With n = 4 and the nearest point last,
    // left is 3 and the corrections are d[2], d[1], d[0]; with the nearest first, c[0] is taken
    // three times. At left = 0 the test always holds, so the index can't go below 0.
    result.error = 2 * left < n - m ? c[left] : d[--left];
    result.value += result.error;
  }
  return result;
}

Estimate Num_Derivatives_One_Param(const Objective& objective, double f0, double& parameter,
                                   double h, bool precise) {
  constexpr int kSteps = 10;
  constexpr double kShrink = 1.4;
  if (h == 0.0) Warn_And_Exit("\n. h must be nonzero in Dfridr.");
  const double start = parameter;
  const auto difference = [&](double step) {
    parameter = start + step;
    const double slope = (objective() - f0) / step;
    // Assigning the saved value restores the parameter exactly, where subtracting the step could
    // leave a rounding error.
    parameter = start;
    return slope;
  };
  if (!precise) return {difference(h), 0.0};

  std::array<std::array<double, kSteps>, kSteps> table{};
  Estimate best{0.0, 1e30};
  table[0][0] = difference(h);
  for (int i = 1; i < kSteps; ++i) {
    h /= kShrink;
    table[0][i] = difference(h);
    double factor = kShrink;  // column j takes away the error that goes with h^j
    for (int j = 1; j <= i; ++j) {
      // With an error of c * h, steps of 0.14 and 0.1 give s + 0.14c and s + 0.1c; (1.4 * (s +
      // 0.1c) - (s + 0.14c)) / 0.4 is s.
      table[j][i] = (table[j - 1][i] * factor - table[j - 1][i - 1]) / (factor - 1.0);
      factor *= kShrink;
      // The error is the larger distance to the two entries that this one is made from.
      const double error = std::max(std::abs(table[j][i] - table[j - 1][i]),
                                    std::abs(table[j][i] - table[j - 1][i - 1]));
      if (error <= best.error) best = {table[j][i], error};
    }
    // Once the diagonal moves by twice the best error or more, smaller steps are not tried.
    if (std::abs(table[i][i] - table[i - 1][i - 1]) >= 2.0 * best.error) break;
  }
  return best;
}

void Num_Derivative_Several_Param(std::span<double> parameters, double h, const Objective& func,
                                  std::span<double> gradient) {
  // One base value serves for all parameters, because each is restored before the next one moves.
  const double start = func();
  for (std::size_t i = 0; i < parameters.size(); ++i) {
    gradient[i] = Num_Derivatives_One_Param(func, start, parameters[i], h, false).value;
  }
}

}  // namespace sorrel
