#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {

// The states that a node can have at each character. Every 64 characters take a word for each
// state, with a bit for each character.
using StateSets = std::vector<std::uint64_t>;

// A small whole number for each character, digit by digit in words of 64 characters: the sum over
// many characters then takes little time.
class BinaryWeights {
 public:
  explicit BinaryWeights(const std::vector<int>& weights);

  std::size_t NumDigits() const { return digits_; }
  const std::uint64_t* Digits(std::size_t block) const { return &words_[block * digits_]; }

 private:
  std::size_t digits_ = 0;
  std::vector<std::uint64_t> words_;
};

// The characters of a division that can need changes on a tree. Those on which all tips agree, or
// could agree, never do and are left out.
class FitchCharacters {
 public:
  FitchCharacters() = default;  // none
  explicit FitchCharacters(const ModelInfo& info);

  const StateSets& Tip(int localTaxon) const { return tips_[localTaxon]; }
  StateSets NoStates() const { return StateSets(blocks_ * states_); }

  const std::vector<int>& Patterns() const { return patterns_; }  // their site patterns
  // How many sites show each of them, for a position of a chain in its run. Like all weights they
  // are filled up with zeros to whole words.
  const std::vector<KesFlt>& Weights(int row) const {
    return weights_[std::min(row, NumWeightRows() - 1)];
  }
  int NumWeightRows() const { return static_cast<int>(weights_.size()); }  // 1 if all are the same

  // The down pass: `node` gets the states that need the fewest changes below it.
  void Join(const StateSets& left, const StateSets& right, StateSets& node) const;
  // The final pass: of its states from the down pass, and maybe of those above it, `node` keeps all
  // that need the fewest changes in the whole tree.
  void Finish(const StateSets& above, const StateSets& left, const StateSets& right,
              StateSets& node) const;

  // Weight of the characters at which both have no state in common.
  KesFlt Changes(const StateSets& a, const StateSets& b, std::span<const KesFlt> weights) const;
  // The same for a subtree and the two ends of a branch that it could join.
  KesFlt ChangesToJoin(const StateSets& subtree, const StateSets& upper, const StateSets& lower,
                       std::span<const KesFlt> weights) const;
  std::int64_t ChangesToJoin(const StateSets& subtree, const StateSets& upper,
                             const StateSets& lower, const BinaryWeights& weights) const;

 private:
  void AddWeights(const ModelInfo& info);

  std::vector<int> patterns_;
  std::size_t blocks_ = 0;  // of 64 characters
  std::size_t states_ = 0;
  std::vector<StateSets> tips_;
  std::vector<std::vector<KesFlt>> weights_;
};

}  // namespace kestrel
