#include "sorrel/numerics/quasi_newton.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

namespace sorrel {
namespace {

double SquareSum(std::span<const double> values) {
  double sum = 0.0;
  for (const double value : values) sum += value * value;
  return sum;
}

// The largest |change| relative to |place|, which counts as at least 1.
double RelativeSize(std::span<const double> change, std::span<const double> place) {
  double largest = 0.0;
  for (std::size_t i = 0; i < change.size(); ++i) {
    largest = std::max(largest, std::abs(change[i]) / std::max(std::abs(place[i]), 1.0));
  }
  return largest;
}

// Whether the gradient is 0 for all that matters, relative to the point and the value there.
bool IsFlat(std::span<const double> gradient, std::span<const double> p, double value,
            double tolerance) {
  double largest = 0.0;
  for (std::size_t i = 0; i < p.size(); ++i) {
    largest = std::max(largest, std::abs(gradient[i]) * std::max(std::abs(p[i]), 1.0));
  }
  return largest / std::max(value, 1.0) < tolerance;
}

// One trial of a line search.
struct Step {
  double fraction;
  double value;
};

// The fraction of the step to try next, from a parabola through the start and one trial or a cubic
// through the start and two.
double NextFraction(double start, double slope, const Step& last, const Step& before) {
  double next = 0.0;
  if (last.fraction == 1.0) {
    next = -slope / (2.0 * (last.value - start - slope));
  } else {
    const double difference = last.fraction - before.fraction;
    const double rhs1 = last.value - start - last.fraction * slope;
    const double rhs2 = before.value - start - before.fraction * slope;
    const double square1 = last.fraction * last.fraction;
    const double square2 = before.fraction * before.fraction;
    const double a = (rhs1 / square1 - rhs2 / square2) / difference;
    const double b =
        (-before.fraction * rhs1 / square1 + last.fraction * rhs2 / square2) / difference;
    const double discriminant = b * b - 3.0 * a * slope;
    if (a == 0.0) {
      next = -slope / (2.0 * b);
    } else if (discriminant < 0.0) {
      next = 0.5 * last.fraction;
    } else if (b <= 0.0) {
      next = (-b + std::sqrt(discriminant)) / (3.0 * a);
    } else {
      next = -slope / (b + std::sqrt(discriminant));
    }
    next = std::min(next, 0.5 * last.fraction);
  }
  return std::max(next, 0.1 * last.fraction);
}

// Goes from `p` along `direction` until the function has fallen enough, and returns its value
// there. `p` is the old point again when it never does.
double SearchLine(std::span<double> p, double start, std::span<const double> gradient,
                  std::span<double> direction, double maxLength, const Objective& func) {
  const std::vector<double> old(p.begin(), p.end());
  const double length = std::sqrt(SquareSum(direction));
  if (length > maxLength) {
    for (double& component : direction) component *= maxLength / length;
  }
  double slope = 0.0;
  for (std::size_t i = 0; i < p.size(); ++i) slope += gradient[i] * direction[i];
  const double smallest = 1e-7 / RelativeSize(direction, old);

  Step before{0.0, 0.0};
  for (Step trial{1.0, 0.0};;) {
    for (std::size_t i = 0; i < p.size(); ++i) {
      p[i] = std::abs(old[i] + trial.fraction * direction[i]);
    }
    trial.value = func();
    if (!(trial.fraction >= smallest)) {
      std::transform(old.begin(), old.end(), p.begin(), [](double x) { return std::abs(x); });
      return trial.value;
    }
    if (trial.value <= start + 1e-4 * trial.fraction * slope) return trial.value;
    const double next = NextFraction(start, slope, trial, before);
    before = trial;
    trial.fraction = next;
  }
}

// Improves the approximation of the inverse Hessian by what the last step has shown.
void UpdateInverseHessian(std::vector<std::vector<double>>& inverse, std::span<const double> step,
                          std::span<const double> gradientChange) {
  const std::size_t n = step.size();
  std::vector<double> product(n);
  double fac = 0.0;
  double fae = 0.0;
  for (std::size_t i = 0; i < n; ++i) {
    for (std::size_t j = 0; j < n; ++j) product[i] += inverse[i][j] * gradientChange[j];
    fac += gradientChange[i] * step[i];
    fae += gradientChange[i] * product[i];
  }
  if (fac * fac <= 3e-8 * SquareSum(gradientChange) * SquareSum(step)) return;
  fac = 1.0 / fac;
  const double fad = 1.0 / fae;
  std::vector<double> u(n);
  for (std::size_t i = 0; i < n; ++i) u[i] = fac * step[i] - fad * product[i];
  for (std::size_t i = 0; i < n; ++i) {
    for (std::size_t j = 0; j < n; ++j) {
      inverse[i][j] += fac * step[i] * step[j] - fad * product[i] * product[j] + fae * u[i] * u[j];
    }
  }
}

}  // namespace

void Num_Derivative_Several_Param(std::span<double> parameters, double h, const Objective& func,
                                  std::span<double> gradient) {
  const double start = func();
  for (std::size_t i = 0; i < parameters.size(); ++i) {
    const double value = parameters[i];
    parameters[i] = value + h;
    gradient[i] = (func() - start) / h;
    parameters[i] = value;
  }
}

bool BFGS(std::span<double> p, double gtol, double step, const Objective& func) {
  constexpr int kMaxIterations = 200;
  const std::size_t n = p.size();
  std::vector<double> gradient(n);
  std::vector<double> direction(n);
  std::vector<std::vector<double>> inverse(n, std::vector<double>(n));
  double value = func();
  Num_Derivative_Several_Param(p, step, func, gradient);
  for (std::size_t i = 0; i < n; ++i) {
    inverse[i][i] = 1.0;
    direction[i] = -gradient[i];
  }
  if (IsFlat(gradient, p, value, gtol)) {
    // Where a function doesn't change at all, other searches may still find a way.
    func();
    return SquareSum(gradient) > 0.0;
  }
  const double maxLength = 100.0 * std::max(std::sqrt(SquareSum(p)), static_cast<double>(n));

  for (int iteration = 0; iteration < kMaxIterations; ++iteration) {
    const std::vector<double> old(p.begin(), p.end());
    value = SearchLine(p, value, gradient, direction, maxLength, func);
    std::vector<double> move(n);
    for (std::size_t i = 0; i < n; ++i) move[i] = p[i] - old[i];
    if (RelativeSize(move, p) < 1.2e-7) {
      func();
      return iteration > 0;
    }

    std::vector<double> gradientChange = gradient;
    Num_Derivative_Several_Param(p, step, func, gradient);
    if (IsFlat(gradient, p, value, gtol)) {
      func();
      return true;
    }
    for (std::size_t i = 0; i < n; ++i) gradientChange[i] = gradient[i] - gradientChange[i];

    UpdateInverseHessian(inverse, move, gradientChange);
    for (std::size_t i = 0; i < n; ++i) {
      direction[i] = 0.0;
      for (std::size_t j = 0; j < n; ++j) direction[i] -= inverse[i][j] * gradient[j];
    }
  }
  return false;
}

}  // namespace sorrel
