#include "seqtools/codoncov/covariance.hpp"

#include <cmath>
#include <cstdio>
#include <map>

namespace codoncov {
namespace {

// For each place in the sequences, the sums over comparisons of what its codon adds to the
// deviation.
struct PlaceSums {
  double proportion = 0;
  double distance = 0;
};

double Total(const Comparison& comparison, Split CodonPair::*what, double Split::*part) {
  double total = 0;
  for (const CodonPair& codon : comparison.codons) total += codon.*what.*part;
  return total;
}

void FinishEstimate(double count, Estimate& estimate) {
  estimate.average /= count;
  estimate.deviation = std::sqrt(estimate.variance) / count;
  estimate.variance /= count * count;
}

}  // namespace

Divergence EstimateDivergence(std::span<const Comparison> comparisons, double Split::*part) {
  Divergence result;
  std::map<std::size_t, std::vector<PlaceSums>> sumsByLength;
  for (const Comparison& comparison : comparisons) {
    const double sites = Total(comparison, &CodonPair::potential, part);
    const double proportion = Total(comparison, &CodonPair::difference, part) / sites;
    const double unsaturated = 1 - 4 * proportion / 3;
    result.proportion.average += proportion;
    result.distance.average += -0.75 * std::log(unsaturated);

    std::vector<PlaceSums>& sums = sumsByLength[comparison.codons.size()];
    sums.resize(comparison.codons.size());
    for (std::size_t i = 0; i < sums.size(); ++i) {
      const CodonPair& codon = comparison.codons[i];
      const double residual = codon.difference.*part - codon.potential.*part * proportion;
      if (residual == 0) continue;  // adds nothing, even to an infinite distance
      sums[i].proportion += residual / sites;
      sums[i].distance += residual / sites / unsaturated;
    }
  }
  // The covariances of all pairs, each comparison with itself included, add up to the square of the
  // sum. So one pass over the comparisons does instead of one over their pairs.
  for (const auto& [length, sums] : sumsByLength) {
    for (const PlaceSums& sum : sums) {
      result.proportion.variance += sum.proportion * sum.proportion;
      result.distance.variance += sum.distance * sum.distance;
    }
  }
  FinishEstimate(static_cast<double>(comparisons.size()), result.proportion);
  FinishEstimate(static_cast<double>(comparisons.size()), result.distance);
  return result;
}

void ReportUnequalPairs(std::span<const Comparison> comparisons) {
  for (std::size_t a = 0; a < comparisons.size(); ++a) {
    for (std::size_t b = a + 1; b < comparisons.size(); ++b) {
      if (comparisons[a].codons.size() == comparisons[b].codons.size()) continue;
      std::fprintf(stderr, "Pair %d,%d and Pair %d,%d have unequal number of codons\n",
                   comparisons[a].first, comparisons[a].second, comparisons[b].first,
                   comparisons[b].second);
    }
  }
}

}  // namespace codoncov
