/*
 * Checks single-gene trees against a full tree whose branch lengths are set to imitate them. Both
 * trees come from the same settings, so a gene's score has to equal that of the full tree in which
 * the missing taxon carries no information. A second test covers the refusal of a gene with too
 * few taxa.
 */
#include "tarpan/likelihood/gene_trees.hpp"

#include <cmath>

#include <gmock/gmock.h>

#include "tarpan/base/run_end.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/testing/example_tree.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;

TEST(GeneTreesTest, ATaxonWithoutDataIsMissingFromTheGenesTree) {
  OneThread threads;
  ExampleSettings settings{.taxa = 9, .dataTypes = {DNA_DATA, DNA_DATA}, .multiBranch = true};
  settings.missingTaxon = 4;
  treeInstance full = MakeExampleTree(threads, settings);
  settings.multiGene = true;
  treeInstance genes = MakeExampleTree(threads, settings);

  testing::internal::CaptureStdout();
  makeMissingData(genes);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              AllOf(HasSubstr("Partition 0 has 1 missing taxa and 8 present taxa\n\n"),
                    HasSubstr("Partition 1 has 0 missing taxa and 9 present taxa\n\n"),
                    HasSubstr("gappyness in this alignment: 5.56%\n")));
  setupPointerMesh(genes);

  // In the gene's tree one branch takes the place of the two at the missing taxon.
  std::fill(full.storage.z.begin(), full.storage.z.end(), defaultz);
  const nodeptr above = full.nodep[settings.missingTaxon]->back;
  // Values multiply along a path, so two square roots give `defaultz` again. Only set 0 changes,
  // since partition 1 has data for the taxon and keeps both branches.
  for (const nodeptr p : {above->next, above->next->next}) {
    p->z[0] = p->back->z[0] = std::sqrt(defaultz);
  }
  const double score = evaluateGenericInitrav(full, full.start);
  EXPECT_NEAR(evaluateGenericInitrav(genes, genes.start), score, 1e-6);
  // The score can't depend on the branch where it is taken, so each node's record must give it,
  // also where the node is absent from gene 0.
  for (int node = 1; node < 2 * genes.mxtips - 1; ++node) {
    EXPECT_NEAR(evaluateGeneric(genes, genes.nodep[node]), score, 1e-6) << "node " << node;
  }
  const nodeptr start = genes.startVector[0];
  EXPECT_NEAR(evaluateGenericMulti(genes, start, 0), full.perPartitionLH[0], 1e-6);
}

TEST(GeneTreesTest, AGeneNeedsThreeTaxa) {
  OneThread threads;
  // One of three taxa lacks data in partition 0, which leaves two.
  treeInstance tr = MakeExampleTree(threads, {.taxa = 3,
                                              .dataTypes = {DNA_DATA, DNA_DATA},
                                              .multiBranch = true,
                                              .missingTaxon = 2,
                                              .multiGene = true});
  testing::internal::CaptureStdout();
  EXPECT_THROW(makeMissingData(tr), RunEnd);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("Partition 0 (p1) has data for"));
}

}  // namespace
}  // namespace tarpan
