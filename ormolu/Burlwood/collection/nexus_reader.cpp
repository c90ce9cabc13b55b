#include "ormolu/Burlwood/collection/nexus_reader.hpp"

#include "common/format.hpp"

namespace ormolu {

void MyNexus::NexusError(NxsString msg, file_pos /*pos*/, long line, long col) {
  log_(common::Format("%s at line %ld, column %ld", msg.c_str(), line, col));
  isOK = false;
}

void MyNexus::NexusWarn(const std::string& msg, NxsWarnLevel level, file_pos pos, long line,
                        long col) {
  // The library would read a file that doesn't begin with "#NEXUS".
  if (msg.starts_with("Expecting #NEXUS")) {
    NexusError(NxsString(msg.c_str()), pos, line, col);
  } else {
    Nexus::NexusWarn(msg, level, pos, line, col);
  }
}

}  // namespace ormolu
