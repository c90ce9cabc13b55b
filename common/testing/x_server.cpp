/*
 * Starts Xvfb as a child process and plays a user on it, with input faked through the XTest
 * extension. The server chooses its own display number and tells it through a pipe; a user then
 * connects by that name. FindWindow has to succeed before the mouse is moved or colours are read,
 * because it stores the window and its place on the screen, on which these rely. Each faked event
 * is followed by XSync, so the server has processed it when the call returns.
 */
#include "common/testing/x_server.hpp"

#include <algorithm>
#include <array>
#include <csignal>
#include <sstream>
#include <stdexcept>
#include <vector>

#include <X11/XKBlib.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <X11/keysym.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "common/testing/wait_until.hpp"

namespace common {
namespace {

bool HasTitle(Display* display, Window window, const std::string& title) {
  char* name = nullptr;
  // Without a title XFetchName gives 0 and leaves the name null; the order of the two tests keeps
  // null from being compared.
  const bool hasTitle = XFetchName(display, window, &name) != 0 && title == name;
  if (name != nullptr) XFree(name);
  return hasTitle;
}

// The uppermost window with this title that is shown, or 0.
Window ShownWindow(Display* display, const std::string& title) {
  Window root = 0, parent = 0, *children = nullptr, found = 0;
  unsigned int count = 0;
  XQueryTree(display, DefaultRootWindow(display), &root, &parent, &children, &count);
  for (unsigned int i = 0; i < count; ++i) {
    XWindowAttributes attributes{};
    if (HasTitle(display, children[i], title) &&
        XGetWindowAttributes(display, children[i], &attributes) != 0 &&
        attributes.map_state == IsViewable) {
      // XQueryTree lists the windows from the bottom up, so the last match is the uppermost.
      found = children[i];
    }
  }
  if (children != nullptr) XFree(children);
  return found;
}

}  // namespace

XServer::XServer() {
  std::array<int, 2> pipeEnds{};
  if (pipe(pipeEnds.data()) != 0) throw std::runtime_error("no pipe for Xvfb");
  process_ = fork();
  if (process_ == 0) {
    prctl(PR_SET_PDEATHSIG, SIGTERM);  // also when the test crashes
    close(pipeEnds[0]);
    // With -displayfd, Xvfb picks a free display and writes its number and a line feed to this
    // descriptor, which stays open across exec.
    const std::string channel = std::to_string(pipeEnds[1]);
    execlp("Xvfb", "Xvfb", "-displayfd", channel.c_str(), "-screen", "0", "1024x768x24",
           "-nolisten", "tcp", "-noreset", nullptr);
    _exit(127);
  }
  // While this process held a writing end too, the loop below would never see the end of the pipe
  // if Xvfb quit without writing, and would hang.
  close(pipeEnds[1]);
  char letter = 0;
  while (read(pipeEnds[0], &letter, 1) == 1 && letter != '\n') name_ += letter;
  close(pipeEnds[0]);
  if (name_.empty()) throw std::runtime_error("Xvfb doesn't start: is it installed?");
  // Xvfb writes the bare number: "99" becomes the display name ":99".
  name_.insert(name_.begin(), ':');
}

XServer::~XServer() {
  kill(process_, SIGTERM);
  waitpid(process_, nullptr, 0);
}

// The error handler set here holds for the whole process. Xlib's default one would end the program
// at the first error; with this one, the failed call returns and its result can be checked.
XUser::XUser(const std::string& display) : display_(XOpenDisplay(display.c_str())) {
  if (display_ == nullptr) throw std::runtime_error("no display " + display);
  // A window may vanish while it is looked at.
  XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
}

XUser::~XUser() { XCloseDisplay(display_); }

bool XUser::FindWindow(const std::string& title) {
  // Each try stores its result, so window_ is 0 after a wait in vain.
  if (!WaitUntil([&] { return (window_ = ShownWindow(display_, title)) != 0; })) return false;
  XWindowAttributes attributes{};
  XGetWindowAttributes(display_, window_, &attributes);
  width_ = attributes.width;
  height_ = attributes.height;
  Window ignored = 0;
  // Finds where the window's upper left corner lies on the screen. It isn't followed later: when
  // the window moves, FindWindow must be called again.
  XTranslateCoordinates(display_, window_, attributes.root, 0, 0, &left_, &top_, &ignored);
  XSetInputFocus(display_, window_, RevertToPointerRoot, CurrentTime);
  XSync(display_, False);
  return true;
}

bool XUser::IsShown(const std::string& title) { return ShownWindow(display_, title) != 0; }

void XUser::Move(int x, int y) {
  // XTest wants places on the screen: for a window at 100, 50 the place 10, 20 is 110, 70. The -1
  // stands for the screen the pointer is on.
  XTestFakeMotionEvent(display_, -1, left_ + x, top_ + y, CurrentTime);
  XSync(display_, False);
}

void XUser::Press(int button) {
  XTestFakeButtonEvent(display_, static_cast<unsigned>(button), True, CurrentTime);
  XSync(display_, False);
}

void XUser::Release(int button) {
  XTestFakeButtonEvent(display_, static_cast<unsigned>(button), False, CurrentTime);
  XSync(display_, False);
}

void XUser::Click(int button, int x, int y) {
  Move(x, y);
  Press(button);
  Release(button);
}

void XUser::Key(unsigned long symbol, bool isDown) {
  XTestFakeKeyEvent(display_, XKeysymToKeycode(display_, symbol), isDown ? True : False,
                    CurrentTime);
  XSync(display_, False);
}

void XUser::HoldShift(bool isHeld) { Key(XK_Shift_L, isHeld); }

void XUser::PressKeys(const std::string& keys) {
  std::vector<unsigned long> symbols;
  std::istringstream names(keys);
  for (std::string name; std::getline(names, name, '+');) {
    symbols.push_back(XStringToKeysym(name.c_str()));
    // All names are looked up before the first key goes down, so an unknown one throws with no key
    // left held.
    if (symbols.back() == NoSymbol) throw std::invalid_argument("no key " + name);
  }
  for (const unsigned long symbol : symbols) Key(symbol, true);
  // Released in reverse: for "Control_L+s" the s goes up first, while Control is still held.
  std::ranges::reverse(symbols);
  for (const unsigned long symbol : symbols) Key(symbol, false);
}

void XUser::Type(const std::string& text) {
  for (const char letter : text) {
    const auto symbol = static_cast<unsigned char>(letter);  // their numbers are those of ASCII
    const KeyCode key = XKeysymToKeycode(display_, symbol);
    // Level 0 is what the key gives without Shift. For 'A' the key is found by its capital but
    // gives 'a' there, so Shift is needed; for 'a' both agree.
    const bool needsShift = XkbKeycodeToKeysym(display_, key, 0, 0) != symbol;
    if (needsShift) HoldShift(true);
    Key(symbol, true);
    Key(symbol, false);
    if (needsShift) HoldShift(false);
  }
}

unsigned long XUser::ColorAt(int x, int y) {
  XImage* const image = XGetImage(display_, window_, x, y, 1, 1, AllPlanes, ZPixmap);
  // XGetImage fails for a place outside the screen. kNoColor has bits above the 24 of a colour, so
  // it never equals a pixel's masked value.
  if (image == nullptr) return kNoColor;
  const unsigned long color = XGetPixel(image, 0, 0) & 0xffffff;
  XDestroyImage(image);
  return color;
}

bool XUser::WaitForColor(int x, int y, unsigned long color) {
  return WaitUntil([&] { return ColorAt(x, y) == color; });
}

int XUser::FindColor(int x, int top, unsigned long color) {
  // Ends at the height that FindWindow stored, and asks the server once for each pixel.
  for (int y = top; y < height_; ++y) {
    if (ColorAt(x, y) == color) return y;
  }
  return -1;
}

}  // namespace common
