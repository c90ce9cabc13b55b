#pragma once

#include <cstddef>
#include <cstdint>

namespace sorrel {

// The passes over the site patterns, for 4 and for 20 states.

// How many elements an array by pattern has: patterns are evaluated four at a time.
constexpr std::size_t PaddedCount(int patterns) {
  return (static_cast<std::size_t>(patterns) + 3) / 4 * 4;
}

struct SiteCounts {
  int states;
  int patterns;
  int classes;
};

// The tips behind an edge: a tip has a code for each pattern, all others have vectors.
struct SiteSource {
  const std::uint8_t* codes = nullptr;
  const double* plk = nullptr;
  const double* scale = nullptr;
  const double* columns = nullptr;  // `pmatColumns` of the edge
};

// Computes the vectors of a node from the two subtrees behind it.
void UpdateSites(const SiteCounts& counts, const SiteSource& first, const SiteSource& second,
                 double* plk, double* scale);

// Sums, for each pattern, the products of what three subtrees say about the node where they meet:
// two that lie behind edges, and `third` with its scale, which is there already.
void ReduceSites(const SiteCounts& counts, const SiteSource& first, const SiteSource& second,
                 const double* third, const double* thirdScale, double* values, double* scale);

// The weighted sum of the logarithms of `values` plus `scale`.
double SumLogs(int patterns, const double* values, const double* scale, const double* weights);

// What an edge function is made from.
struct EdgeEnds {
  const double* left;          // vectors
  const double* rght;          // vectors, or null for a tip
  const std::uint8_t* codes;   // of the tip
  const double* eigenvectors;  // state, eigenvalue; weighted by the frequencies
  const double* freqs;
  const double* tipProducts;  // code, eigenvalue: sums of `eigenvectors` over the code's states
  const double* tipFreqs;     // code, state: the frequency where the code allows the state
};
void FoldSites(const SiteCounts& counts, const EdgeEnds& ends, double* coefficients);

// The two ends of an edge, with a factor for each pattern.
struct EdgePairs {
  const double* left;  // vectors
  const double* rght;  // vectors, or null for a tip
  const std::uint8_t* codes;
  const double* tipStates;  // code, state: 1 where the code allows the state, otherwise 0
  const double* factors;
};

// Sums, for each rate class and each pair of states at the two ends, the products of their elements
// over the patterns. The class comes first, then the state at the left end.
void SumPairs(const SiteCounts& counts, const EdgePairs& pairs, double* sums);

// An edge function at one length.
struct EdgeEvaluation {
  const double* coefficients;
  const double* growth;  // class, eigenvalue; then its first and its second derivative, if wanted
  const double* scale;
  const double* factor;  // null without invariable sites
  const double* invariantFreq;
  double pinvar;
  const double* weights;
};

// The log-likelihood as a function of a length, with its derivatives.
struct EdgeSlope {
  double lnL = 0.0;
  double first = 0.0;
  double second = 0.0;
};

// Fill the log-likelihoods of the patterns and return their weighted sum.
double EvaluateSites(const SiteCounts& counts, const EdgeEvaluation& evaluation, double* logs);
EdgeSlope EvaluateSlope(const SiteCounts& counts, const EdgeEvaluation& evaluation, double* logs);

}  // namespace sorrel
