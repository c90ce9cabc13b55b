/*
 * Holds the steps that proposals share for changing a number or a set of shares. Reflect folds a
 * value back into its range; Multiply and SlideValue build on it, on the log scale and on the
 * plain one. The functions that take a Try change the values in place and add their part to its
 * proposal ratio, unless the step is symmetric. A try without a valid result sets abortMove and
 * returns with the ratio as it was.
 */
#include "kestrel/moves/value_steps.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

#include "kestrel/numerics/prior_densities.hpp"

namespace kestrel {

KesFlt Reflect(KesFlt x, KesFlt min, KesFlt max) {
  if (x >= min && x <= max) return x;
  if (std::isinf(min)) return 2.0 * max - x;
  if (std::isinf(max)) return 2.0 * min - x;
  // The mirror images repeat after twice the range.
  const KesFlt range = max - min;
  // Reflect(2.7, 0, 1) has the offset 0.7 and returns 0.7; for 1.3 the offset is 1.3 and the
  // result 2 - 1.3 = 0.7.
  const KesFlt offset = std::fmod(std::abs(x - min), 2.0 * range);
  return std::clamp(min + std::min(offset, 2.0 * range - offset), min, max);
}

KesFlt Multiply(KesFlt x, KesFlt lambda, KesFlt min, KesFlt max, Seed& seed) {
  const KesFlt lnNew = std::log(x) + lambda * (RandomNumber(seed) - 0.5);
  // A lower bound of 0 becomes minus infinity here, which Reflect handles. The clamp removes
  // rounding errors of log and exp; x must be positive.
  return std::clamp(std::exp(Reflect(lnNew, std::log(min), std::log(max))), min, max);
}

Range Within(const Range& limits, const Prior& prior) {
  if (!prior.Is(kUniform)) return limits;
  return {std::max(limits.min, prior.numbers[0]), std::min(limits.max, prior.numbers[1])};
}

Range BoundsOr(const Range& limits, const Prior& prior) {
  return prior.Is(kUniform) ? Range{prior.numbers[0], prior.numbers[1]} : limits;
}

void MultiplyValue(KesFlt& x, const Range& range, Try& attempt) {
  const KesFlt former = x;
  x = Multiply(former, attempt.tuning[0], range.min, range.max, attempt.seed);
  // Added, not assigned, so that a proposal can combine several steps.
  attempt.lnProposalRatio += std::log(x / former);
}

void SlideValue(KesFlt& x, const Range& range, Try& attempt) {
  const auto& [min, max] = range;
  // A window no wider than the range needs one reflection at most. The step is symmetric and
  // leaves the ratio alone.
  const KesFlt window = std::min(max - min, attempt.tuning[0]);
  x = Reflect(x + window * (RandomNumber(attempt.seed) - 0.5), min, max);
}

void DrawShares(std::span<KesFlt> shares, KesFlt concentration, KesFlt min, Try& attempt) {
  // The old shares are needed for the density of the way back, after the draw has overwritten
  // them.
  const std::vector<KesFlt> former(shares.begin(), shares.end());
  const auto around = [concentration](std::span<const KesFlt> center) {
    std::vector<KesFlt> alpha(center.begin(), center.end());
    for (KesFlt& shape : alpha) shape *= concentration;
    return alpha;
  };
  const std::vector<KesFlt> alpha = around(former);
  DirichletRandomVariable(alpha, shares, attempt.seed);
  if (*std::ranges::min_element(shares) < min) {
    attempt.abortMove = YES;
    return;
  }
  attempt.lnProposalRatio +=
      LnProbDirichlet(around(shares), former) - LnProbDirichlet(alpha, shares);
}

void SlideTwoShares(std::span<KesFlt> shares, KesFlt min, Try& attempt) {
  const int count = static_cast<int>(shares.size());
  const int first = RandomIndex(count, attempt.seed);
  int second = RandomIndex(count - 1, attempt.seed);
  // Keeps all other shares equally likely: with four shares and first = 1, the draws 0, 1 and 2
  // become 0, 3 and 2.
  if (second == first) second = count - 1;
  const KesFlt sum = shares[first] + shares[second];
  // With no more than twice the minimum between them, the two have no room to slide.
  if (sum <= 2.0 * min) {
    attempt.abortMove = YES;
    return;
  }
  KesFlt portion = shares[first] / sum;
  SlideValue(portion, {min / sum, 1.0 - min / sum}, attempt);
  shares[first] = portion * sum;
  // Taking the rest of the sum keeps the total of all shares unchanged.
  shares[second] = sum - shares[first];
}

}  // namespace kestrel
