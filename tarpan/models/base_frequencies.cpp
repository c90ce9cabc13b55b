/*
 * Estimates the state frequencies of a partition from its weighted tip characters. The character
 * codes are counted once; then the ambiguous ones are shared out among their states in several
 * rounds, each using the estimate of the round before. States left at 0 are raised to a minimum or
 * end the run, depending on the data type and on whether the weights are resampled. Models with
 * classes of states get class means last, and only then does the partition receive the result.
 */
#include "tarpan/models/base_frequencies.hpp"

#include <algorithm>
#include <cassert>
#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "common/numerics/exact_sum.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/data_type_names.hpp"

namespace tarpan {
namespace {

// The order of the states must not change a digit: see `stateOrder`.
using common::ExactSum;
double Sum(std::span<const double> numbers) {
  ExactSum sum;
  for (const double number : numbers) sum.Add(number);
  return sum;
}

constexpr double kSmallestFrequency = 0.001;

// How often each character code occurs in the partition's columns, over all taxa.
std::vector<double> CountCodes(const treeInstance& tr, const partitionInfo& partition) {
  // The undetermined character has the highest code and is counted too, hence one more place than
  // its number.
  std::vector<double> counts(static_cast<std::size_t>(getUndetermined(partition.dataType)) + 1);
  for (int tip = 1; tip <= tr.mxtips; ++tip) {
    const std::vector<std::uint8_t>& codes = tr.cdta.tipPatterns[tip];
    for (int i = partition.lower; i < partition.upper; ++i) {
      // A column pattern counts as often as its weight says, so one of weight 0 adds nothing.
      counts[codes[i]] += tr.cdta.patternWeight[i];
    }
  }
  return counts;
}

// Counts each ambiguous character for its states in proportion to their frequencies, as far as
// these are known.
std::vector<double> CountStates(std::span<const double> codeCounts,
                                std::span<const std::uint32_t> codeSets,
                                std::span<const double> frequencies) {
  std::vector<ExactSum> counts(frequencies.size());
  for (std::size_t code = 0; code < codeCounts.size(); ++code) {
    // A code that doesn't occur is left out before its sum is formed, which could be 0 and would
    // fail the assertion.
    if (codeCounts[code] == 0.0) continue;
    ExactSum sum;
    for (std::size_t state = 0; state < frequencies.size(); ++state) {
      if ((codeSets[code] >> state & 1U) != 0) sum.Add(frequencies[state]);
    }
    assert(sum > 0.0);
    for (std::size_t state = 0; state < frequencies.size(); ++state) {
      if ((codeSets[code] >> state & 1U) != 0) {
        // With frequencies of 0.6 for A and 0.2 for G, four characters that mean A or G add 4 *
        // 0.6 / 0.8 = 3 to A and 1 to G.
        counts[state].Add(codeCounts[code] * frequencies[state] / sum);
      }
    }
  }
  return {counts.begin(), counts.end()};
}

// Starts from equal frequencies and repeats the sharing a fixed number of times, without a test
// for convergence. For the rows AAAGCT and RRRR-- the first round counts 3 + 4/2 + 2/4 = 5.5 of 12
// for A, about 0.46; later rounds move it towards 0.6. A state that no occurring character allows
// is exactly 0 from the first round on.
std::vector<double> EmpiricalFrequencies(const treeInstance& tr, const partitionInfo& partition) {
  constexpr int kRounds = 8;
  const std::vector<double> codeCounts = CountCodes(tr, partition);
  std::vector<double> frequencies(static_cast<std::size_t>(partition.states),
                                  1.0 / partition.states);
  for (int round = 0; round < kRounds; ++round) {
    const std::vector<double> counts =
        CountStates(codeCounts, getBitVector(partition.dataType), frequencies);
    const double sum = Sum(counts);
    // The sum is the number of characters and the same in all rounds, so this happens in the first
    // round or not at all, and the frequencies stay equal.
    if (sum == 0.0) break;  // a bootstrap may have drawn no column
    for (std::size_t state = 0; state < counts.size(); ++state) {
      frequencies[state] = counts[state] / sum;
    }
  }
  return frequencies;
}

// Raises frequencies to the smallest one when some are 0, and takes it from the others.
void smoothFreqs(std::span<double> frequencies) {
  // Without an exact 0 nothing is changed, even if some frequency is below the minimum.
  if (std::ranges::find(frequencies, 0.0) == frequencies.end()) return;
  // Taking from the larger frequencies can push one of them below the minimum, which then needs
  // another pass. Those already raised are at the minimum and add nothing to the next correction.
  for (bool changed = true; changed;) {
    ExactSum correction;
    ExactSum factor = 1.0;
    for (const double frequency : frequencies) {
      if (frequency >= kSmallestFrequency) continue;
      correction.Add(kSmallestFrequency - frequency);
      if (frequency > 0.0) factor.Add(frequency - kSmallestFrequency);
    }
    changed = false;
    for (double& frequency : frequencies) {
      if (frequency < kSmallestFrequency) {
        frequency = kSmallestFrequency;
        continue;
      }
      // With one 0 among 20 states and 1/19 for the others, the correction is 0.001 and the factor
      // 1, so each of the others becomes 0.999/19.
      frequency -= frequency * correction * factor;
      changed = changed || frequency < kSmallestFrequency;
    }
  }
  // The passes needn't leave a sum of exactly 1. Dividing by it can move the raised frequencies
  // slightly off the minimum.
  const double sum = Sum(frequencies);
  for (double& frequency : frequencies) frequency /= sum;
}

// Gives states of one class their mean frequency.
std::vector<double> PoolFrequencies(std::span<const double> frequencies,
                                    std::span<const int> classes) {
  std::vector<double> pooled;
  for (const int wanted : classes) {
    double sum = 0.0;
    int count = 0;
    for (std::size_t state = 0; state < frequencies.size(); ++state) {
      if (classes[state] != wanted) continue;
      sum += frequencies[state];
      ++count;
    }
    // The count is at least 1, since the state that asks is in its own class. Frequencies of 0.375
    // and 0.125 in one class both become 0.25, so the total stays the same.
    pooled.push_back(sum / count);
  }
  return pooled;
}

// Looks for exact zeros. A state that a gap or another ambiguous character allows keeps a small
// positive share and passes.
void RefuseMissingStates(const treeInstance& tr, int model, std::span<const double> frequencies) {
  bool missing = false;
  for (std::size_t state = 0; state < frequencies.size(); ++state) {
    if (frequencies[state] != 0.0) continue;
    missing = true;
    printBothOpen(
        "Empirical base frequency for state number %d is equal to zero in %s data "
        "partition %s\n",
        static_cast<int>(state), getDataTypeString(tr, model).c_str(),
        tr.partitionData[model].partitionName.c_str());
    printBothOpen("Since this is probably not what you want to do, Tarpan will soon exit.\n\n");
  }
  // Waits until all missing states have been printed.
  if (missing) errorExit(-1);
}

// A state that the data have can be missing from the columns that a bootstrap draws.
bool IsResampled(const compressedAlignment& cdta) {
  // A draw that happens to give the original weights counts as the data themselves, as no state
  // can be missing through it.
  return !cdta.originalWeight.empty() && cdta.patternWeight != cdta.originalWeight;
}

void genericBaseFrequencies(treeInstance& tr, int model) {
  partitionInfo& partition = tr.partitionData[model];
  std::vector<double> frequencies = EmpiricalFrequencies(tr, partition);
  if (getSmoothFreqs(partition.dataType) || IsResampled(tr.cdta)) {
    smoothFreqs(frequencies);
  } else {
    RefuseMissingStates(tr, model, frequencies);
  }
  // Has to follow the search for zeros, because the mean of a class would hide a state that is
  // missing.
  if (partition.nonGtrModel) {
    frequencies = PoolFrequencies(frequencies, partition.frequencyClasses);
  }
  partition.frequencies = std::move(frequencies);
}

}  // namespace

void baseFrequenciesGTR(treeInstance& tr) {
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    partitionInfo& partition = tr.partitionData[model];
    assert(partition.dataType != GENERIC_64);
    // Nothing is counted here, so a state that the data lack doesn't end the run.
    if (partition.dataType == GENERIC_32 && tr.multiStateModel != GTR_MULTI_STATE) {
      partition.frequencies.assign(static_cast<std::size_t>(partition.states),
                                   1.0 / partition.states);
    } else {
      genericBaseFrequencies(tr, model);
    }
  }
}

}  // namespace tarpan
