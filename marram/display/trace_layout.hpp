#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "marram/base/chromatogram.hpp"
#include "marram/base/settings.hpp"
#include "marram/display/view_range.hpp"

namespace marram {

// The colours of the trace window: those of A, C, G and T come first.
enum ColorSlot { kOtherBase = 4, kGrey = 5, kBlack = 6, kDarkGrey = 7, kColorCount = 8 };

// Their names, from the settings or the window's own.
std::array<std::string, kColorCount> ChooseColors(const Settings& settings);

// Pixels of the window.
struct ColoredLine {
  int color = kOtherBase;
  int width = 1;
  int x1 = 0, y1 = 0, x2 = 0, y2 = 0;
};
struct ColoredText {
  int color = kOtherBase;
  int x = 0, y = 0;  // start of the base line
  std::string text;
};
struct TraceLayout {
  std::vector<ColoredLine> lines;  // those of one colour and width stand together
  std::vector<ColoredText> texts;
};

// What the vertical scale of the window starts from.
inline constexpr float kVerticalScale = 1.25F;

// Everything that the window shows. `flag` is a trace point, or negative for none; `baseline` the
// value that stands at the bottom of the first view.
TraceLayout LayOutTrace(const Chromatogram& chromatogram, const Settings& settings,
                        const ViewRange& view, float baseline, float flag);

// The first view of the window.
struct FirstView {
  float left = 0, right = 0;  // trace points
  int maxPeak = 0;            // largest trace value at the shown calls
};

// Calls of the chromatogram, by index.
struct ShownCalls {
  int start = 0;
  int count = 0;
};

// Shows the given calls or, when there is a `center`, the trace around that point.
FirstView ChooseFirstView(const Chromatogram& chromatogram, const ShownCalls& shown,
                          std::optional<int> center);

// The index of the own call that is nearest to a trace point, or -1 when none is within reach.
int FindNearestCall(const std::vector<MrmCall>& calls, int point);

}  // namespace marram
