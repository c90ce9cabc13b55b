#pragma once

#include <string>

#include "marram/base/chromatogram.hpp"

namespace marram {

// How a sequencer would draw a sequence: a bell-shaped peak for each base, in the trace of its dye.
struct Simulation {
  double spacing = 12;  // trace points between neighbouring peaks
  double width = 3.2;   // standard deviation of a peak, in trace points
  int leadIn = 12;      // trace points before the first peak, and after the last one
  double height = 1000;
  double heightVariation = 0;   // standard deviation / mean
  double spacingVariation = 0;  // standard deviation / mean
  double noise = 0;             // standard deviation, in trace values
  unsigned seed = 1;
};

// Traces in the order of A, C, G, T with the true bases as stored calls. Prepared for the calling.
Chromatogram SimulateTrace(const std::string& sequence, const Simulation& simulation = {});

// A sequence of random bases.
std::string RandomSequence(int length, unsigned seed);

}  // namespace marram
