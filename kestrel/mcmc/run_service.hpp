#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// Something that happens in some generations of a run, after all chains have made their try: swaps,
// the progress line, samples, diagnostics, the end, steps of the power, checkpoints. All processes
// have the same services, and must agree on when they are due.
class RunService {
 public:
  RunService() = default;
  virtual ~RunService() = default;
  RunService(const RunService&) = delete;
  RunService& operator=(const RunService&) = delete;

  // Before the first generation of a new run: headings, and the chains' start.
  virtual Status Begin() { return NO_ERROR; }

  virtual bool IsDue(int generation) const = 0;
  // An ERROR, which has been reported, ends the run at the next check.
  virtual Status Run(int generation) = 0;

  // The checks of a service, at which all processes learn whether something failed on any of them.
  // Each is the message with which the run then ends, null for no check.
  struct Checks {
    const char* before = nullptr;
    const char* after = nullptr;
  };
  virtual Checks ErrorChecks() const { return {}; }
};

}  // namespace kestrel
