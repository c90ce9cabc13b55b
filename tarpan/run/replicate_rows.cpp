#include "tarpan/run/replicate_rows.hpp"

#include <algorithm>

namespace tarpan {

ReplicateRows::ReplicateRows(int replicates, int threads) : threads_(threads), left_(replicates) {
  for (int first = 0; first < replicates; first += kLength) {
    rows_.push_back({first, std::min(first + kLength, replicates)});
  }
}

// The lowest row comes first, so that its trees can be written. But a long one mustn't be all that
// is left in the end, with a single thread on it: it has to go on as soon as it would last about as
// long as everything that is left takes on all threads.
std::optional<ReplicateRows::Place> ReplicateRows::Take() {
  Row* lowest = nullptr;
  Row* longest = nullptr;
  for (Row& row : rows_) {
    if (row.isTaken || row.Left() == 0) continue;
    if (lowest == nullptr) lowest = &row;
    if (longest == nullptr || row.Left() > longest->Left()) longest = &row;
  }
  if (lowest == nullptr) return std::nullopt;
  Row& row = (longest->Left() + 1) * threads_ > left_ ? *longest : *lowest;
  row.isTaken = true;
  return Place{static_cast<int>(&row - rows_.data()), row.next};
}

void ReplicateRows::Finish(int row) {
  rows_[row].isTaken = false;
  ++rows_[row].next;
  --left_;
}

}  // namespace tarpan
