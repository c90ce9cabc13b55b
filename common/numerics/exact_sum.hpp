#pragma once

#include "common/simd/pack.hpp"

namespace common {

// Sums whose digits don't depend on the order of the numbers, nor on the parts in which they are
// added: each number is split in two at fixed binary places, and adding such pieces loses nothing.
// `Number` is a double, or a pack whose lanes have sums of their own.
template <class Number>
struct ExactParts {
  Number high{0.0}, low{0.0};

  SIMD_INLINE void Add(const Number& number) {
    // Adding 1.5 x 2^52 units leaves no room for anything smaller than a unit.
    const Number highPlace(0x1.8p44);  // units of 2^-8
    const Number lowPlace(0x1.8p8);    // units of 2^-44
    const Number rounded = (number + highPlace) - highPlace;
    high += rounded;
    low += ((number - rounded) + lowPlace) - lowPlace;
  }
};

// Such a sum to carry around. Each number in it is good to 3e-14. Beyond 1e13 the sum is still
// right, but its last digits depend on the order.
class ExactSum {
 public:
  ExactSum() = default;
  ExactSum(double number) { Add(number); }  // NOLINT(google-explicit-constructor)
  // NOLINTNEXTLINE(google-explicit-constructor)
  operator double() const { return parts_.high + parts_.low; }

  void Add(double number) { parts_.Add(number); }
  template <class Pack>
  SIMD_INLINE void AddLanes(const ExactParts<Pack>& lanes) {
    parts_.high += simd::Sum(lanes.high);
    parts_.low += simd::Sum(lanes.low);
  }
  ExactSum& operator+=(const ExactSum& other) {
    parts_.high += other.parts_.high;
    parts_.low += other.parts_.low;
    return *this;
  }
  ExactSum& operator-=(const ExactSum& other) {
    parts_.high -= other.parts_.high;
    parts_.low -= other.parts_.low;
    return *this;
  }

 private:
  ExactParts<double> parts_;
};

}  // namespace common
