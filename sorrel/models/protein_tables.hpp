#pragma once

#include <span>

#include "sorrel/records/settings.hpp"

namespace sorrel {

// A published model of amino-acid replacement.
struct Protein_Table {
  std::span<const double, 190> exchangeabilities;  // below the diagonal, row by row
  std::span<const double, 20> frequencies;
};

// The table of a built-in amino-acid model.
Protein_Table ProteinTable(Model_Code code);

}  // namespace sorrel
