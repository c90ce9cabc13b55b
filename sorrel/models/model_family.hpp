#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <vector>

#include "sorrel/records/alignment_records.hpp"
#include "sorrel/records/settings.hpp"

namespace sorrel {

// A gamma shape at which all sites evolve at the same rate, for all that matters.
inline constexpr double kMaxShape = 1e6;
inline constexpr double kMinPinvar = 1e-8;
inline constexpr double kMaxPinvar = 0.9999;

enum class BaseFrequencies { kEqual, kGiven, kEstimated };

// Which parameters a model estimates.
struct ModelShape {
  // Equal characters share an exchangeability, as in a custom model; "F84"; none: they are fixed.
  std::string rates;
  BaseFrequencies frequencies = BaseFrequencies::kGiven;
  bool alpha = false;
  bool pinvar = false;
  auto operator<=>(const ModelShape& other) const = default;
};

// A model and those that it contains, all written in the same way whatever their names are, so that
// one can be continued as another.
class ModelFamily {
 public:
  ModelFamily(const Subst_Model& full, const Compressed_Align& data);

  const ModelShape& Full() const { return full_; }
  // The most general ones; through them all that have a name are reached.
  std::vector<ModelShape> ContainedIn(const ModelShape& shape) const;
  // Those in which two more exchangeabilities are the same. There are none where hundreds of fits
  // would take long: on large data, and beside other parameters.
  std::vector<ModelShape> MergedRatesOf(const ModelShape& shape) const;
  // Beside other parameters, those with only two different exchangeabilities: at most 31.
  std::vector<ModelShape> TwoRatesOf(const ModelShape& shape) const;

  // The same for every model of these data: no parameter, equal frequencies, equal rates.
  Subst_Model Plain() const;
  // The member of that shape without any estimate, for a shape that contains no other.
  Subst_Model Simplest(const ModelShape& shape) const { return Extend(base_, shape); }
  // The member of that shape which is the same as `contained`.
  Subst_Model Extend(const Subst_Model& contained, const ModelShape& shape) const;
  // Gives the estimates of the full member to the model that the family was made for.
  void TakeOver(const Subst_Model& fitted, Subst_Model& full) const;

  // How many more fits of such data are quick enough: the smaller they are, the more peaks there
  // are.
  std::size_t AffordableFits() const;

 private:
  bool ComparesRatesOf(const ModelShape& shape) const;
  void ExtendNucleotides(const ModelShape& shape, Subst_Model& model) const;

  Subst_Model base_;
  ModelShape full_;
  std::int64_t characters_;  // of different sites
};

}  // namespace sorrel
