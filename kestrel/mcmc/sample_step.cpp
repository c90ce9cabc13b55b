/*
 * Takes a sample of the cold chain of each run: a row of parameters and the trees, written to the
 * run's files and then counted in the splits. The processes gather the texts together in Take,
 * after which process 0 alone writes and counts. They must go through runs and trees in the same
 * order, because the exchanges between them pair up by that order.
 */
#include "kestrel/mcmc/sample_step.hpp"

#include <algorithm>
#include <array>
#include <string>

#include "kestrel/base/processes.hpp"
#include "kestrel/model/chain_trees.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/tree_lines.hpp"

namespace kestrel {
namespace {

// The process that holds a run's cold chain makes the texts, process 0 writes them.
class ColdChain {
 public:
  // Must be constructed on all processes, since the sum below needs a share from each of them.
  explicit ColdChain(int run) {
    const std::vector<int>& ids = chainStates.chainId;
    const auto found = std::ranges::find(ids, run * chainParams.numChains);
    if (found != ids.end()) slot_ = static_cast<int>(found - ids.begin());
    // Only the holder gives its number and the others give 0, so the sum is the holder's number.
    // If process 2 of 4 holds the chain, 0 + 0 + 2 + 0 gives 2 everywhere.
    std::array<int, 1> process = {IsHere() ? processes.proc_id : 0};
    SumToAll(process);
    process_ = process[0];
  }

  bool IsHere() const { return slot_ >= 0; }
  int Slot() const { return slot_; }
  // Valid only where IsHere() is true, since the slot is -1 elsewhere.
  ChainState State() const { return CurrentState(slot_); }

  // Gives process 0 the text of the chain's process.
  std::string ToRoot(const std::string& text) const {
    if (process_ == 0) return text;
    if (IsHere()) SendTo(0, text);
    return IsRoot() ? ReceiveFrom(process_) : "";
  }

 private:
  int slot_ = -1;  // -1 on the other processes
  int process_ = 0;
};

}  // namespace

SampleStep::SampleStep(const ActiveRun& run, RunFiles& files, SampledSplits& splits)
    : run_(run),
      files_(files),
      splits_(splits),
      columns_(InitPrintParams()),
      trees_(PrintedTrees()) {}

Status SampleStep::Begin() { return Run(0); }

bool SampleStep::IsDue(int generation) const {
  // The last generation is sampled even off the rhythm: with sampleFreq 100 and numGen 1050,
  // samples fall on 1000 and then on 1050.
  return generation % chainParams.sampleFreq == 0 || generation == chainParams.numGen;
}

Status SampleStep::Run(int generation) {
  // The texts of other processes take time to come. Once all are there they are written at once, so
  // that a program that is killed hardly ever leaves runs of different lengths.
  std::vector<RunSample> samples(chainParams.numRuns);
  for (int run = 0; run < chainParams.numRuns; ++run) {
    if (Take(run, generation, samples[run]) != NO_ERROR) return ERROR;
  }
  files_.lastSample = generation;
  if (!IsRoot()) return NO_ERROR;
  // Opens a sample that DropSample gives up if a write fails for any run.
  BeginSample(files_);
  for (int run = 0; run < chainParams.numRuns; ++run) {
    if (Write(run, generation, samples[run]) == NO_ERROR) continue;
    DropSample(files_);
    return ERROR;
  }
  // Trees are counted only after the writes for all runs have succeeded, so a dropped sample never
  // enters the splits.
  for (int run = 0; run < chainParams.numRuns; ++run) {
    for (std::size_t i = 0; i < trees_.size(); ++i) {
      if (splits_.AddTree(run, *trees_[i], samples[run].trees[i]) != NO_ERROR) return ERROR;
    }
  }
  return NO_ERROR;
}

Status SampleStep::Take(int run, int generation, RunSample& sample) const {
  const ColdChain chain(run);
  std::string row;
  if (generation == 0) row = "[ID: " + stamp + "]\n" + SampleHeader(columns_);
  // The test of IsHere() comes first, as the slot of -1 must not be used as an index on the other
  // processes.
  const bool failed =
      chain.IsHere() && SampleRow(columns_, generation, chain.State(),
                                  run_.chains[chain.Slot()].curLnL, row) != NO_ERROR;
  // All processes learn of a failure before texts are exchanged. If the holder left alone, process
  // 0 would wait for a text that is never sent.
  if (AnyFailed(failed)) return ERROR;
  sample.row = chain.ToRoot(row);
  for (const Param* param : trees_) {
    const std::string line = chain.IsHere() ? PrintTree(*param, chain.State(), generation) : "";
    sample.trees.push_back(chain.ToRoot(line));
  }
  return NO_ERROR;
}

// Runs on process 0 only. At generation 0 the tree file's header goes out in the same write as the
// first tree; the header of the parameter file is already part of the row.
Status SampleStep::Write(int run, int generation, const RunSample& sample) {
  if (files_.fpParm[run].Write(sample.row) != NO_ERROR) return ERROR;
  for (std::size_t i = 0; i < trees_.size(); ++i) {
    const std::string header = generation == 0 ? TreeFileHeader(*trees_[i]) : "";
    if (files_.fpTree[run][i].Write(header + sample.trees[i]) != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

}  // namespace kestrel
