#pragma once

#include <chrono>
#include <string>

namespace vexil {

// Locks a file by renaming it to PATH.locked, so of several programs only one succeeds. After 30
// tries with a pause behind each, the result is 0 and a message stands on standard error.
int Lock(const std::string& path, std::chrono::milliseconds pause = std::chrono::seconds(1));

void Unlock(const std::string& path);

}  // namespace vexil
