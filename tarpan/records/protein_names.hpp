#pragma once

#include <optional>
#include <string_view>

namespace tarpan {

struct ProteinChoice {
  int protModels;           // index into the table of that name
  bool usePredefinedFreqs;  // the model's own frequencies
};

// The model that a name such as WAG means, or WAGF with frequencies from the data. GTR always takes
// these, without an F.
std::optional<ProteinChoice> FindProteinModel(std::string_view name);

}  // namespace tarpan
