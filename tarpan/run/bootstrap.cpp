/*
 * Runs standard bootstraps as independent searches that may share the work between threads. Each
 * one takes a number, a resampled alignment and a starting tree under a lock in Begin, then
 * searches without the lock and hands its tree to the writer. Seeds and the gap choice are passed
 * on through the members, so the replicates depend on their numbers and not on which thread draws
 * them.
 */
#include "tarpan/run/bootstrap.hpp"

#include <cstdint>
#include <mutex>

#include "tarpan/base/console.hpp"
#include "tarpan/likelihood/gap_choice.hpp"
#include "tarpan/likelihood/replicates.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/optimise/parameters.hpp"
#include "tarpan/reports/closing_summary.hpp"
#include "tarpan/run/independent_searches.hpp"
#include "tarpan/run/rate_models.hpp"
#include "tarpan/run/replicate_writer.hpp"
#include "tarpan/search/spr_search.hpp"
#include "tarpan/start/starting_tree.hpp"

namespace tarpan {
namespace {

class StandardBootstraps {
 public:
  StandardBootstraps(treeInstance& tr, const analysisDef& adef)
      : tr_(tr),
        adef_(adef),
        alignment_(tr.cdta),
        writer_(tr, adef),
        columnSeed_(adef.boot),
        parsimonySeed_(tr.parsimonySeed) {}

  void Run() {
    const bool areSilent = !AAisGTR(tr_) && !AAisUnlinkedGTR(tr_) && !adef_.useBinaryModelFile &&
                           !tr_.searchConvergenceCriterion;
    RunIndependentSearches(tr_, adef_.numberOfRuns, areSilent,
                           [this](treeInstance& tr, int /*number*/) { singleBootstrap(tr); });
    writer_.ReportBootstop("Standard");
    SummariseBootstraps(tr_, writer_.Count());
  }

 private:
  void singleBootstrap(treeInstance& tr);
  int Begin(treeInstance& tr);

  treeInstance& tr_;
  const analysisDef& adef_;
  // A copy from before the first replicate. Each replicate is drawn from it, not from the one
  // before.
  const compressedAlignment alignment_;
  ReplicateWriter writer_;
  std::mutex mutex_;
  int next_ = 0;
  std::int64_t columnSeed_, parsimonySeed_;  // go from replicate to replicate
  bool useGappedImplementation_ = false;
};

// -k: branch lengths that can be compared with others come from a gamma model.
void FitLengths(treeInstance& tr, const analysisDef& adef) {
  // Kept because catToGamma changes the rate model, and the next replicate's search should run
  // under CAT again.
  const bool wasCat = tr.rateHetModel == CAT;
  if (wasCat) {
    catToGamma(tr, adef);
    initModel(tr, adef);
  }
  modOpt(tr, adef, true, false, adef.likelihoodEpsilon);
  if (wasCat) gammaToCat(tr);
}

void StandardBootstraps::singleBootstrap(treeInstance& tr) {
  // Comes before Begin, so a skipped run uses up neither a number nor random numbers.
  if (writer_.HasEnough()) return;
  const double start = gettime();
  const int number = Begin(tr);
  const int rearrangement = computeBIGRAPID(tr, adef_);
  if (adef_.bootstrapBranchLengths) FitLengths(tr, adef_);
  // The clock started before Begin, so the time includes any wait for the lock.
  writer_.Add(number, tr, gettime() - start, rearrangement);
}

// Draws the next replicate and gives it its first tree. That takes random numbers, so one thread
// after the other does it. Returns the number of the replicate.
int StandardBootstraps::Begin(treeInstance& tr) {
  const std::lock_guard lock(mutex_);
  tr.currentRun = next_++;
  computeNextReplicate(tr, alignment_, columnSeed_, false);
  initModel(tr, adef_);
  tr.useGappedImplementation = useGappedImplementation_;
  // The seed goes into this instance and comes back after the starting tree has used it, which
  // chains the replicates in the order of their numbers.
  tr.parsimonySeed = parsimonySeed_;
  getStartingTree(tr, adef_);
  parsimonySeed_ = tr.parsimonySeed;
  // Number 0 is the first to hold the lock, so its choice is stored before another replicate reads
  // it.
  if (tr.currentRun == 0) {
    testGapped(tr);
    useGappedImplementation_ = tr.useGappedImplementation;
  }
  return tr.currentRun;
}

}  // namespace

void doBootstrap(treeInstance& tr, const analysisDef& adef) { StandardBootstraps(tr, adef).Run(); }

}  // namespace tarpan
