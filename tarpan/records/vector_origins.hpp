#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace tarpan {

// What a vector was computed from: the same origin makes the same vector.
struct VectorOrigin {
  bool operator==(const VectorOrigin&) const = default;

  std::array<std::uint64_t, 2> children{};  // tips, or numbers of vectors
  std::array<double, 2> branches{};         // logarithms of their values
  std::uint64_t model = 0;
};

// The origins of a partition's vectors.
struct VectorOrigins {
  std::vector<VectorOrigin> ofVector;  // by inner node
  std::vector<std::uint64_t> numbers;  // of the vectors; tips have the first ones
  std::uint64_t lastNumber = 0;

  // The model that counts now. Its number also changes with the values of sites.
  std::uint64_t model = 0;
  std::vector<double> modelValues;
  std::array<std::size_t, 2> layout{};  // numbers at each site, and whether its scalings count
};

}  // namespace tarpan
