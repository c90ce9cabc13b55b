#include "kestrel/summary/summary_file.hpp"

#include <utility>

#include "kestrel/samples/output_files.hpp"

namespace kestrel {

Status SummaryFile::Open(const std::string& name) {
  File file = OpenNewKSPrintFile(name);
  if (file == nullptr) return ERROR;
  file_ = SampleFile(std::move(file), name);
  return NO_ERROR;
}

Status SummaryFile::Finish(const std::string& text) {
  const std::string stampLine = stamp.size() > 1 ? "[ID: " + stamp + "]\n" : "";
  const Status written = file_.Write(stampLine + text);
  const Status closed = file_.Close();
  return written == NO_ERROR ? closed : written;
}

}  // namespace kestrel
