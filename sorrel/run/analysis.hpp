#pragma once

#include "sorrel/records/settings.hpp"

namespace sorrel {

// Analyses every data set of the alignment file and writes the results. All files are closed
// afterwards.
void AnalyseDataSets(Run_Options& options);

}  // namespace sorrel
