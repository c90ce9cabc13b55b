#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The partition command.
Status DoPartitionParm(std::string_view parmName, const std::string& tkn);
Status DoPartition();

// Partition p becomes the current one: its divisions get records without any settings yet.
Status SetPartition(int p);
// ERROR, after a message, unless the default partition puts every character into a division.
Status CheckDefaultPartition();

}  // namespace kestrel
