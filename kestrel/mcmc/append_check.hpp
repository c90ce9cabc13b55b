#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/samples/checkpoint.hpp"

namespace kestrel {

// What decides about the samples and doesn't show in the headings of their files, as "name: value".
// Checkpoints keep it.
std::vector<std::string> DescribeSamples();

// ERROR, after a message that names a difference, when the present settings don't give the samples
// that the files of the earlier run hold. The run must be ready to sample.
Status CompareWithEarlier(const CheckPointInfo& earlier);

}  // namespace kestrel
