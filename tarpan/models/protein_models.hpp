#pragma once

#include <vector>

#include "tarpan/records/partition_records.hpp"

namespace tarpan {

struct ProteinRates {
  std::vector<double> substitutionRates;  // 190; the largest is 10
  std::vector<double> frequencies;
};

// A fixed protein model, DAYHOFF to FLU.
ProteinRates initProtMat(int proteinMatrix);

// The fixed model of a partition, or the one that the user gave in a file.
ProteinRates initProtMat(const partitionInfo& partition);

}  // namespace tarpan
