/*
 * Converts between groupings of six rates and their numbers. No table is kept: both directions
 * start at the last grouping, where all rates differ, and step back one at a time while counting
 * down.
 */
#include "kestrel/base/growth_functions.hpp"

#include <algorithm>
#include <array>

namespace kestrel {
namespace {

using Groups = std::array<int, 6>;

constexpr Groups kLast = {0, 1, 2, 3, 4, 5};

// To the one before in lexicographic order; there must be one.
void StepBack(GrowthFxn groups) {
  auto decreased = groups.end() - 1;
  while (*decreased == 0) --decreased;
  --*decreased;
  // Behind the lowered number come the largest that are allowed, each one above the greatest so
  // far: 0 1 0 0 0 0 becomes 0 0 1 2 3 4.
  int most = *std::max_element(groups.begin(), decreased + 1);
  for (auto group = decreased + 1; group != groups.end(); ++group) *group = ++most;
}

}  // namespace

void FromIndexToGrowthFxn(int index, GrowthFxn groups) {
  std::ranges::copy(kLast, groups.begin());
  for (int i = kGrowthFxns - 1; i > index; --i) StepBack(groups);
}

int FromGrowthFxnToIndex(std::span<const int, 6> groups) {
  Groups candidate = kLast;
  int index = kGrowthFxns - 1;
  while (!std::ranges::equal(candidate, groups)) {
    // Number 0 didn't match either, so the grouping isn't in the required form.
    if (index-- == 0) return -1;
    StepBack(candidate);
  }
  return index;
}

int GetKFromGrowthFxn(std::span<const int, 6> groups) {
  return std::max(*std::ranges::max_element(groups), 0) + 1;
}

void UpdateGrowthFxn(GrowthFxn groups) {
  Groups former{};
  std::ranges::copy(groups, former.begin());
  int numGroups = 0;
  for (int i = 0; i < 6; ++i) {
    const auto first = std::ranges::find(former, former[i]) - former.begin();
    // A group seen before takes the number its first member was given earlier in this loop.
    groups[i] = first == i ? numGroups++ : groups[first];
  }
}

std::string GrowthFxnLabel(int index) {
  Groups groups{};
  FromIndexToGrowthFxn(index, groups);
  std::string label;
  for (const int group : groups) label += static_cast<char>('1' + group);
  return label;
}

}  // namespace kestrel
