#pragma once

#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Each distinct site pattern once, division after division. A doublet takes two columns, a codon
// three.
struct CompressedData {
  int numLocalChar = 0;  // included characters
  int compMatrixRowSize = 0;
  std::vector<int> compMatrix;  // the matrix's codes: a row of columns for each included taxon
  int numCompressedChars = 0;
  // How many sites show a pattern. A run adds a row for every position of a chain; row 0 holds the
  // true weights.
  std::vector<CondLikeFlt> numSitesOfPat;
  std::vector<int> origChar;     // [column] the character that it was copied from, -1 for a dummy
  std::vector<int> compCharPos;  // [character] its pattern, -1 for a character without any

  int Entry(int localTaxon, int column) const {
    return compMatrix[static_cast<std::size_t>(localTaxon) * compMatrixRowSize + column];
  }
};
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline CompressedData compressedData;

}  // namespace kestrel
