/*
 * Finished replicates come in from several threads, are copied over to a tree of the writer's own
 * and wait in a map until their number is due. Then they are written one after the other, and each
 * can set off the test for convergence. Add holds the mutex while it stores, writes and tests, as
 * all of these share `tr_`, `next_` and `waiting_`.
 */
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
    : tr_(CopyTree(tr, thread_)), adef_(adef) {
  tr_.cdta = {};
}

void ReplicateWriter::Add(int number, const treeInstance& tr, double seconds, int rearrangement) {
  // The saved links point into the caller's tree, so they are translated to the records of `tr_`
  // before the replicate is stored. The caller can then go on to change its tree.
  Replicate replicate = {{}, tr, seconds, rearrangement};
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
  // If number 1 comes first, it stays in the map; number 0 then lets both out and `next_` becomes
  // 2. Once there are enough, whatever still waits is never written.
  while (!hasEnough_ && !waiting_.empty() && waiting_.begin()->first == next_) {
    Write(next_++, waiting_.extract(waiting_.begin()).mapped());
    if (adef_.bootStopping) TestBootstop();
    hasEnough_ = hasConverged_ || next_ == adef_.numberOfRuns;
  }
}

void ReplicateWriter::Write(int number, const Replicate& replicate) {
  RecallTopology(replicate.tree, tr_);
  // The lengths were fitted in the units of the replicate's own model, so these have to be in
  // place before printing.
  static_cast<LengthUnits&>(tr_) = replicate.units;
  tr_.currentRun = number;
  printBootstrapResult(tr_, adef_, true);
  writeInfoFile(adef_, tr_, replicate.seconds, replicate.rearrangement);
}

void ReplicateWriter::TestBootstop() {
  const std::optional<BootstopTest> test = bootStop(tr_, written_);
  // Without a result the verdict and the average of the last test stay as they were.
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
  if (!adef_.bootStopping) return;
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
