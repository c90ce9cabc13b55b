/*
 * Writes the best tree of a run to the "bestTree" result path and reports where it went. Both
 * functions build the path from the same name, and the report doesn't check that the file exists,
 * so writing comes first.
 */
#include "tarpan/run/best_tree.hpp"

#include <string>

#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/newick_writer.hpp"

namespace tarpan {

void WriteBestTree(const treeInstance& tr, const analysisDef& adef) {
  const std::string path = ResultPath("bestTree");
  WriteWhole(path,
             Tree2String(tr, tr.start->back,
                         {.withLengths = true, .finalOutput = true, .perGene = ALL_BRANCH_SETS}));
  if (adef.perGeneBranchLengths) printTreePerGene(tr, adef, path, false);
}

void ReportBestTree(const treeInstance& tr, const analysisDef& adef) {
  const std::string path = ResultPath("bestTree");
  printBothOpen("Best-scoring ML tree written to: %s\n\n", path.c_str());
  // A single partition has nothing separate to announce. With three, the message runs from
  // PARTITION.0 to PARTITION.2.
  if (!adef.perGeneBranchLengths || tr.NumberOfModels() == 1) return;
  printBothOpen(
      "Per-Partition branch lengths of best-scoring ML tree written to %s.PARTITION.0 to  "
      "%s.PARTITION.%d\n\n",
      path.c_str(), path.c_str(), tr.NumberOfModels() - 1);
}

}  // namespace tarpan
