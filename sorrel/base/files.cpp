/*
 * Opens, writes and closes the files of a run, and ends the run through Warn_And_Exit when output
 * fails. An OutputFile only tests at its construction that it can be written; Stream opens it for
 * real at the first use. From then on hasText_ makes each reopening append, so that text of this
 * run isn't wiped.
 */
#include "sorrel/base/files.hpp"

#include <algorithm>
#include <cstdarg>
#include <filesystem>
#include <fstream>
#include <utility>

#include "common/byte_order_mark.hpp"
#include "common/format.hpp"
#include "common/save_file.hpp"
#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

[[noreturn]] void ReportFailedWrite() {
  Warn_And_Exit("\n. Err: an output file can't be written (is the disk full?)\n");
}

// Removes the last place where the file has `text`. There are `behind` more characters, unless
// another run has written to the file as well.
void RemoveText(const std::string& name, const std::string& text, std::size_t behind) {
  std::error_code error;
  if (!std::filesystem::is_regular_file(name, error)) return;  // a device has let it go
  const std::size_t size = std::filesystem::file_size(name);
  std::fstream file(name, std::ios::binary | std::ios::in | std::ios::out);
  // The text is expected right before the last `behind` characters, so the end of the file is read
  // first and the whole file only if that fails. With 100 characters, a text of 10 and 20 behind
  // it, the first try starts at 70.
  for (const std::size_t start : {size - std::min(size, text.size() + behind), std::size_t{0}}) {
    std::string rest(size - start, '\0');
    file.seekg(static_cast<std::streamoff>(start));
    file.read(rest.data(), static_cast<std::streamsize>(rest.size()));
    const std::size_t place = rest.rfind(text);
    if (place == std::string::npos) continue;
    // What follows the text moves forward over it. The file keeps its old length until resize_file
    // cuts the surplus.
    rest.erase(0, place + text.size());
    file.seekp(static_cast<std::streamoff>(start + place));
    file.write(rest.data(), static_cast<std::streamsize>(rest.size()));
    file.close();
    // Closing comes first because it writes out the buffer, and only then does the stream know of
    // every failure.
    if (!file) ReportFailedWrite();
    std::filesystem::resize_file(name, size - text.size());
    return;
  }
}

}  // namespace

FileStream Openfile(std::string& name, Open_Mode mode) {
  if (mode != kOpenToRead) {
    FileStream stream(std::fopen(name.c_str(), mode == kOpenToWrite ? "w" : "a"));
    if (!stream) {
      Warn_And_Exit(common::Format("\n. Err: can't open the output file '%s'\n", name.c_str()));
    }
    return stream;
  }
  // The loop ends with an open file, or with the RunEnd that Getstring_Stdin throws when no answer
  // comes.
  for (;;) {
    FileStream stream(std::fopen(name.c_str(), "r"));
    if (stream) common::SkipByteOrderMark(stream.get());
    // A folder opens as well, but its first character can't be read.
    if (stream && std::ferror(stream.get()) != 0) stream.reset();
    if (stream) return stream;
    Sorrel_Printf("\n. Can't open file '%s', enter a new name : ", name.c_str());
    name = Getstring_Stdin();
  }
}

void Sorrel_Fprintf(std::FILE* stream, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  const int length = std::vfprintf(stream, format, arguments);
  va_end(arguments);
  // A full disk may show only when the buffer is written out, so both results count.
  if (length < 0 || std::fflush(stream) != 0) ReportFailedWrite();
}

void CloseOutput(FileStream& stream) {
  // The stream is released first, since fclose ends its life even when it fails and the deleter
  // must not close it again.
  if (stream && std::fclose(stream.release()) != 0) ReportFailedWrite();
}

OutputFile::OutputFile(std::string name, Open_Mode mode) : name_(std::move(name)), mode_(mode) {
  std::error_code error;
  // The link itself is looked at, not its target, so a link that leads nowhere counts as present
  // and isn't removed below.
  const bool isNew = !std::filesystem::exists(std::filesystem::symlink_status(name_, error));
  // Appending leaves older text alone, and the temporary stream is closed at once.
  Openfile(name_, kOpenToAppend);
  if (isNew) std::filesystem::remove(name_, error);
}

std::FILE* OutputFile::Stream() {
  if (!stream_) stream_ = Openfile(name_, hasText_ ? kOpenToAppend : mode_);
  hasText_ = true;
  return stream_.get();
}

void OutputFile::ReplaceText(const std::string& text) {
  CloseOutput(stream_);
  hasText_ = true;
  if (common::SaveFile(name_, text)) return;
  Sorrel_Printf("\n. %s", text.c_str());
  ReportFailedWrite();
}

void OutputFile::ReplaceLast(const std::string& old, const std::string& text) {
  // The new text is written and closed before the old one is removed, so an interruption leaves at
  // least one of them.
  Sorrel_Fprintf(Stream(), "%s", text.c_str());
  CloseOutput(stream_);
  if (!old.empty()) RemoveText(name_, old, text.size());
}

void OutputFile::Close() {
  // Opening is enough to empty the file in write mode; in append mode the older text stays.
  if (*this && !hasText_) Stream();
  CloseOutput(stream_);
}

bool Filexists(const std::string& name) {
  return FileStream(std::fopen(name.c_str(), "r")) != nullptr;
}

std::string Basename(std::string& path) {
  if (path.empty()) return ".";
  while (path.size() > 1 && path.back() == '/') path.pop_back();
  if (path == "/") return path;
  // Without a slash, npos + 1 is 0 and the whole path is returned.
  return path.substr(path.find_last_of('/') + 1);
}

}  // namespace sorrel
