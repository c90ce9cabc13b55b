/*
 * Puts together the first report of a run as one string and prints it in a single call. The
 * Describe functions only return text: alignment, mode, number of runs, rate model and partitions,
 * in that order, with the command line last. Analyses that have only the taxa of trees skip the
 * parts that need an alignment or a model. MixesProteinGTR is also used by the checks of the
 * partitions, so that the header and the warning there agree.
 */
#include "tarpan/reports/run_header.hpp"

#include <algorithm>
#include <array>
#include <string>

#include "common/format.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/options/help_page.hpp"
#include "tarpan/records/analyses.hpp"
#include "tarpan/records/data_type_names.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

using common::Format;

std::string DescribeAlignment(const treeInstance& tr, const analysisDef& adef) {
  // endsite counts patterns after compression and plain columns without it, so the label has to
  // follow the option.
  std::string text =
      Format(adef.compressPatterns ? "\nAlignment has %d distinct alignment patterns\n\n"
                                   : "\nAlignment has %d columns\n\n",
             tr.cdta.endsite);
  if (adef.estimateInvariant) {
    text += Format("Found %d invariant alignment patterns that correspond to %d columns \n",
                   tr.invariantPatternCount, tr.invariantPatternWeight);
  }
  // The percent sign comes in as an argument, since a bare one would be read as part of the
  // format. A fraction of 0.125 shows as 12.50%.
  text += Format(
      "Proportion of gaps and completely undetermined characters in this alignment: %3.2f%s\n",
      100.0 * adef.undeterminedFraction, "%");
  return text;
}

const char* DescribeSearch(const analysisDef& adef) {
  // Standard bootstraps get this title too, as each of them is a full search. DescribeRuns tells
  // them apart.
  if (adef.rapidBootstrapSeed == 0) return "\nTarpan rapid hill-climbing mode\n\n";
  return adef.searchAfterRapidBootstrap
             ? "\nTarpan rapid bootstrapping and subsequent ML search\n\n"
             : "\nTarpan rapid bootstrapping algorithm\n\n";
}

// Only modes whose title depends on other settings are handled here. The others take their fixed
// title from the traits table.
std::string DescribeMode(const analysisDef& adef) {
  switch (adef.mode) {
    case MODEL_OPTIMIZATION:
      return Format("\nTarpan Model Optimization up to an accuracy of %f log likelihood units\n\n",
                    adef.likelihoodEpsilon);
    case ML_SEARCH:
      return DescribeSearch(adef);
    case DRAW_SUPPORT:
      // bootStrapFile holds the trees that are read. It is another field than bootstrapFileName,
      // the file that bootstraps are written to.
      return Format(
          "\nTarpan Bipartition Computation: Drawing support values from trees in file %s onto "
          "tree in file %s\n\n",
          runFiles.bootStrapFile.c_str(), runFiles.tree_file.c_str());
    case CONSENSUS_TREE:
      return adef.leaveDropMode ? "\nTarpan rogue taxa computation by the Quillon workbench\n\n"
                                : "\nTarpan consensus tree computation\n\n";
    default:
      return TraitsOf(adef).title;
  }
}

// numberOfRuns counts rapid bootstraps, standard bootstraps or searches, depending on the seeds.
// The rapid seed is tested first, so it wins if both are set.
std::string DescribeRuns(const analysisDef& adef) {
  const int runs = adef.numberOfRuns;
  if (adef.rapidBootstrapSeed != 0) {
    return Format(adef.searchAfterRapidBootstrap
                      ? "\nExecuting %d rapid bootstrap inferences and thereafter a thorough ML "
                        "search \n\n"
                      : "\nExecuting %d rapid bootstrap inferences\n\n",
                  runs);
  }
  if (adef.boot != 0) return Format("Executing %d non-parametric bootstrap inferences\n\n", runs);
  // A tree given by the user takes precedence over the random start.
  const char* const start = adef.restart              ? "user-specifed"
                            : adef.randomStartingTree ? "distinct complete random"
                                                      : "distinct randomized MP";
  return Format("Executing %d inferences on the original alignment using %d %s trees\n\n", runs,
                runs, start);
}

std::string DescribeRates(const treeInstance& tr, const analysisDef& adef) {
  // This name is needed under CAT as well, because the final tree is evaluated under gamma there.
  const char* const gamma = adef.estimateInvariant ? "GAMMA+P-Invar" : "GAMMA";
  const bool placesTaxa = TraitsOf(adef).missingTaxa == MissingTaxa::kPlaced;
  std::string text = "All free model parameters will be estimated by Tarpan\n";
  if (tr.rateHetModel == CAT) {
    text += Format("ML estimate of %d per site rate categories\n\n", adef.rateCategoryCount);
    // Placing missing taxa involves neither a final evaluation under gamma nor a stated accuracy,
    // so both messages are left out.
    if (!placesTaxa) {
      text +=
          Format("Likelihood of final tree will be evaluated and optimized under %s\n\n", gamma);
    }
  } else {
    text += Format("%s model of rate heteorgeneity, ML estimate of alpha-parameter\n\n", gamma);
  }
  if (!placesTaxa) {
    text += Format(
        "%s Model parameters will be estimated up to an accuracy of %2.10f Log Likelihood "
        "units\n\n",
        gamma, adef.likelihoodEpsilon);
  }
  return text;
}

// `ratesStay` says that free rates won't be fitted in this run. It matters to GTR and GTR_UNLINKED
// only; a fixed table such as WAG never gets the remark.
std::string DescribeProteinModel(const partitionInfo& partition, bool ratesStay) {
  // A matrix from a file brings its own frequencies, so this case comes before the lookup by name
  // and ignores usePredefinedProtFreqs.
  if (partition.protModels == PROT_FILE) {
    return Format(
        "DataType: AA\nSubstitution Matrix File name: %s\n"
        "Using base frequencies as provided in the model file\n",
        partition.proteinMatrixFile.c_str());
  }
  const bool isFree = partition.protModels == GTR || partition.protModels == GTR_UNLINKED;
  // at() throws on a number outside the table, and a negative one becomes a huge index that throws
  // as well.
  return Format("DataType: AA\nSubstitution Matrix: %s%s\nUsing %s base frequencies\n",
                protModels.at(static_cast<std::size_t>(partition.protModels)),
                isFree && ratesStay ? ", at its start values" : "",
                partition.usePredefinedProtFreqs ? "fixed" : "empirical");
}

std::string DescribeModel(const treeInstance& tr, const partitionInfo& partition) {
  static constexpr std::array<const char*, 3> kMultiStateMatrices = {"Ordered Likelihood",
                                                                     "MK model", "GTR"};
  // Looked up for every partition, whatever its type. secondaryModel must therefore be a valid
  // index even in runs without secondary structure, or at() throws.
  const char* const pairMatrix = secondaryModelList.at(static_cast<std::size_t>(tr.secondaryModel));
  switch (partition.dataType) {
    case BINARY_DATA:
      return "DataType: BINARY/MORPHOLOGICAL\nSubstitution Matrix: Uncorrected\n";
    case DNA_DATA:
      return "DataType: DNA\nSubstitution Matrix: GTR\n";
    case AA_DATA:
      // The answer depends on all partitions together: a GTR partition is fitted or not according
      // to what the others use.
      return DescribeProteinModel(partition, MixesProteinGTR(tr));
    case SECONDARY_DATA:
      return Format("DataType: SECONDARY STRUCTURE\nSubstitution Matrix: %s\n", pairMatrix);
    case SECONDARY_DATA_6:
      return Format("DataType: SECONDARY STRUCTURE 6 STATE\nSubstitution Matrix: %s\n", pairMatrix);
    case SECONDARY_DATA_7:
      return Format("DataType: SECONDARY STRUCTURE 7 STATE\nSubstitution Matrix: %s\n", pairMatrix);
    case GENERIC_32:
      // This index isn't checked, so multiStateModel has to be 0, 1 or 2.
      return Format(
          "DataType: Multi-State with %d distinct states in use (maximum 32)\n"
          "Substitution Matrix: %s\n",
          partition.states, kMultiStateMatrices[tr.multiStateModel]);
    default:
      return "DataType: Codon\n";
  }
}

std::string DescribePartitions(const treeInstance& tr) {
  std::string text;
  // Numbers start at 0, as do those of the .PARTITION files of the best tree.
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const partitionInfo& partition = tr.partitionData[model];
    text += Format("Partition: %d\nAlignment Patterns: %d\nName: %s\n", model, partition.Width(),
                   partition.partitionName.c_str());
    text += DescribeModel(tr, partition) + "\n\n\n";
  }
  return text;
}

}  // namespace

void printModelAndProgramInfo(const treeInstance& tr, const analysisDef& adef) {
  std::string text = kVersionInfo;
  // tr.cdta and the partitions are read only if there is an alignment.
  if (!adef.treeTaxaOnly) text += DescribeAlignment(tr, adef);
  text += DescribeMode(adef);
  if (!adef.treeTaxaOnly) {
    text += Format(
        "Using %d distinct models/data partitions with %s branch length optimization\n\n\n",
        tr.NumberOfModels(), adef.perGeneBranchLengths ? "individual per partition" : "joint");
  }
  if (adef.mode == ML_SEARCH) text += DescribeRuns(adef);
  if (!adef.treeTaxaOnly) text += DescribeRates(tr, adef) + DescribePartitions(tr);
  text += "\nTarpan was called as follows:\n\n" + tr.invocation + "\n\n\n";
  // The text goes in as an argument because it contains percent signs, and names or the command
  // line may hold more. As a format string it would be misread.
  printBothOpen("%s", text.c_str());
}

bool MixesProteinGTR(const treeInstance& tr) {
  const auto uses = [&](int table) {
    return std::ranges::any_of(tr.partitionData, [&](const partitionInfo& partition) {
      // The type is tested too, so that the protModels value of a DNA partition can't count. GTR
      // with GTR_UNLINKED gives true; two GTR partitions and one of DNA give false.
      return partition.dataType == AA_DATA && partition.protModels == table;
    });
  };
  return uses(GTR) && uses(GTR_UNLINKED);
}

}  // namespace tarpan
