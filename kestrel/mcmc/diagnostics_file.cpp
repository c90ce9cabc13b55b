/*
 * Writes a tab-separated table of acceptance rates, tuning parameters, swap rates and split
 * deviations. The constructor turns the chain settings into a list of columns, each with a name
 * and a function that reads the value when it is called. Begin writes the legend and the names,
 * Continue does so only when the names differ from those in the file, and Run adds a line. The
 * processes first bring their counts together in the root, which alone writes.
 */
#include "kestrel/mcmc/diagnostics_file.hpp"

#include <optional>

#include "common/format.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/mcmc/chain_distribution.hpp"
#include "kestrel/mcmc/heat_swaps.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/earlier_results.hpp"
#include "kestrel/samples/output_files.hpp"

namespace kestrel {
namespace {

using common::Format;

constexpr const char* kNotAvailable = "NA";

// A missing value becomes NA, and 0.2 becomes 0.200000.
std::string Text(std::optional<KesFlt> value) {
  return value ? Format("%.6f", *value) : kNotAvailable;
}

// Both are needed: a move type without a tuning function keeps its parameter even when autotuning
// is on.
bool IsTuned(const McmcMove& move) {
  return chainParams.autotune && move.moveType->autotuneFunction != nullptr;
}

// One explanation for each kind of column.
std::string Legend() {
  std::string text = "[LEGEND:]\n[ID: " + stamp + "]\n[   Gen                --  Generation]\n";
  text += chainParams.allChains
              ? "[   <name1>(<name2>)$acc_run2_chn3 --  Acceptance rate of move <name1> changing "
                "parameter <name2> in run 2, chain 3]\n"
              : "[   <name1>(<name2>)$acc_run2      --  Acceptance rate of move <name1> changing "
                "parameter 1 in run 2]\n";
  const bool hasRuns = chainParams.numRuns > 1;
  if (chainParams.numChains > 1) {
    text += hasRuns ? "[   Swap(1<>2)$acc_run3            --  Acceptance rate of swaps between "
                      "chains 1 and 2 in run 3]\n"
                    : "[   Swap(1<>2)$acc                 --  Acceptance rate of swaps between "
                      "chains 1 and 2]\n";
  }
  // A single run has nothing to be compared with, and the constructor adds no deviation columns
  // for it either.
  if (!hasRuns) return text;
  const bool isOne = analysis.numTopologies == 1;
  const std::string name = std::string(isOne ? "StdDev(s)" : "StdDev(s.tree1)") +
                           (chainParams.allComps ? "(run1-run2)" : "");
  // Padding the name to 31 characters puts the dashes under those of the move and swap lines.
  return text + Format("[   %-31s--  %s standard deviation of split frequencies%s%s]\n",
                       name.c_str(), chainParams.diagnStat == MAXSTDDEV ? "Maximum" : "Average",
                       chainParams.allComps ? " between runs 1 and 2" : "",
                       isOne ? "" : " for topology 1");
}

}  // namespace

// The column functions hold this pointer and references to records, so the object must stay where
// it was built. The settings have to be final by now, since the list isn't built again.
DiagnosticsFile::DiagnosticsFile(ActiveRun& run, const DiagnosticStep& diagnostics,
                                 const SampledSplits& splits, SampleFile& file)
    : run_(run), diagnostics_(diagnostics), splits_(splits), file_(file) {
  for (int i = 0; i < chainParams.numRuns; ++i) {
    // Chain ids run on through the runs: with 4 chains in each, the second run starts at id 4.
    // Without allChains, this first id is the only one of the run with move columns.
    const int first = i * chainParams.numChains;
    if (chainParams.allChains) {
      for (int chain = 0; chain < chainParams.numChains; ++chain) {
        AddMoves(first + chain, Format("_run%d_chn%d", i + 1, chain + 1));
      }
    } else {
      AddMoves(first, chainParams.numRuns > 1 ? Format("_run%d", i + 1) : "");
    }
    AddSwaps(i);
  }
  if (chainParams.numRuns > 1) AddDeviations();
}

void DiagnosticsFile::AddMoves(int chainId, const std::string& suffix) {
  for (const McmcMove* move : usedMoves) {
    const MoveType& type = *move->moveType;
    // The functions below refer to the record itself, not to this local name. They stay valid
    // after the loop as long as the chains of the move aren't reallocated.
    const ChainMove& chain = move->chains[chainId];
    const auto name = [&](const char* value) {
      return Format("%s(%s)$%s%s", type.abbreviation, move->parm->name.c_str(), value,
                    suffix.c_str());
    };
    // Without a counted batch there is no rate to show yet.
    columns_.push_back({name("acc"), [&chain] {
                          return chain.nBatches > 0 ? Text(chain.lastAcceptanceRate)
                                                    : kNotAvailable;
                        }});
    if (!IsTuned(*move)) continue;
    // Only the first tuning parameter of a move type gets a column.
    columns_.push_back({name(type.tuning[0].abbreviation),
                        [&chain] { return Format("%.6e", chain.tuningParam[0]); }});
  }
}

void DiagnosticsFile::AddSwaps(int run) {
  for (int i = 0; i < chainParams.numChains; ++i) {
    for (int j = i + 1; j < chainParams.numChains; ++j) {
      std::string name = Format("Swap(%d<>%d)$acc", i + 1, j + 1);
      if (chainParams.numRuns > 1) name += Format("(%d)", run + 1);
      columns_.push_back({name, [this, run, i, j]() -> std::string {
                            // Attempts are counted below the diagonal and accepted swaps above it,
                            // so 4 accepted out of 10 give 0.400000. The cast keeps this from
                            // being a division of whole numbers, and a pair that was not tried yet
                            // gives NA.
                            const IntegerMatrix& info = run_.swapInfo[run];
                            if (info[j][i] == 0) return kNotAvailable;
                            return Text(static_cast<KesFlt>(info[i][j]) / info[j][i]);
                          }});
    }
  }
}

void DiagnosticsFile::AddDeviations() {
  const char* statistic = chainParams.diagnStat == MAXSTDDEV ? "MaxStdDev" : "AvgStdDev";
  for (int topology = 0; topology < analysis.numTopologies; ++topology) {
    const std::string which = analysis.numTopologies > 1 ? Format(".tree%d", topology + 1) : "";
    const std::string name = Format("%s(s%s)", statistic, which.c_str());
    columns_.push_back({name, [this, topology]() -> std::string {
                          const std::vector<KesFlt>& last = diagnostics_.LastDeviations();
                          // The list is empty until diagnostics have been made. A negative entry
                          // marks a topology whose deviation is unknown.
                          if (last.empty() || last[topology] < 0.0) return kNotAvailable;
                          return Text(last[topology]);
                        }});
    for (int a = 0; chainParams.allComps && a < chainParams.numRuns; ++a) {
      for (int b = a + 1; b < chainParams.numRuns; ++b) {
        columns_.push_back({name + Format("(run%d_run%d)", a + 1, b + 1), [this, topology, a, b] {
                              // The splits are asked for a pair only after the first diagnostics.
                              // Even then a pair may have no value, which Text turns into NA.
                              const bool isKnown = !diagnostics_.LastDeviations().empty();
                              return isKnown ? Text(splits_.Deviation(topology, a, b))
                                             : kNotAvailable;
                            }});
      }
    }
  }
}

std::string DiagnosticsFile::Header() const {
  std::string text = "Gen";
  for (const Column& column : columns_) text += '\t' + column.name;
  return text;
}

Status DiagnosticsFile::Begin() {
  if (!chainParams.mcmcDiagn || !IsRoot()) return NO_ERROR;
  return file_.Write(Legend() + Header() + '\n');
}

Status DiagnosticsFile::Continue() {
  if (!chainParams.mcmcDiagn || !IsRoot()) return NO_ERROR;
  // Names, number and order of the columns must all agree, as the header is compared as one text.
  // A difference only in the legend doesn't count.
  const std::string header = LastHeader(chainParams.chainFileName + ".mcmc");
  return header == Header() ? NO_ERROR : Begin();
}

Status DiagnosticsFile::Run(int generation) {
  // All processes have to get here before the others leave: the sums need the counts of each one.
  // Column values read before this would cover only the chains of the root.
  ReassembleMoveInfo();
  ReassembleSwapInfo(run_);
  if (!IsRoot()) return NO_ERROR;
  std::string text = std::to_string(generation);
  for (const Column& column : columns_) text += '\t' + column.value();
  return file_.Write(text + '\n');
}

}  // namespace kestrel
