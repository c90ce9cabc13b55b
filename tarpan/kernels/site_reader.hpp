#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

#include "tarpan/kernels/site_types.hpp"

namespace tarpan {

inline bool IsGap(const std::uint32_t* bits, int site) {
  return (bits[site / 32] >> site % 32 & 1) != 0;
}

// Hands out the values of an inner node, site after site.
template <class Type, class Rates>
class VectorReader {
 public:
  VectorReader(const Sites& sites, const Side& side)
      : storage_(sites.storage), side_(side), next_(side.vector) {}

  const double* Next(int site) {
    if (storage_ != SiteStorage::kAll && IsGap(side_.gapBits, site)) {
      if (storage_ == SiteStorage::kSlots) next_ += kSiteLength<Type, Rates>;
      return side_.gapColumn;
    }
    return std::exchange(next_, next_ + kSiteLength<Type, Rates>);
  }

 private:
  SiteStorage storage_;
  const Side& side_;
  const double* next_;
};

// The same for either end of a branch, where a tip has its vector. All rates share that. It is
// repeated until it fills a register, so kStep numbers can be read at once.
template <class Type, class Rates>
class EndReader {
 public:
  static constexpr int kStep =
      std::min(static_cast<int>(kSiteLength<Type, Rates>), std::max(4, Type::kPadded));
  static constexpr std::size_t kRoom = static_cast<std::size_t>(Type::kCodes) * kStep;

  // `room` is for kRoom numbers.
  EndReader(const ModelArrays& model, const Sites& sites, const Side& side, double* room)
      : sites_(sites), side_(side), vector_(sites, side), tipVectors_(model.tipVectors) {
    const int states = Type::CountStates(model);
    if (side.codes == nullptr || states == kStep) return;
    tipVectors_ = room;
    for (int code = 0; code < Type::kCodes; ++code, room += kStep) {
      std::fill_n(room, kStep, 0.0);
      for (int i = 0; i < kStep; i += Type::kPadded) {
        std::copy_n(model.tipVectors + code * states, states, room + i);
      }
    }
  }

  const double* Next(int site) {
    if (side_.codes == nullptr) return vector_.Next(site);
    const double* const vectors = Rates::kOwnModels
                                      ? sites_.proteinModels[sites_.proteinModel[site]].tipVectors
                                      : tipVectors_;
    return vectors + side_.codes[site] * kStep;
  }
  // How far to go for the next rates.
  int Step(int length) const { return side_.codes == nullptr ? length : 0; }

 private:
  const Sites& sites_;
  const Side& side_;
  VectorReader<Type, Rates> vector_;
  const double* tipVectors_;
};

}  // namespace tarpan
