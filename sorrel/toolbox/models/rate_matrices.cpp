/*
 * Reads an amino-acid rate file into a symmetric matrix with frequencies, and builds a rate matrix
 * from exchangeabilities and frequencies. Reading takes the whole file as text and then goes word
 * by word, so line breaks carry no meaning.
 */
#include "sorrel/toolbox/models/rate_matrices.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <sstream>

#include "common/parse_number.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/base/files.hpp"

namespace sorrel {
namespace {

std::string ReadAll(std::FILE* stream) {
  std::string text;
  for (int character = std::fgetc(stream); character != EOF; character = std::fgetc(stream)) {
    text += static_cast<char>(character);
  }
  return text;
}

// At the end of the text the word stays empty, which ends the run like a word that is no number.
double NextNumber(std::istream& text) {
  std::string word;
  text >> word;
  const auto number = common::ParseNumber<double>(word);
  if (!number) Exit("\n. err aaRatefile");
  return *number;
}

}  // namespace

void GetDaa(std::span<double> exch, std::span<double> pi, std::string& file_name) {
  std::istringstream text(ReadAll(Openfile(file_name, kOpenToRead).get()));
  for (int i = 1; i < 20; ++i) {
    for (int j = 0; j < i; ++j) exch[i * 20 + j] = exch[j * 20 + i] = NextNumber(text);
  }
  // Whatever follows the twentieth frequency is left unread, so a file may end in remarks.
  std::ranges::generate(pi.first(20), [&text] { return NextNumber(text); });
  const double sum = std::accumulate(pi.begin(), pi.begin() + 20, 0.0);
  // Written as a negation so that a sum that is not a number is refused too.
  if (!(std::abs(1.0 - sum) <= 1e-4)) {
    Sorrel_Printf("\nSum of freq. = %.6f != 1 in aaRateFile\n", sum);
    Exit("");
  }
}

void Update_Qmat_Generic(std::span<double> rates, std::span<const double> pi, int n,
                         std::span<double> qmat) {
  const double last = rates[n * (n - 1) / 2 - 1];
  if (last < 1e-5) InternalError();
  // The diagonal is built up by subtraction and must start at 0.
  std::fill_n(qmat.begin(), n * n, 0.0);
  int k = 0;
  for (int i = 0; i < n; ++i) {
    for (int j = i + 1; j < n; ++j, ++k) {
      rates[k] /= last;
      // Each rate serves both directions, times the frequency of the target state, and is taken
      // off both diagonals, so every row sums to 0.
      qmat[i * n + j] = rates[k] * pi[j];
      qmat[j * n + i] = rates[k] * pi[i];
      qmat[i * n + i] -= qmat[i * n + j];
      qmat[j * n + j] -= qmat[j * n + i];
    }
  }
}

}  // namespace sorrel
