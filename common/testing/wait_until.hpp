#pragma once

#include <chrono>
#include <thread>

namespace common {

// Asks again and again whether it is so, for up to a minute: the machine may be busy.
template <class Question>
bool WaitUntil(Question isSo) {
  for (int i = 0; i < 6000; ++i) {
    if (isSo()) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return false;
}

}  // namespace common
