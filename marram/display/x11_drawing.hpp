#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include <X11/Xlib.h>

#include "marram/display/view_range.hpp"

namespace marram {

// A connection to an X server and what is drawn through it. Coordinates are those of the world that
// the range shows; everything is drawn with the default graphics context of the default screen.
struct View : ViewRange {
  explicit View(const std::string& displayName);  // "" for the default one

  Display* display;  // null when there is no such display

  XEvent event{};  // the one last read
  unsigned long backgroundpixel = 0;
  std::string BackgroundColor = "black";
  Font font = 0;                                       // last loaded by setfont
  std::vector<std::vector<unsigned long>> ColorScale;  // made by init_graded_colors
  int SHADOW = 0;  // when set, colour values are multiplied by 10

  GC Context() const { return DefaultGC(display, DefaultScreen(display)); }

 private:
  std::unique_ptr<Display, int (*)(Display*)> connection_;
};

using FontInfo = std::unique_ptr<XFontStruct, void (*)(XFontStruct*)>;

void line(const View& view, Drawable d, float x1, float y1, float x2, float y2);
void lines(const View& view, Drawable d, const std::vector<std::pair<float, float>>& points);
void putpixel(const View& view, Drawable d, float x, float y);
void fillrectangle(const View& view, Drawable d, float x, float y, float w, float h);
void rectangle(const View& view, Drawable d, float x, float y, float w, float h);
// The ellipse's box begins at (x, y).
void circle(const View& view, Drawable d, float x, float y, float r);
void FillFullCircle(const View& view, Drawable d, float x, float y, float r);
// About (cx, cy), from a1 degrees over a2 degrees.
void DrawArc(const View& view, Drawable d, float cx, float cy, float r, float a1, float a2);
void outtextXY(const View& view, Drawable d, float x, float y, const std::string& text);
void outcharXY(const View& view, Drawable d, float x, float y, char letter);

void setLineWidth(const View& view, int width);
inline void setlinewidth(const View& view, int width) { setLineWidth(view, width); }
void setcolor(const View& view, unsigned long pixel);
unsigned long Color(const View& view, const std::string& name);
void setbackground(View& view, Window window, const std::string& name);
// Between the background (fraction 0) and the named colour (1); with `full` the colour itself.
unsigned long Colorgraded(const View& view, const std::string& name, double fraction, bool full);
// Adds a row from the full colour to the background to the view's ColorScale.
void init_graded_colors(View& view, const std::string& name);

// Both load a font and draw texts in it from then on; setfont also keeps it in the view. A name
// that the server doesn't know changes nothing and gives 0.
void setfont(View& view, const std::string& name);
Font setFont(const View& view, const std::string& name);
FontInfo getFontStruct(const View& view, Font font);

// An off-screen picture of the screen's size, to be freed with XFreePixmap.
Pixmap hidden_window(const View& view, Window window);
void clear_hidden_window(const View& view, Drawable d);
void show_hidden_window(const View& view, Drawable source, Drawable target);

void win_dim(View& view);
// Take a waiting event of the window into view.event, if there is one.
bool buttonpressed(View& view, Window window);
bool buttonreleased(View& view, Window window);

}  // namespace marram
