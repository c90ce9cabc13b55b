/*
 * Opens, removes, backs up and scans files whose names are put behind the working directory. The
 * opening functions share one helper and differ in mode and in whether a failure is reported. The
 * scanning functions read character by character and take LF, CR and CR LF as line ends, so text
 * from any platform can be read. Some of them rewind the stream and some go on from where it
 * stands, which matters when they are combined.
 */
#include "kestrel/base/files.hpp"

#include <algorithm>
#include <filesystem>
#include <string_view>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"

namespace kestrel {
namespace {

File Open(const std::string& name, const char* mode) {
  // The two are joined as they are, so a working directory that isn't empty has to end in "/".
  return File(std::fopen((settings.workingDir + name).c_str(), mode));
}

File Reported(File file, const std::string& name) {
  if (!file) PrintMessage("Could not open file \"%s\"\n", name.c_str());
  return file;
}

// The CR LF of a line counts as one line end.
void SkipLineFeed(std::FILE* stream) {
  const int next = std::getc(stream);
  // What follows a lone CR belongs to the next line and is put back.
  if (next != '\n' && next != EOF) std::ungetc(next, stream);
}

std::string_view FirstWord(std::string_view line) {
  // Nothing found gives npos, which is cut to the length: a blank line has an empty first word.
  const std::size_t start = std::min(line.find_first_not_of(" \t"), line.size());
  const std::size_t end = std::min(line.find_first_of(" \t", start), line.size());
  return line.substr(start, end - start);
}

}  // namespace

File OpenTextFileR(const std::string& name) {
  return Reported(Open(name, "r"), settings.workingDir + name);
}
File OpenTextFileW(const std::string& name) { return Reported(Open(name, "w+"), name); }
File OpenTextFileA(const std::string& name) { return Reported(Open(name, "a+"), name); }
File OpenBinaryFileR(const std::string& name) { return Reported(Open(name, "rb"), name); }
File TestOpenTextFileR(const std::string& name) { return Open(name, "r"); }
File OpenTextFileRQuait(const std::string& name) { return Open(name, "r"); }

Status TestWriting(const std::string& name) {
  const std::string path = settings.workingDir + name;
  std::error_code ignored;
  // Has to be asked before opening, because append mode creates a missing file. One that was there
  // keeps its contents and isn't removed.
  const bool isNew = !std::filesystem::exists(path, ignored);
  if (!OpenTextFileA(name)) return ERROR;
  if (isNew) RemoveFile(name);
  return NO_ERROR;
}

void RemoveFile(const std::string& name) {
  std::error_code ignored;
  const std::string path = settings.workingDir + name;
  // canonical follows links, so the file at their end is removed. Failures are ignored, also when
  // there is no such file.
  std::filesystem::remove(std::filesystem::canonical(path, ignored), ignored);
}

Status CheckNameLength(const std::string& name, const char* what) {
  constexpr int kLongestName = 99;
  const int length = static_cast<int>(name.size());
  if (length <= kLongestName) return NO_ERROR;
  PrintMessage("Maximum allowed length of %s is %d characters. The given name:\n", what,
               kLongestName);
  PrintMessage("   '%s'\n", name.c_str());
  return Refuse("has %d characters.\n", length);
}

int SafeFclose(File& file) {
  if (!file) return EOF;
  // Asked before closing, as the stream is gone afterwards. fclose needn't report a write that
  // failed earlier.
  const bool failed = std::ferror(file.get()) != 0;
  // release gives up the handle, so that it isn't closed a second time.
  const int result = std::fclose(file.release());
  return failed ? EOF : result;
}

Status KeepBackup(const std::string& name) {
  const std::string path = settings.workingDir + name;
  // The new backup is made under this name first and then renamed over the old one, which thus
  // stays until its successor is complete.
  const std::string beside = path + "~new";
  std::error_code error;
  // One left by an interrupted run would make the link fail.
  std::filesystem::remove(beside, error);
  // A hard link shares its contents with the file: writing into the file in place would change the
  // backup as well.
  std::filesystem::create_hard_link(path, beside, error);
  if (error) std::filesystem::copy_file(path, beside, error);  // not all disks have links
  if (!error) std::filesystem::rename(beside, path + "~", error);
  return error ? Refuse("Could not rename file %s\n", path.c_str()) : NO_ERROR;
}

bool ReadLine(std::FILE* stream, std::string& line) {
  line.clear();
  int c = getc_unlocked(stream);
  // Only an end before the first character means that there is no line. A last line without a line
  // end is still given.
  if (c == EOF) return false;
  for (; c != EOF && c != '\n' && c != '\r'; c = getc_unlocked(stream)) {
    line += static_cast<char>(c);
  }
  if (c == '\r') SkipLineFeed(stream);
  return true;
}

int LongestLine(std::FILE* stream) {
  std::rewind(stream);
  int longest = 0;
  int length = 0;
  for (int c = getc_unlocked(stream); c != EOF; c = getc_unlocked(stream)) {
    if (c != '\n' && c != '\r') {
      ++length;
      continue;
    }
    if (c == '\r') {
      const int next = getc_unlocked(stream);
      // The LF of a CR LF adds one: "abc\r\n" measures 4, and the result is 5.
      if (next == '\n') ++length;
      if (next != '\n' && next != EOF) std::ungetc(next, stream);
    }
    longest = std::max(longest, length);
    length = 0;
  }
  std::rewind(stream);
  return longest + 1;
}

int LineTermType(std::FILE* stream) {
  std::rewind(stream);
  int c = getc_unlocked(stream);
  while (c != EOF && c != '\n' && c != '\r') c = getc_unlocked(stream);
  int type = LINETERM_UNIX;
  if (c == '\r') type = getc_unlocked(stream) == '\n' ? LINETERM_DOS : LINETERM_MAC;
  std::rewind(stream);
  return type;
}

long LastBlock(std::FILE* stream) {
  std::rewind(stream);
  long position = 0;
  for (std::string line; ReadLine(stream, line);) {
    // ReadLine has also taken the LF of a CR LF, so this is where the next line starts.
    if (FirstWord(line) == "begin") position = std::ftell(stream);
  }
  return position;
}

long FirstTree(std::FILE* stream) {
  std::string line;
  // The position is taken before each line is read, so the result is the start of the tree line
  // itself. The search goes on from where the stream stands and leaves it behind that line;
  // calling again finds the next tree.
  for (long position = std::ftell(stream); ReadLine(stream, line); position = std::ftell(stream)) {
    if (FirstWord(line) == "tree") return position;
  }
  return 0;
}

}  // namespace kestrel
