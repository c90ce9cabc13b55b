#pragma once

#include <functional>
#include <string>

#include <ncl/nxsreader.h>

namespace ormolu {

// Reads the blocks of a NEXUS file, and remembers whether one was damaged.
class MyNexus : public Nexus {
 public:
  // `log` gets a line for each error.
  explicit MyNexus(std::function<void(const std::string&)> log) : log_(std::move(log)) {}

  bool GetIsOK() const { return isOK; }

  void NexusError(NxsString msg, file_pos pos, long line, long col) override;
  void NexusWarn(const std::string& msg, NxsWarnLevel level, file_pos pos, long line,
                 long col) override;
  void statusMessage(const std::string& /*message*/) const override {}

 private:
  std::function<void(const std::string&)> log_;
  bool isOK = true;
};

}  // namespace ormolu
