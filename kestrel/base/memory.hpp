#pragma once

#include <array>
#include <cstddef>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

// One flag for each kind of buffer that lives longer than a command: whoever fills the buffer sets
// it, whoever empties the buffer clears it. Quit names the flags that are still set.
enum Allocation {
  ALLOC_MATRIX = 0,
  ALLOC_CHARINFO = 2,
  ALLOC_CHARSETS = 3,
  ALLOC_TAXA = 4,
  ALLOC_PARTITIONS = 6,
  ALLOC_PARTITIONVARS = 7,
  ALLOC_TAXASETS = 8,
  ALLOC_CONSTRAINTS = 9,
  ALLOC_PARAMS = 31,
  ALLOC_COMPMATRIX = 39,
  ALLOC_PARAMVALUES = 46,
  ALLOC_MCMCTREES = 47,
  ALLOC_MOVES = 48,
  ALLOC_MODEL = 83,
  ALLOC_STDSTATEFREQS = 84,
  ALLOC_PRINTPARAM = 85,
  ALLOC_SPECIESPARTITIONS = 89,
};
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline std::array<bool, 92> memAllocs{};

void ReportOutOfMemory();

// `count` zeroed elements, or none after the out-of-memory report.
template <class T>
std::vector<T> SafeMalloc(std::size_t count) try {
  return std::vector<T>(count);
} catch (const std::exception&) {
  ReportOutOfMemory();
  return {};
}

// Resizes to `count` elements, new ones zeroed. ERROR after the out-of-memory report; the elements
// are then as before.
template <class Container>
Status SafeRealloc(Container& elements, std::size_t count) try {
  elements.resize(count);
  return NO_ERROR;
} catch (const std::exception&) {
  ReportOutOfMemory();
  return ERROR;
}

// Gives the memory back; the container is empty afterwards.
template <class Container>
void SafeFree(Container& elements) {
  Container().swap(elements);
}

}  // namespace kestrel
