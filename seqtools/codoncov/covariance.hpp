#pragma once

#include <span>

#include "seqtools/codoncov/comparison_table.hpp"

namespace codoncov {

// The average over all comparisons, with the variance and the standard deviation of that average.
struct Estimate {
  double average = 0;
  double variance = 0;
  double deviation = 0;
};

struct Divergence {
  Estimate proportion;  // differences per site: ps or pn
  Estimate distance;    // the same after the Jukes-Cantor correction: ds or dn
};

// Works on the synonymous or the non-synonymous part. Comparisons with different numbers of codons
// count as independent.
Divergence EstimateDivergence(std::span<const Comparison> comparisons, double Split::*part);

// Names the pairs of comparisons with different numbers of codons on standard error.
void ReportUnequalPairs(std::span<const Comparison> comparisons);

}  // namespace codoncov
