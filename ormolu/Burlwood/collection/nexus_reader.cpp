#include "ormolu/Burlwood/collection/nexus_reader.hpp"

#include <iostream>
#include <stdexcept>

#include <ncl/nxsreader.h>

#include "common/format.hpp"
#include "ormolu/Burlwood/collection/nexus_buffer.hpp"

// The library calls this where a damaged block breaks its assumptions. Its own version would
// end the program.
void ncl_assertion_failed(const char* expr, const char* /*function*/, const char* /*file*/,
                          long /*line*/) {
  throw std::runtime_error(expr);
}

namespace ormolu {
namespace {

// Remembers whether a block was damaged.
class MyNexus : public Nexus {
 public:
  explicit MyNexus(const std::function<void(const std::string&)>& log) : log_(log) {}

  bool GetIsOK() const { return isOK; }

  void NexusError(NxsString msg, file_pos /*pos*/, long line, long col) override {
    log_(common::Format("%s at line %ld, column %ld", msg.c_str(), line, col));
    isOK = false;
  }
  void NexusWarn(const std::string& msg, NxsWarnLevel level, file_pos pos, long line,
                 long col) override {
    // The library itself would go on with a file that doesn't begin with "#NEXUS".
    if (msg.rfind("Expecting #NEXUS", 0) == 0) {
      NexusError(NxsString(msg.c_str()), pos, line, col);
    } else {
      Nexus::NexusWarn(msg, level, pos, line, col);
    }
  }
  void statusMessage(const std::string& /*message*/) const override {}

 private:
  const std::function<void(const std::string&)>& log_;
  bool isOK = true;
};

}  // namespace

bool ReadBlocks(std::istream& f, const std::function<void(const std::string&)>& log,
                TaxaBlock& taxa, TreesBlock& trees) {
  MyNexus nexus(log);
  nexus.Add(&taxa);
  nexus.Add(&trees);
  NexusBuffer buffer(*f.rdbuf());
  std::istream text(&buffer);
  NexusToken token(text);
  try {
    nexus.Execute(token, true);
  } catch (const XNexus& error) {  // between two blocks: those before it are whole
    std::cout << error.msg << " (line " << error.line << ", column " << error.col << ")\n"
              << std::flush;
  }
  return nexus.GetIsOK();
}

}  // namespace ormolu
