#pragma once

#include <cstdio>
#include <memory>
#include <string>

namespace sorrel {

enum Open_Mode { kOpenToRead = 0, kOpenToWrite = 1, kOpenToAppend = 2 };

struct FileCloser {
  void operator()(std::FILE* stream) const { std::fclose(stream); }
};
using FileStream = std::unique_ptr<std::FILE, FileCloser>;

// Opens a file. For reading, it asks for another name while the file can't be opened, and `name`
// becomes the name that did. A file that can't be written ends the run.
FileStream Openfile(std::string& name, Open_Mode mode);

// Writes to an output file, which is complete on disk when the call returns. A failed write ends
// the run.
[[gnu::format(printf, 2, 3)]] void Sorrel_Fprintf(std::FILE* stream, const char* format, ...);

// Closes an output file, if it is open. The run ends when its text can't be written.
void CloseOutput(FileStream& stream);

// An output file of a run. An older file of its name stays as it is until there is something to put
// into this one.
class OutputFile {
 public:
  OutputFile() = default;  // the run doesn't write it
  // The run ends when the file can't be written.
  OutputFile(std::string name, Open_Mode mode);

  explicit operator bool() const { return !name_.empty(); }
  std::FILE* Stream();  // what follows replaces the older text, or is appended
  // `text` alone is in the file afterwards. What can't be written is shown before the run ends.
  void ReplaceText(const std::string& text);
  // `text` follows what is in the file, without `old`, which was written in the same way before. If
  // the run is ended meanwhile, at least one of the two is there.
  void ReplaceLast(const std::string& old, const std::string& text);
  void Close();  // a file that got no text is empty now

 private:
  std::string name_;
  Open_Mode mode_ = kOpenToWrite;
  FileStream stream_;
  bool hasText_ = false;
};

bool Filexists(const std::string& name);

// The last part of a path; trailing slashes are cut from `path` itself.
std::string Basename(std::string& path);

}  // namespace sorrel
