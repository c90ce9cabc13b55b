#include "tarpan/run/replicate_writer.hpp"

#include <array>
#include <optional>
#include <utility>

#include "tarpan/base/console.hpp"
#include "tarpan/reports/closing_summary.hpp"
#include "tarpan/reports/result_files.hpp"
#include "tarpan/treesets/bootstopping.hpp"

namespace tarpan {

ReplicateWriter::ReplicateWriter(const treeInstance& tr, const analysisDef& adef)
    : tr_(CopyTree(tr, thread_)),
      mostReplicates_(adef.numberOfRuns),
      testsBootstop_(adef.bootStopping) {
  tr_.cdta = {};
}

void ReplicateWriter::Add(int number, const treeInstance& tr, const analysisDef& own,
                          double seconds) {
  Replicate replicate = {{}, tr, own, seconds};
  SaveTopology(tr, replicate.tree);
  replicate.tree = TranslateTopology(std::move(replicate.tree), tr, tr_);
  const std::lock_guard lock(mutex_);
  waiting_.emplace(number, std::move(replicate));
  try {
    WriteWaiting();
  } catch (...) {
    hasEnough_ = true;  // the run ends, so the other threads needn't go on
    throw;
  }
}

void ReplicateWriter::WriteWaiting() {
  while (!hasEnough_ && !waiting_.empty() && waiting_.begin()->first == next_) {
    Write(next_++, waiting_.extract(waiting_.begin()).mapped());
    if (testsBootstop_) TestBootstop();
    hasEnough_ = hasConverged_ || next_ == mostReplicates_;
  }
}

void ReplicateWriter::Write(int number, const Replicate& replicate) {
  RecallTopology(replicate.tree, tr_);
  static_cast<LengthUnits&>(tr_) = replicate.units;
  tr_.currentRun = number;
  printBootstrapResult(tr_, replicate.settings, true);
  writeInfoFile(replicate.settings, tr_, replicate.seconds);
}

void ReplicateWriter::TestBootstop() {
  const std::optional<BootstopTest> test = bootStop(tr_, written_);
  if (!test) return;
  hasConverged_ = test->hasConverged;
  average_ = test->average;
}

void ReplicateWriter::ReportBootstop(const char* kind) const {
  struct Names {
    const char *converged, *notConverged;
  };
  // By `bootStopCriterion`.
  constexpr std::array<Names, 4> kNames = {{{"FC", "FC"},
                                            {"MR-based", "MR-based"},
                                            {"MRE-based", "MRE-based"},
                                            {"MRE_IGN-based", "MR_IGN-based"}}};
  if (!testsBootstop_) return;
  const Names& names = kNames.at(tr_.bootStopCriterion);
  if (hasConverged_) {
    printBothOpen("Stopped %s BS search after %d replicates with %s Bootstopping criterion\n", kind,
                  written_.Size(), names.converged);
  } else {
    printBothOpen(
        "%s BS search did not converge after %d replicates with %s Bootstopping criterion\n", kind,
        written_.Size(), names.notConverged);
  }
  printBothOpen("%s Average of %d random splits: %f\n",
                tr_.bootStopCriterion == FREQUENCY_STOP ? "Pearson" : "WRF", kPermutations,
                average_);
}

}  // namespace tarpan
