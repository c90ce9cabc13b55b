/*
 * Saves a checkpoint at multiples of checkFreq, once the run's files are flushed, so that the
 * samples which its notes refer to are written out before it. ScoresOf needs all processes, so all
 * must call Run at the same generation.
 */
#include "kestrel/mcmc/checkpoint_step.hpp"

#include "kestrel/base/processes.hpp"
#include "kestrel/mcmc/analysis_notes.hpp"
#include "kestrel/mcmc/append_check.hpp"
#include "kestrel/mcmc/earlier_files.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/checkpoint.hpp"

namespace kestrel {

bool CheckpointStep::IsDue(int generation) const {
  return chainParams.checkPoint && generation % chainParams.checkFreq == 0;
}

Status CheckpointStep::Run(int generation) {
  if (AnyFailed(FlushRunFiles(files_) != NO_ERROR)) return ERROR;
  // Described once, at the first checkpoint, and copied for each later one, which adds its own
  // last sample and scores.
  if (analysisNotes_.empty()) analysisNotes_ = DescribeAnalysis();
  std::vector<std::string> notes = analysisNotes_;
  notes.push_back(LastSampleNote(files_));
  for (const Score& score : ScoresOf(run_)) notes.push_back(score.Note());
  return PrintCheckPoint(generation, steps_ == nullptr ? std::vector<KesFlt>() : steps_->StepSums(),
                         notes);
}

}  // namespace kestrel
