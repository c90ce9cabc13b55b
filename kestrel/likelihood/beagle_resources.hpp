#pragma once

#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

Status DoShowBeagle();  // the showbeagle command

// For the set command.
void BeagleAddGPUDevicesToList(std::vector<int>& resources);
void BeagleRemoveGPUDevicesFromList(std::vector<int>& resources);
bool BeagleCheckFlagCompatability(long flags);  // NO after a message
void BeagleThreadsNotLinked();

}  // namespace kestrel
