/*
 * Checks the one-pass variances of EstimateDivergence against the plain definition, a sum over all
 * ordered pairs of comparisons. RandomComparisons makes the data, and ResidualsOf works out for
 * one comparison what the loop over pairs multiplies. The averages are not compared.
 */
#include "seqtools/codoncov/covariance.hpp"

#include <cmath>
#include <random>

#include <gtest/gtest.h>

namespace codoncov {
namespace {

std::vector<Comparison> RandomComparisons(const std::vector<std::size_t>& codonCounts) {
  // A fixed seed gives the same data on each run.
  std::mt19937 random(3);
  std::uniform_real_distribution<double> share(0, 1);
  std::vector<Comparison> comparisons;
  for (const std::size_t count : codonCounts) {
    Comparison& comparison = comparisons.emplace_back();
    for (std::size_t i = 0; i < count; ++i) {
      const double synonymous = share(random);
      // A quarter of a draw against about half a site keeps the synonymous proportion near 1/4,
      // away from the 3/4 where the logarithm breaks down.
      comparison.codons.push_back(
          {{synonymous, 3 - synonymous}, {share(random) / 4, share(random)}});
    }
  }
  return comparisons;
}

// The residuals of one comparison, and what they are divided by.
struct Residuals {
  std::vector<double> values;
  double sites = 0;
  double unsaturated = 0;
};

Residuals ResidualsOf(const Comparison& comparison, double Split::*part) {
  Residuals result;
  double differences = 0;
  for (const CodonPair& codon : comparison.codons) {
    result.sites += codon.potential.*part;
    differences += codon.difference.*part;
  }
  result.unsaturated = 1 - 4 * differences / result.sites / 3;
  // Needs the finished sums, hence a second loop.
  for (const CodonPair& codon : comparison.codons) {
    result.values.push_back(codon.difference.*part -
                            codon.potential.*part * differences / result.sites);
  }
  return result;
}

TEST(CovarianceTest, AddsUpTheCovariancesOfAllPairsOfEqualLength) {
  const std::vector<Comparison> comparisons = RandomComparisons({5, 7, 5, 5, 7});
  for (double Split::*const part : {&Split::synonymous, &Split::nonsynonymous}) {
    double ofProportion = 0;
    double ofDistance = 0;
    for (const Comparison& first : comparisons) {
      for (const Comparison& second : comparisons) {
        // With lengths 5, 7, 5, 5, 7 this leaves 9 + 4 of the 25 ordered pairs.
        if (first.codons.size() != second.codons.size()) continue;
        const Residuals a = ResidualsOf(first, part);
        const Residuals b = ResidualsOf(second, part);
        double sum = 0;
        for (std::size_t i = 0; i < a.values.size(); ++i) sum += a.values[i] * b.values[i];
        ofProportion += sum / (a.sites * b.sites);
        // The slope of -0.75 * log(1 - 4p/3) is 1 / unsaturated, which carries a deviation of p
        // over to the distance.
        ofDistance += sum / (a.sites * b.sites) / (a.unsaturated * b.unsaturated);
      }
    }
    const Divergence result = EstimateDivergence(comparisons, part);
    // The variance of an average of 5 comparisons is the summed covariance divided by 5 * 5.
    EXPECT_NEAR(result.proportion.variance, ofProportion / 25, 1e-12);
    EXPECT_NEAR(result.proportion.deviation, std::sqrt(ofProportion) / 5, 1e-12);
    EXPECT_NEAR(result.distance.variance, ofDistance / 25, 1e-12);
    EXPECT_NEAR(result.distance.deviation, std::sqrt(ofDistance) / 5, 1e-12);
  }
}

}  // namespace
}  // namespace codoncov
