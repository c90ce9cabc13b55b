/*
 * Keeps output files whole while they grow. A file is reserved with a lock, and each text is
 * written together with the closing text at a position that SampleFile keeps itself, over the
 * former closing text. That position moves only after a write has succeeded, so a failed one can
 * be undone by closing the file at the old position.
 */
#include "kestrel/samples/sample_file.hpp"

#include <cerrno>
#include <cstring>
#include <filesystem>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"

namespace kestrel {
namespace {

// One call may write only a part, so the rest follows at its own position. A signal before the
// first byte is no failure. After NO, a part of the text may be on the disk.
bool WriteAt(int descriptor, std::string_view text, long position) {
  while (!text.empty()) {
    const ssize_t count = pwrite(descriptor, text.data(), text.size(), position);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return NO;
    text.remove_prefix(count);
    position += count;
  }
  return YES;
}

// Disks that can't reserve files let everybody have them.
bool Reserve(const File& file) {
  // LOCK_NB gives an answer at once where the call would otherwise wait for the other run. The
  // lock ends when the file is closed.
  return flock(fileno(file.get()), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

}  // namespace

File OpenOwnFile(const std::string& name) {
  File file = OpenTextFileA(name);
  if (!file) return file;
  if (!Reserve(file)) {
    PrintMessage("Another run is writing to file \"%s\"\n", name.c_str());
    return nullptr;
  }
  // A file that was opened for appending would ignore the position of a text.
  const int descriptor = fileno(file.get());
  fcntl(descriptor, F_SETFL, fcntl(descriptor, F_GETFL) & ~O_APPEND);
  return file;
}

Status Empty(const File& file, const std::string& name) {
  if (ftruncate(fileno(file.get()), 0) == 0) return NO_ERROR;
  return Refuse("Could not empty file \"%s\"\n", name.c_str());
}

bool IsOfOtherProcess(const std::string& name) {
  // This mode makes no new file, so a missing one gives NO. A lock that is obtained here ends with
  // the function.
  const File file(std::fopen((settings.workingDir + name).c_str(), "r+"));
  return file && !Reserve(file);
}

SampleFile::SampleFile(File file, std::string name, std::string closing)
    : file_(std::move(file)), name_(std::move(name)), closing_(std::move(closing)) {
  // All that the file holds counts as text, so the first Write goes behind it.
  std::fseek(file_.get(), 0, SEEK_END);
  length_ = std::ftell(file_.get());
}

void SampleFile::StartAnew() {
  // The old texts stay on the disk until the next Write, so a run that fails before it loses
  // nothing.
  startsAnew_ = YES;
  length_ = 0;
}

Status SampleFile::Report() const {
  return Refuse("Could not write to file \"%s\" (%s)\n", name_.c_str(), std::strerror(errno));
}

Status SampleFile::Write(std::string_view text) {
  // When emptying fails, the flag stays set and the next Write tries again.
  if (startsAnew_ && Empty(file_, name_) != NO_ERROR) return ERROR;
  startsAnew_ = NO;
  const int descriptor = fileno(file_.get());
  if (WriteAt(descriptor, std::string(text) + closing_, length_)) {
    length_ += static_cast<long>(text.size());
    return NO_ERROR;
  }
  // The report needs errno, which the calls in EndHere may change.
  const Status status = Report();
  EndHere();
  return status;
}

void SampleFile::EndHere() {
  const int descriptor = fileno(file_.get());
  // A former closing text, or what followed it, has its place on the disk still.
  const bool isClosed = WriteAt(descriptor, closing_, length_);
  const std::size_t length = length_ + (isClosed ? closing_.size() : 0);
  if (ftruncate(descriptor, static_cast<long>(length)) != 0) {
    PrintMessage("The last lines of file \"%s\" are incomplete\n", name_.c_str());
  }
}

void SampleFile::GoBackToMark() {
  // Without a Mark before, the mark is at 0 and all texts go.
  if (length_ == marked_) return;
  length_ = marked_;
  EndHere();
}

Status SampleFile::Flush() {
  return !file_ || fsync(fileno(file_.get())) == 0 ? NO_ERROR : Report();
}

void SampleFile::RemoveUnused() const {
  std::error_code ignored;
  const bool isUnused = file_ && startsAnew_;
  // A failed size query gives a huge number and not 0, so the file stays in that case.
  if (isUnused && std::filesystem::file_size(settings.workingDir + name_, ignored) == 0) {
    RemoveFile(name_);
  }
}

Status SampleFile::Close() {
  // The name must last until here and until a report: it is cleared at the end, which makes IsOpen
  // say NO.
  RemoveUnused();
  const Status status = !file_ || SafeFclose(file_) == 0 ? NO_ERROR : Report();
  name_.clear();
  return status;
}

}  // namespace kestrel
