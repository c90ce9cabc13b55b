/*
 * Looks up, by way of its partition, the data type of each column and from that its code for an
 * undetermined state.
 */
#include "tarpan/alignment/column_types.hpp"

namespace tarpan {

std::vector<std::uint8_t> DataTypesOfColumns(const treeInstance& tr) {
  std::vector<std::uint8_t> types(tr.columnPartition.size());
  // Columns count from 1, so element 0 stays 0.
  for (std::size_t column = 1; column < types.size(); ++column) {
    const int dataType = tr.partitionData[tr.columnPartition[column]].dataType;
    types[column] = static_cast<std::uint8_t>(dataType);
  }
  return types;
}

std::vector<std::uint8_t> UndeterminedCodes(const treeInstance& tr) {
  std::vector<std::uint8_t> codes = DataTypesOfColumns(tr);
  for (std::size_t column = 1; column < codes.size(); ++column) {
    codes[column] = static_cast<std::uint8_t>(getUndetermined(codes[column]));
  }
  return codes;
}

}  // namespace tarpan
