/*
 * Writes the estimated protein matrices to text files named after their partitions, and checks
 * beforehand whether those names collide. printAAmatrix builds each path from the global runFiles,
 * lets MatrixText lay out the numbers and reports the file. Both entry points do nothing unless
 * all protein partitions estimate their matrices in the same way, linked or unlinked.
 */
#include "tarpan/optimise/protein_gtr_file.hpp"

#include <cstddef>
#include <set>
#include <string>
#include <vector>

#include "common/format.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/optimise/parameters.hpp"
#include "tarpan/records/fitted_rates.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

// Eighty decimals are far more than the 17 significant digits that a double needs, so even a rate
// near 1e-6 reads back as the same number.
std::string Row(const double* values, std::size_t count) {
  std::string row;
  for (std::size_t i = 0; i < count; ++i) row += common::Format("%1.80f ", values[i]);
  return row + '\n';
}

std::string MatrixText(const treeInstance& tr, const partitionInfo& partition) {
  const std::size_t n = partition.frequencies.size();
  std::vector<double> matrix(n * n, 0.0);
  const std::vector<double> rates = RelativeRates(tr, partition);
  auto rate = rates.begin();
  for (std::size_t i = 0; i < n; ++i) {
    // The rates are the upper triangle, row by row: with 20 states, the first 19 of 190 fill row 0
    // and the next one goes to row 1, column 2. The diagonal stays 0.
    for (std::size_t j = i + 1; j < n; ++j) matrix[i * n + j] = matrix[j * n + i] = *rate++;
  }
  std::string text;
  for (std::size_t i = 0; i < n; ++i) text += Row(&matrix[i * n], n);
  return text + Row(partition.frequencies.data(), n);
}

}  // namespace

void printAAmatrix(const treeInstance& tr, double improvement) {
  if (!AAisGTR(tr) && !AAisUnlinkedGTR(tr)) return;
  for (const partitionInfo& partition : tr.partitionData) {
    if (partition.dataType != AA_DATA) continue;
    // The folder is simply put in front, so it has to end with a separator.
    const std::string path = runFiles.workdir + "Tarpan_proteinGTRmodel." + runFiles.run_id +
                             "_Partition_" + partition.partitionName;
    WriteWhole(path, MatrixText(tr, partition));
    printBothOpen(
        "\nPrinted %s AA GTR matrix that achieved an overall improvement of %f log likelihood "
        "units for partition %s to file %s\n\n",
        partition.protModels == GTR ? "linked" : "unlinked", improvement,
        partition.partitionName.c_str(), path.c_str());
  }
}

void CheckProteinGtrNames(const treeInstance& tr) {
  const bool isLinked = AAisGTR(tr);
  if (!isLinked && !AAisUnlinkedGTR(tr)) return;
  std::set<std::string> names;
  for (const partitionInfo& partition : tr.partitionData) {
    // The insertion both looks the name up and records it. The type is tested first, so that the
    // name of a DNA partition doesn't count.
    if (partition.dataType != AA_DATA || names.insert(partition.partitionName).second) continue;
    if (isLinked) {
      printBothOpen(
          "\nWARNING: several protein partitions have the name %s. The file of their matrix will "
          "hold the state frequencies of the last one.\n\n",
          partition.partitionName.c_str());
      continue;
    }
    Refuse(
        "Several protein partitions have the name %s, but each writes its own matrix to a file of "
        "that name. Please rename them.\n",
        partition.partitionName.c_str());
  }
}

}  // namespace tarpan
