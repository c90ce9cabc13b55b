#pragma once

#include <iosfwd>
#include <string>
#include <vector>

#include "seqtools/indelcoder/dna.hpp"
#include "seqtools/indelcoder/gap_list.hpp"

namespace indelcoder {

// How the file declares its matrix.
enum class MatrixFormat {
  kMixed,  // DNA, then standard characters
  kDna     // DNA with the further symbols 0 and 1; gaps are missing data
};

// Simple indel coding: every distinct gap becomes one more character, '1' for the sequences that
// have exactly this gap and '0' for the others, or '-' where a longer gap or an unaligned end
// covers it.
class Simple_Method {
 public:
  explicit Simple_Method(MatrixFormat format) : format_(format) {}

  void Setup(DNA* dna);  // which must outlive the coder
  void Analysis();

  // Finds the gaps that start in the columns first to last, and marks them with '*'.
  void FindGaps(long first, long last);
  void SortbyGaps();

  // Codes an indel as '-' for the sequences whose unaligned start ('L') or end ('T') reaches
  // `column`.
  void UnkownRegion(char mode, long indel, long column);

  // Asks for the name of the output file and writes it. False when that failed or was refused.
  bool GenerateOutFile();
  bool WriteResultToFile() const;

  void Testing_Display() const;
  bool IsNull() const { return dna_ == nullptr; }
  void Reset(DNA* dna);  // drops all results and empties the sequences

 private:
  void RequireDistinctNames() const;
  void WriteHeader(std::ostream& file) const;
  void WriteRuler(std::ostream& file) const;
  void WriteMatrix(std::ostream& file) const;
  void WriteRegions(std::ostream& file) const;
  void MarkCovered(long covered, long covering);
  long IndelCount() const { return gaps_.ReturnCount(); }

  MatrixFormat format_;
  DNA* dna_ = nullptr;
  GapList gaps_;
  std::vector<std::string> indels_;  // a row for each sequence
  std::string outputName_;           // set as long as this file is not written
};

}  // namespace indelcoder
