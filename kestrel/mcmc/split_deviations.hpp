#pragma once

#include <optional>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/samples/split_table.hpp"

namespace kestrel {

// How much the frequencies of splits differ between some runs: standard deviations, over the splits
// that are frequent enough in one of them.
struct PartFreqStats {
  KesFlt sumStdDev = 0.0;
  KesFlt maxStdDev = 0.0;
  int numPartitions = 0;

  void Add(KesFlt stdDev);
  std::optional<KesFlt> Average() const;
  std::optional<KesFlt> Deviation() const;  // average or maximum, as the settings say
};

// For one topology: all runs together, and every two of them.
class SplitDeviations {
 public:
  SplitDeviations() = default;
  // Each run has numSamples trees in the table.
  SplitDeviations(const SplitTable& table, int numSamples);

  const PartFreqStats& OfAll() const { return all_; }
  const PartFreqStats& OfPair(int run, int otherRun) const;
  void Print(const char* which) const;  // the pairs; `which` topology it is, "" for the only one

 private:
  void CalcPartFreqStats(const SplitCount& split, int numSamples, int minCount);

  PartFreqStats all_;
  std::vector<PartFreqStats> pairs_;  // none unless the settings ask for them
};

}  // namespace kestrel
