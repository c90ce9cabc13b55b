#pragma once

#include <span>

#include "sorrel/records/settings.hpp"

namespace sorrel {

// Fills in the published exchangeabilities (20 x 20 and symmetric; the diagonal stays) and
// frequencies of a built-in amino-acid model.
void Init_Qmat(Model_Code code, std::span<double> exchangeabilities, std::span<double> pi);

}  // namespace sorrel
