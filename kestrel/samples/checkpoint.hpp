#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Writes the state of every chain and the tuning values as commands that set them again. All
// processes take part. Stepping-stone runs add the ln of each run's accumulated sum. `notes` are
// kept for an appended run: lines without brackets.
Status PrintCheckPoint(int generation, const std::vector<KesFlt>& stepSums,
                       const std::vector<std::string>& notes = {});

// What an appended run needs to know beside the commands.
struct CheckPointInfo {
  int generation = 0;
  bool isSS = NO;  // a stepping-stone run saved it
  std::vector<KesFlt> stepSums;
  std::vector<std::string> notes;  // none when an older version saved the state
};
Status ReadCheckPointInfo(const std::string& fileName, CheckPointInfo& info);

// The notes alone, for this process. None without such a file.
std::vector<std::string> ReadCheckPointNotes(const std::string& fileName);

}  // namespace kestrel
