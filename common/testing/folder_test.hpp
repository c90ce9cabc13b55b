#pragma once

#include <filesystem>
#include <string>

#include <gtest/gtest.h>

namespace common {

// A test with a folder of its own, which is removed afterwards. Tests run side by side, so no file
// of theirs has a fixed place.
class FolderTest : public testing::Test {
 protected:
  FolderTest();
  ~FolderTest() override;

  void Write(const std::string& name, const std::string& text) const;
  std::string Read(const std::string& name) const;  // "" when there is no such file
  bool Exists(const std::string& name) const;
  const std::filesystem::path& Folder() const { return folder_; }
  std::string Path(const std::string& name) const { return (folder_ / name).string(); }

 private:
  std::filesystem::path folder_;
};

std::filesystem::path MakeTestFolder();

}  // namespace common
