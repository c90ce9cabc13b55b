#pragma once

#include <array>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Amino acids are in the order A R N D C Q E G H I L K M F P S T W Y V.
struct PublishedAaModel {
  std::array<KesFlt, 190> exchangeabilities;  // pairs j < i, i in the outer loop; of any scale
  std::array<KesFlt, 20> frequencies;         // their sum is 1 up to rounding
};
extern const std::array<PublishedAaModel, 9> publishedAaModels;  // AAMODEL_JONES is the first

}  // namespace kestrel
