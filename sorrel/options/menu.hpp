#pragma once

#include "sorrel/records/settings.hpp"

namespace sorrel {

// Asks for the settings and opens the output files.
void Launch_Interface(Run_Options& options);

// Asks for the sequence file and what becomes of its older results.
void Launch_Interface_Input(Run_Options& options);

// The pages: each shows itself, reads one key and applies it.
void Launch_Interface_Data_Type(Run_Options& options);
void Launch_Interface_Model(Run_Options& options);
void Launch_Interface_Topo_Search(Run_Options& options);
void Launch_Interface_Branch_Support(Run_Options& options);

}  // namespace sorrel
