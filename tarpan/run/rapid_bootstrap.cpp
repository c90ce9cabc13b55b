#include "tarpan/run/rapid_bootstrap.hpp"

#include <cstdint>
#include <mutex>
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
#include "tarpan/run/replicate_writer.hpp"
#include "tarpan/search/bootstrap_search.hpp"
#include "tarpan/start/tree_reader.hpp"

namespace tarpan {
namespace {

constexpr int kTreeInterval = 5;

// The first replicate of a row starts from a tree for the whole alignment, each other one from the
// tree of the one before. So the rows don't depend on each other.
constexpr int kRowLength = 10;
struct Row {
  int first = 0;  // replicate
  std::int64_t columnSeed = 0;
  std::int64_t distanceSeed = 0;  // how far subtrees move
};

void MakeStartTree(treeInstance& tr, analysisDef& adef) {
  if (adef.restart) {
    ReadTreeFile(tr, adef);
  } else {
    makeParsimonyTree(tr, adef);
  }
}

// The model of all replicates, fitted to the whole alignment.
struct SharedModel {
  SharedModel(treeInstance& tr, analysisDef& adef);

  savedTopology start;  // the tree that it was fitted to
  compressedAlignment alignment;
  std::vector<partitionInfo> partitions;
  modelParameters parameters;
  modelParameters gammaParameters;  // with -k under CAT: for branch lengths
};

SharedModel::SharedModel(treeInstance& tr, analysisDef& adef) {
  constexpr double kEpsilon = 5.0;
  const double begin = gettime();
  MakeStartTree(tr, adef);
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 1.0);
  modOpt(tr, adef, false, true, kEpsilon);
  printBothOpen("\nTime for BS model parameter optimization %f\n", gettime() - begin);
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
  partitions = tr.partitionData;
}

class RapidBootstraps {
 public:
  RapidBootstraps(treeInstance& tr, analysisDef& adef)
      : tr_(tr),
        adef_(adef),
        model_(tr, adef),
        writer_(tr, adef),
        trees_((adef.numberOfRuns + kTreeInterval - 1) / kTreeInterval),
        nextRow_{.columnSeed = adef.rapidBootstrapSeed, .distanceSeed = adef.rapidBootstrapSeed} {}

  topologyList Run();

 private:
  void UseAlignment(treeInstance& tr) const;
  Row BeginRow(treeInstance& tr);
  void RunRow(treeInstance& tr, analysisDef& adef);
  void RunReplicate(treeInstance& tr, analysisDef& adef, Row& row, int number);
  void FitLengths(treeInstance& tr, const analysisDef& adef) const;

  treeInstance& tr_;
  analysisDef& adef_;
  const SharedModel model_;
  ReplicateWriter writer_;
  topologyList trees_;
  std::mutex mutex_;
  Row nextRow_;
};

topologyList RapidBootstraps::Run() {
  const int rows = (adef_.numberOfRuns + kRowLength - 1) / kRowLength;
  RunIndependentSearches(
      tr_, adef_, rows, true,
      [this](treeInstance& tr, analysisDef& adef, int /*row*/) { RunRow(tr, adef); });
  UseAlignment(tr_);
  adef_.numberOfRuns = writer_.Count();
  trees_.resize((writer_.Count() + kTreeInterval - 1) / kTreeInterval);
  printBothOpen("\n\n");
  writer_.ReportBootstop("Rapid");
  return std::move(trees_);
}

void RapidBootstraps::UseAlignment(treeInstance& tr) const {
  tr.partitionData = model_.partitions;
  reductionCleanup(tr, model_.alignment);
}

// Start trees take random numbers, so one thread after the other makes them.
Row RapidBootstraps::BeginRow(treeInstance& tr) {
  const std::lock_guard lock(mutex_);
  const Row row = nextRow_;
  for (; nextRow_.first < row.first + kRowLength; ++nextRow_.first) {
    DrawColumns(model_.alignment.originalWeight, model_.alignment.patternPartition,
                nextRow_.columnSeed);
    randum(nextRow_.distanceSeed);
  }
  UseAlignment(tr);
  if (row.first == 0) {
    RecallTopology(TranslateTopology(model_.start, tr_, tr), tr);
  } else {
    MakeStartTree(tr, adef_);
  }
  return row;
}

void RapidBootstraps::RunRow(treeInstance& tr, analysisDef& adef) {
  if (writer_.HasEnough()) return;
  Row row = BeginRow(tr);
  for (int i = 0; i < kRowLength && !writer_.HasEnough(); ++i) {
    if (row.first + i < adef.numberOfRuns) RunReplicate(tr, adef, row, row.first + i);
  }
}

void RapidBootstraps::RunReplicate(treeInstance& tr, analysisDef& adef, Row& row, int number) {
  const double begin = gettime();
  computeNextReplicate(tr, model_.alignment, row.columnSeed, true);
  resetBranches(tr);
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 1.0);
  computeBOOTRAPID(tr, adef, row.distanceSeed);
  if (number % kTreeInterval == 0) {
    savedTopology tree;
    SaveTopology(tr, tree);
    trees_[number / kTreeInterval] = TranslateTopology(std::move(tree), tr, tr_);
  }
  const bool wantsGamma = adef.bootstrapBranchLengths && tr.rateHetModel == CAT;
  if (adef.bootstrapBranchLengths) FitLengths(tr, adef);
  writer_.Add(number, tr, adef, gettime() - begin);
  if (wantsGamma) {
    gammaToCat(tr);
    copyParams(model_.parameters, tr);
  }
}

// For lengths that can be compared with others: by a gamma model. The likelihood stays that of the
// search.
void RapidBootstraps::FitLengths(treeInstance& tr, const analysisDef& adef) const {
  const double likelihood = tr.likelihood;
  if (tr.rateHetModel == CAT) {
    copyParams(model_.gammaParameters, tr);
    catToGamma(tr, adef);
    resetBranches(tr);
    evaluateGenericInitrav(tr, tr.start);
  }
  treeEvaluate(tr, 2.0);
  tr.likelihood = likelihood;
}

}  // namespace

topologyList RunRapidBootstraps(treeInstance& tr, analysisDef& adef) {
  return RapidBootstraps(tr, adef).Run();
}

}  // namespace tarpan
