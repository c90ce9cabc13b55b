#pragma once

#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The samples that a copy has of a file's last block.
struct KeptSamples {
  int number = 0;
  int last = -1;  // generation
};

// Copy an output file up to the last generation, or step, that an appended run keeps. This concerns
// the last block of the file: earlier blocks are copied whole. Half a line at the end, which a
// crash leaves, is never copied. ERROR after a message.
Status CopyResults(std::FILE* newFile, const std::string& oldName, int lastGeneration,
                   KeptSamples& kept);
// Leaves out the end of the trees block.
Status CopyTreeResults(std::FILE* newFile, const std::string& oldName, int lastGeneration,
                       KeptSamples& kept);
// Sums up the contributions of the steps to each run's marginal likelihood, and gives the split
// frequencies by topology and step.
Status CopyProcessSsFile(std::FILE* newFile, const std::string& oldName, int lastStep,
                         std::vector<KesFlt>& marginalLnL, std::vector<KesFlt>& splitFrequencies);

// The last line of a file that begins so; "" when there is none.
std::string LastLine(const std::string& fileName, std::string_view start);
// The line that names the columns of the last samples in a file; "" when there is none.
std::string LastHeader(const std::string& fileName);

}  // namespace kestrel
