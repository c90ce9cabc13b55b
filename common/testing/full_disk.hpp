#pragma once

#include <csignal>

#include <sys/resource.h>

namespace common {

// While it lives, no file grows beyond this size: the part that fits is written, the rest fails.
class FullDisk {
 public:
  explicit FullDisk(rlim_t bytes) {
    getrlimit(RLIMIT_FSIZE, &formerLimit_);
    const rlimit limit = {bytes, formerLimit_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &formerLimit_);
    std::signal(SIGXFSZ, formerHandler_);
  }
  FullDisk(const FullDisk&) = delete;
  FullDisk& operator=(const FullDisk&) = delete;

 private:
  rlimit formerLimit_{};
  void (*formerHandler_)(int) = std::signal(SIGXFSZ, SIG_IGN);
};

}  // namespace common
