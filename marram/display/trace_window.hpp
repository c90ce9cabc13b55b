#pragma once

#include <array>
#include <string>

#include "marram/base/chromatogram.hpp"
#include "marram/base/settings.hpp"
#include "marram/display/trace_layout.hpp"
#include "marram/display/x11_drawing.hpp"

namespace marram {

// Shows a chromatogram with its calls and follows the mouse. The view changes are pixels of the
// window.
class TraceWindow {
 public:
  // `maxPeak` is the trace value that the vertical scale starts from.
  TraceWindow(const Chromatogram& chromatogram, const Settings& settings, int maxPeak);
  ~TraceWindow();
  TraceWindow(const TraceWindow&) = delete;
  TraceWindow& operator=(const TraceWindow&) = delete;

  // Opens the window and serves it until it is closed by a click into its upper-left corner. The
  // result is the program's exit status: 1, also when there is no display.
  int Window_and_Call_Draw(const std::string& title, float x1, float y1, float x2, float y2,
                           int width, int height);

  // False when there is no display.
  bool Open(const std::string& title, float x1, float y1, float x2, float y2, int width,
            int height);
  void draw(Drawable drawable);
  void Repaint(Window target);  // off-screen first, so that the window doesn't flicker

  void buttonmove(Window target);
  // False when the window was closed.
  bool buttonpress(Window target);
  void translate(Window target, int dx, int dy);
  void zoom_x(Window target, bool shrink);
  void zoom_y_refY(Window target, bool shrink, float reference);

  View view;
  Window window = 0;
  Pixmap map = 0;  // off-screen picture

 private:
  void ChooseBackground();
  void FollowPointer(Window target, int dx, int dy, unsigned int buttons);
  void SetFlag(int x);

  const Chromatogram& chromatogram_;
  const Settings& settings_;
  float baseline_;  // trace value at the bottom of the first view
  float FlagLocation_ = -1;
  bool isColored_ = false;
  std::array<unsigned long, kColorCount> colors_{};
};

}  // namespace marram
