#pragma once

#include <cstddef>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// The place of the exchangeability of two different states.
std::size_t PlaceOfRate(std::size_t a, std::size_t b, std::size_t states);

// Sets `stateOrder` and `freeRates` of every partition. They follow from the columns, not from the
// names of the states or the order of the taxa. A fit can have several ends, and rounding alone may
// decide for one of them; but renaming the bases, or reading the other strand, must not change it.
void OrderStates(treeInstance& tr);

}  // namespace tarpan
