/*
 * Measures how far runs agree on the frequencies of splits. The constructor goes once through the
 * table and adds each split that is frequent enough to the statistics of all runs and, if pairs
 * are kept, to those of the pairs in which it qualifies. Afterwards the object only answers and
 * prints. A statistic without a qualifying split has no value, which is not the same as a
 * deviation of zero.
 */
#include "kestrel/mcmc/split_deviations.hpp"

#include <algorithm>
#include <cmath>
#include <string>

#include "common/format.hpp"
#include "kestrel/base/bit_sets.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using common::Format;

// Rounded up, but not for the error of the product.
int MinimumCount(int numSamples) {
  // 100 samples at 0.07 may give a product just above 7, which would round up to 8 without the
  // small factor.
  return static_cast<int>(std::ceil(numSamples * chainParams.minPartFreq * (1.0 - 1e-12)));
}

}  // namespace

void PartFreqStats::Add(KesFlt stdDev) {
  sumStdDev += stdDev;
  maxStdDev = std::max(maxStdDev, stdDev);
  ++numPartitions;
}

std::optional<KesFlt> PartFreqStats::Average() const {
  if (numPartitions == 0) return std::nullopt;
  return sumStdDev / numPartitions;
}

std::optional<KesFlt> PartFreqStats::Deviation() const {
  if (numPartitions > 0 && chainParams.diagnStat == MAXSTDDEV) return maxStdDev;
  return Average();
}

SplitDeviations::SplitDeviations(const SplitTable& table, int numSamples) {
  const int numRuns = chainParams.numRuns;
  // Four runs have six pairs. If the vector stays empty, CalcPartFreqStats leaves out the pairs.
  if (chainParams.allComps) pairs_.resize(numRuns * (numRuns - 1) / 2);
  const int minCount = MinimumCount(numSamples);
  for (const SplitCount& split : table.Splits()) CalcPartFreqStats(split, numSamples, minCount);
}

void SplitDeviations::CalcPartFreqStats(const SplitCount& split, int numSamples, int minCount) {
  const int numRuns = static_cast<int>(split.count.size());
  if (split.totCount == 0 || *std::ranges::max_element(split.count) < minCount) return;
  // The sample standard deviation needs two runs or more. Counts of 30 and 20 in 100 samples have
  // mean 25 and squares 50, so they add about 0.071.
  const KesFlt mean = static_cast<KesFlt>(split.totCount) / numRuns;
  KesFlt squares = 0.0;
  for (const int count : split.count) squares += (count - mean) * (count - mean);
  all_.Add(std::sqrt(squares / (numRuns - 1)) / numSamples);
  if (pairs_.empty()) return;
  for (int a = 0; a < numRuns; ++a) {
    for (int b = a + 1; b < numRuns; ++b) {
      const auto [fewer, more] = std::minmax(split.count[a], split.count[b]);
      // A split that is frequent only in a third run doesn't count for this pair. For two values
      // the deviation is their difference over the root of 2: 30 and 20 give 0.071 here too.
      if (more < minCount) continue;
      pairs_[UpperTriangIndex(a, b, numRuns)].Add((more - fewer) / std::sqrt(2.0) / numSamples);
    }
  }
}

const PartFreqStats& SplitDeviations::OfPair(int run, int otherRun) const {
  return pairs_[UpperTriangIndex(run, otherRun, chainParams.numRuns)];
}

void SplitDeviations::Print(const char* which) const {
  const int numRuns = chainParams.numRuns;
  int most = 0;
  for (const PartFreqStats& pair : pairs_) most = std::max(most, pair.numPartitions);
  // Five places hold a deviation like 0.123, and one more sets it apart; a count of seven digits
  // widens this to eight.
  const int width = std::max(5, static_cast<int>(std::to_string(most).size())) + 1;
  const auto cell = [width](const std::string& text) {
    return Format("%*s ", width, text.c_str());
  };
  std::string text =
      Format("%s   Pairwise %s standard deviation of split frequencies%s (upper diagonal)\n",
             settings.spacer, chainParams.diagnStat == MAXSTDDEV ? "maximum" : "average", which);
  text +=
      Format("%s      and number of qualifying splits for each comparison (lower diagonal):\n\n",
             settings.spacer);
  text += Format("%s          ", settings.spacer);
  for (int run = 0; run < numRuns; ++run) text += cell(std::to_string(run + 1));
  text +=
      Format("\n%s        --", settings.spacer) + std::string(numRuns * (width + 1), '-') + "\n";
  for (int a = 0; a < numRuns; ++a) {
    text += Format("%s   %4d | ", settings.spacer, a + 1);
    for (int b = 0; b < numRuns; ++b) {
      if (a == b) {
        text += cell("");
      } else if (a > b) {
        text += cell(std::to_string(OfPair(a, b).numPartitions));
      } else {
        const std::optional<KesFlt> deviation = OfPair(a, b).Deviation();
        text += cell(deviation ? Format("%1.3f", *deviation) : "NA");
      }
    }
    text += "\n";
  }
  KestrelPrint("%s\n", text.c_str());
}

}  // namespace kestrel
