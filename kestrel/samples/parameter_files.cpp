/*
 * Reads the last block of numbers from each parameter file, checks it and gathers the values of
 * all runs in one ParameterSamples. ReadParamSamples hands the files in order to a
 * SampleCollector, which has a BlockReader split each into header and rows, then works out the
 * burn-in, checks the shape and stores the values. The first file sets the headers, the number of
 * rows and the storage, so it must be added first, and later files have to match it. After an
 * error the samples may be partly filled.
 */
#include "kestrel/samples/parameter_files.hpp"

#include <algorithm>
#include <optional>

#include "common/parse_number.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

struct Row {
  int line;  // in the file, from 1
  // Index of the row's first number in Block::values, where the rows stand end to end.
  std::size_t start;
};

// The last block of one file: the lines of numbers after the last line with any other word.
struct Block {
  // The whole last line with a word, split only later by GetHeaders. It stays empty when the file
  // has numbers only.
  std::string header;
  int headerLine = 0;
  std::vector<Row> rows;
  std::vector<KesFlt> values;

  // The width is the distance to the start of the next row, or to the end of values for the last
  // one. Starts 0 and 2 with three values give widths 2 and 1.
  int Width(std::size_t row) const {
    const std::size_t end = row + 1 < rows.size() ? rows[row + 1].start : values.size();
    return static_cast<int>(end - rows[row].start);
  }
};

// Takes the next word off the line; blanks, tabs and brackets end it, and a bracket is a word.
std::string_view NextWord(std::string_view& line) {
  // On a line of blanks find_first_not_of returns npos; the minimum keeps remove_prefix within the
  // line.
  const std::size_t start = std::min(line.find_first_not_of(" \t\r"), line.size());
  line.remove_prefix(start);
  const std::size_t end = std::min(line.find_first_of(" \t\r[]"), line.size());
  // A bracket in first place gives end 0, which is raised to 1 so that the bracket is taken alone:
  // "[ID:" yields "[" and then "ID:". At the end of the line the word is empty, which stops the
  // caller's loop.
  const std::string_view word = line.substr(0, line.empty() ? 0 : std::max<std::size_t>(end, 1));
  line.remove_prefix(word.size());
  return word;
}

// "nan" and "inf" are words, not numbers.
std::optional<KesFlt> NumberIn(std::string_view word) {
  // The word must not be empty; the loop in TakeLine ends before that. A number has to end in a
  // digit or a point, so "5." goes on to the parser while "nan" and "1e" don't.
  const char last = word.back();
  if (last < '0' || last > '9') {
    if (last != '.') return std::nullopt;
  }
  return common::ParseNumber<KesFlt>(word);
}

// Serves for one file: inComment_ isn't reset, and the name is held by reference and must outlive
// the reader.
class BlockReader {
 public:
  explicit BlockReader(const std::string& name) : name_(name) {}

  Status Read(Block& block) {
    const File file = OpenTextFileR(name_);
    if (file == nullptr) return ERROR;
    std::string line;
    for (int number = 1; ReadLine(file.get(), line); ++number) TakeLine(line, number, block);
    // Numbers behind an open bracket have been skipped, so the file is refused even if rows were
    // found before it.
    if (inComment_) return Refuse("Unterminated comment in file \"%s\"\n", name_.c_str());
    // This also happens when the last row has a word in it, such as "1 nan": that row became the
    // header and removed the rows above it.
    if (block.rows.empty()) {
      return Refuse(
          "No parameters were found in file or there characters not representing a number in last "
          "string of the file.\"%s\"\n",
          name_.c_str());
    }
    return NO_ERROR;
  }

 private:
  void TakeLine(std::string_view line, int number, Block& block) {
    const std::string_view whole = line;
    // The line's numbers are stored at once, before it is known whether a word follows. Comparing
    // with this size later shows whether there were any, so blank lines add no row.
    const std::size_t start = block.values.size();
    bool isText = NO;
    for (std::string_view word = NextWord(line); !word.empty(); word = NextWord(line)) {
      if (word == "[") {
        inComment_ = YES;
      } else if (word == "]") {
        inComment_ = NO;
        // A line on which a comment ends counts as text, even with numbers behind the bracket. So
        // an "[ID: 5]" line starts a new block.
        isText = YES;
      } else if (!inComment_) {
        const std::optional<KesFlt> value = NumberIn(word);
        if (value) {
          block.values.push_back(*value);
        } else {
          isText = YES;
        }
      }
    }
    // Drops all rows so far together with the numbers of this line, so that in the end only the
    // rows behind the last text line remain.
    if (isText) {
      block.header = whole;
      block.headerLine = number;
      block.rows.clear();
      block.values.clear();
    } else if (block.values.size() > start) {
      block.rows.push_back({number, start});
    }
  }

  const std::string& name_;
  // Kept from line to line, so a comment may span several. Comments don't nest: the first "]" ends
  // them.
  bool inComment_ = NO;
};

Status CountBurnin(const std::string& name, int numRows, int& burnin) {
  // The fraction is rounded down: 0.25 of 10 rows leaves out 2.
  burnin = chainParams.relBurnin ? static_cast<int>(numRows * chainParams.burninFrac)
                                 : chainParams.burnin;
  // A burn-in equal to the number of rows passes here; CheckShape then refuses the file because no
  // row is left.
  if (burnin <= numRows) return NO_ERROR;
  PrintMessage(
      "No parameters can be sampled from file %s as the burnin (%d) exceeds the number of lines in "
      "last block (%d)\n",
      name.c_str(), burnin, numRows);
  return Refuse("Try setting burnin to a number less than %d\n", numRows);
}

// All kept rows must have the same number of values.
Status CountColumns(const std::string& name, const Block& block, int burnin, int& numColumns) {
  numColumns = 0;
  // Rows within the burn-in may have other widths. With no row behind it the result is 0 columns.
  for (std::size_t row = burnin; row < block.rows.size(); ++row) {
    const int width = block.Width(row);
    // A row has at least one value, so 0 can only mean that no width has been taken yet.
    if (numColumns == 0) numColumns = width;
    if (width != numColumns) {
      return Refuse(
          "Number of columns is not even (%d in first line and %d in %d line of file %s)\n",
          numColumns, width, block.rows[row].line, name.c_str());
    }
  }
  return NO_ERROR;
}

// Splits at blanks and tabs only. Unlike in NextWord brackets are ordinary characters here, so a
// name containing them stays whole.
std::vector<std::string> GetHeaders(std::string_view line) {
  std::vector<std::string> headers;
  while (true) {
    line.remove_prefix(std::min(line.find_first_not_of(" \t\r"), line.size()));
    if (line.empty()) return headers;
    const std::size_t end = std::min(line.find_first_of(" \t\r"), line.size());
    headers.emplace_back(line.substr(0, end));
    line.remove_prefix(end);
  }
}

// Columns of a further run must be those of the first one.
Status CompareHeaders(const std::string& name, const std::vector<std::string>& expected,
                      const std::vector<std::string>& found, int numColumns) {
  const int numExpected = static_cast<int>(expected.size());
  if (numColumns != numExpected) {
    return Refuse("Expected %d columns but found %d columns\n", numExpected, numColumns);
  }
  for (std::size_t i = 0; i < expected.size(); ++i) {
    // A missing name is compared as an empty one, so the message can still tell its column.
    const std::string header = i < found.size() ? found[i] : "";
    if (header == expected[i]) continue;
    PrintMessage(
        "Expected header '%s' for column %d but the header for this column was '%s' in file "
        "'%s'\n",
        expected[i].c_str(), static_cast<int>(i) + 1, header.c_str(), name.c_str());
    // A row with a word such as "nan" is taken as the header, so the names found may really be
    // values.
    PrintMessage(
        "It could be that some paramiter values are not numbers and the whole string "
        "containing \n");
    return Refuse("this wrongly formated paramiter is treated as a header.\n");
  }
  // Missing names have failed in the loop above; only surplus ones are left to check.
  if (found.size() <= expected.size()) return NO_ERROR;
  return Refuse("Expected %d headers but found more headers.\n", numColumns);
}

void PrintMissingFileHint() {
  // Looks at the name in sumpParams, not at that of the file that failed. A name of just ".p" gets
  // the general hint, as nothing would remain of it.
  if (sumpParams.fileName.size() > 2 && sumpParams.fileName.ends_with(".p")) {
    PrintMessage("It appears that you need to remove '.p' from the 'Filename' parameter\n");
    PrintMessage("Also make sure that 'Nruns' is set correctly\n");
  } else {
    PrintMessage("Make sure that 'Nruns' is set correctly\n");
  }
}

class SampleCollector {
 public:
  SampleCollector(ParameterSamples& samples, int numRuns) : samples_(samples) {
    // Whatever the caller had in samples is gone from here on, even if reading fails later.
    samples_ = {};
    samples_.numRuns = numRuns;
  }

  Status Add(const std::string& name, int run, Burnin burnin) {
    Block block;
    if (BlockReader(name).Read(block) != NO_ERROR) return ERROR;
    // Worked out anew for each file, as a relative burn-in depends on its number of rows. With
    // isSS set nothing is left out, even for kAsSet.
    samples_.burnin = 0;
    const int numRows = static_cast<int>(block.rows.size());
    if (burnin == Burnin::kAsSet && !chainParams.isSS &&
        CountBurnin(name, numRows, samples_.burnin) != NO_ERROR) {
      return ERROR;
    }
    samples_.headerLine = block.headerLine;
    int numColumns = 0;
    if (CountColumns(name, block, samples_.burnin, numColumns) != NO_ERROR) return ERROR;
    if (CheckShape(name, block, run, numColumns) != NO_ERROR) return ERROR;
    // Store checks no bounds. It relies on the steps above for rows of equal width and for room in
    // values.
    Store(block, run, numColumns);
    return NO_ERROR;
  }

 private:
  // For run 0 this sets the headers, the number of rows and the size of values; later runs are
  // compared with them.
  Status CheckShape(const std::string& name, const Block& block, int run, int numColumns) {
    const int numRows = static_cast<int>(block.rows.size()) - samples_.burnin;
    std::vector<std::string> headers = GetHeaders(block.header);
    if (run > 0) {
      const int expected = static_cast<int>(samples_.headers.size());
      if (numRows != samples_.numRows || numColumns != expected) {
        PrintMessage(
            "First file had %d rows and %d columns while file %s had %d rows and %d "
            "columns\n",
            samples_.numRows, expected, name.c_str(), numRows, numColumns);
        return Refuse("Kestrel expects the same number of rows and columns in all files\n");
      }
      return CompareHeaders(name, samples_.headers, headers, numColumns);
    }
    if (numRows == 0) {
      return Refuse("The number of rows or columns in file %d is equal to zero\n", run + 1);
    }
    const int numHeaders = static_cast<int>(headers.size());
    if (numHeaders != numColumns) {
      return Refuse("Expected %d headers but found %d headers\n", numColumns, numHeaders);
    }
    samples_.headers = std::move(headers);
    samples_.numRows = numRows;
    // Makes room for all runs at once. The cast comes first so that the product isn't formed in
    // int.
    samples_.values.resize(static_cast<std::size_t>(numColumns) * samples_.numRuns * numRows);
    return NO_ERROR;
  }

  // Turns rows into columns. With 2 runs and 2 rows, column 1 of run 1 begins at (1 * 2 + 1) * 2 =
  // 6.
  void Store(const Block& block, int run, int numColumns) {
    for (int column = 0; column < numColumns; ++column) {
      KesFlt* to = &samples_.values[(static_cast<std::size_t>(column) * samples_.numRuns + run) *
                                    samples_.numRows];
      // Taken from the row itself, since burn-in rows may have other widths. From there on, steps
      // of numColumns stay in the same column.
      const KesFlt* from = &block.values[block.rows[samples_.burnin].start + column];
      for (int row = 0; row < samples_.numRows; ++row) {
        to[row] = from[static_cast<std::size_t>(row) * numColumns];
      }
    }
  }

  ParameterSamples& samples_;
};

}  // namespace

// A view into values, no longer valid once these are resized or replaced.
std::span<const KesFlt> ParameterSamples::Column(int column, int run) const {
  return std::span(values).subspan((static_cast<std::size_t>(column) * numRuns + run) * numRows,
                                   numRows);
}

RunValues ParameterSamples::Runs(int column) const {
  RunValues runs;
  for (int run = 0; run < numRuns; ++run) runs.push_back(Column(column, run));
  return runs;
}

Status ReadParamSamples(const std::vector<std::string>& fileNames, Burnin burnin,
                        ParameterSamples& samples) {
  SampleCollector collector(samples, static_cast<int>(fileNames.size()));
  for (std::size_t run = 0; run < fileNames.size(); ++run) {
    // Tried ahead of Add, which would report the failure without the hint about Nruns.
    if (TestOpenTextFileR(fileNames[run]) == nullptr) {
      (void)OpenTextFileR(fileNames[run]);  // says why
      PrintMissingFileHint();
      return ERROR;
    }
    if (collector.Add(fileNames[run], static_cast<int>(run), burnin) != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

Status FindHeader(std::string_view name, const std::vector<std::string>& headers, int& index) {
  index = -1;
  const auto found = std::find(headers.begin(), headers.end(), name);
  // The second search begins behind the first match, so a repeated name is refused: "a" in {"a",
  // "b", "a"} gives -1.
  if (found == headers.end() || std::find(found + 1, headers.end(), name) != headers.end()) {
    return ERROR;
  }
  index = static_cast<int>(found - headers.begin());
  return NO_ERROR;
}

}  // namespace kestrel
