#pragma once

#include <algorithm>
#include <type_traits>
#include <vector>

#include "tarpan/kernels/frame.hpp"

// What the kernel templates are made for: a data type and a rate model. Sums add their terms in a
// fixed order, which decides the last digits.
namespace tarpan {

enum class SumOrder {
  kForward,  // one after the other
  kPairs,    // (0 + 1) + (2 + 3)
  kEvenOdd,  // those at even places, those at odd places, then both
};

template <int States, int Codes, SumOrder Tip, SumOrder Inner, SumOrder Eigen, SumOrder Evaluate>
struct DataType {
  static constexpr int kPadded = PaddedStates(States), kCodes = Codes;
  static constexpr SumOrder kTip = Tip, kInner = Inner, kEigen = Eigen, kEvaluate = Evaluate;
  static constexpr int CountStates(const ModelArrays& /*model*/) { return States; }
};
template <int States, int Codes>
using PlainType = DataType<States, Codes, SumOrder::kForward, SumOrder::kForward,
                           SumOrder::kForward, SumOrder::kForward>;

using Binary =
    DataType<2, 4, SumOrder::kForward, SumOrder::kForward, SumOrder::kForward, SumOrder::kEvenOdd>;
using Dna =
    DataType<4, 16, SumOrder::kEvenOdd, SumOrder::kPairs, SumOrder::kPairs, SumOrder::kEvenOdd>;
struct WideDna : Dna {};  // the same digits from other instructions: see kTwoRates
using DnaCat =
    DataType<4, 16, SumOrder::kPairs, SumOrder::kPairs, SumOrder::kPairs, SumOrder::kEvenOdd>;
using Protein = DataType<20, 23, SumOrder::kEvenOdd, SumOrder::kEvenOdd, SumOrder::kForward,
                         SumOrder::kEvenOdd>;

// Whether two rates of a site are updated at once. That takes registers of eight numbers.
template <class Type>
constexpr bool kTwoRates = std::is_same_v<Type, WideDna>;

using SixteenPairs = PlainType<16, 256>;
using SixPairs = PlainType<6, 64>;
using SevenPairs = PlainType<7, 128>;

// Its number of states is known at run time, but not how many registers they take.
template <int Padded>
struct MultiState : PlainType<Padded, 33> {
  static int CountStates(const ModelArrays& model) { return model.states; }
};

struct CatRates {
  static constexpr int kBlocks = 1;
  static constexpr bool kInvariant = false, kOwnModels = false;
  // Which matrices a site uses: the first of its kBlocks.
  static int FirstRate(const Sites& sites, int site) { return sites.rateCategory[site]; }
};
struct GammaRates {
  static constexpr int kBlocks = kGammaBlocks;
  static constexpr bool kInvariant = false, kOwnModels = false;
  static int FirstRate(const Sites& /*sites*/, int /*site*/) { return 0; }
};
struct InvariantRates : GammaRates {
  static constexpr bool kInvariant = true;
};
// A protein model for each site.
struct SiteModels : GammaRates {
  static constexpr bool kOwnModels = true;
  static int FirstRate(const Sites& sites, int site) {
    return sites.proteinModel[site] * kGammaBlocks;
  }
};

// Calls function(index, model) for the models that the sites use.
template <class Rates, class Function>
void ForEachModel(const ModelArrays& model, const Sites& sites, const Function& function) {
  if constexpr (!Rates::kOwnModels) {
    function(std::size_t{0}, model);
  } else {
    std::vector<bool> used(sites.proteinModels.size());
    for (int site = 0; site < sites.width; ++site) used[sites.proteinModel[site]] = true;
    for (std::size_t i = 0; i < used.size(); ++i) {
      if (used[i]) function(i, sites.proteinModels[i]);
    }
  }
}

template <class Type, class Rates>
constexpr std::size_t kSiteLength = SiteLength(Type::kPadded, Rates::kBlocks);

inline void Reserve(Workspace& workspace, std::size_t count) {
  if (workspace.size() < count) workspace.resize(count);
}

// What an invariable site adds to the likelihood of this one under GAMMA_I.
inline double InvariantTerm(const ModelArrays& model, const Sites& sites, int site) {
  const int code = sites.invariantCodes[site];
  if (code < 0) return model.invariantProportion;
  return code < model.states ? model.frequencies[code] * model.invariantProportion : 0.0;
}

// What a factor of 1 became after so many scalings.
constexpr double Unscaled(int scalings) {
  double factor = 1.0;
  for (int i = 0; i < scalings && factor > 0.0; ++i) factor *= SCALE_LIMIT;
  return factor;
}

// How often the values of each site from `start` on were scaled, at both ends of a branch or below
// both children.
inline void CountScalings(const Side& first, const Side& second, int start, int count,
                          int* scalings) {
  std::fill_n(scalings, count, 0);
  for (const Side* side : {&first, &second}) {
    if (side->codes != nullptr || side->scaling == nullptr) continue;
    for (int n = 0; n < count; ++n) scalings[n] += side->scaling[start + n];
  }
}

}  // namespace tarpan
