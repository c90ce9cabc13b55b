/*
 * Checks the way of a gene out of the full tree and back, with three data types and a set of
 * lengths for each partition.
 */
#include "tarpan/optimise/single_genes.hpp"

#include <vector>

#include <gmock/gmock.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/models/gamma_categories.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/testing/example_tree.hpp"

namespace tarpan {
namespace {

TEST(SingleGenesTest, TakeTheirDataLengthsAndModelAndBringBackWhatIsFitted) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 7,
                                              .dataTypes = {DNA_DATA, GENERIC_32, BINARY_DATA},
                                              .patterns = 50,
                                              .multiBranch = true});
  evaluateGenericInitrav(tr, tr.start);
  const std::vector<double> before = tr.perPartitionLH;
  std::vector<double> taken, fitted;
  // The lists grow without a lock and are compared by place, so this relies on the single thread.
  FitEachGene(tr, [&](treeInstance& gene) {
    taken.push_back(gene.likelihood);
    // Changes the model as well as the lengths, so both must come back for the scores to agree.
    gene.partitionData[0].gammaRates = makeGammaCats(0.7);
    evaluateGenericInitrav(gene, gene.start);
    treeEvaluate(gene, 1.0);
    fitted.push_back(gene.likelihood);
  });
  EXPECT_THAT(taken, testing::Pointwise(testing::DoubleNear(1e-6), before));
  EXPECT_THAT(tr.perPartitionLH, testing::Pointwise(testing::DoubleNear(1e-6), fitted));
  EXPECT_NE(fitted, taken);
}

}  // namespace
}  // namespace tarpan
