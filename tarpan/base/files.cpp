/*
 * Opens, appends to and replaces files, and ends the run with a message when that fails. The set
 * of begun paths links the functions: AppendResult asks it whether to empty a file first,
 * WriteWhole enters its paths there as well, and HasResults looks whether it has any.
 */
#include "tarpan/base/files.hpp"

#include <cstdint>
#include <filesystem>
#include <string_view>
#include <system_error>
#include <unordered_set>
#include <utility>

#include "tarpan/base/run_end.hpp"

namespace tarpan {
namespace {

[[noreturn]] void RefuseUnwritten(const std::string& path) {
  Refuse("The file %s could not be written completely, exiting ...\n", path.c_str());
}

// Closes the file. Whether its text has reached the disk.
bool IsWritten(File file) {
  // Has to be asked before closing, since the file is gone afterwards.
  const bool failed = std::ferror(file.get()) != 0;
  // fclose writes out what is still buffered, so a full disk may show only here. It stands first
  // in the condition so that the file is closed even after a failed write, and release keeps
  // FileCloser from closing it twice.
  return std::fclose(file.release()) == 0 && !failed;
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
  if (!IsWritten(std::move(file))) RefuseUnwritten(path);
}

void AppendResult(const std::string& path, const std::string& text) {
  const bool isFirst = Begun().insert(path).second;
  File file = myfopen(path, isFirst ? "wb" : "ab");
  std::error_code error;
  // Taken after opening, which has emptied the file on the first write, and before the text goes
  // out: this is the length to return to.
  const std::uintmax_t size = std::filesystem::file_size(path, error);
  std::fputs(text.c_str(), file.get());
  if (IsWritten(std::move(file))) return;
  // The trees so far can still be read, unless half a tree follows them.
  if (!error) std::filesystem::resize_file(path, size, error);
  RefuseUnwritten(path);
}

bool HasResults() { return !Begun().empty(); }

void WriteWhole(const std::string& path, const std::string& text) {
  if (!common::SaveFile(path, text)) RefuseUnwritten(path);
  // Entered so that a later AppendResult adds to this content and doesn't replace it.
  Begun().insert(path);
}

void WriteWhole(const std::string& path, const common::FileWriter& write) {
  if (!common::SaveFile(path, write)) RefuseUnwritten(path);
  Begun().insert(path);
}

}  // namespace tarpan
