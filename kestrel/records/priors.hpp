#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {

// The priors of prset. A row for each says which forms it takes, which fields of a division's
// settings hold their numbers and what these have to fulfil.

struct Distribution {
  std::string_view keyword;  // of prset
  // ln of the density at x, that of a beta prior without its constant, and a value to start from.
  // None where several values are distributed together.
  KesFlt (*LnDensity)(KesFlt x, std::span<const KesFlt> numbers) = nullptr;
  KesFlt (*Start)(std::span<const KesFlt> numbers, Seed& seed) = nullptr;
  std::string_view form = {};  // of its text, '#' for each number; else "Keyword(#,#)"

  std::string Text(std::span<const KesFlt> numbers, int decimals = 2) const;
};
extern const Distribution kFixed;
extern const Distribution kUniform;
extern const Distribution kExponential;
extern const Distribution kBeta;
extern const Distribution kDirichlet;
extern const Distribution kGamma;
extern const Distribution kNormal;
extern const Distribution kTruncatedNormal;
extern const Distribution kLognormal;

// Of Dirichlet, beta and gamma priors. Above it, rounding errors outweigh the density.
inline constexpr KesFlt kMostShape = 1e10;

struct NumberCheck {
  enum Moment {
    kNever,
    kEachRead,  // at every number
    kFirstRead,
    kSecondRead,
    kComplete,  // once all are there
    kStored,    // the same, but the settings keep numbers that are refused
  };
  Moment moment = kNever;
  KesFlt (*value)(std::span<const KesFlt> numbers) = nullptr;  // of those read so far
  KesFlt least = 0.0;
  KesFlt most = 0.0;
  const char* refusal = "";
};

// The numbers of a field, as many as a form takes.
struct NumberField {
  std::span<const KesFlt> (*Read)(const ModelParams& settings) = nullptr;
  std::span<KesFlt> (*Write)(ModelParams& settings) = nullptr;
};

struct PriorForm {
  const Distribution* distribution = nullptr;
  NumberField field = {};
  int id = 0;  // a ParamId; for omega classes what the form adds to the first id of the model
  std::array<NumberCheck, 3> checks = {};
  int decimals = 2;       // in messages of prset
  bool isShared = NO;     // a single number is shared out equally
  bool isMagnitude = NO;  // a '-' is ignored
};

struct PriorRow {
  std::string_view name;                        // of the option
  std::string ModelParams::*keyword = nullptr;  // of the present form; null when there is but one
  std::array<PriorForm, 5> forms = {};          // other keywords stand by themselves

  const PriorForm* Find(std::string_view formKeyword) const;  // ignoring case; null for none
  std::string Keywords(char separator) const;                 // "Uniform/Exponential/Fixed"
};
extern const PriorRow kTratioPr;
extern const PriorRow kRevMatPr;
extern const PriorRow kRevRatePr;
extern const PriorRow kAaRevMatPr;
extern const PriorRow kStateFreqPr;
extern const PriorRow kSymDirPr;
extern const PriorRow kOmegaPr;
extern const PriorRow kNy98Omega1Pr;
extern const PriorRow kNy98Omega3Pr;
extern const PriorRow kM3OmegaPr;
extern const PriorRow kM10BetaPr;
extern const PriorRow kM10GammaPr;
extern const PriorRow kCodonCatFreqPr;
extern const PriorRow kShapePr;
extern const PriorRow kPinvarPr;
extern const PriorRow kRateCorrPr;
extern const PriorRow kCovSwitchPr;
extern const PriorRow kBrownCorrPr;
extern const PriorRow kBrownScalePr;
extern const PriorRow kUnconstrainedPr;
extern const PriorRow kTreeAgePr;
extern const PriorRow kSpeciationPr;
extern const PriorRow kExtinctionPr;
extern const PriorRow kPopSizePr;
extern const PriorRow kGrowthPr;
extern const PriorRow kClockRatePr;
extern const PriorRow kCppRatePr;
extern const PriorRow kCppMultDevPr;
extern const PriorRow kTk02VarPr;
extern const PriorRow kIgrVarPr;

// A prior as a division's settings have it.
struct Prior {
  const PriorForm* form = nullptr;
  std::span<const KesFlt> numbers;

  bool Is(const Distribution& distribution) const { return form->distribution == &distribution; }
  KesFlt LnDensity(KesFlt x) const { return form->distribution->LnDensity(x, numbers); }
  KesFlt Start(Seed& seed) const { return form->distribution->Start(numbers, seed); }
  std::string Text(int decimals = 2) const {  // "Uniform(0.00,200.00)"
    return form->distribution->Text(numbers, decimals);
  }
};
Prior PriorOf(const ModelParams& settings, const PriorRow& row);

// The number that a prior fixes the value to, if it does.
std::optional<KesFlt> FixedValue(const ModelParams& settings, const PriorRow& row);
// Symdirihyperpr=fixed(infinity): standard characters have equal frequencies.
bool HasEqualStandardFreqs(const ModelParams& settings);

}  // namespace kestrel
