#include "marram/program/private_folder.hpp"

#include <cstdlib>
#include <filesystem>
#include <stdexcept>

namespace marram {

PrivateFolder::PrivateFolder()
    : path_((std::filesystem::temp_directory_path() / "marram-XXXXXX").string()) {
  if (mkdtemp(path_.data()) == nullptr) {
    throw std::runtime_error("can't make the temporary folder " + path_);
  }
}

PrivateFolder::~PrivateFolder() {
  std::error_code ignored;
  std::filesystem::remove_all(path_, ignored);
}

}  // namespace marram
