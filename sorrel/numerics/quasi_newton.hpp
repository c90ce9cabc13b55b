#pragma once

#include <functional>
#include <span>

namespace sorrel {

// A function of the parameters that it reads where they live.
using Objective = std::function<double()>;

// Minimises `func` over `p` by the BFGS method. `step` is the distance of the finite differences,
// `gtol` the relative gradient that counts as 0. Every value that is tried is not negative. False
// when the search didn't get away from its start, or not to an end.
[[nodiscard]] bool BFGS(std::span<double> p, double gtol, double step, const Objective& func);

// The forward differences of `func` at `parameters`, which are as before afterwards.
void Num_Derivative_Several_Param(std::span<double> parameters, double h, const Objective& func,
                                  std::span<double> gradient);

}  // namespace sorrel
