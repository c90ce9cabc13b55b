#pragma once

#include <string>

#include "kestrel/base/types.hpp"

namespace kestrel {

enum CalibrationKind {
  CALIB_UNCONSTRAINED = 0,
  CALIB_FIXED = 1,
  CALIB_OFFSETEXPONENTIAL = 2,
  CALIB_UNIFORM = 3,
};

// The prior on the age of a taxon or of the node of a constraint. Numbers that the kind doesn't use
// are -1.
struct Calibration {
  std::string name = "Unconstrained";  // the prior as the user writes it
  int prior = CALIB_UNCONSTRAINED;
  KesFlt max = -1.0;
  KesFlt min = -1.0;
  KesFlt offset = -1.0;  // minimum age of an offset exponential prior
  KesFlt lambda = -1.0;  // its rate
  KesFlt age = -1.0;     // of a fixed prior

  bool operator==(const Calibration&) const = default;
};
inline const Calibration defaultCalibration;

}  // namespace kestrel
