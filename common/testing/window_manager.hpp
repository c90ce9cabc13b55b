#pragma once

#include <string>
#include <vector>

#include <sys/types.h>

struct _XDisplay;  // NOLINT(bugprone-reserved-identifier): Xlib's name for its Display

namespace common {

// Places and stacks the windows of a display, and gives them the keys, as on a user's screen.
class WindowManager {
 public:
  explicit WindowManager(const std::string& display);  // throws when openbox can't be started
  ~WindowManager();
  WindowManager(const WindowManager&) = delete;
  WindowManager& operator=(const WindowManager&) = delete;

  std::vector<std::string> Titles() const;  // of all windows, the one in front last

 private:
  // Windows that a property of the screen lists.
  std::vector<unsigned long> Listed(const char* property) const;

  _XDisplay* display_;
  pid_t process_;
};

}  // namespace common
