#pragma once

#include <cstdio>
#include <memory>
#include <string>

#include "common/save_file.hpp"

namespace tarpan {

struct FileCloser {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, FileCloser>;

// Opens a file ("r" and "rb" read, all other modes write), or ends the run with a message.
File myfopen(const std::string& path, const char* mode);

// Whether the file can be opened for reading.
bool filexists(const std::string& path);

// Closes a file that was written. The run ends with a message when its text didn't reach the disk.
void CloseWritten(File file, const std::string& path);

// Adds text to a result file. The first call for a path replaces what an earlier run left there.
// The run ends with a message when the text can't be written; then the file has nothing of it.
void AppendResult(const std::string& path, const std::string& text);

// Whether this run has written any result so far.
bool HasResults();

// Makes `text` the whole content of the file: written beside it, then renamed, so that an older
// file stays whole until the new one is. The run ends with a message when that fails.
void WriteWhole(const std::string& path, const std::string& text);
void WriteWhole(const std::string& path, const common::FileWriter& write);

}  // namespace tarpan
