/*
 * Draws a bell-shaped peak for each base into the trace of that base, adds noise, stores the true
 * bases as calls and prepares the result for calling. The random numbers come from seeded
 * generators.
 */
#include "marram/testing/simulated_trace.hpp"

#include <algorithm>
#include <cmath>
#include <random>

#include "marram/loading/trace_preparation.hpp"

namespace marram {

Chromatogram SimulateTrace(const std::string& sequence, const Simulation& simulation) {
  std::mt19937 generator(simulation.seed);
  std::normal_distribution<double> normal;
  Chromatogram chromatogram;
  std::vector<double> centers;
  double center = simulation.leadIn;
  for (std::size_t i = 0; i < sequence.size(); ++i) {
    centers.push_back(center);
    // The lower limit of half a step keeps the centers rising, however large the variation is.
    center +=
        simulation.spacing * std::max(0.5, 1 + simulation.spacingVariation * normal(generator));
  }
  // With the defaults, 63 bases have their last center at 12 + 62 * 12 = 756, which makes 769
  // points: 12 remain after it.
  const int pointCount =
      simulation.leadIn + 1 + (centers.empty() ? 0 : static_cast<int>(centers.back()));

  std::array<std::vector<double>, kBaseCount> signal;
  for (auto& trace : signal) trace.assign(static_cast<std::size_t>(pointCount), 0);
  for (std::size_t i = 0; i < sequence.size(); ++i) {
    const auto k = std::ranges::find(kBases, sequence[i]) - kBases.begin();
    const double height =
        simulation.height * std::max(0.2, 1 + simulation.heightVariation * normal(generator));
    const int place = static_cast<int>(std::lround(centers[i]));
    // Five standard deviations from its center a peak is below a hundred-thousandth of its height,
    // so the rest is left out.
    const int reach = static_cast<int>(5 * simulation.width);
    const int last = std::min(pointCount - 1, place + reach);
    for (int p = std::max(0, place - reach); p <= last; ++p) {
      const double distance = (p - centers[i]) / simulation.width;
      // Neighbouring peaks of one base overlap, so they are added up.
      signal[k][p] += height * std::exp(-distance * distance / 2);
    }
    chromatogram.CALL.push_back({place, sequence[i]});
  }
  for (int k = 0; k < kBaseCount; ++k) {
    for (const double value : signal[k]) {
      const double noisy = value + simulation.noise * std::abs(normal(generator));
      chromatogram.trace[k].push_back(static_cast<int>(std::clamp(noisy, 0.0, 65535.0)));
    }
  }
  pre_process_trace(chromatogram);
  return chromatogram;
}

// The standard fixes the numbers of mt19937, so a seed gives the same bases on every platform.
std::string RandomSequence(int length, unsigned seed) {
  std::mt19937 generator(seed);
  std::string sequence;
  for (int i = 0; i < length; ++i) sequence += kBases[generator() % kBaseCount];
  return sequence;
}

}  // namespace marram
