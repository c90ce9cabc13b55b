#pragma once

#include <array>
#include <cstddef>

#include "common/simd/pack.hpp"
#include "tarpan/kernels/site_types.hpp"
#include "tarpan/kernels/transition_matrices.hpp"

namespace tarpan {

// At a branch, four sites are evaluated together.
using Four = common::simd::Pack<double, 4>;
using FourPlaces = std::array<const double*, 4>;

// The next four numbers of a site that has `Length`, or its two.
template <std::size_t Length>
SIMD_INLINE Four LoadFour(const double* from) {
  if constexpr (Length >= 4) {
    return Four::Load(from);
  } else {
    return Four::Load(std::array<double, 4>{from[0], from[1]}.data());
  }
}

// Tables that calcDiagptable made for one branch: one, or one for each protein model.
template <class Type, class Rates>
class GrowthTables {
 public:
  GrowthTables(const ModelArrays& model, const Sites& sites, double branch, double* room)
      : sites_(sites), tables_(room), end_(room + Length(model, sites)) {
    ForEachModel<Rates>(model, sites, [&](std::size_t index, const ModelArrays& own) {
      calcDiagptable(own, branch, room + index * kSiteLength<Type, Rates>);
    });
  }
  static std::size_t Length(const ModelArrays& model, const Sites& sites) {
    return model.rates.size() * Type::kPadded *
           (Rates::kOwnModels ? sites.proteinModels.size() : 1);
  }
  double* End() const { return end_; }
  const double* At(int site) const {
    return tables_ + Rates::FirstRate(sites_, site) * Type::kPadded;
  }

 private:
  const Sites& sites_;
  double* tables_;
  double* end_;
};

}  // namespace tarpan
