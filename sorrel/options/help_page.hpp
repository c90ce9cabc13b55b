#pragma once

namespace sorrel {

// Prints the help page and ends the run.
[[noreturn]] void Usage();

}  // namespace sorrel
