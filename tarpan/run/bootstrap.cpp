#include "tarpan/run/bootstrap.hpp"

#include <mutex>

#include "tarpan/base/console.hpp"
#include "tarpan/likelihood/gap_choice.hpp"
#include "tarpan/likelihood/replicates.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/optimise/parameters.hpp"
#include "tarpan/run/independent_searches.hpp"
#include "tarpan/run/rate_models.hpp"
#include "tarpan/run/replicate_writer.hpp"
#include "tarpan/search/spr_search.hpp"
#include "tarpan/start/starting_tree.hpp"

namespace tarpan {
namespace {

class StandardBootstraps {
 public:
  StandardBootstraps(treeInstance& tr, analysisDef& adef)
      : tr_(tr), adef_(adef), alignment_(tr.cdta), writer_(tr, adef) {}

  void Run() {
    const bool areSilent = !AAisGTR(tr_) && !AAisUnlinkedGTR(tr_) && !adef_.useBinaryModelFile &&
                           !tr_.searchConvergenceCriterion;
    RunIndependentSearches(
        tr_, adef_, adef_.numberOfRuns, areSilent,
        [this](treeInstance& tr, analysisDef& adef, int /*number*/) { singleBootstrap(tr, adef); });
    adef_.numberOfRuns = writer_.Count();
    writer_.ReportBootstop("Standard");
  }

 private:
  void singleBootstrap(treeInstance& tr, analysisDef& adef);
  int Begin(treeInstance& tr, analysisDef& adef);

  treeInstance& tr_;
  analysisDef& adef_;  // its seeds go from replicate to replicate
  const compressedAlignment alignment_;
  ReplicateWriter writer_;
  std::mutex mutex_;
  int next_ = 0;
  bool useGappedImplementation_ = false;
};

// -k: branch lengths that can be compared with others come from a gamma model.
void FitLengths(treeInstance& tr, const analysisDef& adef) {
  const bool wasCat = tr.rateHetModel == CAT;
  if (wasCat) {
    catToGamma(tr, adef);
    initModel(tr, adef);
  }
  modOpt(tr, adef, true, false, adef.likelihoodEpsilon);
  if (wasCat) gammaToCat(tr);
}

void StandardBootstraps::singleBootstrap(treeInstance& tr, analysisDef& adef) {
  if (writer_.HasEnough()) return;
  const double start = gettime();
  const int number = Begin(tr, adef);
  computeBIGRAPID(tr, adef);
  if (adef.bootstrapBranchLengths) FitLengths(tr, adef);
  writer_.Add(number, tr, adef, gettime() - start);
}

// Draws the next replicate and gives it its first tree. That takes random numbers, so one thread
// after the other does it. Returns the number of the replicate.
int StandardBootstraps::Begin(treeInstance& tr, analysisDef& adef) {
  const std::lock_guard lock(mutex_);
  tr.currentRun = next_++;
  computeNextReplicate(tr, alignment_, adef_.boot, false);
  initModel(tr, adef_);
  tr.useGappedImplementation = useGappedImplementation_;
  getStartingTree(tr, adef_);
  if (tr.currentRun == 0) {
    testGapped(tr);
    useGappedImplementation_ = tr.useGappedImplementation;
  }
  adef = adef_;
  return tr.currentRun;
}

}  // namespace

void doBootstrap(treeInstance& tr, analysisDef& adef) { StandardBootstraps(tr, adef).Run(); }

}  // namespace tarpan
