#pragma once

#include <span>

namespace sorrel {

// Inverts the n x n matrix `x` in place. False, after a message, when it is singular.
[[nodiscard]] bool Matinv(std::span<double> x, int n);

}  // namespace sorrel
