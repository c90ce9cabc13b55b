/*
 * Builds a partition's data type name from a table; paired columns also get the name of the
 * secondary model, so type 3 with model 11 gives "SECONDARY 16 STATE MODEL USING S16 (GTR)".
 */
#include "tarpan/records/data_type_names.hpp"

#include <cassert>

namespace tarpan {

std::string getDataTypeString(const treeInstance& tr, int model) {
  // In the order of the data type constants, which index it.
  static constexpr std::array<const char*, MAX_MODEL> kNames = {
      "BINARY/MORPHOLOGICAL",
      "DNA",
      "AA",
      "SECONDARY 16 STATE MODEL USING ",
      "SECONDARY 6 STATE MODEL USING ",
      "SECONDARY 7 STATE MODEL USING ",
      "Multi-State",
      "Codon",
  };
  const int dataType = tr.partitionData[model].dataType;
  assert(dataType > MIN_MODEL && dataType < MAX_MODEL);
  std::string name = kNames[dataType];
  if (IsSecondary(dataType)) name += secondaryModelList[tr.secondaryModel];
  return name;
}

}  // namespace tarpan
