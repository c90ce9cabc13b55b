#pragma once

#include <span>

namespace kestrel {

// The sub-values of an omega parameter under M10: the frequency of each class of omegas, then what
// describes the beta and the gamma distribution that the classes come from. T is const where they
// are only read.
template <class T>
struct M10SubValues {
  static constexpr int kBehindClasses = 8;

  explicit M10SubValues(std::span<T> subValues)
      : classFreqs(subValues.first(subValues.size() - kBehindClasses)),
        freqs(subValues.subspan(classFreqs.size(), 2)),
        dirichlet(subValues.subspan(classFreqs.size() + 2, 2)),
        shapes(subValues.last(4)),
        betaShapes(shapes.first(2)),
        gammaShapes(shapes.last(2)) {}

  std::span<T> classFreqs;
  std::span<T> freqs;      // of the two distributions
  std::span<T> dirichlet;  // the parameters of these frequencies' prior
  std::span<T> shapes;     // of both distributions
  std::span<T> betaShapes;
  std::span<T> gammaShapes;
};

}  // namespace kestrel
