/*
 * Describes a substitution model and the simpler ones inside it by shapes, which tell what is
 * estimated, and turns shapes into models that can be fitted. The constructor derives the full
 * shape and a base model from the user's model. ContainedIn, MergedRatesOf and TwoRatesOf list
 * simpler shapes, and Extend carries the estimates of a simpler model into a richer one, with the
 * new parameters at values where they have next to no effect. Estimated nucleotide
 * exchangeabilities are written as a custom model, except for F84. TakeOver finally translates the
 * fitted values back into the terms of the user's model.
 */
#include "sorrel/models/model_family.hpp"

#include <algorithm>
#include <array>
#include <cstdint>
#include <utility>

#include "sorrel/models/model_setup.hpp"

namespace sorrel {
namespace {

// The six characters stand for the pairs AC, AG, AT, CG, CT and GT, as in Update_Qmat_GTR.
// Positions 1 and 4 are thus the transitions.
constexpr const char* kOneRate = "000000";
constexpr const char* kOneRatio = "010010";
constexpr const char* kTwoRatios = "010020";
constexpr const char* kF84Rates = "F84";
constexpr int kSmallData = 2500;  // characters of different sites: hundreds of fits take seconds

// Only their ratios count.
std::array<double, 6> Exchangeabilities(const Subst_Model& model) {
  if (model.model_code == kGTR || model.model_code == kCustom) {
    std::array<double, 6> rates{};
    for (int k = 0; k < 6; ++k) rates[k] = model.gtr_rates_unscaled[model.rate_map[k]];
    return rates;
  }
  // The same split of kappa as in DecomposeTN93. For F84 lambda follows from kappa and the
  // frequencies, so the model must have gone through Set_Model_Parameters since these last
  // changed.
  const double pyrimidines = 2.0 * model.kappa / (model.lambda + 1.0);
  return {1.0, model.lambda * pyrimidines, 1.0, 1.0, pyrimidines, 1.0};
}

// Lifts them above the values that count as 0.
void SetExchangeabilities(const std::array<double, 6>& rates, Subst_Model& model) {
  constexpr double kLargest = 100.0;
  // The largest rate becomes 100: rates of 1 and 4 are stored as 25 and 100. Rates that share a
  // parameter must be equal here, since the last one written stays.
  const double factor = kLargest / std::ranges::max(rates);
  for (int k = 0; k < 6; ++k) model.gtr_rates_unscaled[model.rate_map[k]] = factor * rates[k];
}

double MeanRatio(const std::array<double, 6>& rates) {
  // Takes all transversions to be equal to the first: {1, 4, 1, 1, 2, 1} gives 3.
  return (rates[1] + rates[4]) / (2.0 * rates[0]);
}

std::string RatesOf(const Subst_Model& model) {
  switch (model.model_code) {
    case kJC69:
    case kF81:
      return kOneRate;
    case kK80:
    case kHKY85:
      return model.optim.opt_kappa ? kOneRatio : "";
    case kTN93:
      return model.optim.opt_kappa ? kTwoRatios : "";
    case kF84:
      return model.optim.opt_kappa ? kF84Rates : "";
    default:
      break;
  }
  if (!model.optim.opt_rates) return "";
  std::string rates;
  // The numbers of the map are used, not the user's own characters, so "abaaba" becomes "010010"
  // and can be compared with the constants above.
  for (const int parameter : model.rate_map) rates += static_cast<char>('0' + parameter);
  return rates;
}

BaseFrequencies FrequenciesOf(const Subst_Model& model) {
  if (model.alphabet == kAminoAcids) return BaseFrequencies::kGiven;
  if (model.model_code == kJC69 || model.model_code == kK80) return BaseFrequencies::kEqual;
  return model.optim.opt_freqs ? BaseFrequencies::kEstimated : BaseFrequencies::kGiven;
}

// Whether exchangeabilities that share a rate in `fine` also do in `coarse`.
bool Refines(const std::string& fine, const std::string& coarse) {
  for (int i = 0; i < 6; ++i) {
    for (int j = 0; j < i; ++j) {
      // For example "012314" joins only the two transitions. That fits "010010" but not "010020",
      // where they differ.
      if (fine[i] == fine[j] && coarse[i] != coarse[j]) return false;
    }
  }
  return true;
}

// Equal rates aren't the next simpler ones of most models, but another good place to start from.
std::vector<std::string> SimplerRates(const std::string& rates) {
  if (rates.empty() || rates == kOneRate) return {};
  if (rates == kF84Rates || rates == kOneRatio) return {kOneRate};
  if (rates == kTwoRatios) return {kOneRatio, kF84Rates};
  // The richer pattern is tried first, so the step down to the next model is as small as possible.
  for (const char* const simpler : {kTwoRatios, kOneRatio}) {
    if (Refines(rates, simpler)) return {simpler, kOneRate};
  }
  return {kOneRate};
}

bool HasMoreThanRates(const ModelShape& shape) {
  return shape.frequencies == BaseFrequencies::kEstimated || shape.alpha || shape.pinvar;
}

}  // namespace

ModelFamily::ModelFamily(const Subst_Model& full, const Compressed_Align& data)
    : base_(full),
      full_{RatesOf(full), FrequenciesOf(full), full.optim.opt_alpha && full.n_rate_classes > 1,
            full.optim.opt_pinvar},
      characters_(std::int64_t{data.n_patterns} * data.n_taxa) {
  if (full_.frequencies != BaseFrequencies::kEstimated) return;
  // From here on kGiven means the frequencies counted in the data. When they aren't estimated,
  // those of the given model stay.
  CountFrequencies(data, base_);
}

std::vector<ModelShape> ModelFamily::ContainedIn(const ModelShape& shape) const {
  std::vector<ModelShape> contained;
  const auto add = [&](const auto& restrict) { restrict(contained.emplace_back(shape)); };
  for (const std::string& rates : SimplerRates(shape.rates)) {
    add([&](ModelShape& simpler) { simpler.rates = rates; });
  }
  if (shape.frequencies == BaseFrequencies::kEstimated) {
    // Estimates have a lower bound, so rare states can make this one better. It is close anyway.
    add([](ModelShape& simpler) { simpler.frequencies = BaseFrequencies::kGiven; });
    // Equal frequencies are combined only with the rates of the simplest named models, and with
    // fixed ones.
    if (shape.rates.empty() || shape.rates == kOneRate || shape.rates == kOneRatio ||
        shape.rates == kF84Rates) {
      add([](ModelShape& simpler) {
        simpler.frequencies = BaseFrequencies::kEqual;
        // With equal frequencies F84 has a lambda of 1, so it is the model with one ratio.
        if (simpler.rates == kF84Rates) simpler.rates = kOneRatio;
      });
    }
  }
  if (shape.alpha) add([](ModelShape& simpler) { simpler.alpha = false; });
  if (shape.pinvar) add([](ModelShape& simpler) { simpler.pinvar = false; });
  return contained;
}

// F84 has no exchangeabilities of its own. Estimated frequencies more than double the time.
bool ModelFamily::ComparesRatesOf(const ModelShape& shape) const {
  const bool takesLong = shape.frequencies == BaseFrequencies::kEstimated;
  return characters_ <= (takesLong ? kSmallData / 2 : kSmallData) && !shape.rates.empty() &&
         shape.rates != kF84Rates;
}

std::size_t ModelFamily::AffordableFits() const {
  constexpr std::int64_t kCharacters = 20'000;  // in all fits
  // For 1,000 characters this gives 20 fits, and above 20,000 none. The lower bound of 1 avoids a
  // division by 0 when there are no patterns.
  return static_cast<std::size_t>(kCharacters / std::max(characters_, std::int64_t{1}));
}

std::vector<ModelShape> ModelFamily::MergedRatesOf(const ModelShape& shape) const {
  if (!ComparesRatesOf(shape) || HasMoreThanRates(shape)) return {};
  std::vector<ModelShape> contained;
  const char last = std::ranges::max(shape.rates);
  // Each pair of rates is joined once. "010020" gives "000010", "010000" and "010010", and six
  // different rates give 15 shapes.
  for (char merged = '1'; merged <= last; ++merged) {
    for (char into = '0'; into < merged; ++into) {
      // The numbers stay in the order in which they first occur.
      for (char& rate : contained.emplace_back(shape).rates) {
        rate = rate == merged ? into : rate > merged ? rate - 1 : rate;
      }
    }
  }
  return contained;
}

std::vector<ModelShape> ModelFamily::TwoRatesOf(const ModelShape& shape) const {
  if (!ComparesRatesOf(shape) || !HasMoreThanRates(shape)) return {};
  const int last = std::ranges::max(shape.rates) - '0';
  // With at most two different rates there is nothing left to join.
  if (last < 2) return {};
  std::vector<ModelShape> contained;
  // Its bits tell which rates become the second one. The first never does.
  for (unsigned second = 2; second < 2U << last; second += 2) {
    for (char& rate : contained.emplace_back(shape).rates) {
      rate = ((second >> (rate - '0')) & 1U) != 0 ? '1' : '0';
    }
  }
  return contained;
}

Subst_Model ModelFamily::Plain() const {
  return Extend(base_, {base_.alphabet == kNucleotides ? kOneRate : "", BaseFrequencies::kEqual});
}

void ModelFamily::ExtendNucleotides(const ModelShape& shape, Subst_Model& model) const {
  if (shape.frequencies == BaseFrequencies::kEqual) model.freqs.assign(4, 0.25);
  const bool estimated = shape.frequencies == BaseFrequencies::kEstimated;
  // Where the contained model had fixed frequencies, the weights start from them. Weights that
  // were already estimated are kept, so nothing is lost.
  if (!std::exchange(model.optim.opt_freqs, estimated)) model.freqs_unscaled = model.freqs;
  if (shape.rates.empty()) return;
  // This must come before the code, lambda and rate map are overwritten, because the
  // exchangeabilities are derived from them.
  const std::array<double, 6> rates = Exchangeabilities(model);
  model.optim.opt_kappa = shape.rates == kF84Rates;
  model.optim.opt_lambda = false;
  model.optim.opt_rates = shape.rates != kF84Rates && shape.rates != kOneRate;
  model.lambda = 1.0;
  if (shape.rates == kF84Rates) {
    model.model_code = kF84;
    model.kappa = MeanRatio(rates);
    return;
  }
  model.model_code = kCustom;
  model.custom_string = shape.rates;
  Translate_Custom_Mod_String(model);
  // Clears the parameters that no exchangeability of the new map uses.
  model.gtr_rates_unscaled.fill(1.0);
  SetExchangeabilities(shape.rates == kOneRate ? std::array{1.0, 1.0, 1.0, 1.0, 1.0, 1.0} : rates,
                       model);
}

Subst_Model ModelFamily::Extend(const Subst_Model& contained, const ModelShape& shape) const {
  Subst_Model model = contained;
  if (model.alphabet == kNucleotides) ExtendNucleotides(shape, model);
  // Without gamma rates in the full model, alpha and the classes stay as the user set them. If the
  // contained model already estimates alpha, its estimate is kept as well.
  if (full_.alpha && model.optim.opt_alpha != shape.alpha) {
    model.optim.opt_alpha = shape.alpha;
    // At this shape all classes have nearly the rate 1, so the extended model starts with the
    // likelihood of the contained one.
    model.alpha = kMaxShape;
    model.n_rate_classes = shape.alpha ? static_cast<int>(base_.gamma_rates.size()) : 1;
    model.gamma_rates.assign(model.n_rate_classes, 1.0);
    model.gamma_probs.assign(model.n_rate_classes, 1.0 / model.n_rate_classes);
  }
  if (full_.pinvar && model.optim.opt_pinvar != shape.pinvar) {
    model.optim.opt_pinvar = model.invar = shape.pinvar;
    // The start is just above 0, close enough to the contained model to keep its likelihood.
    model.pinvar = shape.pinvar ? kMinPinvar : 0.0;
  }
  model.classified.clear();  // what was computed with another number of classes is void
  return model;
}

void ModelFamily::TakeOver(const Subst_Model& fitted, Subst_Model& full) const {
  if (full_.alpha) full.alpha = fitted.alpha;
  if (full_.pinvar) full.pinvar = fitted.pinvar;
  full.freqs = fitted.freqs;
  full.freqs_unscaled = fitted.freqs_unscaled;
  if (full_.rates.empty() || full_.rates == kOneRate) return;
  const std::array<double, 6> rates = Exchangeabilities(fitted);
  if (full.model_code == kGTR || full.model_code == kCustom) {
    SetExchangeabilities(rates, full);
  } else {
    full.kappa = MeanRatio(rates);
    // For F84 this value is replaced when the parameters are set, as lambda then follows from
    // kappa and the frequencies.
    full.lambda = rates[1] / rates[4];
  }
}

}  // namespace sorrel
