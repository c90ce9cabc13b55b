#pragma once

#include <string>

#include <sys/types.h>

struct _XDisplay;  // NOLINT(bugprone-reserved-identifier): Xlib's name for its Display

namespace common {

// An X server without a screen, for as long as the object lives.
class XServer {
 public:
  XServer();  // throws when Xvfb can't be started
  ~XServer();
  XServer(const XServer&) = delete;
  XServer& operator=(const XServer&) = delete;

  const std::string& Name() const { return name_; }

 private:
  pid_t process_ = 0;
  std::string name_;
};

// Someone who sits at the server: looks at one window, moves the real mouse in it and presses the
// real keys. Places are pixels of that window.
class XUser {
 public:
  explicit XUser(const std::string& display);
  ~XUser();
  XUser(const XUser&) = delete;
  XUser& operator=(const XUser&) = delete;

  // Waits for a window with this title to be shown. From then on it is the one looked at, and it
  // gets the keys.
  bool FindWindow(const std::string& title);
  bool IsShown(const std::string& title);
  void Move(int x, int y);
  void Press(int button);
  void Release(int button);
  void Click(int button, int x, int y);
  void HoldShift(bool isHeld);
  // Keys by their X names, pressed together: "Control_L+Shift_L+s".
  void PressKeys(const std::string& keys);
  void Type(const std::string& text);  // printable ASCII

  static constexpr unsigned long kNoColor = 0xff000000;  // outside the screen
  // Red, green and blue: 0xrrggbb.
  unsigned long ColorAt(int x, int y);
  // True as soon as the pixel has this colour, false when it doesn't get it.
  bool WaitForColor(int x, int y, unsigned long color);
  // The topmost pixel of this colour in a column from `top` on, or -1.
  int FindColor(int x, int top, unsigned long color);

 private:
  void Key(unsigned long symbol, bool isDown);

  _XDisplay* display_;
  unsigned long window_ = 0;
  int left_ = 0, top_ = 0;  // of the window on the screen
  int width_ = 0, height_ = 0;
};

}  // namespace common
