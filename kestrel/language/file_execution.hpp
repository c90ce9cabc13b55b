#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The files being executed and the NEXUS block that is open.
struct Execution {
  std::string inputFileName;  // names of output files follow it
  int numOpenExeFiles = 0;
  bool inDataBlock = NO;
  bool inCharactersBlock = NO;
  bool inTaxaBlock = NO;
  bool inTreesBlock = NO;
  bool inKestrelBlock = NO;
  bool inForeignBlock = NO;  // skipped up to its end
};
inline Execution execution;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

Status DoExecuteParm(std::string_view parmName, const std::string& tkn);
Status DoExecute();

}  // namespace kestrel
