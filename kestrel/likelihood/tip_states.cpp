/*
 * Turns a taxon's entries in the compressed matrix into bit sets of the states that the tip may
 * have. TipStates finds the columns of a pattern and reads each as a set; where a pattern spans
 * several columns, it combines them into doublets, codons or amino acids. GetTipCodes does this
 * for a list of patterns and numbers the distinct sets in order of first appearance.
 */
#include "kestrel/likelihood/tip_states.hpp"

#include <array>
#include <unordered_map>

#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

// The count must be from 1 to 64, since a shift by 64 is undefined. FirstBits(4) is 15.
constexpr std::uint64_t FirstBits(int count) { return ~std::uint64_t{0} >> (64 - count); }

// The states of an entry of the matrix, out of `numStates`.
std::uint64_t EntryStates(int localTaxon, int column, int numStates) {
  const int code = compressedData.Entry(localTaxon, column);
  // Other entries are bit sets already, so ambiguous ones need no special case.
  return code == MISSING || code == GAP ? FirstBits(numStates) : code;
}

bool Has(std::uint64_t set, int state) { return (set >> state & 1) != 0; }

// Two nucleotides: AA, AC, ... TT.
std::uint64_t DoubletStates(std::uint64_t first, std::uint64_t second) {
  std::uint64_t states = 0;
  for (int a = 0; a < 4; ++a) {
    // The state is 4 * first + second. C and T are the sets 2 and 8, and 8 << 4 sets bit 7.
    if (Has(first, a)) states |= second << (4 * a);
  }
  return states;
}

// Three nucleotides: the sense codons, or their amino acids.
std::uint64_t CodonStates(const std::array<std::uint64_t, 3>& nucleotides, const ModelInfo& info) {
  constexpr int kStop = 21;
  const bool isTranslated = info.dataType == PROTEIN;
  std::uint64_t states = 0;
  int senseCodon = 0;
  for (int i = 0; i < 64; ++i) {
    const int aminoAcid = modelParams[info.division].codon[i];
    // Stops must be skipped before senseCodon is raised, so that the sense codons are numbered
    // without gaps.
    if (aminoAcid == kStop) continue;
    if (Has(nucleotides[0], i / 16) && Has(nucleotides[1], i / 4 % 4) &&
        Has(nucleotides[2], i % 4)) {
      // Amino acids count from 1 but bits from 0. Several codons of one amino acid set the same
      // bit.
      states |= std::uint64_t{1} << (isTranslated ? aminoAcid - 1 : senseCodon);
    }
    ++senseCodon;
  }
  return states;
}

}  // namespace

std::uint64_t TipStates(const ModelInfo& info, int localTaxon, int pattern) {
  const int column = info.firstCompCol + pattern * info.colsPerChar;
  if (info.colsPerChar == 1) {
    const bool hasOwnStates = !info.stdCharacters.empty();
    return EntryStates(
        localTaxon, column,
        hasOwnStates ? info.stdCharacters[pattern].stateSize : modelParams[info.division].nStates);
  }
  // Has room for three columns, the most that a pattern may span here.
  std::array<std::uint64_t, 3> nucleotides{};
  for (int i = 0; i < info.colsPerChar; ++i) {
    nucleotides[i] = EntryStates(localTaxon, column + i, 4);
  }
  if (info.nucModelId == NUCMODEL_DOUBLET) return DoubletStates(nucleotides[0], nucleotides[1]);
  return CodonStates(nucleotides, info);
}

TipCodes GetTipCodes(const ModelInfo& info, int localTaxon, std::span<const int> patterns) {
  TipCodes tip;
  std::unordered_map<std::uint64_t, std::int32_t> codeOf;
  for (const int pattern : patterns) {
    const std::uint64_t set = TipStates(info, localTaxon, pattern);
    // The size before insertion is the next free code, and a known set keeps its old one: the sets
    // 2, 5, 2 get the codes 0, 1, 0.
    const auto [entry, isNew] = codeOf.try_emplace(set, static_cast<int>(tip.sets.size()));
    if (isNew) tip.sets.push_back(set);
    // Codes follow the order of `patterns`, so their index is a place in that list and not a
    // pattern number.
    tip.codes.push_back(entry->second);
  }
  return tip;
}

}  // namespace kestrel
