#pragma once

#include <cstddef>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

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
