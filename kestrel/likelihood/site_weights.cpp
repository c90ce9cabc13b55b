/*
 * Builds the table of site weights, with one row of patterns for each position of a chain in its
 * run. Row 0 keeps the true weights; the later rows start as copies of it and, when reweighting is
 * on, take steps down and up at randomly drawn characters. The table must be filled before a row
 * chosen with WeightRow is read.
 */
#include "kestrel/likelihood/site_weights.hpp"

#include <algorithm>
#include <span>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

// Draws characters by their true weights, and none more often than its weight.
class CharacterDraws {
 public:
  explicit CharacterDraws(std::span<const CondLikeFlt> weights)
      : weights_(weights), shares_(weights.size()), drawn_(weights.size()) {
    for (const CondLikeFlt weight : weights) numCharacters_ += static_cast<int>(weight);
    KesFlt sum = 0.0;
    for (std::size_t i = 0; i < weights.size(); ++i) {
      sum += weights[i] / static_cast<CondLikeFlt>(numCharacters_);
      shares_[i] = sum;
    }
  }

  int NumCharacters() const { return numCharacters_; }
  void Forget() { std::ranges::fill(drawn_, 0); }

  // The same on every process.
  int Draw() {
    while (true) {
      // The first share above the random number wins, so a pattern of weight 0, whose share equals
      // the one before, is passed over. Weights 0, 50, 30, 19, 1 give shares 0, 0.5, 0.8, 0.99, 1,
      // and the number 0.6 finds pattern 2.
      const auto found = std::ranges::upper_bound(shares_, RandomNumber(settings.swapSeed));
      // Rounding can leave the last share just below 1; a number beyond it goes to the last
      // pattern.
      const int character =
          std::min(static_cast<int>(found - shares_.begin()), static_cast<int>(shares_.size()) - 1);
      // A used-up pattern is drawn again, so the loop can end only while fewer characters are
      // drawn than the weights hold.
      if (static_cast<CondLikeFlt>(drawn_[character]) >= weights_[character]) continue;
      ++drawn_[character];
      return character;
    }
  }

 private:
  std::span<const CondLikeFlt> weights_;
  std::vector<KesFlt> shares_;  // of all characters up to this one
  std::vector<int> drawn_;
  int numCharacters_ = 0;
};

Status Reweight(int rows) {
  const auto [decrease, increase, step] = chainParams.weightScheme;
  const std::size_t rowSize = compressedData.numCompressedChars;
  const std::vector<CondLikeFlt> trueWeights(
      compressedData.numSitesOfPat.begin(),
      compressedData.numSitesOfPat.begin() + static_cast<std::ptrdiff_t>(rowSize));
  CharacterDraws draws(trueWeights);
  const int decreased = static_cast<int>(decrease * 0.01 * draws.NumCharacters());
  const int increased = static_cast<int>(increase * 0.01 * draws.NumCharacters());
  PrintMessage("   Decreasing weight of %d characters\n", decreased);
  PrintMessage("   Increasing weight of %d characters\n", increased);
  for (int row = 1; row < rows; ++row) {
    CondLikeFlt* const weights = &compressedData.numSitesOfPat[row * rowSize];
    draws.Forget();
    // Decreases use the first draws and increases the rest, without Forget between them, so
    // together they can't take a pattern more often than its weight.
    for (int i = 0; i < decreased + increased; ++i) {
      CondLikeFlt& weight = weights[draws.Draw()];
      weight += static_cast<CondLikeFlt>(i < decreased ? -step : step);
      // A step above 1 can take more from a pattern than it has.
      if (weight < 0.0F) return Refuse("Problem reweighting characters\n");
    }
  }
  return NO_ERROR;
}

}  // namespace

bool IsReweighted() {
  return chainParams.numChains > 1 &&
         chainParams.weightScheme[0] + chainParams.weightScheme[1] > 1e-4;
}

int WeightRow(int chainId) { return IsReweighted() ? chainId % chainParams.numChains : 0; }

Status FillNumSitesOfPat() {
  const int rows = chainParams.numChains;
  const std::size_t rowSize = compressedData.numCompressedChars;
  std::vector<CondLikeFlt>& weights = compressedData.numSitesOfPat;
  // Row 0 survives the resizing and all other rows are made anew from it, so a repeated call
  // doesn't pile up changes.
  weights.resize(rows * rowSize);
  for (int row = 1; row < rows; ++row) {
    std::copy_n(weights.begin(), rowSize,
                weights.begin() + static_cast<std::ptrdiff_t>(row * rowSize));
  }
  if (!IsReweighted()) return NO_ERROR;
  PrintMessage("Reweighting of characters for chains 1 to %d\n", rows);
  if (analysis.chainHasAdgamma) {
    return Refuse("Reweighting of characters is not allowed with an autocorrelated gamma model\n");
  }
  // More draws than characters would keep Draw looping forever.
  if (chainParams.weightScheme[0] + chainParams.weightScheme[1] > 100.0) {
    return Refuse("Only 100 percent of the characters can be reweighted\n");
  }
  return Reweight(rows);
}

}  // namespace kestrel
