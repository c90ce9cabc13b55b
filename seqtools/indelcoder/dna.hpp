#pragma once

#include <array>
#include <istream>
#include <ostream>
#include <string>
#include <vector>

namespace indelcoder {

// The aligned sequences. Their unaligned ends hold '?', gaps inside them '-'.
class DNA {
 public:
  // Asks for the name of a file and reads it: mode 'b' for entries that end with a '*', 'a' for a
  // header with the number of sequences and their length.
  void GetStrands(char mode);

  bool GetSequenceInfo_PIR(std::istream& file);
  bool GetSequenceInfo_FASTA(std::istream& file);  // false without its header
  void RemoveLeadTrail();

  void BackupDNA();
  // False when there is no backup, or the user, if asked, wants to keep the changes.
  bool RestoreDNA(bool ask);

  char CheckBase(long sequence, long position) const;  // '!' outside the sequence
  bool ChangeBase(long sequence, long position, char base);

  // Column 0: the last place of the sequence's unaligned start, column 1: the first place of its
  // unaligned end, -1 when it has none. The row behind the last sequence holds the largest of the
  // former (or 0) and the smallest of the latter (or GetMaxBases()).
  long CheckMIAList(long row, int column) const;

  // Whether this is the file that holds the sequences, under whatever name.
  bool IsReadFrom(const std::string& fileName) const;
  bool IsEmpty() const { return sequences_.empty(); }
  long GetNum_Strands() const { return static_cast<long>(sequences_.size()); }
  long GetMaxBases() const { return maxBases_; }
  long GetStrandLength(long sequence) const;

  // Pads or cuts the name to the width; a width of 0 leaves it as it is.
  void NameToFile(std::ostream& file, long sequence, long width) const;
  void SequenceToFile(std::ostream& file, long sequence) const;
  void FPrintTotal(std::ostream& file) const;

  void DisplayName(long sequence) const;
  void DisplaySequence(long sequence) const;
  void DisplayTotal() const;

 private:
  void RequireAlignment() const;
  bool IsInside(long sequence, long position) const;

  std::string fileName_;
  std::vector<std::string> sequences_;
  std::vector<std::string> backup_;
  std::vector<std::string> names_;
  long maxBases_ = 0;
  std::vector<std::array<long, 2>> MIAList_;
};

}  // namespace indelcoder
