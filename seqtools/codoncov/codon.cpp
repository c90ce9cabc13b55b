/*
 * Translates codons by looking them up in two tables of 64 entries. to_number turns a codon into
 * the index that both tables share, and the lookups test its -1 for an unknown codon before they
 * touch a table. A character that is neither a base nor a mark for an unknown one ends in invalid.
 */
#include "seqtools/codoncov/codon.hpp"

#include <array>
#include <stdexcept>
#include <string>

namespace codoncov {
namespace {

// Both tables have a row for each second base and a column group for each first base; T, C, A, G.
constexpr std::array<int, 64> synPotential = {
    // clang-format off
    1, 1, 2, 2,  3, 3, 4, 4,  2, 2, 2, 0,  3, 3, 3, 3,
    3, 3, 3, 3,  3, 3, 3, 3,  3, 3, 3, 3,  3, 3, 3, 3,
    1, 1, 2, 1,  1, 1, 1, 1,  1, 1, 1, 1,  1, 1, 1, 1,
    1, 1, 2, 0,  3, 3, 4, 4,  1, 1, 2, 2,  3, 3, 3, 3,
    // clang-format on
};
constexpr std::string_view kAminoAcids =
    "FFLLLLLLIIIMVVVV"
    "SSSSPPPPTTTTAAAA"
    "YYZZHHQQNNKKDDEE"
    "CCZWRRRRSSRRGGGG";

}  // namespace

void invalid(std::string_view codon) {
  throw std::runtime_error("What is " + std::string(codon) + "?\n");
}

int to_number(std::string_view codon) {
  if (codon.find_first_of("-NR ") != std::string_view::npos) return -1;
  std::array<int, 3> bases{};
  // The codon needs at least three characters, since codon[i] is not checked.
  for (std::size_t i = 0; i < bases.size(); ++i) {
    const std::size_t base = std::string_view("TCAG").find(codon[i]);
    if (base == std::string_view::npos) invalid(codon);
    bases[i] = static_cast<int>(base);
  }
  // ATG gives 16 * 0 + 4 * 2 + 3 = 11, where the tables hold 0 and 'M'.
  return 16 * bases[1] + 4 * bases[0] + bases[2];
}

// The table counts the kept changes out of nine. Each site has three changes, so CTA with 4 yields
// 4/3 sites.
double to_synPotential(std::string_view codon) {
  const int number = to_number(codon);
  return number < 0 ? -1.0 : synPotential[number] / 3.0;
}

double to_nonsynPotential(std::string_view codon) {
  const double synonymous = to_synPotential(codon);
  return synonymous < 0 ? -1.0 : 3.0 - synonymous;
}

char to_aminoacid(std::string_view codon) {
  const int number = to_number(codon);
  return number < 0 ? ' ' : kAminoAcids[number];
}

}  // namespace codoncov
