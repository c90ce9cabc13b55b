/*
 * Groups sites whose pair of child keys is the same, so that work can be done once for each group.
 * JoinEqualSites makes the map from site to first equal site, and CountDifferentSites gets the
 * number of groups back from such a map.
 */
#include "tarpan/kernels/equal_sites.hpp"

#include <bit>
#include <cstddef>
#include <cstdint>
#include <numeric>

namespace tarpan {

int CountDifferentSites(std::span<const int> firstEqual) {
  int count = 0;
  for (int site = 0; site < static_cast<int>(firstEqual.size()); ++site) {
    // A group's first site points to itself, so {0, 1, 0, 3} gives 3.
    count += firstEqual[site] == site ? 1 : 0;
  }
  return count;
}

std::vector<int> JoinEqualSites(std::span<const int> firstKeys, std::span<const int> secondKeys,
                                int most, std::span<int> firstEqual) {
  const std::size_t width = firstEqual.size();
  std::vector<int> firstSites(width);
  // Pairs can't have fewer different values than either key alone. With 96 of 100 different, at
  // most 4 sites could be saved, so the search is skipped.
  if (most > 0.95 * static_cast<double>(width)) {
    std::iota(firstSites.begin(), firstSites.end(), 0);
    std::iota(firstEqual.begin(), firstEqual.end(), 0);
    return firstSites;
  }
  // A hash table of the first sites, at most half full.
  const int bits = static_cast<int>(std::bit_width(2 * width));
  // 100 sites give 8 bits and 256 places. As some stay empty, the probing below always ends.
  std::vector<int> table(std::size_t{1} << bits, -1);
  int count = 0;
  for (int site = 0; site < static_cast<int>(width); ++site) {
    const std::uint32_t mixed = static_cast<std::uint32_t>(firstKeys[site]) * 0x9E3779B1U +
                                static_cast<std::uint32_t>(secondKeys[site]) * 0x85EBCA6BU;
    std::size_t place = mixed >> (32 - bits);
    // Both keys are compared, so sites that merely share a hash stay apart.
    while (table[place] >= 0 && (firstKeys[table[place]] != firstKeys[site] ||
                                 secondKeys[table[place]] != secondKeys[site])) {
      place = (place + 1) % table.size();
    }
    if (table[place] < 0) {
      table[place] = site;
      firstSites[count++] = site;
    }
    firstEqual[site] = table[place];
  }
  firstSites.resize(count);
  return firstSites;
}

}  // namespace tarpan
