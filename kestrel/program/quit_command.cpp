/*
 * Carries out the quit command: it frees the analysis and the data, closes the log, and warns of
 * any data that are still held. It doesn't end the process itself but returns a status that makes
 * the command loop return.
 */
#include "kestrel/program/quit_command.hpp"

#include <array>
#include <utility>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/program/log_command.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

// Of the data, what is defined on them and their analysis, by the numbers that the warning gives.
void WarnOfHeldMemory() {
  // Each flag is read when the array is built, so the function has to run after the data are
  // freed. The numbers have gaps and don't follow from the position, so a new entry must bring its
  // own.
  const auto buffers = std::to_array<std::pair<int, bool>>({
      {0, !characters.matrix.empty()},
      {2, !characters.charInfo.empty()},
      {3, !characters.charSet.empty()},
      {4, !taxa.taxaInfo.empty()},
      {6, !characters.partitionId.empty()},
      {8, !taxa.taxaSet.empty()},
      {9, !constraints.definedConstraint.empty()},
      {31, !params.empty()},
      {39, !compressedData.compMatrix.empty()},
      {46, chainStates.paramValues.RowSize() > 0},
      {47, chainStates.mcmcTree.RowSize() > 0},
      {48, !moves.empty()},
      {83, !modelParams.empty()},
      {84, chainStates.stdStateFreqs.RowSize() > 0},
      {89, !taxa.speciespartitionId.empty()},
  });
  // Goes through all entries, so one call can give several warnings, in the order of the table.
  for (const auto& [number, isHeld] : buffers) {
    if (!isHeld) continue;
    KestrelPrint("   WARNING: Memory (%d) has not been freed\n", number);
    // Waits after each warning, but only in interactive mode with quitonerror off, so a batch run
    // doesn't stop here.
    if (settings.mode == INTERACTIVE && !settings.quitOnError) WaitForReturn();
  }
}

}  // namespace

// Both calls that free data must come before WarnOfHeldMemory, or data in ordinary use would be
// reported as not freed.
Status DoQuit() {
  FreeModel();
  FreeMatrix();
  std::ignore = CloseLog();  // a failure shows in the program's status
  WarnOfHeldMemory();
  KestrelPrint("   Quitting program\n\n");
  // This differs from ERROR, so the loop leaves at once even with quitonerror off, and its result
  // is 0 unless an earlier command failed. EndInput also compares against this value.
  return QUIT_REQUESTED;
}

}  // namespace kestrel
