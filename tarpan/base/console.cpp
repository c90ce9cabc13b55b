/*
 * Sends report text to the screen and to the info file. printBothOpen formats a line once, shows
 * it and passes the same text to WriteInfo, which opens, appends to and closes the file for each
 * call.
 */
#include "tarpan/base/console.hpp"

#include <cerrno>
#include <chrono>
#include <cstdarg>

#include "common/format.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"

namespace tarpan {
namespace {

File OpenInfoFile() {
  if (infoFile.created) return myfopen(infoFile.infoFileName, "ab");
  // With x, opening fails if the file exists, so of two runs that start together only one can
  // create it.
  File file(std::fopen(infoFile.infoFileName.c_str(), "wbx"));
  if (!file && errno == EEXIST) {
    Refuse("Another run has just created %s, exiting ...\n", infoFile.infoFileName.c_str());
  }
  if (!file) file = myfopen(infoFile.infoFileName, "ab");  // for its message
  infoFile.created = true;
  return file;
}

}  // namespace

void printBoth(std::FILE* file, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  const std::string text = common::FormatList(format, arguments);
  va_end(arguments);
  std::fputs(text.c_str(), file);
  std::fputs(text.c_str(), stdout);
}

void printBothOpen(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  const std::string text = common::FormatList(format, arguments);
  va_end(arguments);
  std::fputs(text.c_str(), stdout);
  // Flushed first, because WriteInfo may end the run.
  std::fflush(stdout);
  WriteInfo(text);
}

void WriteInfo(const std::string& text) {
  if (infoFile.infoFileName.empty()) return;
  File file = OpenInfoFile();
  std::fputs(text.c_str(), file.get());
  CloseWritten(std::move(file), infoFile.infoFileName);
}

// Differences of two calls give a duration, which shifts if the system clock is set in between.
double gettime() {
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  return std::chrono::duration<double>(now).count();
}

}  // namespace tarpan
