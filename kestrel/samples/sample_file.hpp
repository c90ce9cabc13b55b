#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Opens the file, or makes a new one, and keeps it to this process until it is closed: results of
// two runs would mix. None after a message.
File OpenOwnFile(const std::string& name);
bool IsOfOtherProcess(const std::string& name);           // which is writing to it
Status Empty(const File& file, const std::string& name);  // ERROR after a message

// An output file that grows during a run. It holds whole texts at any time: when the disk is full,
// and when the program is killed.
class SampleFile {
 public:
  SampleFile() = default;
  // Goes on at the end of the file. `closing` always stands last: the next text takes its place.
  SampleFile(File file, std::string name, std::string closing = "");
  // A new file that never got a text doesn't stay.
  ~SampleFile() { RemoveUnused(); }
  SampleFile(SampleFile&&) = default;
  SampleFile& operator=(SampleFile&&) = default;

  void StartAnew();  // the next text replaces all others

  bool IsOpen() const { return !name_.empty(); }
  Status Write(std::string_view text);  // ERROR after a message: the file is then as before
  void Mark() { marked_ = length_; }
  void GoBackToMark();  // without the texts since then
  Status Flush();       // until the text would survive a power failure; ERROR after a message
  Status Close();       // nothing for a file that isn't open; ERROR after a message

 private:
  Status Report() const;
  void EndHere();
  void RemoveUnused() const;

  File file_;
  std::string name_;  // "" for a file that isn't open
  std::string closing_;
  long length_ = 0;  // without the closing text
  long marked_ = 0;  // the length at the mark
  bool startsAnew_ = NO;
};

}  // namespace kestrel
