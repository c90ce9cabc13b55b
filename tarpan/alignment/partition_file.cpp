/*
 * Turns a partition file into the entries of `tr.partitionData` and the table
 * `tr.columnPartition`, and reads protein model files into 420 checked numbers. parsePartitions
 * splits each filled line at its '=': analyzeIdentifier takes the model and the name in front,
 * RangeReader the column ranges behind. Columns are handed out only after all lines are read, and
 * a last pass demands that no column is left over. Bad input ends in Refuse, and the code behind
 * such a call relies on it not returning.
 */
#include "tarpan/alignment/partition_file.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <string_view>

#include "common/parse_number.hpp"
#include "tarpan/alignment/character_file.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/protein_names.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

// Counted after blanks are removed, for the model, the comma and the name together.
constexpr std::size_t kMaxIdentifierLength = 2047;

// A single column has equal bounds. A stride that was written, even 1, differs from -1:
// AssignColumns then lets `upper` lie beyond the alignment.
struct partitionRegion {
  int lower = 0, upper = 0;  // columns from 1, both included
  int stride = -1;           // -1: every column
};

// Reads the ranges of a line, behind its '='.
class RangeReader {
 public:
  // Keeps a reference, so the line must outlive the reader. `start` may equal the length of the
  // line, but not exceed it, or substr in ReadNumber would throw.
  RangeReader(const std::string& line, std::size_t start) : line_(line), next_(start) {}

  std::vector<partitionRegion> Read() {
    std::vector<partitionRegion> regions;
    // The body runs before the test, so at least one range is needed, and one must follow each
    // comma. Both "a =" and "a = 1," fail in ReadNumber.
    do {
      regions.push_back(ReadRegion());
    } while (Take(','));
    if (next_ < line_.size()) Refuse("',' or end of line expected in %s\n", line_.c_str());
    return regions;
  }

 private:
  partitionRegion ReadRegion() {
    partitionRegion region;
    region.lower = region.upper = ReadNumber();
    // ReadNumber has skipped the blanks behind the number, so this looks at the next meaningful
    // character.
    if (next_ == line_.size() || line_[next_] == ',') return region;
    if (!Take('-')) Refuse("'-' or ',' expected in %s\n", line_.c_str());
    region.upper = ReadNumber();
    if (region.upper < region.lower) {
      Refuse("Upper bound %d smaller than lower bound %d for this partition: %s\n", region.upper,
             region.lower, line_.c_str());
    }
    if (Take('\\')) region.stride = ReadNumber();
    return region;
  }

  // Returns at least 1 and skips blanks on both sides. Only digits are collected, so a sign counts
  // as a missing number.
  int ReadNumber() {
    SkipWhites();
    const std::size_t start = next_;
    while (next_ < line_.size() && line_[next_] >= '0' && line_[next_] <= '9') ++next_;
    const std::string digits = line_.substr(start, next_ - start);
    if (digits.empty()) {
      // At the end of the line substr gives an empty string, and the message then starts with the
      // blank before "Number".
      Refuse("%s Number expected in %s\n", line_.substr(start, 1).c_str(), line_.c_str());
    }
    const auto number = common::ParseNumber<int>(digits);
    // No value comes back for digits that don't fit an int, such as 99999999999. Zero is refused
    // because columns count from 1.
    if (!number || *number == 0) {
      Refuse("%s is neither a column nor a step, in %s\n", digits.c_str(), line_.c_str());
    }
    SkipWhites();
    return *number;
  }

  // Moves on only if the character matches, so callers can try one separator after another.
  bool Take(char character) {
    if (next_ == line_.size() || line_[next_] != character) return false;
    ++next_;
    return true;
  }

  void SkipWhites() {
    while (next_ < line_.size() && (line_[next_] == ' ' || line_[next_] == '\t')) ++next_;
  }

  const std::string& line_;
  std::size_t next_;
};

// Lines that hold anything but white characters.
std::vector<std::string> FilledLines(const std::string& text) {
  std::vector<std::string> lines;
  std::string line;
  // Every '\n' and every '\r' ends a line. "\r\n" thus gives an additional empty line, which is
  // dropped here because all_of is true for an empty range.
  const auto finish = [&] {
    if (!std::all_of(line.begin(), line.end(), whitechar)) lines.push_back(line);
    line.clear();
  };
  for (const char character : text) {
    if (character == '\n' || character == '\r') {
      finish();
    } else {
      line += character;
    }
  }
  // The last line may lack a line end.
  finish();
  return lines;
}

std::string UpperCase(std::string text) {
  for (char& character : text) {
    // Changes ASCII letters only, whatever the locale.
    if (character >= 'a' && character <= 'z') character = static_cast<char>(character - 'a' + 'A');
  }
  return text;
}

// Takes the path between the brackets. analyzeIdentifier has already removed blanks and cut at the
// first comma, so a path with either of them doesn't arrive here whole.
std::string ProteinFileName(const std::string& model) {
  const std::size_t open = model.find('['), close = model.find(']');
  // find and rfind differ as soon as a bracket occurs twice, so just one pair in the right order
  // passes.
  if (open == std::string::npos || close == std::string::npos || close < open ||
      open != model.rfind('[') || close != model.rfind(']')) {
    Refuse(
        "\nError: Apparently you want to specify a user-defined protein substitution model that "
        "shall be read from file\n"
        "It must be enclosed in opening and closing bracktes like this: [fileName]\n\n"
        "you specified: %s\n\n",
        model.c_str());
  }
  std::string path = model.substr(open + 1, close - open - 1);
  if (!filexists(path)) {
    Refuse(
        "\n\ncustom protein substitution file [%s] you want to use does not exist!\n"
        "you need to specify the full path\nthe file name shall not contain blanks!\n",
        path.c_str());
  }
  return path;
}

void SetModel(const std::string& model, int index, partitionInfo& partition) {
  // One bracket of either kind is enough to get here, so "[file" is told about its brackets and
  // not about an unknown model. This comes before UpperCase, which would change the path.
  if (model.find_first_of("[]") != std::string::npos) {
    partition.dataType = AA_DATA;
    partition.protModels = PROT_FILE;
    partition.usePredefinedProtFreqs = true;
    // Only the path is kept here. ReadPartitions in phylip_reader.cpp loads the matrix later.
    partition.proteinMatrixFile = ProteinFileName(model);
    return;
  }
  const std::string name = UpperCase(model);
  if (const auto protein = FindProteinModel(name)) {
    partition.dataType = AA_DATA;
    partition.protModels = protein->protModels;
    partition.usePredefinedProtFreqs = protein->usePredefinedFreqs;
    return;
  }
  static constexpr std::array<std::pair<std::string_view, int>, 4> kOtherTypes = {
      {{"DNA", DNA_DATA}, {"BIN", BINARY_DATA}, {"MULTI", GENERIC_32}, {"CODON", GENERIC_64}}};
  const auto* const type = std::find_if(kOtherTypes.begin(), kOtherTypes.end(),
                                        [&](const auto& row) { return row.first == name; });
  if (type == kOtherTypes.end()) {
    // The index counts from 0, so a bad model on the second filled line is reported for partition
    // 1.
    Refuse("ERROR: you specified the unknown model %s for partition %d\n", model.c_str(), index);
  }
  partition.dataType = type->second;
  partition.protModels = -1;
  partition.usePredefinedProtFreqs = false;
}

// `length` is the position of '=', or the length of the line if there is none. "DNA, gene 1 = 1-2"
// becomes "DNA,gene1", which gives the model "DNA" and the name "gene1".
partitionInfo analyzeIdentifier(const std::string& line, std::size_t length, int index) {
  std::string identifier = line.substr(0, length);
  std::erase_if(identifier, [](char character) { return character == ' ' || character == '\t'; });
  if (identifier.empty()) Refuse("Identifier missing prior to '=' in %s\n", line.c_str());
  const std::size_t comma = identifier.find(',');
  // A '=' that was found lies before the end, so equality means that the line has none.
  if (comma == std::string::npos || length == line.size()) {
    Refuse(
        "Error, model file must have format: DNA or AA model, then a comma, and then the partition "
        "name\n");
  }
  if (identifier.size() > kMaxIdentifierLength) {
    Refuse("Error, the model and the name of partition %d are too long\n", index);
  }
  partitionInfo partition;
  SetModel(identifier.substr(0, comma), index, partition);
  // Further commas stay in the name, since only the first one separates.
  partition.partitionName = identifier.substr(comma + 1);
  const bool namesFiles = partition.protModels == GTR || partition.protModels == GTR_UNLINKED;
  if (namesFiles && partition.partitionName.find('/') != std::string::npos) {
    Refuse("Error, the name of partition %s becomes part of a file name and can't have a '/'\n",
           partition.partitionName.c_str());
  }
  return partition;
}

void AssignColumns(const partitionRegion& region, int partition, treeInstance& tr) {
  const int sites = tr.rdta.sites;
  // A range without stride must fit the alignment. With a stride the upper bound may lie beyond
  // it, and the loop stops at the last column.
  if (region.stride < 0 && region.upper > sites) {
    Refuse("Error, partition %s ends at column %d, but the alignment has only %d columns\n",
           tr.partitionData[partition].partitionName.c_str(), region.upper, sites);
  }
  // With 64 bits, adding a stride near the int limit to a column can't overflow. For 3-30\3 and 9
  // sites the loop visits 3, 6 and 9.
  const std::int64_t step = std::max(region.stride, 1);
  for (std::int64_t column = region.lower; column <= std::min(region.upper, sites);
       column += step) {
    int& model = tr.columnPartition[column];
    // -1 marks a free column. A partition that lists a column twice, as in "1-3,2", is refused as
    // well.
    if (model >= 0) {
      Refuse(
          "ERROR trying to assign model %d to position %d \n"
          "while already model %d has been assigned to this position\n",
          partition, static_cast<int>(column), model);
    }
    model = partition;
  }
}

// Expects at least 400 entries. Opposite entries must be exactly equal, without tolerance, and the
// diagonal is not looked at.
void CheckExchangeabilities(const std::vector<double>& matrix) {
  for (int i = 0; i < 20; ++i) {
    for (int j = 0; j < 20; ++j) {
      // For i = 1 and j = 3 the places are 23 and 61.
      const int here = 20 * i + j, there = 20 * j + i;
      if (i == j) continue;
      if (matrix[here] != matrix[there]) {
        Refuse(
            "Error user-defined Protein model matrix must be symmetric\n"
            "Entry P[%d][%d]=%f at position %d is not equal to P[%d][%d]=%f at position %d\n",
            i, j, matrix[here], here, j, i, matrix[there], there);
      }
      if (matrix[here] < 0.0) {
        Refuse("Error user-defined Protein model matrix has the negative rate P[%d][%d]=%f\n", i, j,
               matrix[here]);
      }
    }
  }
  double largest = 0.0;
  for (int place = 0; place < 400; ++place) {
    // Entry i of the diagonal is at 20 * i + i, so its places are the multiples of 21.
    if (place % 21 != 0) largest = std::max(largest, matrix[place]);
  }
  if (largest == 0.0) Refuse("Error user-defined Protein model matrix has no positive rate\n");
}

void CheckFrequencies(const std::vector<double>& matrix) {
  double sum = 0.0;
  for (int i = 0; i < 20; ++i) {
    const double frequency = matrix[400 + i];
    if (frequency <= 0.0) {
      Refuse("Error base frequency %d of the user-defined AA substitution matrix is not positive\n",
             i);
    }
    sum += frequency;
  }
  // The tolerance allows for rounding in the file and in the sum.
  if (sum < 0.999999 || sum > 1.000001) {
    Refuse(
        "Base frequencies in user-defined AA substitution matrix do not sum to 1.0\n"
        "the sum is %1.80f\n",
        sum);
  }
}

}  // namespace

void parsePartitions(treeInstance& tr) {
  const std::vector<std::string> lines = FilledLines(WholeText(runFiles.modelFileName));
  std::vector<std::vector<partitionRegion>> regions;
  tr.partitionData.clear();
  for (const std::string& line : lines) {
    // find gives npos without a '=', and min turns that into the length of the line.
    const std::size_t equals = std::min(line.find('='), line.size());
    // NumberOfModels is called before the entry is added, so the first line gets index 0.
    tr.partitionData.push_back(analyzeIdentifier(line, equals, tr.NumberOfModels()));
    // Must come after analyzeIdentifier, which refuses lines without '='. Otherwise the start
    // would lie behind the end of the line.
    regions.push_back(RangeReader(line, equals + 1).Read());
  }

  // Slot 0 is unused and stays -1, as columns count from 1.
  tr.columnPartition.assign(tr.rdta.sites + std::size_t{1}, -1);
  for (int partition = 0; partition < tr.NumberOfModels(); ++partition) {
    for (const partitionRegion& region : regions[partition]) AssignColumns(region, partition, tr);
  }
  for (int column = 1; column <= tr.rdta.sites; ++column) {
    if (tr.columnPartition[column] >= 0) continue;
    Refuse("ERROR: Alignment Position %d has not been assigned any model\n", column);
  }
}

std::vector<double> parseProteinModel(const std::string& path) {
  constexpr std::size_t kEntries = 420, kLongestNumber = 400;
  CharacterFile file(path);
  std::printf("\nParsing user-defined protein model from file %s\n", path.c_str());
  std::vector<double> matrix;
  while (matrix.size() < kEntries) {
    file.SkipWhite();
    const std::string word = file.Word(kLongestNumber);
    // White characters were skipped just before, so an empty word means the end of the file.
    if (word.empty()) {
      Refuse(
          "Error protein model file must consist of exactly 420 entries \n"
          "The first 400 entries are for the rates of the AA matrix, while the\n"
          "last 20 should contain the empirical base frequencies\n"
          "Reached End of File after %d entries\n",
          static_cast<int>(matrix.size()));
    }
    const auto number = common::ParseNumber<double>(word);
    // "inf" can be parsed but is refused. A NaN among the frequencies would pass CheckFrequencies,
    // since each comparison with it is false.
    if (!number || !std::isfinite(*number)) {
      Refuse("Error entry %d of protein model file %s is not a number: %s\n",
             static_cast<int>(matrix.size()) + 1, path.c_str(), word.c_str());
    }
    matrix.push_back(*number);
  }
  CheckExchangeabilities(matrix);
  CheckFrequencies(matrix);
  return matrix;
}

}  // namespace tarpan
