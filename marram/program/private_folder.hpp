#pragma once

#include <string>

namespace marram {

// A temporary folder of this run's own, for the steps that need one. It is removed with everything
// in it.
class PrivateFolder {
 public:
  PrivateFolder() = default;
  ~PrivateFolder();
  PrivateFolder(const PrivateFolder&) = delete;
  PrivateFolder& operator=(const PrivateFolder&) = delete;

  // Makes the folder when it is first asked for. Throws when that fails.
  const std::string& Path();

 private:
  std::string path_;
};

}  // namespace marram
