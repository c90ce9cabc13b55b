/*
 * Searches the protein model table for a name, plain or with an F appended, and returns its index
 * and whether the model's own frequencies apply.
 */
#include "tarpan/records/protein_names.hpp"

#include "tarpan/records/partition_records.hpp"

namespace tarpan {

std::optional<ProteinChoice> FindProteinModel(std::string_view name) {
  for (int code = 0; code < NUM_PROT_MODELS; ++code) {
    const std::string_view plain = protModels[code];
    const bool isGtr = code == GTR || code == GTR_UNLINKED;
    if (name == plain) return ProteinChoice{code, !isGtr};
    // Only a single F may follow: WAGF gives index 4 with frequencies from the data, while WAGFF
    // and GTRF match nothing.
    const bool hasF = !isGtr && name.starts_with(plain) && name.substr(plain.size()) == "F";
    if (hasF) return ProteinChoice{code, false};
  }
  return std::nullopt;
}

}  // namespace tarpan
