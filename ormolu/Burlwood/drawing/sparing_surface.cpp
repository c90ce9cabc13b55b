/*
 * Filters drawing calls by what earlier ones have covered. Upright and level lines are compared
 * pixel by pixel with those of their own direction, slanted ones by their exact end points, and
 * labels by where they begin.
 */
#include "ormolu/Burlwood/drawing/sparing_surface.hpp"

#include <algorithm>

namespace ormolu {

bool SparingSurface::Stretches::Add(int line, int from, int to) {
  constexpr int kFarthest = 100'000;  // what lies outside is drawn without a look
  if (from > to) std::swap(from, to);
  if (from < 0 || to > kFarthest) return true;
  std::vector<char>& drawn = lines_[line];
  if (drawn.size() <= static_cast<std::size_t>(to)) drawn.resize(static_cast<std::size_t>(to) + 1);
  const auto begin = drawn.begin() + from, end = drawn.begin() + to + 1;
  // After 0 to 10, the stretch 5 to 10 is refused, but 5 to 11 is drawn whole.
  if (std::find(begin, end, 0) == end) return false;
  std::fill(begin, end, 1);
  return true;
}

void SparingSurface::DrawLine(int x1, int y1, int x2, int y2) {
  const bool isNew = y1 == y2   ? horizontal_.Add(y1, x1, x2)
                     : x1 == x2 ? vertical_.Add(x1, y1, y2)
                                : slanted_.insert({x1, y1, x2, y2}).second;
  if (isNew) surface_.DrawLine(x1, y1, x2, y2);
}

void SparingSurface::DrawText(const std::string& text, int x, int y) {
  // Tests the first pixel alone, so a label that merely runs into a later one is kept.
  if (!texts_.Add(y, x, x)) return;
  texts_.Add(y, x, x + surface_.GetTextExtent(text).width);
  surface_.DrawText(text, x, y);
}

}  // namespace ormolu
