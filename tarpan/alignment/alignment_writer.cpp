/*
 * Turns a choice of columns into an alignment, a partition file and a secondary structure line.
 * TakeColumns describes the choice as an AlignmentExtract for PrintAlignment to write.
 * PartitionLines and StructureLine number the columns anew by their place in the list, so the
 * three results fit together when they get the same list in increasing order.
 */
#include "tarpan/alignment/alignment_writer.hpp"

#include <filesystem>
#include <numeric>
#include <utility>

namespace tarpan {
namespace {

// The part of a partition's line that says how its columns evolve.
std::string TypeText(const partitionInfo& partition) {
  switch (partition.dataType) {
    case BINARY_DATA:
      return "BIN, ";
    case DNA_DATA:
      return "DNA, ";
    case GENERIC_32:
      return "MULTI, ";
    case GENERIC_64:
      return "CODON, ";
    default:
      break;
  }
  if (partition.protModels == PROT_FILE) return "[" + partition.proteinMatrixFile + "], ";
  const bool isGtr = partition.protModels == GTR || partition.protModels == GTR_UNLINKED;
  // F marks frequencies that don't come with the model, as in WAGF. GTR is written without it in
  // either case.
  const bool ownFrequencies = !partition.usePredefinedProtFreqs && !isGtr;
  return std::string(protModels[partition.protModels]) + (ownFrequencies ? "F, " : ", ");
}

// Columns in increasing order, written as runs.
class ColumnRuns {
 public:
  void Add(int column) {
    // Column 1 also equals last_ + 1 at the start, so the test of first_ is what opens the first
    // run.
    if (column != last_ + 1 || first_ == 0) {
      Finish();
      first_ = column;
    }
    last_ = column;
  }
  std::string Text() {
    Finish();
    // Keeps a second call from adding the last run again.
    first_ = 0;
    return text_;
  }

 private:
  void Finish() {
    if (first_ == 0) return;
    if (!text_.empty()) text_ += ",";
    text_ += std::to_string(first_);
    if (last_ > first_) text_ += "-" + std::to_string(last_);
  }

  std::string text_;
  int first_ = 0, last_ = 0;  // of the run at hand; 0: none
};

}  // namespace

AlignmentExtract TakeColumns(const treeInstance& tr, std::vector<int> columns) {
  AlignmentExtract extract;
  // Refers to the rows in tr without copying them, so tr must outlive the extract.
  extract.rows = tr.rdta.y;
  extract.places = std::move(columns);
  extract.taxa.resize(static_cast<std::size_t>(tr.mxtips));
  std::iota(extract.taxa.begin(), extract.taxa.end(), 1);
  for (const int column : extract.places) {
    // Needs a column that belongs to a partition, as a negative number would index outside
    // partitionData.
    const int dataType = tr.partitionData[tr.columnPartition[column]].dataType;
    extract.dataTypes.push_back(static_cast<std::uint8_t>(dataType));
  }
  return extract;
}

void PrintAlignment(std::FILE* file, const treeInstance& tr, const AlignmentExtract& extract) {
  std::fprintf(file, "%zu %zu\n", extract.taxa.size(), extract.places.size());
  std::string line;
  for (const int taxon : extract.taxa) {
    const std::vector<std::uint8_t>& codes = extract.rows[taxon];
    line = tr.taxonNames[taxon] + " ";
    for (std::size_t i = 0; i < extract.places.size(); ++i) {
      line += getInverseMeaning(extract.dataTypes[i], codes[extract.places[i]]);
    }
    line += '\n';
    std::fwrite(line.data(), 1, line.size(), file);
  }
}

std::string PartitionLines(const treeInstance& tr, std::span<const int> columns) {
  std::vector<ColumnRuns> runs(tr.partitionData.size());
  int place = 0;
  // Places count on over all partitions: if 1, 4 and 9 are kept of a partition and 5 to 7 of
  // others, its line says 1-2,6.
  for (const int column : columns) runs[tr.columnPartition[column]].Add(++place);
  std::string text;
  for (std::size_t model = 0; model < runs.size(); ++model) {
    const partitionInfo& partition = tr.partitionData[model];
    const std::string ranges = runs[model].Text();
    if (!ranges.empty()) {
      text += TypeText(partition) + partition.partitionName + " = " + ranges + "\n";
    }
  }
  return text;
}

std::string StructureLine(const treeInstance& tr, std::span<const int> columns) {
  std::vector<bool> kept(tr.rdta.sites + std::size_t{1});
  for (const int column : columns) kept[column] = true;
  std::string text;
  for (const int column : columns) {
    const int partner = tr.secondaryStructurePairs.empty() ? 0 : tr.secondaryStructurePairs[column];
    // Without column 1, (().) becomes ()..: the last column loses its partner and turns into a
    // dot.
    text += partner != 0 && kept[partner] ? tr.structureString[column - 1] : '.';
  }
  return text + "\n";
}

std::string JoinedName(const std::string& start, const std::string& path) {
  namespace fs = std::filesystem;
  std::error_code ignored;
  const fs::path folder = fs::path(start + path).parent_path();
  if (folder.empty() || fs::is_directory(folder, ignored)) return start + path;
  return start + fs::path(path).filename().string();
}

}  // namespace tarpan
