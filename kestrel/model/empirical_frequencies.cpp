/*
 * Estimates state frequencies by adding up the entries of the taxa, each weighted by the number of
 * sites with its pattern. The counts of all given divisions go into one vector, so larger
 * divisions weigh more, and that vector is normalised once at the end. Restriction sites that the
 * coding removed are counted from the uncompressed matrix. Doublet and codon frequencies are then
 * made as products of the nucleotide frequencies.
 */
#include "kestrel/model/empirical_frequencies.hpp"

#include <array>
#include <numeric>

#include "kestrel/model/division_models.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using Freqs = std::vector<KesFlt>;

// The flags must be 0 or 1, since their sum is the number of states that share the weight: two
// possible states at weight 3 get 1.5 each. With no flag set nothing is added and nothing is
// divided.
void Count(std::span<const int> possible, KesFlt weight, Freqs& counts) {
  const int number = std::accumulate(possible.begin(), possible.end(), 0);
  for (std::size_t i = 0; i < possible.size(); ++i) {
    if (possible[i] != 0) counts[i] += weight / number;
  }
}

// Goes through all codons that the three entries allow. Amino acids are flagged, not counted, so
// one that several codons make has no larger share: AAA and AAG under the universal code give
// lysine once.
std::array<int, 20> PossibleTranslations(const ModelParams& settings, int taxon, int column) {
  std::array<std::array<int, 4>, 3> nucs{};
  for (int i = 0; i < 3; ++i) GetPossibleNucs(compressedData.Entry(taxon, column + i), nucs[i]);
  std::array<int, 20> aminoAcids{};
  for (int codon = 0; codon < 64; ++codon) {
    const bool isPossible = nucs[0][codon / 16] && nucs[1][codon / 4 % 4] && nucs[2][codon % 4];
    const int aminoAcid = settings.codon[codon];
    // Amino acids are numbered from 1, and the number above 20 is the stop, which has no state.
    if (isPossible && aminoAcid <= 20) aminoAcids[aminoAcid - 1] = 1;
  }
  return aminoAcids;
}

// Of one taxon at a site of the division.
void CountEntry(int division, int taxon, int column, KesFlt weight, Freqs& counts) {
  const ModelInfo& model = modelSettings[division];
  if (model.nucModelId == NUCMODEL_AA) {
    Count(PossibleTranslations(modelParams[division], taxon, column), weight, counts);
    return;
  }
  // The columns of a doublet or codon are counted one by one, which gives nucleotide counts for
  // the products to be made from.
  for (int i = 0; i < model.colsPerChar; ++i) {
    const int code = compressedData.Entry(taxon, column + i);
    // Has room for the largest set of states; the call of Count cuts it to the states in use.
    std::array<int, 20> possible{};
    if (model.dataType == PROTEIN) GetPossibleAAs(code, possible);
    if (model.dataType == RESTRICTION)
      GetPossibleRestrictionSites(code, std::span(possible).first<2>());
    if (IsNucleotide(model.dataType)) GetPossibleNucs(code, std::span(possible).first<4>());
    Count(std::span(possible).first(counts.size()), weight, counts);
  }
}

void CountDivision(int division, Freqs& counts) {
  const ModelInfo& model = modelSettings[division];
  for (int site = 0; site < model.numCompChars; ++site) {
    // Columns and characters are counted apart: with three columns per character, site 1 starts at
    // firstCompCol + 3 but has its weight at firstCompChar + 1.
    const int column = model.firstCompCol + site * model.colsPerChar;
    if (compressedData.origChar[column] < 0) continue;  // a dummy
    const KesFlt weight = compressedData.numSitesOfPat[model.firstCompChar + site];
    for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) {
      CountEntry(division, taxon, column, weight, counts);
    }
  }
}

// Characters that contradict the coding bias are no part of the compressed data, but the user has
// them in. Only restriction sites have any here.
void CountRemovedCharacters(int division, Freqs& counts) {
  if (modelSettings[division].dataType != RESTRICTION) return;
  for (int c = 0; c < characters.numChar; ++c) {
    // The user left the character in, yet it has no place in the compressed data.
    const bool isRemoved = !characters.charInfo[c].isExcluded && compressedData.compCharPos[c] < 0;
    if (!isRemoved || characters.DivisionOf(c) != division) continue;
    for (int taxon = 0; taxon < taxa.numTaxa; ++taxon) {
      // The uncompressed matrix still has the rows of deleted taxa, which the compressed data
      // lack.
      if (taxa.taxaInfo[taxon].isDeleted) continue;
      std::array<int, 2> possible{};
      GetPossibleRestrictionSites(characters.Entry(taxon, c), possible);
      Count(possible, 1.0, counts);
    }
  }
}

// Needs at least one positive count, as it divides by the sum.
void Normalise(Freqs& freqs) {
  const KesFlt sum = std::accumulate(freqs.begin(), freqs.end(), KesFlt{0.0});
  for (KesFlt& freq : freqs) freq /= sum;
}

// The first nucleotide changes slowest, so AC is at 1 and CA at 4. The products add up to 1 when
// the nucleotide frequencies do.
Freqs DoubletFreqs(const Freqs& nucs) {
  Freqs freqs;
  for (const KesFlt first : nucs) {
    for (const KesFlt second : nucs) freqs.push_back(first * second);
  }
  return freqs;
}

// Stop codons have no state, so the products add up to less than 1 and need normalising. With
// equal nucleotides and 61 codons, each product of 1/64 becomes 1/61.
Freqs CodonFreqs(const Freqs& nucs, const ModelParams& settings) {
  Freqs freqs(settings.nStates);
  for (int i = 0; i < settings.nStates; ++i) {
    const std::array<int, 3>& codon = settings.codonNucs[i];
    freqs[i] = nucs[codon[0]] * nucs[codon[1]] * nucs[codon[2]];
  }
  Normalise(freqs);
  return freqs;
}

}  // namespace

// The first division decides the number of states and the model for all, so the list must not be
// empty.
std::vector<KesFlt> GetEmpiricalFreqs(std::span<const int> divisions) {
  const ModelInfo& model = modelSettings[divisions[0]];
  Freqs freqs(IsNucleotide(model.dataType) ? 4 : model.dataType == PROTEIN ? 20 : 2);
  for (const int division : divisions) {
    CountDivision(division, freqs);
    CountRemovedCharacters(division, freqs);
  }
  Normalise(freqs);
  if (model.nucModelId == NUCMODEL_DOUBLET) return DoubletFreqs(freqs);
  if (model.nucModelId == NUCMODEL_CODON) return CodonFreqs(freqs, modelParams[divisions[0]]);
  return freqs;
}

}  // namespace kestrel
