#pragma once

#include <array>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Puts the patterns that the coding can't contain in front of each division's patterns and drops
// characters that contradict it.
void AddDummyChars();

struct CodingType {
  std::array<bool, 10> constant{};  // [state] every counted taxon can have it
  bool variable = NO;
  bool informative = NO;
};
CodingType CheckCharCodingType(int column, int ordering, int numStates);

}  // namespace kestrel
