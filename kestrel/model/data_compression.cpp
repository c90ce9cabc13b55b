/*
 * Reduces the characters of each division to distinct site patterns with counts, and builds the
 * matrix of the included taxa over them. CompressDivision groups characters into sites, has a
 * PatternSet number their patterns, and appends the results to the global compressedData, so that
 * each division owns a contiguous block of patterns and columns. The matrix comes last, since its
 * rows span the columns of all divisions.
 */
#include "kestrel/model/data_compression.hpp"

#include <algorithm>
#include <cassert>
#include <span>
#include <unordered_set>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/model/division_models.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

int ColumnsPerSite(const ModelParams& settings) {
  // A nucleotide model other than 4by4 and Doublet takes three characters per site.
  if (!IsNucleotide(settings.dataType) || settings.nucModel == "4by4") return 1;
  return settings.nucModel == "Doublet" ? 2 : 3;
}

// The included characters of a division, site after site.
std::vector<int> OrderBySites(int division, int colsPerChar) {
  std::vector<int> order;
  std::vector<int> placeOfUnit(colsPerChar > 1 ? characters.numChar + 1 : 0, -1);
  for (int c = 0; c < characters.numChar; ++c) {
    const CharInfo& info = characters.charInfo[c];
    if (info.isExcluded || characters.DivisionOf(c) != division) continue;
    if (colsPerChar == 1) {
      order.push_back(c);
      continue;
    }
    // Characters of a unit share an expandedId and needn't be adjacent: with three columns, the
    // ids 1,2,1,2,1,2 of characters 0 to 5 give the order 0,2,4,1,3,5. Each id must occur
    // colsPerChar times, as a unit's places are reserved when its first character comes.
    assert(info.expandedId > 0);
    int& place = placeOfUnit[info.expandedId];
    if (place < 0) {
      place = static_cast<int>(order.size());
      order.resize(order.size() + colsPerChar);
    }
    order[place++] = c;
  }
  return order;
}

// Standard characters that look alike may still evolve in different ways.
int WayToEvolve(int character, int dataType) {
  const CharInfo& info = characters.charInfo[character];
  // Tells orderings and numbers of states apart as long as there are fewer than 16 states:
  // ordering 1 with 3 states gives 19, ordering 0 with 3 gives 3.
  return dataType == STANDARD ? 16 * info.ordering + info.numStates : 0;
}

// The distinct patterns of a division's sites, numbered in the order in which they come.
class PatternSet {
 public:
  // known_ stores only numbers and compares the entries behind them through `this`, so a
  // PatternSet must not be copied or moved. The taxa are not copied and have to outlive it.
  PatternSet(std::span<const int> includedTaxa, int colsPerChar)
      : includedTaxa_(includedTaxa),
        size_(includedTaxa.size() * colsPerChar + 1),
        known_(16, Hash{this}, Equal{this}) {}

  // The number of the site's pattern. One that may not merge gets a pattern of its own.
  int Add(std::span<const int> site, int wayToEvolve, bool mayMerge) {
    const int candidate = static_cast<int>(entries_.size() / size_);
    // The entries go in before the lookup, because Hash and Equal read the candidate from
    // entries_.
    for (const int character : site) {
      for (const int taxon : includedTaxa_) {
        entries_.push_back(characters.Entry(taxon, character));
      }
    }
    entries_.push_back(wayToEvolve);
    // Not being in known_, this pattern can't be matched by later sites either.
    if (!mayMerge) return candidate;
    const int pattern = *known_.insert(candidate).first;
    // An earlier pattern is equal, so the candidate's entries are dropped and the numbers stay
    // without gaps: sites A, B, A get 0, 1, 0.
    if (pattern != candidate) entries_.resize(entries_.size() - size_);
    return pattern;
  }

 private:
  std::span<const int> Entries(int pattern) const {
    return std::span(entries_).subspan(pattern * size_, size_);
  }
  struct Hash {
    const PatternSet* set;
    std::size_t operator()(int pattern) const {
      std::size_t hash = 0;
      for (const int entry : set->Entries(pattern)) {
        hash = (hash ^ static_cast<std::size_t>(entry)) * 0x9E3779B97F4A7C15;
        hash ^= hash >> 32;
      }
      return hash;
    }
  };
  struct Equal {
    const PatternSet* set;
    bool operator()(int a, int b) const {
      return std::ranges::equal(set->Entries(a), set->Entries(b));
    }
  };

  std::span<const int> includedTaxa_;
  std::size_t size_;  // entries of a pattern, and the way to evolve
  std::vector<int> entries_;
  std::unordered_set<int, Hash, Equal> known_;
};

bool HasUncertainEntries(std::span<const int> site) {
  return std::ranges::any_of(site, [](int c) { return characters.charInfo[c].isMissAmbig; });
}

Status CompressDivision(int division, std::span<const int> includedTaxa) {
  const ModelParams& settings = modelParams[division];
  ModelInfo& info = modelSettings[division];
  CompressedData& data = compressedData;
  info.colsPerChar = ColumnsPerSite(settings);
  // Columns and patterns are counted apart: two codon patterns add six columns but two patterns.
  // The end values below are one past the last.
  info.firstCompCol = static_cast<int>(data.origChar.size());
  info.firstCompChar = static_cast<int>(data.numSitesOfPat.size());
  const std::vector<int> order = OrderBySites(division, info.colsPerChar);
  PatternSet patterns(includedTaxa, info.colsPerChar);
  for (std::size_t i = 0; i < order.size(); i += info.colsPerChar) {
    const std::span<const int> site = std::span(order).subspan(i, info.colsPerChar);
    const bool mayMerge = settings.dataType != CONTINUOUS &&
                          (settings.augmentData != "Yes" || !HasUncertainEntries(site));
    const int pattern =
        info.firstCompChar + patterns.Add(site, WayToEvolve(site[0], settings.dataType), mayMerge);
    // Add numbers new patterns consecutively, so a new one is exactly the next free number. Its
    // first site supplies the columns that stand for it.
    if (pattern == static_cast<int>(data.numSitesOfPat.size())) {
      data.numSitesOfPat.push_back(0.0F);
      data.origChar.insert(data.origChar.end(), site.begin(), site.end());
    }
    ++data.numSitesOfPat[pattern];
    // The number counts across divisions. Excluded characters keep the -1 from CompressData.
    for (const int character : site) data.compCharPos[character] = pattern;
  }
  info.endCompCol = static_cast<int>(data.origChar.size());
  info.endCompChar = static_cast<int>(data.numSitesOfPat.size());
  info.numCompChars = info.endCompChar - info.firstCompChar;
  // A division without included characters ends here, and CompressData stops before it fills the
  // matrix.
  if (info.numCompChars > 0) return NO_ERROR;
  PrintMessage("You must have at least one site in a partition. Partition %d\n", division + 1);
  return Refuse("has 0 site patterns.\n");
}

void FillCompMatrix(std::span<const int> includedTaxa) {
  CompressedData& data = compressedData;
  data.compMatrix.reserve(includedTaxa.size() * data.origChar.size());
  // Row by row: the entry of included taxon r in column c is at r * compMatrixRowSize + c, where r
  // skips deleted taxa.
  for (const int taxon : includedTaxa) {
    for (const int character : data.origChar) {
      data.compMatrix.push_back(characters.Entry(taxon, character));
    }
  }
}

}  // namespace

Status CompressData() {
  // Starts from empty, as CompressDivision only appends and derives its offsets from the present
  // sizes.
  compressedData = {};
  compressedData.numLocalChar = NumNonExcludedChar();
  compressedData.compCharPos.assign(characters.numChar, -1);
  std::vector<int> includedTaxa;
  for (int i = 0; i < taxa.numTaxa; ++i) {
    if (!taxa.taxaInfo[i].isDeleted) includedTaxa.push_back(i);
  }
  for (int division = 0; division < characters.numCurrentDivisions; ++division) {
    if (CompressDivision(division, includedTaxa) != NO_ERROR) return ERROR;
  }
  compressedData.compMatrixRowSize = static_cast<int>(compressedData.origChar.size());
  compressedData.numCompressedChars = static_cast<int>(compressedData.numSitesOfPat.size());
  FillCompMatrix(includedTaxa);
  return NO_ERROR;
}

}  // namespace kestrel
