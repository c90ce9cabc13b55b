#pragma once

#include <string>

namespace marram {

// A temporary folder of this run's own. It is removed with everything in it.
class PrivateFolder {
 public:
  PrivateFolder();  // throws when no folder can be made
  ~PrivateFolder();
  PrivateFolder(const PrivateFolder&) = delete;
  PrivateFolder& operator=(const PrivateFolder&) = delete;

  const std::string& Path() const { return path_; }

 private:
  std::string path_;
};

}  // namespace marram
