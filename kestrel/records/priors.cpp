/*
 * Turns the keywords and numbers in a division's settings into usable priors and supplies the
 * distributions they are built on. PriorOf matches the stored keyword against the row's forms and
 * pairs the form with a view of its numbers, on which densities, start values and text then work.
 * The view points into the settings, so these must outlive the Prior.
 */
#include "kestrel/records/priors.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "common/format.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/numerics/prior_densities.hpp"

namespace kestrel {
namespace {

using Numbers = std::span<const KesFlt>;

KesFlt DrawUniform(Numbers p, Seed& seed) { return p[0] + (p[1] - p[0]) * RandomNumber(seed); }
// Inverts the distribution function: a draw of 0.5 at rate 10 gives -ln(0.5) / 10, about 0.069.
// Taking 1 minus the draw avoids ln(0) when the draw is 0.
KesFlt DrawExponential(Numbers p, Seed& seed) { return -std::log(1.0 - RandomNumber(seed)) / p[0]; }
KesFlt StartAtFirst(Numbers p, Seed& /*seed*/) { return p[0]; }
KesFlt StartAtMean(Numbers p, Seed& /*seed*/) { return p[0] / p[1]; }
KesFlt StartAtMedian(Numbers p, Seed& /*seed*/) { return std::exp(p[0]); }

}  // namespace

constexpr Distribution kFixed = {"Fixed", LnPriorProbFix, StartAtFirst};
constexpr Distribution kUniform = {"Uniform", LnPriorProbUniform, DrawUniform};
constexpr Distribution kExponential = {"Exponential", LnPriorProbExponential, DrawExponential};
constexpr Distribution kBeta = {"Beta", LnBetaKernel};
constexpr Distribution kDirichlet = {"Dirichlet"};
constexpr Distribution kGamma = {"Gamma", LnPriorProbGamma, StartAtMean};
constexpr Distribution kNormal = {"Normal", LnPriorProbNormal, StartAtFirst};
// Shares its keyword with kNormal, so a row can offer only one of the two: Find returns the first
// match.
constexpr Distribution kTruncatedNormal = {"Normal", LnPriorProbTruncatedNormal, StartAtFirst,
                                           "Truncated Normal(#,#)"};
constexpr Distribution kLognormal = {"Lognormal", LnPriorProbLognormal, StartAtMedian};

const PriorForm* PriorRow::Find(std::string_view formKeyword) const {
  const auto* const form = std::ranges::find_if(forms, [formKeyword](const PriorForm& candidate) {
    return candidate.distribution != nullptr &&
           StrCmpCaseInsensitive(candidate.distribution->keyword, formKeyword) == 0;
  });
  return form == forms.end() ? nullptr : form;
}

std::string PriorRow::Keywords(char separator) const {
  std::string text;
  for (const PriorForm& form : forms) {
    if (form.distribution == nullptr) break;
    if (!text.empty()) text += separator;
    text += form.distribution->keyword;
  }
  return text;
}

Prior PriorOf(const ModelParams& settings, const PriorRow& row) {
  const PriorForm* const form =
      row.keyword == nullptr ? row.forms.data() : row.Find(settings.*row.keyword);
  assert(form != nullptr);
  return {form, form->field.Read == nullptr ? Numbers{} : form->field.Read(settings)};
}

std::optional<KesFlt> FixedValue(const ModelParams& settings, const PriorRow& row) {
  const Prior prior = PriorOf(settings, row);
  if (!prior.Is(kFixed)) return std::nullopt;
  return prior.numbers[0];
}

// A prior that is not fixed counts as 0.0 and gives false; a negative fixed number stands for
// infinity.
bool HasEqualStandardFreqs(const ModelParams& settings) {
  return FixedValue(settings, kSymDirPr).value_or(0.0) < 0.0;
}

std::string Distribution::Text(Numbers numbers, int decimals) const {
  std::string text(form);
  if (text.empty()) {
    std::string places;
    for (std::size_t i = 0; i < numbers.size(); ++i) places += i == 0 ? "#" : ",#";
    text = std::string(keyword) + "(" + places + ")";
  }
  // Each number replaces the leftmost '#' that remains, so a form needs one for every number; with
  // none left, replace throws.
  for (const KesFlt number : numbers) {
    text.replace(text.find('#'), 1, common::Format("%.*f", decimals, number));
  }
  return text;
}

}  // namespace kestrel
