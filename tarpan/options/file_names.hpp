#pragma once

namespace tarpan {

// Names all result files after the run, and refuses a run whose info file exists already.
void makeFileNames();

// Refuses a run that has an input file it can't read, before it has worked for hours.
void CheckInputFiles();

}  // namespace tarpan
