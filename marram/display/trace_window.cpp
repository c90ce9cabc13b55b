/*
 * Runs the window: it opens it, waits for X events and redraws the chromatogram as the mouse
 * changes the view. Window_and_Call_Draw is the main loop; a pressed button hands control to
 * buttonmove, which handles dragging until the release, and then to buttonpress, which sets the
 * flag or ends the loop. All of them share view.event, so the order of these calls matters.
 * Changes of view or flag end in Repaint, where draw turns a fresh layout into X requests.
 */
#include "marram/display/trace_window.hpp"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace marram {

// The chromatogram and settings are kept by reference and must outlive the window. A maxPeak of
// 800 puts the baseline at 1000, which leaves room above the highest peak.
TraceWindow::TraceWindow(const Chromatogram& chromatogram, const Settings& settings, int maxPeak)
    : view(settings.DISPLAY),
      chromatogram_(chromatogram),
      settings_(settings),
      baseline_(static_cast<float>(maxPeak) * kVerticalScale) {}

TraceWindow::~TraceWindow() {
  // The picture exists only after a successful Open; without a display there is nothing to free.
  // This runs before the member view is destroyed, while its display can still be used.
  if (map != 0) XFreePixmap(view.display, map);
}

bool TraceWindow::Open(const std::string& title, float x1, float y1, float x2, float y2, int width,
                       int height) {
  if (view.display == nullptr) return false;
  view.X1 = x1;
  view.X2 = x2;
  view.Y1 = y1;
  view.Y2 = y2;
  view.Resize(width, height);
  const int screen = DefaultScreen(view.display);
  const unsigned long black = BlackPixel(view.display, screen);
  window = XCreateSimpleWindow(
      view.display, DefaultRootWindow(view.display), DisplayWidth(view.display, screen) / 3,
      DisplayHeight(view.display, screen) / 3, width, height, 1, black, black);
  // Chosen before the window is mapped, or the first Expose could be missed and the window stay
  // empty. ButtonMotionMask reports movements just while a button is down.
  XSelectInput(
      view.display, window,
      ButtonPressMask | ButtonReleaseMask | ButtonMotionMask | ExposureMask | StructureNotifyMask);
  XStoreName(view.display, window, title.c_str());
  XMapWindow(view.display, window);
  map = hidden_window(view, window);
  return true;
}

int TraceWindow::Window_and_Call_Draw(const std::string& title, float x1, float y1, float x2,
                                      float y2, int width, int height) {
  if (!Open(title, x1, y1, x2, y2, width, height)) {
    std::fprintf(stderr, "Can't open display\n");
    return 1;
  }
  for (;;) {
    XNextEvent(view.display, &view.event);
    switch (view.event.type) {
      case Expose:
        // Expose events come in series, and count says how many are still to follow. Drawing at
        // the last one avoids repeated work.
        if (view.event.xexpose.count == 0) draw(window);
        break;
      case ConfigureNotify:
        win_dim(view);
        break;
      case ButtonPress:
        // Returns with the release in view.event, which buttonpress then reads. The two can't be
        // swapped.
        buttonmove(window);
        if (!buttonpress(window)) return 1;
        break;
      default:
        break;
    }
  }
}

void TraceWindow::ChooseBackground() {
  view.BackgroundColor = settings_.bg_color;
  setbackground(view, window, settings_.bg_color);
  const auto names = ChooseColors(settings_);
  for (int slot = 0; slot < kColorCount; ++slot) colors_[slot] = Color(view, names[slot]);
  isColored_ = true;
}

void TraceWindow::draw(Drawable drawable) {
  // Done at the first drawing, when the window exists, and then kept for later ones.
  if (!isColored_) ChooseBackground();
  clear_hidden_window(view, drawable);
  const TraceLayout layout = LayOutTrace(chromatogram_, settings_, view, baseline_, FlagLocation_);
  std::vector<XSegment> segments;
  for (std::size_t i = 0; i < layout.lines.size(); ++i) {
    const ColoredLine& line = layout.lines[i];
    segments.push_back({static_cast<short>(line.x1), static_cast<short>(line.y1),
                        static_cast<short>(line.x2), static_cast<short>(line.y2)});
    // Lines are gathered until the colour or width changes or the list ends, then sent in one
    // request. Two red lines and a grey one take two requests.
    const bool isLast = i + 1 == layout.lines.size();
    if (!isLast && layout.lines[i + 1].color == line.color &&
        layout.lines[i + 1].width == line.width) {
      continue;
    }
    setcolor(view, colors_[line.color]);
    setLineWidth(view, line.width);
    XDrawSegments(view.display, drawable, view.Context(), segments.data(),
                  static_cast<int>(segments.size()));
    // Without this the next group would paint these lines again in its own colour.
    segments.clear();
  }
  // Texts come after the lines, so that letters and numbers aren't covered.
  for (const ColoredText& text : layout.texts) {
    setcolor(view, colors_[text.color]);
    XDrawString(view.display, drawable, view.Context(), text.x, text.y, text.text.c_str(),
                static_cast<int>(text.text.size()));
  }
  XFlush(view.display);
}

void TraceWindow::Repaint(Window target) {
  draw(map);
  show_hidden_window(view, map, target);
  XFlush(view.display);
}

void TraceWindow::buttonmove(Window target) {
  // Still the place of the press; the first XWindowEvent below overwrites the event.
  int x = view.event.xbutton.x, y = view.event.xbutton.y;
  for (;;) {
    // Takes just button and motion events of this window. An Expose that arrives during a drag
    // waits in the queue for the main loop.
    XWindowEvent(view.display, target, ButtonReleaseMask | ButtonMotionMask, &view.event);
    if (view.event.type == ButtonRelease) return;
    // Only the latest of the waiting movements counts.
    while (XCheckTypedWindowEvent(view.display, target, MotionNotify, &view.event)) {
    }
    const XMotionEvent motion = view.event.xmotion;
    FollowPointer(target, motion.x - x, motion.y - y, motion.state);
    // Each step is measured from the last handled place, so the steps add up to the whole drag.
    x = motion.x;
    y = motion.y;
  }
}

// The first matching button decides. Button 1 doesn't drag, as its release sets the flag; button 2
// moves sideways and ignores dy. Shift is tested before button 3, so that button 3 with Shift
// zooms vertically and without it horizontally. Moving up, with dy < 0, passes shrink as true.
void TraceWindow::FollowPointer(Window target, int dx, int dy, unsigned int buttons) {
  if ((buttons & Button1Mask) != 0) return;
  if ((buttons & Button2Mask) != 0) {
    translate(target, dx, 0);
  } else if (dy != 0 && (buttons & ShiftMask) != 0) {
    zoom_y_refY(target, dy < 0, baseline_);
  } else if (dy != 0 && (buttons & Button3Mask) != 0) {
    zoom_x(target, dy < 0);
  }
}

bool TraceWindow::buttonpress(Window target) {
  constexpr int kCorner = 9;  // pixels
  const XButtonEvent& release = view.event.xbutton;
  // Tested before the button, so any button closes the window here. What counts is where it was
  // released, not where it was pressed.
  if (release.x <= kCorner && release.y <= kCorner) return false;
  if (release.button != Button1) return true;
  SetFlag(release.x);
  Repaint(target);
  return true;
}

// Scales a pixel to a trace point: in a window of 800 pixels that shows 250 to 350, x = 200 gives
// 200 / 800 * 100 + 250 = 275. A place left of point 0 becomes negative, and the layout then shows
// no flag.
void TraceWindow::SetFlag(int x) {
  constexpr float kFurthest = 1e9F;  // the view may have been shrunk to any width
  const float place =
      static_cast<float>(x) / static_cast<float>(view.Width) * (view.X2 - view.X1) + view.X1;
  // The limit of 1e9 fits into an int, which the conversions below rely on.
  FlagLocation_ = std::clamp(place, -kFurthest, kFurthest);
  std::printf("flag at %i\n", static_cast<int>(std::lround(FlagLocation_)));
  const int nearest = FindNearestCall(chromatogram_.MY_CALL, static_cast<int>(FlagLocation_));
  if (nearest >= 0) {
    const MrmCall& call = chromatogram_.MY_CALL[nearest];
    std::printf("MRM call %c q=%i gap_q=%i\n", call.base, static_cast<int>(call.quality),
                static_cast<int>(call.gapQuality));
  }
  std::fflush(stdout);
}

// Like the zooms below, changes the view before repainting, because the layout is computed anew
// from it.
void TraceWindow::translate(Window target, int dx, int dy) {
  view.Shift(dx, dy);
  Repaint(target);
}

void TraceWindow::zoom_x(Window target, bool shrink) {
  view.ScaleX(shrink);
  Repaint(target);
}

void TraceWindow::zoom_y_refY(Window target, bool shrink, float reference) {
  view.ScaleY(shrink, reference);
  Repaint(target);
}

}  // namespace marram
