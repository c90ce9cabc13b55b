#pragma once

#include <functional>
#include <span>
#include <vector>

namespace sorrel {

// What a function does around a point, for each coordinate.
struct Slopes {
  std::vector<double> first;
  std::vector<double> second;  // 0 or less where it is unknown
};

// A function to minimise. It may put coordinates back between their bounds.
struct Landscape {
  std::function<double(std::span<double> point)> value;
  std::function<Slopes(std::span<const double> point)> slopes;
};

// Moves `point` downhill by the BFGS method until a step promises less than `tolerance`, and
// returns the value there. No coordinate moves by more than `longestStep` at once.
double BFGS(std::span<double> point, double tolerance, double longestStep,
            const Landscape& landscape);

}  // namespace sorrel
