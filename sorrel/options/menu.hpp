#pragma once

#include "sorrel/records/settings.hpp"

namespace sorrel {

// Asks for the settings and opens the output files.
void Launch_Interface(Run_Options& options);

}  // namespace sorrel
