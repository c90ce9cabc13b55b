/*
 * Prints the tables of current values for some help pages: general settings, the manual's file
 * name, species partitions, constraints and calibrations. The functions read the shared records
 * and change nothing in them. Plain settings go through SettingsTable, one row each, while the
 * lists of defined things are laid out with fixed columns. Partitions and constraints are numbered
 * from 1 in print, though the records count from 0.
 */
#include <algorithm>

#include "common/format.hpp"
#include "kestrel/base/bit_sets.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/help/page_layout.hpp"
#include "kestrel/help/settings_table.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using common::Format;

constexpr int kListRule = 74;

void PrintListRule(int width) { KestrelPrint("   %s\n", std::string(width, '-').c_str()); }

// Ends a page with a list.
void PrintListEnd() { KestrelPrint("%80s\n   %s   \n", "", std::string(kListRule, '-').c_str()); }

bool HasFlag(BeagleFlag flag) { return (beagleSettings.beagleFlags & flag) != 0; }

void BeagleRows(const SettingsTable& table) {
  table.Row("Usebeagle", kYesNo, PrintYesNo(beagleSettings.tryToUseBEAGLE));
  // Each choice is read from a single flag: without kBeagleGpu this row says CPU, and without
  // kBeagleSingle the next one says Double.
  table.Row("Beagledevice", "CPU/GPU", std::string(HasFlag(kBeagleGpu) ? "GPU" : "CPU"));
  table.Row("Beagleprecision", "Single/Double",
            std::string(HasFlag(kBeagleSingle) ? "Single" : "Double"));
  table.Row("Beaglescaling", "Always/Dynamic",
            std::string(beagleSettings.beagleScalingScheme == BEAGLE_SCALE_ALWAYS ? "Always"
                                                                                  : "Dynamic"));
  table.Row("Beaglesse", kYesNo, PrintYesNo(HasFlag(kBeagleSse)));
  table.Row("Beagleopenmp", kYesNo, PrintYesNo(HasFlag(kBeagleOpenMp)));
}

// An entry without a date prints nothing. Names are padded or cut to 22 characters, which keeps
// the columns in line.
void PrintCalibrations(const std::string& name, const char* place, const Calibration& calibration) {
  if (calibration.prior == CALIB_UNCONSTRAINED) return;
  KestrelPrint("   %-22.22s   %s   %s\n", name.c_str(), place, calibration.name.c_str());
}

bool IsDated(const Calibration& calibration) { return calibration.prior != CALIB_UNCONSTRAINED; }

}  // namespace

void PrintSetTable() {
  // The first two numbers are column widths: Seed is padded to 19 characters and the kind of value
  // to 22.
  constexpr SettingsTable kSet(19, 22, 56);
  PrintTextLine("Current settings:");
  PrintBlankLine();
  kSet.PrintHeading();
  kSet.Row("Seed", kNumber, Format("%u", static_cast<unsigned>(settings.globalSeed)));
  kSet.Row("Swapseed", kNumber, Format("%u", static_cast<unsigned>(settings.swapSeed)));
  kSet.Row("Dir", kName, '"' + settings.workingDir + '"');
  // Without a matrix partitionNames isn't indexed, and the row shows a pair of quotes.
  kSet.Row("Partition", kName,
           characters.defMatrix ? characters.partitionNames[characters.partitionNum]
                                : std::string("\"\""));
  // Both tests must hold before the names are indexed: speciespartitionNames may still be empty
  // when the number of taxa is known but no labels are.
  const bool hasSpecies = taxa.defTaxa && !taxa.speciespartitionNames.empty();
  kSet.Row("Speciespartition", kName,
           hasSpecies ? taxa.speciespartitionNames[taxa.speciespartitionNum] : std::string("\"\""));
  kSet.Row("Autoclose", kYesNo, PrintYesNo(settings.autoClose));
  kSet.Row("Nowarnings", kYesNo, PrintYesNo(settings.noWarn));
  kSet.Row("Autoreplace", kYesNo, PrintYesNo(settings.autoOverwrite));
  kSet.Row("Quitonerror", kYesNo, PrintYesNo(settings.quitOnError));
  kSet.Row("Sientific", kYesNo, PrintYesNo(settings.scientific));
  kSet.Row("Precision", kNumber, Format("%d", settings.precision));
  BeagleRows(kSet);
}

void PrintManualTable() {
  constexpr SettingsTable kManual(16, 25, 56);
  PrintTextLine("Current settings:");
  PrintBlankLine();
  kManual.PrintHeading();
  kManual.Row("Filename", kName, settings.manFileName);
}

void PrintSpeciespartitionTable() {
  PrintTextLine("Currently defined Speciespartitions:");
  PrintBlankLine();
  PrintTextLine("Number  Speciespartition name        Number of species");
  PrintListRule(kListRule);
  for (int i = 0; i < taxa.numDefinedSpeciespartitions(); ++i) {
    // speciespartitionId holds a row per taxon with its species number in each partition. The
    // largest number is taken as the count, which needs numbers that run from 1 without gaps: taxa
    // numbered 1, 1, 2, 2 make 2 species.
    int numSpecies = 0;
    for (const std::vector<int>& species : taxa.speciespartitionId) {
      numSpecies = std::max(numSpecies, species[i]);
    }
    KestrelPrint("   %4d    %-24.24s   %4d\n", i + 1, taxa.speciespartitionNames[i].c_str(),
                 numSpecies);
  }
  PrintListEnd();
}

void PrintConstraintTable() {
  // With nothing defined the page still has to be closed here, since the help command prints no
  // rule after this table.
  if (constraints.numDefinedConstraints() == 0) {
    PrintBlankLine();
    PrintRule();
    return;
  }
  PrintTextLine("Currently defined constraints:");
  PrintBlankLine();
  PrintTextLine("Number  Constraint name          type      Number of taxa in[:out]");
  PrintListRule(kListRule);
  for (int i = 0; i < constraints.numDefinedConstraints(); ++i) {
    const int type = constraints.definedConstraintsType[i];
    // The three words are padded to ten characters, so the taxon counts start in the same column.
    // A type other than the two tested shows as partial.
    const char* const typeName = type == HARD_CONSTRAINT       ? "hard      "
                                 : type == NEGATIVE_CONSTRAINT ? "negative  "
                                                               : "partial   ";
    // A partial constraint has a second set: ape bat : cat is shown as 2:1.
    const std::string outside = type == PARTIAL_CONSTRAINT
                                    ? Format(":%d", NumBits(constraints.definedConstraintTwo[i]))
                                    : "";
    KestrelPrint("   %4d    %-22.22s   %s%d%s\n", i + 1, constraints.constraintNames[i].c_str(),
                 typeName, NumBits(constraints.definedConstraint[i]), outside.c_str());
  }
  PrintListEnd();
}

void PrintCalibrationTable() {
  const auto& tips = taxa.tipCalibration;
  const auto& nodes = constraints.nodeCalibration;
  // Without a single date the heading is left out too.
  if (std::ranges::none_of(tips, IsDated) && std::ranges::none_of(nodes, IsDated)) return;
  PrintBlankLine();
  PrintTextLine("Currently defined calibrations:");
  PrintBlankLine();
  PrintTextLine("Node name                Type       Calibration");
  PrintListRule(66);
  // Tip i is taxon i, and in the loop below node i is constraint i, so the lists of names must be
  // at least as long as those of the calibrations.
  for (std::size_t i = 0; i < tips.size(); ++i) {
    PrintCalibrations(taxa.taxaNames[i], "Terminal", tips[i]);
  }
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    PrintCalibrations(constraints.constraintNames[i], "Interior", nodes[i]);
  }
}

}  // namespace kestrel
