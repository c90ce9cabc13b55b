/*
 * Checks the input once names and partitions are known and ends the run through Refuse if it can't
 * be computed. FindOutgroups also stores what it finds in the tree instance, while CheckPartitions
 * changes nothing in it and only prints.
 */
#include "tarpan/run/data_checks.hpp"

#include <string>

#include "tarpan/base/console.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/optimise/protein_gtr_file.hpp"
#include "tarpan/reports/run_header.hpp"

namespace tarpan {
namespace {

bool HasFreeRates(const partitionInfo& partition) {
  return partition.protModels == GTR || partition.protModels == GTR_UNLINKED;
}

void CheckProteinRates(const treeInstance& tr) {
  int free = 0;
  std::string fixed;
  for (const partitionInfo& partition : tr.partitionData) {
    // Partitions of other types neither count as free nor appear in the list of offenders.
    if (partition.dataType != AA_DATA) continue;
    if (HasFreeRates(partition)) {
      ++free;
    } else {
      fixed += "Partition " + partition.partitionName + "\n";
    }
  }
  // With fixed tables only there is nothing to fit, and the name check at the end is skipped too.
  if (free == 0) return;
  if (!fixed.empty()) {
    Refuse(
        "Error, it is only allowed to conduct partitioned AA analyses\n"
        "with a GTR model of AA substitution, if all AA partitions are assigned\n"
        "the GTR or GTR_UNLINKED model.\n\n"
        "The following partitions do not use GTR:\n%sexiting ...\n",
        fixed.c_str());
  }
  // Only a warning, as the run can go on with the start values. It has to come before the general
  // message, which promises an estimate.
  if (MixesProteinGTR(tr)) {
    printBothOpen(
        "WARNING: some protein partitions use GTR and others GTR_UNLINKED.\n"
        "GTR parameters for AA substitution will keep their start values.\n"
        "Assign the same of the two to all protein partitions to have them estimated.\n\n\n");
  } else if (tr.NumberOfModels() > 1) {
    printBothOpen(
        "You are using the GTR model of AA substitution!\n"
        "GTR parameters for AA substiution will automatically be estimated\n"
        "either jointly (GTR params will be linked) or independently (when using GTR_UNLINKED) "
        "across all partitions.\n"
        "WARNING: you may be over-parametrizing the model!\n\n\n");
  }
  CheckProteinGtrNames(tr);
}

}  // namespace

void FindOutgroups(treeInstance& tr) {
  for (const std::string& name : tr.outgroupNames) {
    const auto found = tr.taxonNameTable.find(name);
    if (found == tr.taxonNameTable.end()) {
      Refuse(
          "Error, the outgroup name \"%s\" you specified can not be found in the alignment, "
          "exiting ....\n",
          name.c_str());
    }
    // Numbers are appended in the order of the names. Nothing is cleared first, so a second call
    // adds to the list, and a name given twice is entered twice.
    tr.outgroupNumbers.push_back(found->second);
  }
}

void CheckPartitions(const treeInstance& tr) {
  // Protein rates come first, so their message is the one shown if both checks would fail.
  CheckProteinRates(tr);
  if (tr.estimatePerSiteAA &&
      (tr.NumberOfModels() != 1 || tr.partitionData[0].dataType != AA_DATA)) {
    Refuse("\n Error, the option -X needs a single partition of protein data\n");
  }
}

}  // namespace tarpan
