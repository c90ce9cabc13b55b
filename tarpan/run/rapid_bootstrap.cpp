/*
 * Fits one model to the whole alignment and then computes bootstrap replicates in rows, where each
 * replicate after the first of its row starts from the tree of the one before. Building a
 * RapidBootstraps does the fit; Run then lets the threads loop in RunReplicates, taking one
 * replicate at a time. They share the rows and the seeds for new rows, which the mutex guards,
 * while the state of a row belongs to the thread that holds the row. The loops end when no
 * replicate is left, the writer has enough or a thread has failed.
 */
#include "tarpan/run/rapid_bootstrap.hpp"

#include <atomic>
#include <cstdint>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include "tarpan/alignment/column_draws.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/random.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/replicates.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/parsimony/parsimony_tree.hpp"
#include "tarpan/run/independent_searches.hpp"
#include "tarpan/run/rate_models.hpp"
#include "tarpan/run/replicate_rows.hpp"
#include "tarpan/run/replicate_writer.hpp"
#include "tarpan/search/bootstrap_search.hpp"
#include "tarpan/start/tree_reader.hpp"

namespace tarpan {
namespace {

constexpr int kTreeInterval = 5;

// What the next replicate of a row begins with: at first a tree for the whole alignment, then that
// of the replicate before.
struct RowState {
  // Expressed in terms of the caller's tree, because the next replicate of the row may run on the
  // copy of another thread.
  savedTopology tree;
  std::int64_t columnSeed = 0;
  std::int64_t distanceSeed = 0;   // how far subtrees move
  std::int64_t parsimonySeed = 0;  // -f t: in which order
};

void MakeStartTree(treeInstance& tr, const analysisDef& adef) {
  if (adef.restart) {
    ReadTreeFile(tr, adef);
  } else {
    makeParsimonyTree(tr, adef);
  }
}

// The model of all replicates, fitted to the whole alignment.
struct SharedModel {
  SharedModel(treeInstance& tr, const analysisDef& adef);

  savedTopology start;  // the tree that it was fitted to
  compressedAlignment alignment;
  std::vector<partitionInfo> partitions;
  modelParameters parameters;
  modelParameters gammaParameters;  // with -k under CAT: for branch lengths
};

SharedModel::SharedModel(treeInstance& tr, const analysisDef& adef) {
  constexpr double kEpsilon = 5.0;
  const double begin = gettime();
  MakeStartTree(tr, adef);
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 1.0);
  modOpt(tr, adef, false, true, kEpsilon);
  printBothOpen("\nTime for BS model parameter optimization %f\n", gettime() - begin);
  // Saved before the gamma fit below, which would change the branch lengths.
  SaveTopology(tr, start);
  alignment = tr.cdta;
  parameters = SaveParams(tr);
  if (adef.bootstrapBranchLengths && tr.rateHetModel == CAT) {
    catToGamma(tr, adef);
    modOpt(tr, adef, true, true, adef.likelihoodEpsilon);
    gammaParameters = SaveParams(tr);
    gammaToCat(tr);
    copyParams(parameters, tr);
  }
  // Copied last, when the CAT parameters are back, as each replicate starts from these partitions.
  partitions = tr.partitionData;
}

class RapidBootstraps {
 public:
  // Members are initialised in the order of their declaration. The fit in model_ thus comes before
  // parsimonySeed_ is read, which its start tree may have advanced, and rows_ exists before
  // states_ asks for its size.
  RapidBootstraps(treeInstance& tr, const analysisDef& adef)
      : tr_(tr),
        adef_(adef),
        model_(tr, adef),
        writer_(tr, adef),
        trees_((adef.numberOfRuns + kTreeInterval - 1) / kTreeInterval),
        rows_(adef.numberOfRuns, tr.threads.Threads()),
        states_(rows_.Count()),
        columnSeed_(adef.rapidBootstrapSeed),
        distanceSeed_(adef.rapidBootstrapSeed),
        parsimonySeed_(tr.parsimonySeed) {}

  RapidBootstrapTrees Run();

 private:
  void UseAlignment(treeInstance& tr) const;
  void BeginRow(treeInstance& tr, RowState& row);
  std::optional<ReplicateRows::Place> TakeReplicate(treeInstance& tr);
  void RunReplicates(treeInstance& tr);
  void RunReplicate(treeInstance& tr, RowState& row, int number);
  void FitLengths(treeInstance& tr) const;

  treeInstance& tr_;
  const analysisDef& adef_;
  const SharedModel model_;
  ReplicateWriter writer_;
  topologyList trees_;
  std::mutex mutex_;
  ReplicateRows rows_;
  std::vector<RowState> states_;
  std::int64_t columnSeed_, distanceSeed_, parsimonySeed_;  // for the next row that begins
  std::atomic<bool> hasFailed_ = false;
};

RapidBootstrapTrees RapidBootstraps::Run() {
  // The count is that of loops, not replicates. If memory allows only one tree, the loops run one
  // after another: the first does the work and the others find nothing left.
  RunIndependentSearches(tr_, tr_.threads.Threads(), true,
                         [this](treeInstance& tr, int /*number*/) { RunReplicates(tr); });
  // The caller's tree may still hold the columns of a replicate.
  UseAlignment(tr_);
  // Fewer replicates than planned may have been written. With 12 of them, (12 + 4) / 5 = 3 trees
  // remain: those of replicates 0, 5 and 10.
  trees_.resize((writer_.Count() + kTreeInterval - 1) / kTreeInterval);
  printBothOpen("\n\n");
  writer_.ReportBootstop("Rapid");
  return {std::move(trees_), writer_.Count()};
}

void RapidBootstraps::UseAlignment(treeInstance& tr) const {
  tr.partitionData = model_.partitions;
  reductionCleanup(tr, model_.alignment);
}

void RapidBootstraps::BeginRow(treeInstance& tr, RowState& row) {
  row.columnSeed = columnSeed_;
  row.distanceSeed = distanceSeed_;
  row.parsimonySeed = parsimonySeed_;
  // Moves the shared seeds past the numbers meant for this row, one draw of columns and one
  // distance per replicate, so that the next row begins where this one ends. If a replicate is
  // changed to take more numbers, this loop must follow.
  for (int i = 0; i < ReplicateRows::kLength; ++i) {
    DrawColumns(model_.alignment.originalWeight, model_.alignment.patternPartition, columnSeed_);
    randum(distanceSeed_);
  }
  // The first row reuses the tree of the model fit instead of making one.
  if (&row == &states_.front()) {
    row.tree = model_.start;
    return;
  }
  // This thread may come from a replicate, but start trees are made for the whole alignment.
  UseAlignment(tr);
  tr.currentRun = static_cast<int>(&row - states_.data());
  ListInnerNodes(tr);
  tr.parsimonySeed = parsimonySeed_;
  MakeStartTree(tr, adef_);
  // Making the tree may have used up random numbers; the next row goes on from there.
  row.parsimonySeed = parsimonySeed_ = tr.parsimonySeed;
  SaveTopology(tr, row.tree);
  row.tree = TranslateTopology(std::move(row.tree), tr, tr_);
}

// Start trees take random numbers, so one thread after the other makes them.
std::optional<ReplicateRows::Place> RapidBootstraps::TakeReplicate(treeInstance& tr) {
  const std::lock_guard lock(mutex_);
  const std::optional<ReplicateRows::Place> place = rows_.Take();
  // Numbers divisible by kLength begin a row and have no earlier tree to start from.
  if (place && place->replicate % ReplicateRows::kLength == 0) BeginRow(tr, states_[place->row]);
  return place;
}

// Ends when nothing is left for this thread.
void RapidBootstraps::RunReplicates(treeInstance& tr) try {
  while (!writer_.HasEnough() && !hasFailed_) {
    const std::optional<ReplicateRows::Place> place = TakeReplicate(tr);
    if (!place) return;
    RunReplicate(tr, states_[place->row], place->replicate);
    const std::lock_guard lock(mutex_);
    // Comes after RunReplicate has stored the tree and the seeds, which the next replicate of the
    // row reads.
    rows_.Finish(place->row);
  }
} catch (...) {
  // Set before the exception goes on, so that the other threads stop at their next check.
  hasFailed_ = true;
  throw;
}

void RapidBootstraps::RunReplicate(treeInstance& tr, RowState& row, int number) {
  const double begin = gettime();
  tr.partitionData = model_.partitions;
  RecallTopology(TranslateTopology(row.tree, tr_, tr), tr);
  computeNextReplicate(tr, model_.alignment, row.columnSeed, true);
  // Lengths fitted to other columns are dropped, and the vectors are then computed anew before
  // smoothing uses them.
  resetBranches(tr);
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 1.0);
  // The seed belongs to the row, not to the thread, so it is lent to the tree for the search and
  // taken back.
  tr.parsimonySeed = row.parsimonySeed;
  const int rearrangement = computeBOOTRAPID(tr, adef_, row.distanceSeed);
  row.parsimonySeed = tr.parsimonySeed;
  SaveTopology(tr, row.tree);
  row.tree = TranslateTopology(std::move(row.tree), tr, tr_);
  // Needs no lock, since each replicate has a slot of its own: number 10 goes to slot 2, number 7
  // to none.
  if (number % kTreeInterval == 0) trees_[number / kTreeInterval] = row.tree;
  // Decided before FitLengths, which switches the rate model and would make the test fail.
  const bool wantsGamma = adef_.bootstrapBranchLengths && tr.rateHetModel == CAT;
  if (adef_.bootstrapBranchLengths) FitLengths(tr);
  writer_.Add(number, tr, gettime() - begin, rearrangement);
  // The way back has to wait until the tree is written with its gamma lengths. Restoring the
  // partitions for the next replicate wouldn't reset the rate model.
  if (wantsGamma) {
    gammaToCat(tr);
    copyParams(model_.parameters, tr);
  }
}

// For lengths that can be compared with others: by a gamma model. The likelihood stays that of the
// search.
void RapidBootstraps::FitLengths(treeInstance& tr) const {
  // treeEvaluate overwrites the likelihood, so it is kept aside.
  const double likelihood = tr.likelihood;
  if (tr.rateHetModel == CAT) {
    copyParams(model_.gammaParameters, tr);
    catToGamma(tr, adef_);
    resetBranches(tr);
    evaluateGenericInitrav(tr, tr.start);
  }
  treeEvaluate(tr, 2.0);
  tr.likelihood = likelihood;
}

}  // namespace

RapidBootstrapTrees RunRapidBootstraps(treeInstance& tr, const analysisDef& adef) {
  return RapidBootstraps(tr, adef).Run();
}

}  // namespace tarpan
