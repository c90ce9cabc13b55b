#pragma once

#include <string>

#include "kestrel/base/types.hpp"
#include "kestrel/samples/sample_file.hpp"

namespace kestrel {

// A table that a summary writes: the stamp of the run, then its text.
class SummaryFile {
 public:
  Status Open(const std::string& name);  // asks before it replaces a file
  Status Finish(const std::string& text);

 private:
  SampleFile file_;
};

}  // namespace kestrel
