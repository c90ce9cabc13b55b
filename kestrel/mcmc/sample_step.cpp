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
  explicit ColdChain(int run) {
    const std::vector<int>& ids = chainStates.chainId;
    const auto found = std::ranges::find(ids, run * chainParams.numChains);
    if (found != ids.end()) slot_ = static_cast<int>(found - ids.begin());
    std::array<int, 1> process = {IsHere() ? processes.proc_id : 0};
    SumToAll(process);
    process_ = process[0];
  }

  bool IsHere() const { return slot_ >= 0; }
  int Slot() const { return slot_; }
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
  return generation % chainParams.sampleFreq == 0 || generation == chainParams.numGen;
}

Status SampleStep::Run(int generation) {
  BeginSample(files_);
  for (int run = 0; run < chainParams.numRuns; ++run) {
    if (SampleRun(run, generation) == NO_ERROR) continue;
    DropSample(files_);
    return ERROR;
  }
  files_.lastSample = generation;
  return NO_ERROR;
}

Status SampleStep::SampleRun(int run, int generation) {
  const ColdChain chain(run);
  std::string text;
  if (generation == 0) text = "[ID: " + stamp + "]\n" + SampleHeader(columns_);
  bool failed = chain.IsHere() && SampleRow(columns_, generation, chain.State(),
                                            run_.chains[chain.Slot()].curLnL, text) != NO_ERROR;
  if (AnyFailed(failed)) return ERROR;
  text = chain.ToRoot(text);
  if (IsRoot()) failed = files_.fpParm[run].Write(text) != NO_ERROR;
  for (std::size_t i = 0; i < trees_.size(); ++i) {
    const Param& param = *trees_[i];
    const std::string line =
        chain.ToRoot(chain.IsHere() ? PrintTree(param, chain.State(), generation) : "");
    if (!IsRoot() || failed) continue;
    const std::string header = generation == 0 ? TreeFileHeader(param) : "";
    failed = files_.fpTree[run][i].Write(header + line) != NO_ERROR ||
             splits_.AddTree(run, param, line) != NO_ERROR;
  }
  return failed ? ERROR : NO_ERROR;
}

}  // namespace kestrel
