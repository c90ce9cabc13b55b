/*
 * Declares the printing of the settings, which can trim file names in the options.
 */
#pragma once

#include "sorrel/records/settings.hpp"

namespace sorrel {

void Print_Settings(Run_Options& options);

}  // namespace sorrel
