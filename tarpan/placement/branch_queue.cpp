/*
 * Spreads the trying of queries on branches over the threads, one batch of branches after the
 * other, to limit the memory for the vectors at their ends. Place lets ChooseBranches flag the
 * branches for each query, then inserts the query there; InsertEverywhere does without that
 * choice. All of them go through RunItems, which loads the end vectors and hands out items. Tables
 * by branch and query are laid out as branch * queries + query, and an item writes only the
 * entries of its own branch and queries.
 */
#include "tarpan/placement/branch_queue.hpp"

#include <algorithm>
#include <cstddef>
#include <numeric>

namespace tarpan {
namespace {

// What the vectors of the branches at hand may take.
inline constexpr std::size_t kVectorBytes = std::size_t{256} << 20;
inline constexpr int kItemsPerThread = 8;  // enough for all threads to end at about the same time

int CountBranchesTogether(const treeInstance& tr, const WholeAlignment& alignment, int branches) {
  // Two ends for each branch: with a flatVectorLength of 1000000 that makes 16 MB, so 16 branches
  // fit.
  const std::size_t bytes = 2 * alignment.flatVectorLength * sizeof(double);
  // The minimum is taken before the cast, so that the number fits into an int.
  const auto fitting = static_cast<int>(std::min<std::size_t>(kVectorBytes / bytes, branches));
  // There is a branch for each thread even if that takes more than kVectorBytes, unless there are
  // fewer branches than threads.
  return std::max(fitting, std::min(branches, tr.threads.Threads()));
}

}  // namespace

// alignment_ must be built before ends_ and rooms_, which take it. The order of the members in the
// class sees to that.
BranchQueue::BranchQueue(treeInstance& tr, const referenceTree& reference)
    : tr_(tr),
      reference_(reference),
      alignment_(tr),
      ends_(tr, alignment_),
      rooms_(tr.threads.Threads(), {MidpointScores(tr, alignment_, reference.queryTaxa),
                                    BranchInsertion(tr, alignment_)}) {}

void BranchQueue::RunItems(int queries,
                           const std::function<void(int thread, const Item& item)>& work) {
  const std::span<const branchInfo> branches = reference_.branchInfoArray;
  const int all = reference_.numberOfBranches();
  const int together = CountBranchesTogether(tr_, alignment_, all);
  for (int start = 0; start < all; start += together) {
    const int count = std::min(together, all - start);
    ends_.Load(branches.subspan(start, count));
    // Few branches are shared by several threads.
    const int wanted = kItemsPerThread * tr_.threads.Threads();
    // Rounds up: 4 threads want 32 items, so 10 branches are split into 4 parts each. There are at
    // most as many parts as queries, so that none is empty, and `queries` must be at least 1.
    const int parts = std::clamp((wanted + count - 1) / count, 1, queries);
    tr_.threads.RunItems(count * parts, [&](int thread, int i) {
      const int branch = i / parts, part = i % parts;
      // Neighbouring parts share their bounds, so no query is lost or doubled: 10 queries in 4
      // parts start at 0, 2, 5 and 7. Left and Right count within the batch, while the item's
      // branch counts from the first of all.
      work(thread, {start + branch, static_cast<int>(std::int64_t{queries} * part / parts),
                    static_cast<int>(std::int64_t{queries} * (part + 1) / parts),
                    ends_.Left(branch), ends_.Right(branch)});
    });
  }
}

// For each branch, which of the queries are to be tried there.
std::vector<std::uint8_t> BranchQueue::ChooseBranches(const std::vector<QuerySites>& queries,
                                                      int candidates) {
  const int branches = reference_.numberOfBranches();
  const std::size_t count = queries.size();
  // Every query goes everywhere, so no scores are needed. Past this line, `candidates` is a valid
  // position in `order`.
  if (candidates >= branches) return std::vector<std::uint8_t>(branches * count, 1);

  std::vector<double> scores(branches * count);
  RunItems(static_cast<int>(count), [&](int thread, const Item& item) {
    MidpointScores& middle = rooms_[thread].middle;
    middle.SetBranch(item.left, item.right, reference_.branchData[item.branch].ways,
                     tr_.shares[thread].workspace);
    for (int i = item.first; i < item.last; ++i) {
      scores[item.branch * count + i] = middle.Score(queries[i]);
    }
  });

  std::vector<std::uint8_t> insertFlag(branches * count);
  std::vector<int> order(branches);
  for (std::size_t i = 0; i < count; ++i) {
    std::iota(order.begin(), order.end(), 0);
    // Puts the best `candidates` branches in front, in no particular order among themselves. Equal
    // scores go to the lower branch number, which makes the choice definite.
    std::ranges::nth_element(order, order.begin() + candidates, [&](int a, int b) {
      const double first = scores[a * count + i], second = scores[b * count + i];
      return first != second ? first > second : a < b;
    });
    for (int k = 0; k < candidates; ++k) insertFlag[order[k] * count + i] = 1;
  }
  return insertFlag;
}

std::vector<queryPlacement> BranchQueue::Place(std::span<const int> taxa, int candidates) {
  std::vector<QuerySites> queries;
  for (const int taxon : taxa) queries.emplace_back(tr_, alignment_, taxon);
  const std::vector<std::uint8_t> insertFlag = ChooseBranches(queries, candidates);
  // Entries of branches that aren't chosen for a taxon keep their initial value.
  std::vector<queryPlacement> placements(insertFlag.size());
  RunItems(static_cast<int>(taxa.size()), [&](int thread, const Item& item) {
    const std::size_t start = item.branch * taxa.size();
    const auto isChosen = [&](int i) { return insertFlag[start + i] != 0; };
    BranchInsertion& insertion = rooms_[thread].insertion;
    Workspace& workspace = tr_.shares[thread].workspace;
    bool isSet = false;
    for (int i = item.first; i < item.last; ++i) {
      if (!isChosen(i)) continue;
      // Set up only at the first chosen query, since an item may have none.
      if (!isSet) {
        insertion.SetBranch(reference_.branchInfoArray[item.branch], item.left, item.right,
                            workspace);
      }
      isSet = true;
      placements[start + i] = insertion.Insert(queries[i], nullptr, workspace);
    }
  });
  return placements;
}

void BranchQueue::InsertEverywhere(int taxon, const SiteLogTaker& take) {
  // One buffer for each thread, written again for each branch: `take` must use or copy the values
  // before it returns.
  std::vector<std::vector<double>> siteLogs(rooms_.size(),
                                            std::vector<double>(alignment_.flatSiteCount));
  const QuerySites query(tr_, alignment_, taxon);
  // With one query a branch is never split, so `take` gets each branch once.
  RunItems(1, [&](int thread, const Item& item) {
    BranchInsertion& insertion = rooms_[thread].insertion;
    Workspace& workspace = tr_.shares[thread].workspace;
    insertion.SetBranch(reference_.branchInfoArray[item.branch], item.left, item.right, workspace);
    insertion.Insert(query, siteLogs[thread].data(), workspace);
    take(thread, item.branch, siteLogs[thread]);
  });
}

}  // namespace tarpan
