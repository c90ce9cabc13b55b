/*
 * Draws shapes and text given in world coordinates through Xlib, and manages the colours, fonts,
 * off-screen pictures and events that go with them. Each drawing function converts its points with
 * the view's range and passes pixels to the server, using the one graphics context that
 * View::Context returns. Colour, line width and font are state of that context, so they hold for
 * whatever is drawn next, in any window or picture. A picture from hidden_window is drawn into
 * like a window and then copied to the screen with show_hidden_window.
 */
#include "marram/display/x11_drawing.hpp"

#include <algorithm>
#include <cmath>

namespace marram {
namespace {

constexpr int kDegree = 64;  // arcs are measured in 1/64 degree
constexpr int kFullTurn = 360 * kDegree;

// Negative lengths become 0, since Xlib takes widths and heights as unsigned numbers.
int CutLength(float pixels) {
  constexpr float kLongest = 32000;  // the window system's lengths have 16 bits
  return static_cast<int>(std::clamp(pixels, 0.0F, kLongest));
}

struct Box {
  int x = 0, y = 0, width = 0, height = 0;
};

// A corner left of the window moves to `edge`, and the box gets narrower by as much.
Box FindRectangle(const View& view, float x, float y, float w, float h, int edge) {
  Box box{view.PixelX(x), view.PixelY(y), CutLength(w / view.ratioX), CutLength(h / view.ratioY)};
  if (box.x < 0) {
    box.width -= edge - box.x;
    box.x = edge;
  }
  // A box wholly left of the window has a negative width by now, which would turn into a huge
  // unsigned one.
  return {box.x, std::max(0, box.y), std::max(0, box.width), box.height};
}

// The absolute ratio keeps the size positive when an axis runs backwards, with its first edge
// greater than its second.
Box FindEllipse(const View& view, float x, float y, float w, float h) {
  return {view.PixelX(x), view.PixelY(y), CutLength(w / std::abs(view.ratioX) + 0.5F),
          CutLength(h / std::abs(view.ratioY) + 0.5F)};
}

Colormap Colors(const View& view) {
  return DefaultColormap(view.display, DefaultScreen(view.display));
}

// Of the two results, the second is the nearest colour that the screen can show.
XColor LookUpColor(const View& view, const std::string& name) {
  XColor exact{}, onScreen{};
  XLookupColor(view.display, Colors(view), name.c_str(), &exact, &onScreen);
  return onScreen;
}

// Takes a copy, because XAllocColor writes the colour it really allocated, and its pixel, into its
// argument.
unsigned long AllocateColor(const View& view, XColor color) {
  XAllocColor(view.display, Colors(view), &color);
  return color.pixel;
}

// Frees the description but leaves the font loaded on the server; XFreeFont would close it too,
// and the ids that setFont hands out would be dead.
void FreeFontInfo(XFontStruct* info) { XFreeFontInfo(nullptr, info, 1); }

// Takes a waiting event of this kind, if there is one.
bool TakeEvent(View& view, Window window, int type) {
  return XCheckTypedWindowEvent(view.display, window, type, &view.event) != 0;
}

}  // namespace

// A null name makes Xlib use the DISPLAY variable. The connection is closed with the view; if
// opening failed, the pointer is null and the deleter isn't run.
View::View(const std::string& displayName)
    : display(XOpenDisplay(displayName.empty() ? nullptr : displayName.c_str())),
      connection_(display, XCloseDisplay) {}

void line(const View& view, Drawable d, float x1, float y1, float x2, float y2) {
  XDrawLine(view.display, d, view.Context(), view.PixelX(x1), view.PixelY(y1), view.PixelX(x2),
            view.PixelY(y2));
}

void lines(const View& view, Drawable d, const std::vector<std::pair<float, float>>& points) {
  std::vector<XPoint> pixels;
  for (const auto& [x, y] : points) {
    // The casts to short lose nothing, as pixels are confined to -32000 to 32000.
    pixels.push_back({static_cast<short>(view.PixelX(x)), static_cast<short>(view.PixelY(y))});
  }
  XDrawLines(view.display, d, view.Context(), pixels.data(), static_cast<int>(pixels.size()),
             CoordModeOrigin);
}

void putpixel(const View& view, Drawable d, float x, float y) {
  XDrawPoint(view.display, d, view.Context(), view.PixelX(x), view.PixelY(y));
}

void fillrectangle(const View& view, Drawable d, float x, float y, float w, float h) {
  const Box box = FindRectangle(view, x, y, w, h, 0);
  XFillRectangle(view.display, d, view.Context(), box.x, box.y, box.width, box.height);
}

void rectangle(const View& view, Drawable d, float x, float y, float w, float h) {
  // The left side of a box that is cut off goes to pixel -1, just outside the window, so that no
  // false edge is drawn at 0.
  const Box box = FindRectangle(view, x, y, w, h, -1);
  XDrawRectangle(view.display, d, view.Context(), box.x, box.y, box.width, box.height);
}

// r is the full width of the box here, whereas DrawArc takes a radius and builds a box of 2 * r.
// The arc starts at 360 degrees, the same as 0, and runs one full turn.
void circle(const View& view, Drawable d, float x, float y, float r) {
  const Box box = FindEllipse(view, x, y, r, r);
  XDrawArc(view.display, d, view.Context(), box.x, box.y, box.width, box.height, kFullTurn,
           kFullTurn);
}

void FillFullCircle(const View& view, Drawable d, float x, float y, float r) {
  const Box box = FindEllipse(view, x, y, r, r);
  XFillArc(view.display, d, view.Context(), box.x, box.y, box.width, box.height, kFullTurn,
           kFullTurn);
}

// Angles count anticlockwise from three o'clock; 90 degrees are passed on as 5760.
void DrawArc(const View& view, Drawable d, float cx, float cy, float r, float a1, float a2) {
  const Box box = FindEllipse(view, cx - r, cy - r, 2 * r, 2 * r);
  XDrawArc(view.display, d, view.Context(), box.x, box.y, box.width, box.height,
           static_cast<int>(a1 * kDegree), static_cast<int>(a2 * kDegree));
}

void outtextXY(const View& view, Drawable d, float x, float y, const std::string& text) {
  XDrawString(view.display, d, view.Context(), view.PixelX(x), view.PixelY(y), text.c_str(),
              static_cast<int>(text.size()));
}

void outcharXY(const View& view, Drawable d, float x, float y, char letter) {
  outtextXY(view, d, x, y, std::string(1, letter));
}

void setLineWidth(const View& view, int width) {
  XSetLineAttributes(view.display, view.Context(), static_cast<unsigned>(width), LineSolid,
                     CapRound, JoinRound);
}

void setcolor(const View& view, unsigned long pixel) {
  XSetForeground(view.display, view.Context(), view.SHADOW != 0 ? pixel * 10 : pixel);
}

unsigned long Color(const View& view, const std::string& name) {
  return AllocateColor(view, LookUpColor(view, name));
}

void setbackground(View& view, Window window, const std::string& name) {
  view.backgroundpixel = Color(view, name);
  // The new background applies only to later clearing, so the window is cleared to show it now.
  // The pixel is also kept for clear_hidden_window.
  XSetWindowBackground(view.display, window, view.backgroundpixel);
  XClearWindow(view.display, window);
}

// The fraction must lie between 0 and 1 for the parts to stay within 16 bits. From a background
// part of 0 to a colour part of 65535, the fraction 0.4 gives 26214.
unsigned long Colorgraded(const View& view, const std::string& name, double fraction, bool full) {
  XColor color = LookUpColor(view, name);
  if (!full) {
    const XColor background = LookUpColor(view, view.BackgroundColor);
    const auto grade = [fraction](unsigned short from, unsigned short to) {
      return static_cast<unsigned short>(from - (from - to) * fraction);
    };
    color.red = grade(background.red, color.red);
    color.green = grade(background.green, color.green);
    color.blue = grade(background.blue, color.blue);
  }
  return AllocateColor(view, color);
}

// The row has one entry more than there are steps: 26, or 251 with SHADOW. Entry 0 is the full
// colour, entry 5 of 26 has the fraction 0.8, and the last is the background.
void init_graded_colors(View& view, const std::string& name) {
  const int steps = view.SHADOW != 0 ? 250 : 25;
  std::vector<unsigned long> row;
  for (int i = 0; i <= steps; ++i) {
    row.push_back(Colorgraded(view, name, static_cast<double>(steps - i) / steps, false));
  }
  view.ColorScale.push_back(std::move(row));
}

void setfont(View& view, const std::string& name) {
  if (const Font font = setFont(view, name)) view.font = font;
}

Font setFont(const View& view, const std::string& name) {
  const FontInfo info(XLoadQueryFont(view.display, name.c_str()), FreeFontInfo);
  if (!info) return 0;
  XSetFont(view.display, view.Context(), info->fid);
  // The id outlives the description, which is freed on return.
  return info->fid;
}

FontInfo getFontStruct(const View& view, Font font) {
  return {XQueryFont(view.display, font), FreeFontInfo};
}

Pixmap hidden_window(const View& view, Window window) {
  const int screen = DefaultScreen(view.display);
  const Pixmap map =
      XCreatePixmap(view.display, window, static_cast<unsigned>(DisplayWidth(view.display, screen)),
                    static_cast<unsigned>(DisplayHeight(view.display, screen)),
                    static_cast<unsigned>(DefaultDepth(view.display, screen)));
  // A new pixmap has undefined contents, so it is filled before anyone draws on it.
  clear_hidden_window(view, map);
  return map;
}

// Covers only the view's current size. It leaves the foreground white, so a colour chosen earlier
// has to be set again before drawing.
void clear_hidden_window(const View& view, Drawable d) {
  XSetForeground(view.display, view.Context(), view.backgroundpixel);
  XFillRectangle(view.display, d, view.Context(), 0, 0, view.Width, view.Height);
  XSetForeground(view.display, view.Context(),
                 WhitePixel(view.display, DefaultScreen(view.display)));
}

void show_hidden_window(const View& view, Drawable source, Drawable target) {
  XCopyArea(view.display, source, target, view.Context(), 0, 0, view.Width, view.Height, 0, 0);
}

// The event must be a ConfigureNotify, as XEvent is a union and other kinds hold different data
// there.
void win_dim(View& view) { view.Resize(view.event.xconfigure.width, view.event.xconfigure.height); }

bool buttonpressed(View& view, Window window) { return TakeEvent(view, window, ButtonPress); }

bool buttonreleased(View& view, Window window) { return TakeEvent(view, window, ButtonRelease); }

}  // namespace marram
