#include "tarpan/models/state_order.hpp"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <numeric>
#include <span>
#include <vector>

#include "tarpan/records/tips_by_name.hpp"

namespace tarpan {
namespace {

// Numbers made of the bits that the taxa have in a column, one after the other. With many taxa they
// overflow, but rarely become equal.
using Fingerprints = std::vector<std::uint64_t>;
template <class Bit>
Fingerprints MakeFingerprints(std::span<const int> tips, const partitionInfo& partition,
                              const Bit& bit) {
  constexpr std::uint64_t kFactor = 0x9E3779B97F4A7C15;
  Fingerprints fingerprints(static_cast<std::size_t>(partition.Width()), 0);
  for (std::size_t place = 0; place < tips.size(); ++place) {
    for (std::size_t i = 0; i < fingerprints.size(); ++i) {
      fingerprints[i] = fingerprints[i] * kFactor + bit(place, partition.lower + i);
    }
  }
  return fingerprints;
}

// How often a state occurs, in which taxa of which columns, and its ties.
using Occurrence = std::array<std::uint64_t, 3>;

std::vector<Occurrence> FindOccurrences(const treeInstance& tr, const partitionInfo& partition) {
  const std::span<const std::uint32_t> codeSets = getBitVector(partition.dataType);
  const std::vector<std::vector<std::uint8_t>>& codes = tr.cdta.tipPatterns;
  const std::vector<int> tips = TipsByName(tr);
  // Where a taxon differs from the one before is all that is known of a column without names.
  const Fingerprints columns =
      MakeFingerprints(tips, partition, [&](std::size_t place, std::size_t i) {
        return place > 0 && codes[tips[place]][i] != codes[tips[place - 1]][i];
      });
  std::vector<Occurrence> occurrences;
  for (int state = 0; state < partition.states; ++state) {
    std::uint64_t count = 0;
    const Fingerprints taxa =
        MakeFingerprints(tips, partition, [&](std::size_t place, std::size_t i) {
          const bool isThere = (codeSets[codes[tips[place]][i]] >> state & 1U) != 0;
          if (isThere) count += tr.cdta.patternWeight[i];
          return isThere;
        });
    std::uint64_t places = 0;
    for (std::size_t i = 0; i < taxa.size(); ++i) {
      places += tr.cdta.patternWeight[partition.lower + i] * taxa[i] * (2 * columns[i] + 1);
    }
    occurrences.push_back({count, places, 0});
  }
  return occurrences;
}

// Pairs that don't occur differ only by the exchanges with other pairs, and by how many others are
// tied to each of these.
void AddTies(const partitionInfo& partition, std::vector<Occurrence>& occurrences) {
  const std::vector<int>& classes = partition.symmetryClasses;
  for (std::size_t a = 0; a < occurrences.size(); ++a) {
    for (std::size_t b = 0; b < occurrences.size(); ++b) {
      if (a == b) continue;
      const int own = classes[PlaceOfRate(a, b, occurrences.size())];
      if (own == -1) continue;
      const auto tied = static_cast<std::uint64_t>(std::ranges::count(classes, own));
      occurrences[a][2] += tied * (occurrences[b][0] + occurrences[b][1] + 1);
    }
  }
}

// Those that occur most come first.
std::vector<std::size_t> FindOrder(const treeInstance& tr, const partitionInfo& partition) {
  std::vector<std::size_t> states(static_cast<std::size_t>(partition.states));
  std::iota(states.begin(), states.end(), std::size_t{0});
  if (partition.dataType == AA_DATA) return states;  // nobody renames amino acids
  std::vector<Occurrence> occurrences = FindOccurrences(tr, partition);
  if (partition.nonGtrModel) AddTies(partition, occurrences);
  std::ranges::stable_sort(states, std::greater(),
                           [&](std::size_t state) { return occurrences[state]; });
  return states;
}

std::vector<std::size_t> FindFreeRates(const partitionInfo& partition) {
  const std::vector<std::size_t>& states = partition.stateOrder;
  std::vector<std::size_t> places;
  std::vector<int> classes = {-1};  // those that are in; -1 is no rate at all
  for (std::size_t i = 0; i < states.size(); ++i) {
    for (std::size_t j = i + 1; j < states.size(); ++j) {
      const std::size_t place = PlaceOfRate(states[i], states[j], states.size());
      if (partition.nonGtrModel) {
        const int own = partition.symmetryClasses[place];
        if (std::ranges::find(classes, own) != classes.end()) continue;
        classes.push_back(own);
      }
      places.push_back(place);
    }
  }
  return places;
}

}  // namespace

std::size_t PlaceOfRate(std::size_t a, std::size_t b, std::size_t states) {
  const std::size_t row = std::min(a, b), column = std::max(a, b);
  return row * (2 * states - row - 1) / 2 + column - row - 1;
}

void OrderStates(treeInstance& tr) {
  for (partitionInfo& partition : tr.partitionData) {
    partition.stateOrder = FindOrder(tr, partition);
    partition.freeRates = FindFreeRates(partition);
  }
}

}  // namespace tarpan
