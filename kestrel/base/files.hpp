#pragma once

#include <cstdio>
#include <string>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Files are named relative to settings.workingDir. An opening function gives no file when it fails.
File OpenTextFileR(const std::string& name);       // for reading; a failure is reported
File OpenTextFileW(const std::string& name);       // created or emptied; a failure is reported
File OpenTextFileA(const std::string& name);       // for appending; a failure is reported
File OpenBinaryFileR(const std::string& name);     // for reading; a failure is reported
File TestOpenTextFileR(const std::string& name);   // for reading, without a message
File OpenTextFileRQuait(const std::string& name);  // the same

// Tries whether the file can be written, and leaves it as it is. ERROR after a message.
Status TestWriting(const std::string& name);

// The name may be a link to where the file should be: the link stays.
void RemoveFile(const std::string& name);

// Names that users give have up to 99 characters. ERROR, after a message that calls the name
// `what`, when this one is longer.
Status CheckNameLength(const std::string& name, const char* what = "file name");

// Closes the file, if there is one. 0, or EOF when there was none or not everything was written.
int SafeFclose(File& file);

// Keeps what is in the file under its name with "~" too, in place of an older backup. The file can
// then be replaced, not changed. ERROR after a message.
Status KeepBackup(const std::string& name);

// The next line without its end, which may be LF, CR or CR LF. NO at the end of the file.
[[nodiscard]] bool ReadLine(std::FILE* stream, std::string& line);

// Length of the longest line plus 1; a CR LF counts as one character more, and a last line without
// a line end isn't measured. Rewinds the file.
int LongestLine(std::FILE* stream);

inline constexpr int LINETERM_UNIX = 0;  // also for a file without any line end
inline constexpr int LINETERM_MAC = 1;
inline constexpr int LINETERM_DOS = 2;
int LineTermType(std::FILE* stream);  // that of the first line end; rewinds the file

// Position after the last line that starts with the word "begin", 0 when there is none.
long LastBlock(std::FILE* stream);

// Position of the next line that starts with the word "tree", 0 when there is none.
long FirstTree(std::FILE* stream);

}  // namespace kestrel
