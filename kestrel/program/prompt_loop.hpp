#pragma once

namespace kestrel {

// Runs the files of the command line, then the lines of the prompt. The exit status of the program.
int CommandLine(int argc, char** argv);

}  // namespace kestrel
