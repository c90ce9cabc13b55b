#pragma once

#include <vector>

namespace common {

using Matrix = std::vector<std::vector<double>>;

// exp(q t) as a power series, without any of the programs' own numerics.
Matrix TextbookExponential(Matrix q, double t);

}  // namespace common
