/*
 * Minimises a function of many variables from its values and slopes. BFGS asks Curvature for a
 * direction, shortens it to the longest step allowed, lets SearchLine find a point that is low
 * enough, and teaches Curvature the step and the change of slope. When progress stalls, it drops
 * what was learnt and tries again from the plain diagonal; only a stall in that state, or the
 * limit of iterations, ends the search.
 */
#include "sorrel/numerics/quasi_newton.hpp"

#include <algorithm>
#include <cmath>
#include <deque>
#include <numeric>
#include <utility>

namespace sorrel {
namespace {

using Vector = std::vector<double>;

double Product(std::span<const double> a, std::span<const double> b) {
  return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}

Vector Difference(std::span<const double> a, std::span<const double> b) {
  Vector difference(a.begin(), a.end());
  for (std::size_t i = 0; i < a.size(); ++i) difference[i] -= b[i];
  return difference;
}

// The inverse of the second derivatives, as the last steps have shown it.
class Curvature {
 public:
  explicit Curvature(const Slopes& start) : diagonal_(start.first.size()) {
    for (std::size_t i = 0; i < diagonal_.size(); ++i) {
      // Without a valley ahead, the first step is at most 1 long.
      diagonal_[i] = 1.0 / std::max({start.second[i], std::abs(start.first[i]), 1e-6});
    }
  }

  // Keeps a pair only when the slope clearly grows along the step. A bend of 0 or less would
  // divide by zero or let Direction point uphill. Beyond 30 pairs the oldest goes.
  void Learn(Vector step, Vector slopeChange) {
    constexpr std::size_t kMemory = 30;
    const double bend = Product(step, slopeChange);
    if (bend <= 1e-10 * std::sqrt(Product(step, step) * Product(slopeChange, slopeChange))) return;
    pairs_.push_back({std::move(step), std::move(slopeChange), 1.0 / bend});
    if (pairs_.size() > kMemory) pairs_.pop_front();
  }

  void Forget() { pairs_.clear(); }

  // Applies the inverse curvature without building a matrix: from the newest pair to the oldest it
  // takes shares out of the gradient, scales by the diagonal, then returns from the oldest to the
  // newest. shares serves as a stack, so each pair finds its own share at the end.
  Vector Direction(std::span<const double> gradient) const {
    Vector direction(gradient.begin(), gradient.end());
    std::vector<double> shares;
    for (auto pair = pairs_.rbegin(); pair != pairs_.rend(); ++pair) {
      shares.push_back(pair->inverseBend * Product(pair->step, direction));
      AddTo(direction, -shares.back(), pair->slopeChange);
    }
    for (std::size_t i = 0; i < direction.size(); ++i) direction[i] *= -diagonal_[i];
    for (const Pair& pair : pairs_) {
      const double share = pair.inverseBend * Product(pair.slopeChange, direction);
      // Both signs are minus because the diagonal has already turned the vector downhill.
      AddTo(direction, -shares.back() - share, pair.step);
      shares.pop_back();
    }
    return direction;
  }

 private:
  struct Pair {
    Vector step;
    Vector slopeChange;
    double inverseBend;
  };

  static void AddTo(Vector& sum, double factor, const Vector& addend) {
    for (std::size_t i = 0; i < sum.size(); ++i) sum[i] += factor * addend[i];
  }

  Vector diagonal_;
  std::deque<Pair> pairs_;
};

// Goes from `point` along `direction` until the function has fallen enough, and returns its value
// there. `point` stays when it never does.
double SearchLine(std::span<double> point, double start, double slope, const Vector& direction,
                  const Landscape& landscape) {
  constexpr double kShortest = 1e-6;
  const Vector old(point.begin(), point.end());
  for (double fraction = 1.0; fraction > kShortest;) {
    // Starts from old every time, since value may have moved coordinates of point.
    for (std::size_t i = 0; i < old.size(); ++i) point[i] = old[i] + fraction * direction[i];
    const double value = landscape.value(point);
    if (value <= start + 1e-4 * fraction * slope) return value;
    // The lowest point of the parabola through the start and this trial.
    const double bend = 2.0 * (value - start - fraction * slope);
    // With start 0, slope -1 and a value of 1 at fraction 1, bend is 4 and the next fraction 0.25.
    // The clamp keeps each cut between a tenth and a half.
    fraction *= std::clamp(-slope * fraction / bend, 0.1, 0.5);
  }
  std::ranges::copy(old, point.begin());
  return landscape.value(point);
}

}  // namespace

double BFGS(std::span<double> point, double tolerance, double longestStep,
            const Landscape& landscape) {
  constexpr int kMaxIterations = 200;
  double value = landscape.value(point);
  Slopes slopes = landscape.slopes(point);
  Curvature curvature(slopes);
  bool fresh = true;
  for (int iteration = 0; iteration < kMaxIterations; ++iteration) {
    Vector direction = curvature.Direction(slopes.first);
    double longest = 0.0;
    for (const double step : direction) longest = std::max(longest, std::abs(step));
    if (longest > longestStep) {
      for (double& step : direction) step *= longestStep / longest;
    }
    const double slope = Product(direction, slopes.first);
    if (-slope < tolerance && fresh) break;

    const Vector old(point.begin(), point.end());
    // SearchLine gets the old value before the exchange replaces it. A direction that doesn't lead
    // down counts as no progress.
    const double before = std::exchange(
        value, slope < 0.0 ? SearchLine(point, value, slope, direction, landscape) : value);
    if (before - value < tolerance) {
      if (fresh) break;
      curvature.Forget();  // what was learnt elsewhere may mislead here
      fresh = true;
      continue;
    }
    const Vector oldGradient = std::exchange(slopes, landscape.slopes(point)).first;
    // Measured from the points, since the step taken may be shorter than direction or cut at a
    // bound.
    curvature.Learn(Difference(point, old), Difference(slopes.first, oldGradient));
    fresh = false;
  }
  return value;
}

}  // namespace sorrel
