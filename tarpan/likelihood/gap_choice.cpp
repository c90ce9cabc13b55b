/*
 * Times eight full traversals with the standard kernels and eight with shared gap columns, and
 * keeps the second way only if it takes less than four fifths of the time. The flag is already set
 * during the second timing, so falling back means clearing it and rebuilding the vectors.
 */
#include "tarpan/likelihood/gap_choice.hpp"

#include "tarpan/base/console.hpp"
#include "tarpan/likelihood/evaluation.hpp"

namespace tarpan {
namespace {

// Seconds for some full evaluations.
double TimeEvaluations(treeInstance& tr) {
  const double start = gettime();
  for (int i = 0; i < 8; ++i) {
    ForgetVectors(tr);
    evaluateGenericInitrav(tr, tr.start);
  }
  return gettime() - start;
}

}  // namespace

void testGapped(treeInstance& tr) {
  if (tr.saveMemory || tr.estimatePerSiteAA || tr.rateHetModel != GAMMA ||
      tr.useGappedImplementation) {
    return;
  }
  printBothOpen("Testing which likelihood implementation to use\n");
  evaluateGenericInitrav(tr, tr.start);  // makes the vectors: that isn't to count
  const double standard = TimeEvaluations(tr);
  tr.useGappedImplementation = true;
  const double gapped = TimeEvaluations(tr);
  printBothOpen("Standard Implementation full tree traversal time: %f\n", standard);
  printBothOpen("Subtree Equality Vectors for gap columns full tree traversal time: %f\n", gapped);

  // With 1.00 s for the standard runs, 0.79 s keeps the shared columns and 0.85 s drops them.
  if (gapped < 0.8 * standard) {
    printBothOpen("... using SEV-based implementation\n\n");
    return;
  }
  tr.useGappedImplementation = false;
  evaluateGenericInitrav(tr, tr.start);  // the vectors lack the sites that were gaps
  printBothOpen("... using standard implementation\n\n");
}

}  // namespace tarpan
