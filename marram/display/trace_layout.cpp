/*
 * Turns a chromatogram and a view into plain lists of coloured lines and texts in window pixels,
 * without drawing them. LayOutTrace hands its arguments to a LayoutBuilder, whose Build adds flag,
 * traces, rectangles, sum and calls one after the other. Trace points and values are scaled by the
 * view, while the rows of letters and bars stand at fixed pixel heights. ChooseFirstView picks the
 * range and the peak height to start with, and ChooseColors names the colours that the lists refer
 * to by slot.
 */
#include "marram/display/trace_layout.hpp"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <span>

#include "common/format.hpp"
#include "marram/calling/trace_measures.hpp"

namespace marram {
namespace {

// Looks for a part of the name, so that shades such as "floralwhite" count as well.
bool HasWhiteBackground(const Settings& settings) {
  return settings.bg_color.find("white") != std::string::npos;
}

// A letter outside kBases gives the index just past its end, so the slot for other bases has to
// follow those of the bases. The cast to unsigned char is needed because toupper is undefined for
// negative values.
int ColorOf(char base) {
  const auto upper = static_cast<char>(std::toupper(static_cast<unsigned char>(base)));
  return static_cast<int>(std::ranges::find(kBases, upper) - kBases.begin());
}

// Serves for one layout: Build moves the result out. The chromatogram, settings and view are held
// by reference and must outlive the builder.
class LayoutBuilder {
 public:
  LayoutBuilder(const Chromatogram& chromatogram, const Settings& settings, const ViewRange& view,
                float baseline)
      : chromatogram_(chromatogram), settings_(settings), view_(view), baseline_(baseline) {}

  TraceLayout Build(float flag) {
    // Added first, so that the traces and calls are painted over the flag.
    if (flag >= 0) AddColumn(kDarkGrey, flag, 0, view_.Height);
    // Slot s gives the colour, and order[s] the trace that is drawn in it.
    for (int s = 0; s < kBaseCount; ++s) AddTrace(s, chromatogram_.trace[chromatogram_.order[s]]);
    if (settings_.ShowRect) AddRectangles();
    if (settings_.SHOW_SUM) AddSum();
    AddStoredCalls();
    if (settings_.PhredCall && !chromatogram_.PHD_CALL.empty()) {
      AddRatedCalls(chromatogram_.PHD_CALL, 50, &MrmCall::stageQuality);
    }
    if (settings_.MyCall && !chromatogram_.MY_CALL.empty()) AddOwnCalls();
    return std::move(layout_);
  }

 private:
  // Both borders are excluded: a point exactly on X1 or X2 isn't shown.
  bool IsInView(int point) const {
    const auto x = static_cast<float>(point);
    return view_.X1 < x && x < view_.X2;
  }
  void AddRow(int y) { layout_.lines.push_back({kDarkGrey, 1, 0, y, view_.Width, y}); }
  // The shift is in pixels and added after scaling, so it stays the same at any zoom.
  void AddColumn(int color, float point, int top, int bottom, int shift = 0) {
    const int x = view_.PixelX(point) + shift;
    layout_.lines.push_back({color, 1, x, top, x, bottom});
  }
  void AddLetter(char letter, int location, int y) {
    const int x = view_.PixelX(static_cast<float>(location));
    layout_.texts.push_back({ColorOf(letter), x, y, std::string(1, letter)});
  }

  template <class Number>
  void AddTrace(int color, const std::vector<Number>& values) {
    constexpr int kMargin = 20;  // pixels below the value 0 in the first view
    // Multiplying by ratioY turns the margin into trace values. The y values grow downwards, so a
    // value v stands at zero - v, above the zero line.
    const float zero = baseline_ - kMargin * view_.ratioY;
    const auto pixelY = [&](int i) {
      return view_.PixelY(zero - static_cast<float>(values[static_cast<std::size_t>(i)]));
    };
    // The size is made an int before 1 is subtracted: an empty trace gives -1 and no lines, where
    // an unsigned size would wrap round to a huge number.
    const int last = static_cast<int>(values.size()) - 1;
    for (int i = 0; i < last; ++i) {
      // Just the start of a line is tested, so the last one may run past the right border.
      if (!IsInView(i)) continue;
      layout_.lines.push_back({color, 2, view_.PixelX(static_cast<float>(i)), pixelY(i),
                               view_.PixelX(static_cast<float>(i + 1)), pixelY(i + 1)});
    }
  }

  void AddRectangles() {
    for (int s = 0; s < kBaseCount; ++s) {
      AddTrace(s, chromatogram_.rectTrace[chromatogram_.order[s]]);
    }
    AddTrace(kOtherBase, chromatogram_.rectTrace[kBaseCount]);
  }

  void AddSum() {
    AddTrace(HasWhiteBackground(settings_) ? kGrey : kOtherBase, chromatogram_.trace_of_sum);
    AddTrace(kGrey, std::vector<int>(chromatogram_.trace[0].size()));  // its base line
  }

  void AddStoredCalls() {
    const int numberColor = HasWhiteBackground(settings_) ? kGrey : kOtherBase;
    for (int j = 0; j < chromatogram_.seq_length(); ++j) {
      const ChromCall& call = chromatogram_.CALL[j];
      if (!IsInView(call.location)) continue;
      AddLetter(call.base, call.location, 20);
      AddColumn(ColorOf(call.base), static_cast<float>(call.location), 25, 35);
      // Counts by index and not by what is visible, so the numbers 0, 5, 10 stay with their calls
      // when the view moves.
      if (j % 5 != 0) continue;
      const int x = view_.PixelX(static_cast<float>(call.location));
      layout_.texts.push_back({numberColor, x, view_.Height - 2, common::Format("%i", j)});
    }
  }

  // Letters over a row, and bars that hang from it by the quality.
  void AddRatedCalls(const std::vector<MrmCall>& calls, int row, float MrmCall::*quality) {
    constexpr int kGoodQuality = 15;
    // Bars grow downwards by a pixel per unit, so one that reaches this second line has a quality
    // of at least 15. For row 50 it stands at 65.
    AddRow(row + kGoodQuality);
    AddRow(row);
    for (const MrmCall& call : calls) {
      if (IsInView(call.location)) AddLetter(call.base, call.location, row - 5);
    }
    AddBars(calls, row, quality, 0);
  }

  // A pixel for each unit of quality.
  void AddBars(const std::vector<MrmCall>& calls, int row, float MrmCall::*quality, int shift) {
    for (const MrmCall& call : calls) {
      if (!IsInView(call.location)) continue;
      // Quality 20.7 in row 50 gives a bar from 50 to 70. The limit keeps huge qualities from
      // running far beyond the window.
      const auto length = std::min(call.*quality, static_cast<float>(view_.Height));
      AddColumn(ColorOf(call.base), static_cast<float>(call.location), row,
                row + static_cast<int>(length), shift);
    }
  }

  void AddOwnCalls() {
    // Follows the setting alone: the own calls stay at 100 even when there are no Phred calls to
    // fill row 50.
    const int row = settings_.PhredCall ? 100 : 50;
    AddRatedCalls(chromatogram_.MY_CALL, row, &MrmCall::quality);
    // Five pixels to the right, since both bars hang from the same row and would cover each other.
    if (settings_.DRAW_GAP_Q) AddBars(chromatogram_.MY_CALL, row, &MrmCall::gapQuality, 5);
  }

  const Chromatogram& chromatogram_;
  const Settings& settings_;
  const ViewRange& view_;
  float baseline_;
  TraceLayout layout_;
};

}  // namespace

std::array<std::string, kColorCount> ChooseColors(const Settings& settings) {
  // The order must be that of ColorSlot, as the slots are used as indices.
  std::array<std::string, kColorCount> colors{"green", "skyblue2", "yellow", "red",
                                              "white", "grey",     "black",  "darkgrey"};
  const std::array<std::string, kBaseCount> chosen{settings.colA, settings.colC, settings.colG,
                                                   settings.colT};
  for (int s = 0; s < kBaseCount; ++s) {
    if (!chosen[s].empty()) colors[s] = chosen[s];
  }
  // Comes after the settings have been applied, so these two replacements win over a chosen
  // colour.
  if (HasWhiteBackground(settings)) {  // on which yellow and white can't be seen
    colors[2] = "orange";
    colors[kOtherBase] = "black";
  }
  return colors;
}

TraceLayout LayOutTrace(const Chromatogram& chromatogram, const Settings& settings,
                        const ViewRange& view, float baseline, float flag) {
  return LayoutBuilder(chromatogram, settings, view, baseline).Build(flag);
}

FirstView ChooseFirstView(const Chromatogram& chromatogram, const ShownCalls& shown,
                          std::optional<int> center) {
  constexpr float kReach = 50;  // trace points to either side of a center
  const int pointCount = chromatogram.max_num();
  // The start is limited first, so that the count can be limited to what is left and subspan stays
  // in range. With 100 calls, start 90 and count 50 give the last 10.
  const int start = std::clamp(shown.start, 0, chromatogram.seq_length());
  const int count = std::clamp(shown.count, 0, chromatogram.seq_length() - start);
  const auto calls = std::span(chromatogram.CALL).subspan(start, count);
  FirstView view;
  for (const ChromCall& call : calls) {
    // The location is used as an index into the traces below, so calls beyond their ends are
    // passed over.
    if (call.location < 0 || call.location >= pointCount) continue;
    view.maxPeak = std::max(view.maxPeak, FindLargestValue(chromatogram.trace, call.location));
  }
  // No usable call, or nothing but zeros there: the height of the whole chromatogram steps in, and
  // at least 1, so that the vertical scale never starts from 0.
  if (view.maxPeak <= 0) view.maxPeak = std::max(1, chromatogram.maxPeakGlobal);

  if (calls.empty()) {
    view.right = static_cast<float>(pointCount);
  } else {
    view.left = static_cast<float>(calls.front().location);
    view.right = static_cast<float>(calls.back().location);
  }
  // A single call has left equal to right and would give a view without width. At 300 it shows 250
  // to 350. A center replaces the range but not maxPeak, which still comes from the shown calls.
  if (center || view.left >= view.right) {
    const float middle = center ? static_cast<float>(*center) : view.left;
    view.left = middle - kReach;
    view.right = middle + kReach;
  }
  return view;
}

// Looks through the whole list, so the calls need no order. Of two equally near calls the earlier
// one stays, and a distance of 1000 or more gives -1.
int FindNearestCall(const std::vector<MrmCall>& calls, int point) {
  int nearest = -1;
  int least = 1000;  // trace points that are out of reach
  for (std::size_t i = 0; i < calls.size(); ++i) {
    const int distance = std::abs(calls[i].location - point);
    if (distance >= least) continue;
    least = distance;
    nearest = static_cast<int>(i);
  }
  return nearest;
}

}  // namespace marram
