#include "tarpan/models/binary_model_file.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdio>
#include <cstring>
#include <numeric>
#include <span>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/models/gamma_categories.hpp"
#include "tarpan/models/protein_models.hpp"
#include "tarpan/models/reversible_model.hpp"
#include "tarpan/models/site_rates.hpp"
#include "tarpan/models/substitution_rates.hpp"
#include "tarpan/records/fitted_rates.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

[[noreturn]] void RefuseFile(const char* reason) {
  Refuse("The binary model file %s can't be used here: %s\n",
         runFiles.binaryModelParamsInputFileName.c_str(), reason);
}

// The file is a row of blocks of numbers, in the machine's own form. The alignment and the data
// types give each block its length; what the values don't fill of it is 0.
class BlockWriter {
 public:
  template <class Number>
  void Block(std::span<const Number> values, int length) {
    text_.append(reinterpret_cast<const char*>(values.data()), values.size_bytes());
    text_.append((static_cast<std::size_t>(length) - values.size()) * sizeof(Number), '\0');
  }
  const std::string& Text() const { return text_; }

 private:
  std::string text_;
};

class BlockReader {
 public:
  explicit BlockReader(std::string text) : text_(std::move(text)) {}

  template <class Number>
  void Block(std::span<Number> values, int length) {
    const std::size_t size = static_cast<std::size_t>(length) * sizeof(Number);
    if (size > text_.size() - position_) RefuseSize();
    std::memcpy(values.data(), text_.data() + position_, values.size_bytes());
    position_ += size;
    if constexpr (std::is_floating_point_v<Number>) {
      const auto isFinite = [](Number value) { return std::isfinite(value); };
      finite_ = finite_ && std::ranges::all_of(values, isFinite);
    }
  }
  void End() const {
    if (position_ != text_.size()) RefuseSize();
    if (!finite_) RefuseFile("it holds values that aren't numbers.");
  }

 private:
  [[noreturn]] static void RefuseSize() {
    RefuseFile("its size doesn't fit the alignment and its partitions.");
  }

  std::string text_;
  std::size_t position_ = 0;
  bool finite_ = true;
};

// Writes the model or reads it: the content of the file, in its order. `ownLengths` is 1 when each
// partition was fitted with branch lengths of its own. It takes the place behind the categories
// that no pattern needs.
template <class Blocks, class Tree, class Number>
void Transfer(Blocks& file, Tree& tr, Number& ownLengths) {
  const int columns = tr.rdta.sites + 1;
  file.Block(std::span(tr.cdta.rateCategory), columns - 1);
  file.Block(std::span(&ownLengths, 1), 1);
  file.Block(std::span(tr.cdta.patternRate), columns);
  file.Block(std::span(tr.cdta.storedPatternRate), columns);
  for (auto& partition : tr.partitionData) {
    const dataTypeLengths& lengths = pLengths[partition.dataType];
    file.Block(std::span(partition.gammaRates).first(kGammaCategories), kGammaCategories);
    file.Block(std::span(partition.eigenValues), lengths.eigenValueCount);
    file.Block(std::span(partition.eigenVectors), lengths.eigenVectorLength);
    file.Block(std::span(partition.inverseEigenVectors), lengths.inverseEigenVectorLength);
    file.Block(std::span(partition.frequencies), lengths.frequencyCount);
    file.Block(std::span(partition.tipVectors), lengths.tipVectorTableLength);
    file.Block(std::span(partition.substitutionRates), lengths.substitutionRateCount);
    file.Block(std::span(&partition.alpha, 1), 1);
    file.Block(std::span(&partition.invariantProportion, 1), 1);
  }
}

std::string ReadWhole(const std::string& path) {
  const File file = myfopen(path, "rb");
  std::string text;
  std::array<char, 1 << 16> part{};
  for (std::size_t count = 1; count != 0;) {
    count = std::fread(part.data(), 1, part.size(), file.get());
    text.append(part.data(), count);
  }
  if (std::ferror(file.get()) != 0) RefuseFile("it can't be read.");
  return text;
}

void CheckModel(const partitionInfo& partition) {
  const std::vector<double>& frequencies = partition.frequencies;
  const double sum = std::accumulate(frequencies.begin(), frequencies.end(), 0.0);
  const auto isPositive = [](double value) { return value > 0.0; };
  const auto isRate = [](double value) { return value >= 0.0 && value <= RATE_MAX; };
  if (std::ranges::all_of(frequencies, isPositive) && std::abs(sum - 1.0) < 1e-6 &&
      std::ranges::all_of(partition.eigenValues, isPositive) &&
      std::ranges::all_of(partition.substitutionRates, isRate) &&
      std::ranges::all_of(partition.gammaRates, isRate) && partition.alpha >= ALPHA_MIN &&
      partition.alpha <= ALPHA_MAX && partition.invariantProportion >= 0.0 &&
      partition.invariantProportion < 1.0) {
    return;
  }
  RefuseFile("it holds values that no model can have.");
}

bool AreNear(std::span<const double> a, std::span<const double> b) {
  constexpr double kRounding = 1e-9;
  return std::ranges::equal(
      a, b, [](double x, double y) { return std::abs(x - y) <= kRounding * std::abs(y); });
}

// Whether a protein partition has the rates that its model fixes, and the frequencies too unless
// they are those of the data.
bool HasFixedProteinModel(const partitionInfo& partition) {
  const ProteinRates table = initProtMat(partition);
  const bool usesTable = partition.usePredefinedProtFreqs || partition.protModels == PROT_FILE;
  return AreNear(partition.substitutionRates, table.substitutionRates) &&
         AreNear(partition.frequencies, table.frequencies) == usesTable;
}

// Whether fitted rates of pairs are tied, and left out, as the model of the partition wants it.
bool HasRatesOfPairs(const partitionInfo& partition) {
  const std::vector<double>& rates = partition.substitutionRates;
  const std::vector<int>& classes = partition.symmetryClasses;
  for (std::size_t i = 0; i < rates.size(); ++i) {
    const bool isLeftOut = partition.nonGtrModel && classes[i] == -1;
    if ((rates[i] == 0.0) != isLeftOut) return false;
    if (!partition.nonGtrModel) continue;
    const auto first = std::ranges::find(classes, classes[i]) - classes.begin();
    if (rates[i] != rates[first]) return false;
  }
  return true;
}

// Whether the partition's matrix can be one of its model. `startRates` are those that the model
// starts from.
bool HasOwnModel(const treeInstance& tr, const partitionInfo& partition,
                 std::span<const double> startRates) {
  if (!HasFittedRates(tr, partition)) {
    return partition.dataType == AA_DATA ? HasFixedProteinModel(partition)
                                         : AreNear(partition.substitutionRates, startRates);
  }
  if (IsSecondary(partition.dataType)) return HasRatesOfPairs(partition);
  if (partition.dataType != AA_DATA) return true;
  for (int model = 0; model < kFixedProteinModels; ++model) {
    if (AreNear(partition.substitutionRates, initProtMat(model).substitutionRates)) return false;
  }
  return true;
}

// A run leaves alpha at its start value under CAT, and the categories of the sites under GAMMA.
// `start` is the model that this run starts from.
void CheckRateHeterogeneity(const treeInstance& tr, std::span<const partitionInfo> start) {
  const bool hasCategories =
      std::ranges::any_of(tr.cdta.rateCategory, [](int category) { return category != 0; });
  const bool hasAlpha = std::ranges::any_of(
      tr.partitionData, [](const partitionInfo& partition) { return partition.alpha != 1.0; });
  if (tr.rateHetModel == CAT) {
    if (hasAlpha && !hasCategories) RefuseFile("it was fitted under GAMMA, not under CAT.");
    return;
  }
  if (hasCategories && !hasAlpha) RefuseFile("it was fitted under CAT, not under GAMMA.");
  for (std::size_t model = 0; model < start.size(); ++model) {
    const bool hasInvariable = tr.partitionData[model].invariantProportion > 0.0;
    if (tr.rateHetModel != GAMMA_I) {
      if (hasInvariable) RefuseFile("it was fitted with invariable sites.");
    } else if (!hasInvariable && start[model].invariantProportion > 0.0) {
      // A partition where no column can be invariable has none in its own model either.
      RefuseFile("it was fitted without invariable sites.");
    }
  }
}

// The file has what follows from the rates and frequencies as well. Made anew, it can't contradict
// them.
void RebuildDerived(partitionInfo& partition) {
  const auto codes = static_cast<std::size_t>(getUndetermined(partition.dataType)) + 1;
  initGeneric(partition, getBitVector(partition.dataType).first(codes));
  partition.gammaRates = makeGammaCats(partition.alpha);
}

// The patterns say how many categories there are and their rates.
void RebuildCategories(treeInstance& tr) {
  for (partitionInfo& partition : tr.partitionData) {
    partition.perSiteRates.clear();
    for (int i = partition.lower; i < partition.upper; ++i) {
      const int category = tr.cdta.rateCategory[i];
      if (category < 0 || !(tr.cdta.patternRate[i] > 0.0) ||
          !(tr.cdta.storedPatternRate[i] > 0.0)) {
        RefuseFile("it holds rates of sites that no model can have.");
      }
      if (category >= tr.maxCategories) {
        RefuseFile("it has more rate categories than this run may use.");
      }
      const auto count = static_cast<std::size_t>(category) + 1;
      if (partition.perSiteRates.size() < count) partition.perSiteRates.resize(count, 1.0);
      partition.perSiteRates[category] = tr.cdta.patternRate[i];
    }
    partition.numberOfCategories = static_cast<int>(partition.perSiteRates.size());
  }
}

}  // namespace

void writeBinaryModel(const treeInstance& tr) {
  BlockWriter file;
  const int ownLengths = tr.multiBranch ? 1 : 0;
  Transfer(file, tr, ownLengths);
  const std::string& path = runFiles.binaryModelParamsOutputFileName;
  WriteWhole(path, file.Text());
  printBothOpen("\nModel parameters (binary file format) written to: %s\n", path.c_str());
}

void readBinaryModel(treeInstance& tr) {
  printBothOpen("\nTarpan is reading a binary model file and not optimizing model params\n");
  const std::vector<partitionInfo> start = tr.partitionData;
  BlockReader file(ReadWhole(runFiles.binaryModelParamsInputFileName));
  int ownLengths = 0;
  Transfer(file, tr, ownLengths);
  file.End();
  // Joint lengths need rates that tell which partitions are faster.
  if (ownLengths != 0 && !tr.multiBranch) {
    RefuseFile("it was fitted with branch lengths for each partition (-M).");
  }
  for (std::size_t model = 0; model < start.size(); ++model) {
    partitionInfo& partition = tr.partitionData[model];
    CheckModel(partition);
    if (!HasOwnModel(tr, partition, start[model].substitutionRates)) {
      RefuseFile("it was fitted with another substitution model than this run has.");
    }
    RebuildDerived(partition);
  }
  CheckRateHeterogeneity(tr, start);
  RebuildCategories(tr);
  updateFracChange(tr);
  updatePerSiteRates(tr, true);
}

}  // namespace tarpan
