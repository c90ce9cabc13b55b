/*
 * Uses a file's name as a lock: taking it renames the file away, releasing it renames the file
 * back.
 */
#include "seqtools/Vexil_SRC/toolbox/file_lock.hpp"

#include <cstdio>
#include <fstream>
#include <thread>

namespace vexil {
namespace {

std::string LockedName(const std::string& path) { return path + ".locked"; }

}  // namespace

int Lock(const std::string& path, std::chrono::milliseconds pause) {
  constexpr int kTries = 30;
  for (int i = 0; i < kTries; ++i) {
    const bool isReadable = std::ifstream(path).is_open();
    // While another program holds the lock, the file is missing under its own name, so the try
    // fails and is repeated after the pause.
    if (isReadable && std::rename(path.c_str(), LockedName(path).c_str()) == 0) return 1;
    std::this_thread::sleep_for(pause);
  }
  std::fprintf(stderr, "File %s not available,  Try later.\n\n", path.c_str());
  return 0;
}

void Unlock(const std::string& path) {
  if (std::rename(LockedName(path).c_str(), path.c_str()) != 0) {
    std::perror(path.c_str());
  }
}

}  // namespace vexil
