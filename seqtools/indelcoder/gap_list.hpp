#pragma once

#include <vector>

namespace indelcoder {

// The numbers of the sequences that share a gap.
class StrandList {
 public:
  void Insert(long sequence) { sequences_.push_back(sequence); }
  long ReturnCount() const { return static_cast<long>(sequences_.size()); }
  long GetSeq_Num(long index) const;  // -1 when there is none
  void Display() const;

 private:
  std::vector<long> sequences_;
};

// The distinct gaps of an alignment. A gap is known by its place in the list.
class GapList {
 public:
  void Insert(long first, long last) { gaps_.push_back({first, last, {}}); }
  void AddStrand(long index, long sequence) { gaps_[index].strands.Insert(sequence); }
  long ReturnCount() const { return static_cast<long>(gaps_.size()); }
  bool GetPosition(long index, long& first, long& last) const;  // false when there is no such gap
  long GetStrandCount(long index) const;                        // -1 when there is no such gap
  long GetStrandNum(long index, long k) const;                  // -1 when there is none

  // Shows the gaps on standard output and waits for a word behind each.
  void Display() const;

 private:
  struct Gap {
    long first;  // columns
    long last;
    StrandList strands;
  };

  bool Has(long index) const { return index >= 0 && index < ReturnCount(); }

  std::vector<Gap> gaps_;
};

}  // namespace indelcoder
