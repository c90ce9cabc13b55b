#include "tarpan/base/files.hpp"

#include <string_view>
#include <unordered_set>
#include <utility>

#include "tarpan/base/run_end.hpp"

namespace tarpan {
namespace {

[[noreturn]] void RefuseUnwritten(const std::string& path) {
  Refuse("The file %s could not be written completely, exiting ...\n", path.c_str());
}

// The result files that this run has written to.
std::unordered_set<std::string>& Begun() {
  static std::unordered_set<std::string> begun;
  return begun;
}

}  // namespace

File myfopen(const std::string& path, const char* mode) {
  File file(std::fopen(path.c_str(), mode));
  if (file) return file;
  if (const std::string_view wanted = mode; wanted == "r" || wanted == "rb") {
    Refuse("The file %s you want to open for reading does not exist, exiting ...\n", path.c_str());
  }
  Refuse(
      "The file %s Tarpan wants to open for writing or appending can not be opened [mode: %s], "
      "exiting ...\n",
      path.c_str(), mode);
}

bool filexists(const std::string& path) { return File(std::fopen(path.c_str(), "rb")) != nullptr; }

void CloseWritten(File file, const std::string& path) {
  const bool failed = std::ferror(file.get()) != 0;
  if (std::fclose(file.release()) != 0 || failed) RefuseUnwritten(path);
}

void AppendResult(const std::string& path, const std::string& text) {
  const bool isFirst = Begun().insert(path).second;
  File file = myfopen(path, isFirst ? "wb" : "ab");
  std::fputs(text.c_str(), file.get());
  CloseWritten(std::move(file), path);
}

bool HasResults() { return !Begun().empty(); }

void WriteWhole(const std::string& path, const std::string& text) {
  if (!common::SaveFile(path, text)) RefuseUnwritten(path);
  Begun().insert(path);
}

void WriteWhole(const std::string& path, const common::FileWriter& write) {
  if (!common::SaveFile(path, write)) RefuseUnwritten(path);
  Begun().insert(path);
}

}  // namespace tarpan
