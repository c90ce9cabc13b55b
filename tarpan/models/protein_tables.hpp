#pragma once

#include "common/models/protein_models.hpp"

namespace tarpan {

// The exchangeabilities, unscaled, and frequencies of a fixed protein model, DAYHOFF to FLU.
const common::ProteinModel& GetProteinTable(int code);

}  // namespace tarpan
