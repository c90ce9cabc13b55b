/*
 * Turns a fixed table or the user's values into rates for pairs i < j, row by row, and frequencies
 * that add up to 1. Both overloads of initProtMat only collect the numbers and leave the scaling
 * to Scale.
 */
#include "tarpan/models/protein_models.hpp"

#include <algorithm>
#include <numeric>
#include <span>

#include "tarpan/models/protein_tables.hpp"

namespace tarpan {
namespace {

constexpr int kAminoAcids = 20;
constexpr double kLargestRate = 10.0;

// Brings rates of any scale and frequencies of any sum into the common form.
ProteinRates Scale(std::vector<double> rates, std::span<const double> frequencies) {
  const double largest = *std::ranges::max_element(rates);
  // Only ratios matter, so 27 beside a largest rate of 1153 becomes about 0.234. At least one rate
  // must be above 0, or this divides by zero.
  for (double& rate : rates) rate *= kLargestRate / largest;
  ProteinRates model{std::move(rates), {frequencies.begin(), frequencies.end()}};
  const double sum = std::accumulate(frequencies.begin(), frequencies.end(), 0.0);
  for (double& frequency : model.frequencies) frequency /= sum;
  return model;
}

}  // namespace

ProteinRates initProtMat(int proteinMatrix) {
  const common::ProteinModel& table = GetProteinTable(proteinMatrix);
  std::vector<double> rates;
  for (int i = 0; i < kAminoAcids; ++i) {
    // The table has pair (i, j) in row j below the diagonal.
    for (int j = i + 1; j < kAminoAcids; ++j) {
      // Pair (2, 3) is at 3 * 2 / 2 + 2 = 5, and the last, (18, 19), at 189.
      rates.push_back(table.exchangeabilities[j * (j - 1) / 2 + i]);
    }
  }
  return Scale(std::move(rates), table.frequencies);
}

ProteinRates initProtMat(const partitionInfo& partition) {
  if (partition.protModels != PROT_FILE) return initProtMat(partition.protModels);
  const std::span<const double> values = partition.userProteinMatrix;
  std::vector<double> rates;
  for (int i = 0; i < kAminoAcids; ++i) {
    // Only the half below the diagonal is read. The frequencies follow the 400 entries of the
    // square.
    for (int j = i + 1; j < kAminoAcids; ++j) rates.push_back(values[j * kAminoAcids + i]);
  }
  return Scale(std::move(rates), values.subspan(kAminoAcids * kAminoAcids));
}

}  // namespace tarpan
