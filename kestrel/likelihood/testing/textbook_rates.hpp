/*
 * Builds reference matrices by the most direct route, without eigen systems. A test makes a rate
 * matrix from one of the exchangeability functions, may extend it with Covarion, multiplies it by
 * a branch length with Times and passes it to Exponential. CodonRates reads the genetic code from
 * modelParams[0], which must be filled before the call.
 */
#pragma once

#include <array>
#include <cmath>
#include <functional>
#include <vector>

#include "kestrel/numerics/matrices.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/state_codes.hpp"

// Rate matrices and their exponentials as a textbook has them, to test the program's own: rates
// from exchangeabilities and frequencies, and a series for the exponential.
namespace kestrel {

using Frequencies = std::vector<KesFlt>;
using Exchangeability = std::function<KesFlt(int, int)>;

inline DoubleMatrix UnscaledRates(const Frequencies& pi, const Exchangeability& exchangeability) {
  const int n = static_cast<int>(pi.size());
  DoubleMatrix q(n);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) {
      if (i == j) continue;
      q[i][j] = exchangeability(i, j) * pi[j];
      // The diagonal collects minus the sum of its row, so that each row adds up to 0. This counts
      // on a new matrix holding zeros.
      q[i][i] -= q[i][j];
    }
  }
  return q;
}

inline KesFlt MeanRate(const DoubleMatrix& q, const Frequencies& pi) {
  KesFlt rate = 0.0;
  // With four equal frequencies and exchangeabilities of 1, each diagonal element is -0.75 and the
  // mean rate 0.75, so Rates multiplies by 4/3.
  for (std::size_t i = 0; i < pi.size(); ++i) rate -= pi[i] * q[i][i];
  return rate;
}

// Takes its matrix by value, so the caller's own stays as it was.
inline DoubleMatrix Times(DoubleMatrix q, KesFlt factor) {
  MultiplyMatrixByScalar(q, factor, q);
  return q;
}

inline DoubleMatrix Rates(const Frequencies& pi, const Exchangeability& exchangeability) {
  const DoubleMatrix q = UnscaledRates(pi, exchangeability);
  return Times(q, 1.0 / MeanRate(q, pi));
}

// The process with a second set of states in which it rests.
inline DoubleMatrix Covarion(const DoubleMatrix& q, KesFlt rate, KesFlt switchOn,
                             KesFlt switchOff) {
  const int n = q.Size();
  // The process is on for switchOn / (switchOn + switchOff) of the time. Dividing by that share
  // keeps the mean rate at `rate`: with 1 and 3 it is on for a quarter of the time and changes
  // four times as fast.
  const KesFlt factor = rate * (switchOn + switchOff) / switchOn;
  DoubleMatrix both(2 * n);
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) both[i][j] = q[i][j] * factor;
    // State i is on and i + n is the same state at rest. Switching off leaves the row too, so the
    // diagonal must also lose switchOff.
    both[i][i] -= switchOff;
    both[i][i + n] = switchOff;
    both[i + n][i] = switchOn;
    both[i + n][i + n] = -switchOn;
  }
  return both;
}

// Uses exp(q) = exp(q / 4096) ^ 4096. The series needs few terms for the small matrix, and twelve
// squarings then undo the division.
inline DoubleMatrix Exponential(const DoubleMatrix& q) {
  constexpr int kSquarings = 12;
  const DoubleMatrix small = Times(q, std::ldexp(1.0, -kSquarings));
  DoubleMatrix term(q.Size());
  SetToIdentity(term);
  DoubleMatrix sum = term;
  for (int k = 1; k < 10; ++k) {
    // After the division by k the term is small^k / k!. The result is also an operand here and in
    // the squarings, so the matrix functions must allow that.
    MultiplyMatrices(term, small, term);
    MultiplyMatrixByScalar(term, 1.0 / k, term);
    AddTwoMatrices(sum, term, sum);
  }
  for (int k = 0; k < kSquarings; ++k) MultiplyMatrices(sum, sum, sum);
  return sum;
}

// In the order A, C, G, T the purines have even numbers and the pyrimidines odd ones, so equal
// parity means a transition. Equal states would also get kappa; callers leave them out.
inline KesFlt TransitionOr(KesFlt kappa, int i, int j) { return i % 2 == j % 2 ? kappa : 1.0; }

// Rates of A-C, A-G, A-T, C-G, C-T and G-T.
inline const std::vector<KesFlt> kRevMat = {0.05, 0.3, 0.1, 0.15, 0.35, 0.05};

inline KesFlt RevMat(int i, int j) {
  // Places in kRevMat by pair of nucleotides: C and T are 1 and 3, which gives place 4 and the
  // rate 0.35. The zeros on the diagonal are fillers.
  constexpr std::array<std::array<int, 4>, 4> kPlaces = {
      {{0, 0, 1, 2}, {0, 0, 3, 4}, {1, 3, 0, 5}, {2, 4, 5, 0}}};
  return kRevMat[kPlaces[i][j]];
}

inline DoubleMatrix DoubletRates(const Frequencies& pi) {
  return Rates(pi, [](int i, int j) {
    // Turns the one-bit codes 1, 2, 4 and 8 into the numbers 0 to 3.
    const auto nucleotide = [](int code) { return code == 4 ? 2 : code == 8 ? 3 : code - 1; };
    const DoubletInfo& a = doublet[i];
    const DoubletInfo& b = doublet[j];
    if (a.first == b.first) return RevMat(nucleotide(a.second), nucleotide(b.second));
    // Doublets that differ in both places have rate 0, as only one nucleotide changes at a time.
    return a.second == b.second ? RevMat(nucleotide(a.first), nucleotide(b.first)) : 0.0;
  });
}

// For the first division's code, transitions 3.5 times as fast as transversions. Not scaled.
inline DoubleMatrix CodonRates(const Frequencies& pi, KesFlt omega) {
  return UnscaledRates(pi, [omega](int i, int j) {
    const ModelParams& code = modelParams[0];
    std::vector<KesFlt> rates;
    for (int k = 0; k < 3; ++k) {
      const int from = code.codonNucs[i][k];
      const int to = code.codonNucs[j][k];
      if (from != to) rates.push_back(TransitionOr(3.5, from, to));
    }
    // One rate was added for each position that differs, so a size other than 1 means no direct
    // change. A single transition has 3.5, or 1.75 if it changes the amino acid and omega is 0.5.
    if (rates.size() != 1) return 0.0;
    return code.codonAAs[i] == code.codonAAs[j] ? rates[0] : omega * rates[0];
  });
}

}  // namespace kestrel
