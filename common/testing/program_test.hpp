#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include <gtest/gtest.h>

namespace common {

struct Outcome {
  int status = -1;  // the exit status, or 128 + the signal that ended the program
  std::string output;
  std::string errors;
};

// Runs built programs in a folder of the test's own, which is removed afterwards.
class ProgramTest : public testing::Test {
 protected:
  ProgramTest();
  ~ProgramTest() override;

  // A program without '/' in its name is looked up in the build's bin/, then on the PATH. `input`
  // is its standard input; `environment` adds entries "NAME=value".
  Outcome Run(const std::vector<std::string>& command, const std::string& input = "",
              const std::vector<std::string>& environment = {}) const;

  void Write(const std::string& name, const std::string& text) const;
  std::string Read(const std::string& name) const;  // "" when there is no such file
  bool Exists(const std::string& name) const;
  const std::filesystem::path& Folder() const { return folder_; }

 private:
  std::filesystem::path folder_;
};

}  // namespace common
