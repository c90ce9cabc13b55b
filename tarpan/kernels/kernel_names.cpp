#include "tarpan/kernels/kernel_names.hpp"

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>
#include <vector>

namespace tarpan {
namespace {

enum RateModel { kCat, kGamma, kGammaInvariant };

bool IsGap(const std::uint32_t* bits, int site) {
  return bits != nullptr && (bits[site / 32] >> site % 32 & 1) != 0;
}

const ModelArrays& ModelOf(const ModelArrays& model, const Sites& sites, int site) {
  return sites.proteinModel == nullptr ? model : sites.proteinModels[sites.proteinModel[site]];
}

// Hands out the values of one side, site after site.
class SiteReader {
 public:
  SiteReader(const Side& side, const Sites& sites, std::size_t length)
      : side_(side), sites_(sites), length_(length), next_(side.vector) {}

  // The value of state 0 in the first block. The next block is `Step` further.
  const double* Next(const ModelArrays& model, int site) {
    if (side_.codes != nullptr) return model.tipVectors + side_.codes[site] * model.states;
    const bool gap = sites_.storage != SiteStorage::kAll && IsGap(side_.gapBits, site);
    const double* const values = gap ? side_.gapColumn : next_;
    if (!gap || sites_.storage == SiteStorage::kSlots) next_ += length_;
    return values;
  }
  int Step(const ModelArrays& model) const {
    return side_.codes != nullptr ? 0 : PaddedStates(model.states);
  }

 private:
  const Side& side_;
  const Sites& sites_;
  std::size_t length_;
  const double* next_;
};

// The sum over the eigenvalues, for one row of a transition matrix.
double RowSum(const ModelArrays& model, int row, double rate, double branch, const double* values) {
  double sum = values[0];
  for (int k = 1; k < model.states; ++k) {
    sum += model.inverseEigenVectors[row * (model.states - 1) + k - 1] *
           std::exp(rate * model.eigenValues[k - 1] * branch) * values[k];
  }
  return sum;
}

struct Children {
  const double* first;
  const double* second;
  int firstStep, secondStep;
};

template <RateModel Rates>
void UpdateSite(const ModelArrays& model, const Sites& sites, const UpdateTask& task, int site,
                const Children& children, double* out) {
  const int blocks = Rates == kCat ? 1 : kGammaBlocks;
  std::fill(out, out + SiteLength(model.states, blocks), 0.0);
  for (int block = 0; block < blocks; ++block) {
    const double rate = model.rates[Rates == kCat ? sites.rateCategory[site] : block];
    for (int row = 0; row < model.states; ++row) {
      const double product =
          RowSum(model, row, rate, task.firstBranch, children.first + block * children.firstStep) *
          RowSum(model, row, rate, task.secondBranch,
                 children.second + block * children.secondStep);
      for (int state = 0; state < model.states; ++state) {
        out[block * PaddedStates(model.states) + state] +=
            product * model.eigenVectors[row * model.states + state];
      }
    }
  }
}

bool ScaleUp(double* values, std::size_t length) {
  if (!std::all_of(values, values + length, [](double v) { return std::abs(v) < SCALE_LIMIT; })) {
    return false;
  }
  for (std::size_t i = 0; i < length; ++i) values[i] *= SCALE_FACTOR;
  return true;
}

int CountOf(const Side& side, int site) { return side.scaling == nullptr ? 0 : side.scaling[site]; }

template <RateModel Rates>
int Update(const ModelArrays& model, const Sites& sites, const UpdateTask& task,
           Workspace& /*workspace*/) {
  const std::size_t length = SiteLength(model.states, Rates == kCat ? 1 : kGammaBlocks);
  const bool tips = task.first.codes != nullptr && task.second.codes != nullptr;
  assert(sites.storage == SiteStorage::kAll || Rates == kGamma);
  SiteReader first(task.first, sites, length), second(task.second, sites, length);
  double* out = task.vector;
  bool gapScaled = false, gapDone = false;
  int scaledWeight = 0;
  for (int site = 0; site < sites.width; ++site) {
    const ModelArrays& own = ModelOf(model, sites, site);
    const Children children{first.Next(own, site), second.Next(own, site), first.Step(own),
                            second.Step(own)};
    const bool gap = sites.storage != SiteStorage::kAll && IsGap(task.gapBits, site);
    bool scaled = false;
    if (!gap) {
      UpdateSite<Rates>(own, sites, task, site, children, out);
      scaled = !tips && ScaleUp(out, length);
    } else {
      if (!gapDone) {
        UpdateSite<Rates>(own, sites, task, site, children, task.gapColumn);
        gapScaled = !tips && ScaleUp(task.gapColumn, length);
        gapDone = true;
      }
      scaled = gapScaled;
    }
    if (!gap || sites.storage == SiteStorage::kSlots) out += length;
    if (task.scaling != nullptr) {
      task.scaling[site] =
          CountOf(task.first, site) + CountOf(task.second, site) + (scaled ? 1 : 0);
    } else if (scaled) {
      scaledWeight += sites.weights[site];
    }
  }
  return scaledWeight;
}

// What an invariable site adds to the likelihood of this one.
double InvariantTerm(const ModelArrays& model, const Sites& sites, int site) {
  const int code = sites.invariantCodes[site];
  return code < model.states ? model.frequencies[code] * model.invariantProportion : 0.0;
}

template <RateModel Rates>
double LogOfSite(const ModelArrays& model, const Sites& sites, int site, double sum, int scalings) {
  const double logLimit = std::log(SCALE_LIMIT);
  if constexpr (Rates == kCat) return std::log(sum) + scalings * logLimit;
  if constexpr (Rates == kGamma) return std::log(0.25 * sum) + scalings * logLimit;
  const double factor = 0.25 * (1.0 - model.invariantProportion);
  const double invariant = InvariantTerm(model, sites, site);
  if (invariant > 0.0) return std::log(std::ldexp(sum * factor, -256 * scalings) + invariant);
  return std::log(sum * factor) + scalings * logLimit;
}

template <RateModel Rates>
double Evaluate(const ModelArrays& model, const Sites& sites, const EvaluateTask& task,
                Workspace& /*workspace*/) {
  const int blocks = Rates == kCat ? 1 : kGammaBlocks;
  const std::size_t length = SiteLength(model.states, blocks);
  SiteReader first(task.first, sites, length), second(task.second, sites, length);
  double total = 0.0;
  for (int site = 0; site < sites.width; ++site) {
    const ModelArrays& own = ModelOf(model, sites, site);
    const double* const left = first.Next(own, site);
    const double* const right = second.Next(own, site);
    double sum = 0.0;
    for (int block = 0; block < blocks; ++block) {
      const double rate = own.rates[Rates == kCat ? sites.rateCategory[site] : block];
      for (int k = 0; k < own.states; ++k) {
        const double growth = k == 0 ? 1.0 : std::exp(rate * own.eigenValues[k - 1] * task.branch);
        sum += left[block * first.Step(own) + k] * right[block * second.Step(own) + k] * growth;
      }
    }
    const int scalings = CountOf(task.first, site) + CountOf(task.second, site);
    const double siteLog = LogOfSite<Rates>(model, sites, site, std::abs(sum), scalings);
    if (task.siteLogs != nullptr) task.siteLogs[site] = siteLog;
    total += sites.weights[site] * siteLog;
  }
  return total;
}

template <RateModel Rates>
void SumTable(const ModelArrays& model, const Sites& sites, const SumTableTask& task,
              Workspace& /*workspace*/) {
  const int blocks = Rates == kCat ? 1 : kGammaBlocks;
  const std::size_t length = SiteLength(model.states, blocks);
  SiteReader first(task.first, sites, length), second(task.second, sites, length);
  std::fill(task.table, task.table + sites.width * length, 0.0);
  for (int site = 0; site < sites.width; ++site) {
    const ModelArrays& own = ModelOf(model, sites, site);
    const double* const left = first.Next(own, site);
    const double* const right = second.Next(own, site);
    // Beside the invariant term, which is never scaled, the real size counts.
    double factor = 1.0;
    if (Rates == kGammaInvariant && InvariantTerm(model, sites, site) > 0.0) {
      factor = std::ldexp(1.0, -256 * (CountOf(task.first, site) + CountOf(task.second, site)));
    }
    for (int block = 0; block < blocks; ++block) {
      for (int k = 0; k < own.states; ++k) {
        task.table[site * length + block * PaddedStates(own.states) + k] =
            left[block * first.Step(own) + k] * right[block * second.Step(own) + k] * factor;
      }
    }
  }
}

template <RateModel Rates>
BranchDerivatives Derivatives(const ModelArrays& model, const Sites& sites, const double* table,
                              double branch, Workspace& /*workspace*/) {
  const int blocks = Rates == kCat ? 1 : kGammaBlocks;
  const std::size_t length = SiteLength(model.states, blocks);
  BranchDerivatives total;
  for (int site = 0; site < sites.width; ++site) {
    const ModelArrays& own = ModelOf(model, sites, site);
    double sum = 0.0, firstSum = 0.0, secondSum = 0.0;
    for (int block = 0; block < blocks; ++block) {
      const double rate = own.rates[Rates == kCat ? sites.rateCategory[site] : block];
      for (int k = 0; k < own.states; ++k) {
        const double power = k == 0 ? 0.0 : rate * own.eigenValues[k - 1];
        const double term =
            table[site * length + block * PaddedStates(own.states) + k] * std::exp(power * branch);
        sum += term;
        firstSum += term * power;
        secondSum += term * power * power;
      }
    }
    if (Rates == kGammaInvariant) {
      sum += InvariantTerm(model, sites, site) / (0.25 * (1.0 - model.invariantProportion));
    }
    const double slope = firstSum / sum;
    total.first += sites.weights[site] * slope;
    total.second += sites.weights[site] * (secondSum / sum - slope * slope);
  }
  return total;
}

template <RateModel Rates>
constexpr KernelSet kKernels = {Update<Rates>, Evaluate<Rates>, SumTable<Rates>,
                                Derivatives<Rates>};

}  // namespace

const KernelSet& PickKernels(int dataType, int rateModel) {
  static constexpr std::array<KernelSet, 3> kSets = {kKernels<kCat>, kKernels<kGamma>,
                                                     kKernels<kGammaInvariant>};
  assert(dataType >= 0 && dataType <= 6 && rateModel >= 0 && rateModel < 3);
  return kSets[rateModel];
}

}  // namespace tarpan
