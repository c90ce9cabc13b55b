#pragma once

#include <atomic>
#include <map>
#include <mutex>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"
#include "tarpan/search/saved_trees.hpp"
#include "tarpan/treesets/tree_set.hpp"

namespace tarpan {

// Takes the trees of a bootstrap, from any thread and in any order, and writes them in the order of
// their numbers. Decides when there are enough (-# autoMRE and its like).
class ReplicateWriter {
 public:
  ReplicateWriter(const treeInstance& tr, const analysisDef& adef);

  // `seconds` is the time that the replicate took, `rearrangement` how far its search went.
  void Add(int number, const treeInstance& tr, double seconds, int rearrangement);

  // Whether no further replicate is needed.
  bool HasEnough() const { return hasEnough_; }
  int Count() const { return next_; }

  // For -# autoMRE and its like: says how it has ended. `kind` is what the bootstrap calls itself.
  void ReportBootstop(const char* kind) const;

 private:
  struct Replicate {
    savedTopology tree;
    LengthUnits units;
    double seconds;
    int rearrangement;
  };
  void WriteWaiting();
  void Write(int number, const Replicate& replicate);
  void TestBootstop();

  OneThread thread_;
  treeInstance tr_;  // to write from
  const analysisDef& adef_;
  std::mutex mutex_;
  std::map<int, Replicate> waiting_;  // for earlier ones
  int next_ = 0;                      // how many are written
  std::atomic<bool> hasEnough_ = false;

  TreeSet written_;
  bool hasConverged_ = false;
  double average_ = 0.0;  // of the last test
};

}  // namespace tarpan
