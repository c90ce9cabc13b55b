#pragma once

#include "sorrel/records/settings.hpp"

namespace sorrel {

// What both front ends do last: refuses settings that don't agree, then names the output files and
// tests that they can be written.
void Finish_Settings(Run_Options& options);

}  // namespace sorrel
