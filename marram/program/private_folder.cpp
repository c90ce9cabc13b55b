/*
 * Makes a folder under the system's temporary directory at the first call of Path() and removes it
 * in the destructor.
 */
#include "marram/program/private_folder.hpp"

#include <cstdlib>
#include <filesystem>
#include <stdexcept>

namespace marram {

PrivateFolder::~PrivateFolder() {
  std::error_code ignored;
  if (!path_.empty()) std::filesystem::remove_all(path_, ignored);
}

const std::string& PrivateFolder::Path() {
  if (!path_.empty()) return path_;
  std::string name = (std::filesystem::temp_directory_path() / "marram-XXXXXX").string();
  // mkdtemp writes the real name over the X's. path_ is set only after success, so the destructor
  // removes nothing else.
  if (mkdtemp(name.data()) == nullptr) {
    throw std::runtime_error("can't make the temporary folder " + name);
  }
  return path_ = name;
}

}  // namespace marram
