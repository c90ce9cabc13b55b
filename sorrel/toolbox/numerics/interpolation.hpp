#pragma once

#include <functional>
#include <span>

namespace sorrel {

// A function of the parameters that it reads where they live.
using Objective = std::function<double()>;

struct Estimate {
  double value;
  double error;
};

// The value at x of the polynomial through the points (xa, ya). The run ends when two of them have
// the same place.
Estimate Polint(std::span<const double> xa, std::span<const double> ya, double x);

// The derivative of `objective`, whose value is f0 now, with respect to `parameter`, which is as
// before afterwards. It takes differences from the step h downwards and extrapolates them to 0;
// without `precise` it is the difference over h, and there is no error.
Estimate Num_Derivatives_One_Param(const Objective& objective, double f0, double& parameter,
                                   double h, bool precise);

// The forward differences of `func` at `parameters`, which are as before afterwards.
void Num_Derivative_Several_Param(std::span<double> parameters, double h, const Objective& func,
                                  std::span<double> gradient);

}  // namespace sorrel
