#pragma once

#include <span>
#include <string>

namespace kestrel {

// Which of the six rates of a reversible matrix are equal: a group number for each, groups counted
// from 0 in the order in which they first appear. There are 203 such groupings, numbered in
// lexicographic order.
using GrowthFxn = std::span<int, 6>;
inline constexpr int kGrowthFxns = 203;

void FromIndexToGrowthFxn(int index, GrowthFxn groups);
int FromGrowthFxnToIndex(std::span<const int, 6> groups);  // -1 when it is none of the 203
int GetKFromGrowthFxn(std::span<const int, 6> groups);     // number of groups
void UpdateGrowthFxn(GrowthFxn groups);  // renumbers any assignment into this form
std::string GrowthFxnLabel(int index);   // "111111" to "123456"

}  // namespace kestrel
