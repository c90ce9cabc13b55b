#pragma once

#include <optional>
#include <string>
#include <vector>

#include "marram/base/chromatogram.hpp"

namespace marram {

// The steps of a run that other programs do. All of them work in a folder of the run's own, so that
// none of the user's files is replaced or removed. What fails is reported.

// The path that the index has for a sequence.
std::optional<std::string> LookUpChromatogram(const std::string& indexFile,
                                              const std::string& sequenceId, bool verbose);

bool IsPacked(const std::string& path);
// The name of the chromatogram without its folder, unpacked: the outputs are named after it.
std::string UnpackedName(const std::string& path);

// Unpacks a copy of the file into the folder. A file that lies in the working folder leaves its
// unpacked copy there too, unless there is a file of that name.
std::optional<std::string> UnpackChromatogram(const std::string& path, const std::string& folder,
                                              bool verbose);

// The calls of phred, or nothing when it made none.
std::optional<std::vector<MrmCall>> RunPhred(const std::string& path, const std::string& folder);

// Makes a text dump of a chromatogram in the folder.
std::optional<std::string> DumpChromatogram(const std::string& path, const std::string& folder,
                                            bool verbose);

}  // namespace marram
