#include "tarpan/analyses/distances.hpp"

#include <string>
#include <vector>

#include "common/format.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/likelihood/newton.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/branch_lengths.hpp"

namespace tarpan {
namespace {

bool HaveCommonData(const treeInstance& tr, int first, int second) {
  const std::vector<std::uint8_t>& codes = tr.cdta.tipPatterns[first];
  const std::vector<std::uint8_t>& others = tr.cdta.tipPatterns[second];
  for (const partitionInfo& partition : tr.partitionData) {
    const int undetermined = getUndetermined(partition.dataType);
    for (int i = partition.lower; i < partition.upper; ++i) {
      if (codes[i] != undetermined && others[i] != undetermined) return true;
    }
  }
  return false;
}

double Distance(treeInstance& tr, int first, int second) {
  constexpr int kMostSteps = 10;
  const std::vector<double> start(tr.numBranches, defaultz);
  return getBranch(tr, makenewzGenericDistance(tr, kMostSteps, start, first, second));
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
      if (!HaveCommonData(tr, i, j)) {
        printBothOpen("Warning: %s and %s have no data in common, their distance means nothing\n",
                      first, second);
      }
      lines += common::Format("%s %s \t %f\n", first, second, Distance(tr, i, j));
    }
    AppendResult(path, lines);
  }
  printBothOpen("\nTime for pair-wise ML distance computation of %ld distances: %f seconds\n",
                tr.mxtips * (tr.mxtips - 1L) / 2, gettime() - startTime);
  printBothOpen("\nDistances written to file: %s\n", path.c_str());
}

}  // namespace tarpan
