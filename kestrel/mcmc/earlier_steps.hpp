#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

// What the files of a stepping-stone run tell about its steps.

// The powers in an .ss file, [step - 1]. Only the last run counts.
std::vector<KesFlt> ReadPowers(const std::string& fileName);

// The setting that makes the present plan differ from these powers; "" when it doesn't.
std::string FindDifference(const std::vector<KesFlt>& powers);

// Whether a run by the present schedule could have finished so many steps when it ended. It saved
// its state last at the generation, and its samples in the file go up to its end.
bool FitsSchedule(int numSteps, int savedGeneration, const std::string& samples);

}  // namespace kestrel
