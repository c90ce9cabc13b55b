#pragma once

#include <string>
#include <vector>

#include "common/testing/folder_test.hpp"

namespace common {

struct Outcome {
  int status = -1;  // the exit status, or 128 + the signal that ended the program
  std::string output;
  std::string errors;
};

// Runs built programs in the test's folder.
class ProgramTest : public FolderTest {
 protected:
  // A program without '/' in its name is looked up in the build's bin/, then on the PATH. `input`
  // is its standard input; `environment` adds entries "NAME=value".
  Outcome Run(const std::vector<std::string>& command, const std::string& input = "",
              const std::vector<std::string>& environment = {}) const;
};

}  // namespace common
