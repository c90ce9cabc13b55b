#pragma once

#include <functional>
#include <span>

#include "marram/base/chromatogram.hpp"
#include "marram/calling/peak_calls.hpp"

// Sort orders, by the names that the base caller has for them. Each is true when its first argument
// comes first.
namespace marram {

struct compare {  // bases, the largest fraction first
  std::span<const float> fraction;
  bool operator()(int first, int second) const { return fraction[first] > fraction[second]; }
};

struct compare2 {  // indices of slope changes, by position
  std::span<const SlopeChange> zeros;
  bool operator()(int first, int second) const {
    return zeros[first].position < zeros[second].position;
  }
};

using compare3 = std::greater<float>;
using compare6 = std::less<float>;

struct compare4 {  // indices of calls, the weakest first
  std::span<const MrmCall> Call;
  std::span<const float> TSUM;
  float Strength(int index) const { return Call[index].quality * TSUM[Call[index].location]; }
  bool operator()(int first, int second) const { return Strength(first) < Strength(second); }
};

struct compare5 {  // calls, by location
  bool operator()(const MrmCall& first, const MrmCall& second) const {
    return first.location < second.location;
  }
};

struct _compare {  // indices of values, the smallest first
  std::span<const float> spearman_vect;
  bool operator()(int first, int second) const {
    return spearman_vect[first] < spearman_vect[second];
  }
};

}  // namespace marram
