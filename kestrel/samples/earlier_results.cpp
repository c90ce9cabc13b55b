/*
 * Copies the part of an earlier run's output files that an appended run keeps. FindEnd passes each
 * line to a judge, which says whether it starts a block, is kept or is dropped, and CopyUpTo then
 * copies the bytes up to the end found. The judges also gather results on the way: they count
 * samples or, through StepReader, add up step contributions. They start over at each new block, so
 * the results describe the last block.
 */
#include "kestrel/samples/earlier_results.hpp"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <string_view>

#include "common/parse_number.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

// Takes a word off the text.
std::string_view NextWord(std::string_view& text) {
  // With nothing but blanks left, find_first_not_of gives npos; the minimum turns that into the
  // whole length, and the word comes out empty.
  text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
  const std::string_view word = text.substr(0, text.find_first_of(" \t"));
  text.remove_prefix(word.size());
  return word;
}

// 0 for a text that doesn't start with a number.
int LeadingNumber(std::string_view text) {
  // from_chars leaves the number as it is when it fails, so a number too large for an int gives 0
  // as well.
  int number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

enum class Line { kStartsBlock, kKept, kDropped };

// The end of the part that is kept: each block ends at its first line to be dropped, unless another
// block follows.
template <class Judge>
long FindEnd(std::FILE* file, Judge judge) {
  long end = 0;
  bool isDropping = NO;
  // Reading a last line without a line end runs into the end of the file, so the feof test leaves
  // that line out.
  for (std::string line; ReadLine(file, line) && std::feof(file) == 0;) {
    const Line kind = judge(line);
    if (kind != Line::kKept) isDropping = kind == Line::kDropped;
    // With rows 100, 200 and 300 and 200 as the last to keep, the end stays behind row 200. If a
    // new block starts later, the end moves past it and row 300 is copied after all.
    if (!isDropping) end = std::ftell(file);
  }
  return end;
}

Status CopyUpTo(std::FILE* from, long end, std::FILE* to) {
  std::vector<char> buffer(1 << 20);
  // FindEnd has left the file at a later position, possibly with its end-of-file flag set; rewind
  // clears both.
  std::rewind(from);
  for (long left = end; left > 0;) {
    const std::size_t wanted = std::min(buffer.size(), static_cast<std::size_t>(left));
    const std::size_t count = std::fread(buffer.data(), 1, wanted, from);
    if (count == 0 || std::fwrite(buffer.data(), 1, count, to) != count) break;
    left -= static_cast<long>(count);
    // Success needs the flush too, since a full disk may show only there. Any other way out of the
    // loop ends in the refusal below, unless there was nothing to copy.
    if (left == 0 && std::fflush(to) == 0) return NO_ERROR;
  }
  return end == 0 ? NO_ERROR : Refuse("Could not copy all earlier results\n");
}

template <class Judge>
Status CopyKept(std::FILE* newFile, const std::string& oldName, Judge judge) {
  const File old = OpenBinaryFileR(oldName);
  if (!old) return ERROR;
  return CopyUpTo(old.get(), FindEnd(old.get(), judge), newFile);
}

// Of a file with a table.
Line JudgeRow(std::string_view line, int last) {
  if (line.starts_with("[ID:")) return Line::kStartsBlock;
  // A header line starts with no number and counts as 0, so it is kept for any last that isn't
  // negative.
  return LeadingNumber(NextWord(line)) > last ? Line::kDropped : Line::kKept;
}

// Adds up the results of a step.
class StepReader {
 public:
  // Both vectors belong to the caller and must outlive the reader; Reset gives them their size.
  StepReader(std::vector<KesFlt>& marginalLnL, std::vector<KesFlt>& splitFrequencies)
      : marginalLnL_(marginalLnL), splitFrequencies_(splitFrequencies) {
    Reset();
  }

  void Reset() {
    marginalLnL_.assign(chainParams.numRuns, 0.0);
    splitFrequencies_.assign(analysis.numTopologies * chainParams.numStepsSS, 0.0);
  }

  Status Take(std::string_view line) {
    std::string_view rest = line;
    const int step = LeadingNumber(NextWord(rest));
    // Skips headers, which give 0, and steps beyond the number now set, which would fall outside
    // splitFrequencies_.
    if (step < 1 || step > chainParams.numStepsSS) return NO_ERROR;
    NextWord(rest);  // the power
    for (KesFlt& sum : marginalLnL_) {
      const std::string_view word = NextWord(rest);
      if (word.empty()) return RefuseShort(line);
      // Text that isn't a number becomes 0.0 and is refused by the next check together with real
      // zeros.
      const KesFlt value = common::ParseNumber<KesFlt>(word).value_or(0.0);
      if (value == 0.0 || std::isnan(value)) {
        return Refuse(
            "Error: Value of some step contribution is 0.0 or not a number in .ss file. Sting:%s   "
            "     \n",
            std::string(line).c_str());
      }
      sum += value;
    }
    for (int topology = 0; topology < analysis.numTopologies; ++topology) {
      const std::string_view word = NextWord(rest);
      if (word.empty()) return RefuseShort(line);
      // Steps are counted from 1 in the file. With 50 steps, step 3 of topology 1 goes to 1 * 50 +
      // 3 - 1 = 52.
      splitFrequencies_[topology * chainParams.numStepsSS + step - 1] =
          common::ParseNumber<KesFlt>(word).value_or(0.0);
    }
    return NO_ERROR;
  }

 private:
  static Status RefuseShort(std::string_view line) {
    return Refuse("Error: In .ss file not enough ellements on the string :%s        \n",
                  std::string(line).c_str());
  }

  std::vector<KesFlt>& marginalLnL_;
  std::vector<KesFlt>& splitFrequencies_;
};

}  // namespace

Status CopyResults(std::FILE* newFile, const std::string& oldName, int lastGeneration,
                   KeptSamples& kept) {
  kept = {};
  return CopyKept(newFile, oldName, [&](std::string_view line) {
    const Line kind = JudgeRow(line, lastGeneration);
    if (kind == Line::kStartsBlock) kept = {};
    // The column header is kept but not counted, as it doesn't start with a digit. Rows 0, 100 and
    // 200 give {3, 200}.
    if (kind == Line::kKept && !line.empty() && std::isdigit(line[0]) != 0) {
      kept = {kept.number + 1, LeadingNumber(line)};
    }
    return kind;
  });
}

Status CopyTreeResults(std::FILE* newFile, const std::string& oldName, int lastGeneration,
                       KeptSamples& kept) {
  kept = {};
  return CopyKept(newFile, oldName, [&](std::string_view line) {
    const std::string_view first = NextWord(line);
    if (first == "begin") {
      kept = {};
      return Line::kStartsBlock;
    }
    // Lines before the first tree are kept. Once a tree is counted, any other line is dropped,
    // which cuts off the "end;" so that more trees can follow.
    if (first != "tree") return kept.number == 0 ? Line::kKept : Line::kDropped;
    const std::string_view name = NextWord(line);  // such as gen.500
    // Skips the four characters of "gen."; the minimum keeps substr from throwing on a shorter
    // name.
    const int generation = LeadingNumber(name.substr(std::min(name.size(), std::size_t{4})));
    if (generation > lastGeneration) return Line::kDropped;
    kept = {kept.number + 1, generation};
    return Line::kKept;
  });
}

Status CopyProcessSsFile(std::FILE* newFile, const std::string& oldName, int lastStep,
                         std::vector<KesFlt>& marginalLnL, std::vector<KesFlt>& splitFrequencies) {
  StepReader reader(marginalLnL, splitFrequencies);
  Status status = NO_ERROR;
  const Status copied = CopyKept(newFile, oldName, [&](std::string_view line) {
    const Line kind = JudgeRow(line, lastStep);
    if (kind == Line::kStartsBlock) {
      reader.Reset();
      // An error in an earlier block doesn't matter, since its sums are thrown away too.
      status = NO_ERROR;
    }
    // After a bad row no more are added, but the copy still runs to its end.
    if (kind == Line::kKept && status == NO_ERROR) status = reader.Take(line);
    return kind;
  });
  return copied == NO_ERROR ? status : ERROR;
}

std::string LastLine(const std::string& fileName, std::string_view start) {
  const File file = TestOpenTextFileR(fileName);
  std::string last;
  // A file that can't be opened ends the loop at once and gives "".
  for (std::string line; file && ReadLine(file.get(), line);) {
    if (line.starts_with(start)) last = line;
  }
  return last;
}

std::string LastHeader(const std::string& fileName) { return LastLine(fileName, "Gen\t"); }

}  // namespace kestrel
