#pragma once

#include <optional>
#include <vector>

namespace tarpan {

// Says which replicate of a rapid bootstrap a thread computes next. They form rows: the first one
// of a row needs none of the others, each other one needs the one before.
class ReplicateRows {
 public:
  static constexpr int kLength = 10;

  ReplicateRows(int replicates, int threads);
  int Count() const { return static_cast<int>(rows_.size()); }

  struct Place {
    int row, replicate;
  };
  // None when other threads have all rows that are left: then there will be none later on either.
  // Rows begin in their order.
  std::optional<Place> Take();
  // The replicate of this row that was taken is done.
  void Finish(int row);

 private:
  struct Row {
    int next = 0, end = 0;  // replicates
    bool isTaken = false;
    int Left() const { return end - next; }
  };
  int threads_;
  int left_;  // replicates
  std::vector<Row> rows_;
};

}  // namespace tarpan
