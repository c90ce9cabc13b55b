#pragma once

#include "common/testing/matrix_exponential.hpp"
#include "tarpan/records/partition_records.hpp"

namespace tarpan {

// The rates of change that the exchangeabilities and frequencies stand for, not normalised.
common::Matrix RateMatrix(const EigenModel& model);

}  // namespace tarpan
