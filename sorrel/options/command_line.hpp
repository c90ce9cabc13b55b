#pragma once

#include <memory>

#include "sorrel/records/settings.hpp"

namespace sorrel {

// The settings of the run, from the menu (no argument) or the command line, with all files open.
std::unique_ptr<Run_Options> Get_Input(int argc, char** argv);

void Read_Command_Line(Run_Options& options, int argc, char** argv);

}  // namespace sorrel
