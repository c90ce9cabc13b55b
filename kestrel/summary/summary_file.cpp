/*
 * Writes a summary table in one go: after Open, Finish puts out the whole text and closes the
 * file.
 */
#include "kestrel/summary/summary_file.hpp"

#include "kestrel/samples/output_files.hpp"

namespace kestrel {

Status SummaryFile::Open(const std::string& name) {
  file_ = OpenNewSampleFile(name);
  return file_.IsOpen() ? NO_ERROR : ERROR;
}

Status SummaryFile::Finish(const std::string& text) {
  const std::string stampLine = stamp.size() > 1 ? "[ID: " + stamp + "]\n" : "";
  const Status written = file_.Write(stampLine + text);
  // Closed even when writing failed; the status of the write then goes first.
  const Status closed = file_.Close();
  return written == NO_ERROR ? closed : written;
}

}  // namespace kestrel
