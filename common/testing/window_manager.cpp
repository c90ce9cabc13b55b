/*
 * Runs openbox as a child process on an X display and asks that display which windows there are.
 * Openbox publishes its lists as properties of the root window, and a private helper reads them
 * over a connection that lives as long as the object. The constructor waits for openbox to
 * announce itself in the same way before titles are asked for.
 */
#include "common/testing/window_manager.hpp"

#include <csignal>
#include <stdexcept>

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "common/testing/wait_until.hpp"

namespace common {

WindowManager::WindowManager(const std::string& display)
    : display_(XOpenDisplay(display.c_str())), process_(fork()) {
  if (process_ == 0) {
    prctl(PR_SET_PDEATHSIG, SIGTERM);  // also when the test crashes
    setenv("DISPLAY", display.c_str(), 1);
    execlp("openbox", "openbox", "--sm-disable", nullptr);
    _exit(127);
  }
  // waitpid gives 0 while the child runs. Its process id, or -1 for an error, counts as ended.
  const auto hasEnded = [this] { return waitpid(process_, nullptr, WNOHANG) != 0; };
  const auto isReady = [this] { return !Listed("_NET_SUPPORTING_WM_CHECK").empty(); };
  bool ended = false;
  WaitUntil([&] { return (ended = hasEnded()) || isReady(); });
  if (ended) throw std::runtime_error("openbox doesn't start: is it installed?");
}

WindowManager::~WindowManager() {
  kill(process_, SIGTERM);
  waitpid(process_, nullptr, 0);
  XCloseDisplay(display_);
}

std::vector<unsigned long> WindowManager::Listed(const char* property) const {
  constexpr long kMost = 1000;
  Atom type = None;
  int format = 0;
  unsigned long count = 0, left = 0;
  unsigned char* data = nullptr;
  XGetWindowProperty(display_, DefaultRootWindow(display_), XInternAtom(display_, property, False),
                     0, kMost, False, XA_WINDOW, &type, &format, &count, &left, &data);
  // A property that isn't set leaves no data, which makes an empty list.
  if (data == nullptr) return {};
  const auto* const first =
      reinterpret_cast<const unsigned long*>(data);  // Xlib's way to give them
  std::vector<unsigned long> windows(first, first + count);
  XFree(data);
  return windows;
}

std::vector<std::string> WindowManager::Titles() const {
  std::vector<std::string> titles;
  for (const unsigned long window : Listed("_NET_CLIENT_LIST_STACKING")) {
    char* title = nullptr;
    XFetchName(display_, window, &title);
    // A window without a name gets an empty entry, so places in the result stay those in the
    // stack, bottom first.
    titles.emplace_back(title == nullptr ? "" : title);
    if (title != nullptr) XFree(title);
  }
  return titles;
}

}  // namespace common
