#pragma once

#include <string>

#include "kestrel/base/types.hpp"

namespace kestrel {

// What the files beside a file of samples say about it. `baseName` is what the names of all files
// of a run start with.

// ERROR, after a message, for samples of a stepping-stone run: they come from all powers of the
// likelihood, not from the posterior.
Status RefuseStepSamples(const std::string& baseName, const std::string& fileName);

// ERROR, after a message that names a difference, when the present settings don't plan the steps
// that gave the samples. Without an .ss file nothing is known about them.
Status CompareWithSteps(const std::string& baseName, const std::string& fileName);

// ERROR, after a message, when the run took its first step after another generation than the
// present settings say. Only a checkpoint knows.
Status CompareWithBurnin(const std::string& baseName, int generation);

// Tells the user when a later run with other numbers of runs or trees has left its samples, which
// have the same ending, under other names.
void TellOfNewerSamples(const std::string& baseName, const std::string& fileName);

}  // namespace kestrel
