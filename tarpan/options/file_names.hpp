#pragma once

namespace tarpan {

// Names all result files after the run, and refuses a run whose info file exists already.
void makeFileNames();

}  // namespace tarpan
