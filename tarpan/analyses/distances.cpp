#include "tarpan/analyses/distances.hpp"

#include <array>
#include <string>
#include <vector>

#include "common/format.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/likelihood/newton.hpp"
#include "tarpan/models/invariant_sites.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/branch_lengths.hpp"

namespace tarpan {
namespace {

// The sets of branch lengths whose columns say anything about the distance.
PartitionSet FindCommonData(const treeInstance& tr, int first, int second) {
  const std::vector<std::uint8_t>& codes = tr.cdta.tipPatterns[first];
  const std::vector<std::uint8_t>& others = tr.cdta.tipPatterns[second];
  PartitionSet common;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const partitionInfo& partition = tr.partitionData[model];
    const int undetermined = getUndetermined(partition.dataType);
    for (int i = partition.lower; i < partition.upper; ++i) {
      if (codes[i] == undetermined || others[i] == undetermined) continue;
      common.set(tr.multiBranch ? model : 0);
      break;
    }
  }
  return common;
}

double Distance(treeInstance& tr, int first, int second, const PartitionSet& common) {
  constexpr int kMostSteps = 1000;
  const std::vector<double> start(tr.numBranches, defaultz);
  if (tr.rateHetModel == GAMMA_I) {
    // What other taxa have says nothing about the sites at which these two can differ.
    genericInvariant(tr, std::array{first, second});
    CopySiteValues(tr);
  }
  return getBranch(tr, makenewzGenericDistance(tr, kMostSteps, start, first, second), {common});
}

}  // namespace

void computeDistances(treeInstance& tr, const analysisDef& adef) {
  const std::string path = ResultPath("distances");
  modOpt(tr, adef, true, true, adef.likelihoodEpsilon);
  printBothOpen("\nLog Likelihood Score after parameter optimization: %f\n\n", tr.likelihood);
  printBothOpen("\nComputing pairwise ML-distances ...\n");

  const double startTime = gettime();
  for (int i = 1; i < tr.mxtips; ++i) {
    std::string lines;
    for (int j = i + 1; j <= tr.mxtips; ++j) {
      const char* const first = tr.taxonNames[i].c_str();
      const char* const second = tr.taxonNames[j].c_str();
      const PartitionSet common = FindCommonData(tr, i, j);
      if (common.none()) {
        printBothOpen("Warning: %s and %s have no data in common, their distance means nothing\n",
                      first, second);
      }
      lines += common::Format("%s %s \t %f\n", first, second, Distance(tr, i, j, common));
    }
    AppendResult(path, lines);
  }
  printBothOpen("\nTime for pair-wise ML distance computation of %ld distances: %f seconds\n",
                tr.mxtips * (tr.mxtips - 1L) / 2, gettime() - startTime);
  printBothOpen("\nDistances written to file: %s\n", path.c_str());
}

}  // namespace tarpan
