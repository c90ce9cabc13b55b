#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The files being executed and the NEXUS block that is open.
struct Execution {
  std::string inputFileName;  // names of output files follow it
  std::string nextFileName;   // given to the execute command, which hasn't ended yet
  int numOpenExeFiles = 0;
  std::int64_t mostEntries = 1'000'000;  // of a matrix: as many as the file has characters
  bool inDataBlock = NO;
  bool inCharactersBlock = NO;
  bool inTaxaBlock = NO;
  bool inTreesBlock = NO;
  bool inKestrelBlock = NO;
  bool inForeignBlock = NO;  // skipped up to its end
  bool hasUnknownText = NO;  // before the first command

  bool inMatrixBlock() const { return inDataBlock || inCharactersBlock; }
};
inline Execution execution;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// The execute command.
Status DoExecuteParm(std::string_view parmName, const std::string& tkn);
Status DoExecute();

// Runs the commands of a file, up to the first error on any process. Blocks that the file leaves
// open end with it, and a calling file goes on in its own.
Status ExecuteFile(const std::string& name);

}  // namespace kestrel
