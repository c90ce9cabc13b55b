/*
 * Puts the program's global records into their starting state, seeds the random streams and prints
 * the banner. InitializeKestrel resets the settings and then goes through ReinitializeKestrel,
 * which by itself clears the data and the run parameters but keeps the settings apart from the
 * spacer.
 */
#include "kestrel/program/start_up.hpp"

#include <algorithm>
#include <ctime>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/language/file_execution.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/moves/move_table.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/records/user_trees.hpp"

namespace kestrel {
namespace {

void ForgetAnalysis() {
  divisionEngines.clear();  // they read the records of the model
  FreeModel();
  links = {};
}

// The same on every process.
std::int32_t SeedFromClock() {
  constexpr std::time_t kSeeds = 2147483647;
  // Only the root reads the clock and the others add 0, so the sum gives each process the root's
  // seed. A time that is a multiple of 2147483647 would leave 0 and is raised to 1.
  int seed = IsRoot() ? std::max(static_cast<int>(std::time(nullptr) % kSeeds), 1) : 0;
  SumToAll({&seed, 1});
  return seed;
}

}  // namespace

void InitializeKestrel() {
  settings = {};
  beagleSettings = {};
  parser = {};
  execution = {};
  ReinitializeKestrel();
  SetUpMoveTypes();
}

void ReinitializeKestrel() {
  settings.spacer = "";
  ForgetAnalysis();
  userTree.clear();
  ResetTranslateTable();
  ResetTaxaFlags();
  ResetCharacterFlags();
  chainParams = {};
  sumpParams = {};
  sumssParams = {};
  sumtParams = {};
  comptreeParams = {};
  plotParams = {};
}

// Each seed is a sum over the processes, so all of them must make this call together.
void GetTimeSeed() {
  settings.globalSeed = SeedFromClock();
  settings.swapSeed = SeedFromClock();
  settings.runIDSeed = SeedFromClock();
}

void PrintHeader() {
  KestrelPrint(
      "                               Kestrel v%s\n\n"
      "              Bayesian inference of phylogeny from molecular,\n"
      "                     morphological and other characters\n\n",
      kVersion);
  if (processes.num_procs > 1) {
    KestrelPrint("                            Running on %d processes\n\n", processes.num_procs);
  }
  KestrelPrint("            \"help\" lists the commands, \"help <command>\" describes one\n\n");
}

}  // namespace kestrel
