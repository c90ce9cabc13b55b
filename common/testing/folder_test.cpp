/*
 * Gives a test a new temporary folder on construction, deletes it with its content on destruction,
 * and reads and writes files in it by name.
 */
#include "common/testing/folder_test.hpp"

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <stdexcept>

namespace common {

namespace fs = std::filesystem;

fs::path MakeTestFolder() {
  std::string name = (fs::temp_directory_path() / "quillon-test-XXXXXX").string();
  // mkdtemp replaces the X's in place, so `name` holds the real path afterwards.
  if (mkdtemp(name.data()) == nullptr) throw std::runtime_error("can't make a test folder");
  return name;
}

FolderTest::FolderTest() : folder_(MakeTestFolder()) {}

FolderTest::~FolderTest() {
  // With an error code, a failed removal doesn't throw out of the destructor.
  std::error_code ignored;
  fs::remove_all(folder_, ignored);
}

void FolderTest::Write(const std::string& name, const std::string& text) const {
  std::ofstream file(folder_ / name, std::ios::binary);
  file << text;
  // Closing flushes the rest, so the check below sees late write errors too.
  file.close();
  if (!file) ADD_FAILURE() << "can't write " << folder_ / name;
}

std::string FolderTest::Read(const std::string& name) const {
  std::ifstream file(folder_ / name, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
}

bool FolderTest::Exists(const std::string& name) const { return fs::exists(folder_ / name); }

}  // namespace common
