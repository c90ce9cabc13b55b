/*
 * Parses a text table into comparisons, line by line. ReadComparisons tries a line as a header,
 * which starts a new comparison, and hands any other line but a caption to AddCodon, which appends
 * to the latest comparison. A header must therefore precede its codons. LineScanner splits both
 * kinds of line, and the words it returns are views into the line, so they have to be used up
 * before the next line is read.
 */
#include "seqtools/codoncov/comparison_table.hpp"

#include <algorithm>
#include <charconv>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "common/byte_order_mark.hpp"
#include "common/format.hpp"
#include "common/parse_number.hpp"
#include "seqtools/codoncov/codon.hpp"

namespace codoncov {
namespace {

constexpr std::string_view kWhiteSpace = " \t\r\v\f";

// Takes one item after the other off the front of a line.
class LineScanner {
 public:
  explicit LineScanner(std::string_view line) : rest_(line) {}

  // from_chars takes neither leading blanks nor a '+', so both go first. It stops behind the last
  // digit, and a number too large for int gives nullopt.
  std::optional<int> Integer() {
    SkipWhiteSpace();
    if (rest_.starts_with('+')) rest_.remove_prefix(1);
    int number = 0;
    const auto result = std::from_chars(rest_.data(), rest_.data() + rest_.size(), number);
    if (result.ec != std::errc()) return std::nullopt;
    rest_.remove_prefix(static_cast<std::size_t>(result.ptr - rest_.data()));
    return number;
  }

  std::string_view Word() {
    SkipWhiteSpace();
    return Take(std::min(rest_.find_first_of(kWhiteSpace), rest_.size()));
  }

  // Takes three characters whatever they are, so codons need no blank between them.
  std::string_view Codon() {
    SkipWhiteSpace();
    return Take(std::min<std::size_t>(3, rest_.size()));
  }

  // Skips no white space itself, which is why ParseHeader does so before the "x".
  bool Text(std::string_view text) {
    if (!rest_.starts_with(text)) return false;
    rest_.remove_prefix(text.size());
    return true;
  }

  void SkipWhiteSpace() {
    rest_.remove_prefix(std::min(rest_.find_first_not_of(kWhiteSpace), rest_.size()));
  }

 private:
  std::string_view Take(std::size_t length) {
    const std::string_view item = rest_.substr(0, length);
    rest_.remove_prefix(length);
    return item;
  }

  std::string_view rest_;
};

struct CodonLine {
  int index = 0;
  std::string_view first;
  std::string_view second;
  Split difference;
};

std::optional<Comparison> ParseHeader(std::string_view line) {
  LineScanner scanner(line);
  if (!scanner.Text("This is comparison ")) return std::nullopt;
  const std::optional<int> first = scanner.Integer();
  scanner.SkipWhiteSpace();
  if (!first || !scanner.Text("x")) return std::nullopt;
  const std::optional<int> second = scanner.Integer();
  if (!second) return std::nullopt;
  return Comparison{*first, *second, {}};
}

// A difference that is missing counts as none.
std::optional<double> ParseDifference(std::string_view word) {
  return word.empty() ? 0.0 : common::ParseNumber<double>(word);
}

std::optional<CodonLine> ParseCodonLine(std::string_view line) {
  LineScanner scanner(line);
  const std::optional<int> index = scanner.Integer();
  if (!index || *index < 0 || scanner.Word().empty()) return std::nullopt;
  // Braces evaluate from left to right, so the first codon is taken off the line first.
  CodonLine codon{*index, scanner.Codon(), scanner.Codon(), {}};
  if (codon.first.size() != 3 || codon.second.size() != 3) return std::nullopt;
  // Passes over the two amino acids. A blank one for a gap shifts the words that follow, but
  // Compare then ignores the differences.
  scanner.Word();
  scanner.Word();
  const std::optional<double> synonymous = ParseDifference(scanner.Word());
  const std::optional<double> nonsynonymous = ParseDifference(scanner.Word());
  if (!synonymous || !nonsynonymous) return std::nullopt;
  codon.difference = {*synonymous, *nonsynonymous};
  return codon;
}

// An unknown codon gives an all-zero pair, which still fills its place in the comparison. ATG with
// 0 and CTA with 4/3 synonymous sites average 2/3, which leaves 7/3 non-synonymous ones.
CodonPair Compare(const CodonLine& line) {
  const double first = to_synPotential(line.first);
  const double second = to_synPotential(line.second);
  if (first < 0 || second < 0) return {};
  const double synonymous = (first + second) / 2;
  return {{synonymous, 3 - synonymous}, line.difference};
}

void AddCodon(const std::string& line, std::vector<Comparison>& comparisons) {
  const std::optional<CodonLine> codon = ParseCodonLine(line);
  if (!codon) {
    throw std::runtime_error(common::Format("Unparseable line: '%s'\n", line.c_str()));
  }
  if (codon->index >= CODONLISTSIZE) {
    throw std::runtime_error(
        common::Format("Increase CODONLISTSIZE=%d at least to %d\n", CODONLISTSIZE, codon->index));
  }
  // Runs before the test for a header, so a bad codon is reported first.
  const CodonPair pair = Compare(*codon);
  if (comparisons.empty()) throw std::runtime_error("Possible input file syntax error\n");
  std::vector<CodonPair>& codons = comparisons.back().codons;
  if (codon->index != static_cast<int>(codons.size())) {
    // Its place decides which codons of other comparisons it is set against.
    throw std::runtime_error(common::Format("Codon %d stands where codon %zu is expected: '%s'\n",
                                            codon->index, codons.size(), line.c_str()));
  }
  codons.push_back(pair);
}

}  // namespace

std::vector<Comparison> ReadComparisons(std::istream& table) {
  std::vector<Comparison> comparisons;
  std::string line;
  // Otherwise the mark would hide the start of the first header.
  common::SkipByteOrderMark(table);
  // A read error ends the loop just like the end of the file, so the caller has to look at
  // table.bad().
  while (std::getline(table, line)) {
    if (line.ends_with('\r')) line.pop_back();
    if (line.starts_with("Codon")) continue;
    std::optional<Comparison> header = ParseHeader(line);
    if (!header) {
      AddCodon(line, comparisons);
    } else if (comparisons.size() == PAIRLISTSIZE) {
      throw std::runtime_error("Increase PAIRLISTSIZE\n");
    } else {
      comparisons.push_back(std::move(*header));
    }
  }
  return comparisons;
}

}  // namespace codoncov
