/*
 * Checks that distances measured along a known tree lead back to that tree. The fixture draws a
 * random tree and fills the matrix with path lengths between its tips; one test rebuilds topology
 * and lengths, the other only the lengths. Edges may be numbered differently in the result, so
 * they are matched by the tips they split off.
 */
#include "sorrel/search/bionj.hpp"

#include <map>
#include <string>

#include <gtest/gtest.h>

#include "sorrel/base/random.hpp"
#include "sorrel/trees/bipartitions.hpp"
#include "sorrel/trees/random_topology.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

// `distance` is the path from the starting tip to `d`. The walk never turns back to `a`, so the
// starting tip's own entry is not written.
void AddDistances(const Phylo_Node* a, const Phylo_Node* d, double distance,
                  std::vector<double>& row) {
  if (d->is_tip) {
    row[d->num] = distance;
    return;
  }
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] != a) AddDistances(d, d->v[slot], distance + d->b[slot]->len, row);
  }
}

class BionjTest : public testing::TestWithParam<int> {
 protected:
  // A random tree and the distances between its tips.
  void SetUp() override {
    SeedRandom(GetParam());
    tree = Make_Tree(GetParam());
    for (Phylo_Node& node : tree->nodes) {
      node.name = std::to_string(node.num);
      node.nbr_len = {0.05 + Uni(), 0.05 + Uni(), 0.05 + Uni()};
    }
    Random_Tree(*tree);
    matrix = Make_Mat(GetParam());
    for (int i = 0; i < GetParam(); ++i) {
      const Phylo_Node& tip = tree->nodes[i];
      AddDistances(&tip, tip.v[0], tip.b[0]->len, matrix->dist[i]);
      matrix->dist[i][i] = 0.0;
    }
  }
  // Lengths by the tips that an edge splits off.
  std::map<TipSet, double> Lengths(const Phylo_Tree& of) const {
    std::vector<int> tips;
    for (int i = 0; i < GetParam(); ++i) tips.push_back(i);
    std::map<TipSet, double> lengths;
    const std::vector<TipSet> sets = Get_Bip(of, tips);
    for (const Phylo_Edge& edge : of.edges) lengths[sets[edge.num]] = edge.len;
    return lengths;
  }
  void ExpectOriginal(const Phylo_Tree& result) const {
    const std::map<TipSet, double> expected = Lengths(*tree);
    for (const auto& [tips, length] : Lengths(result)) {
      ASSERT_TRUE(expected.contains(tips));
      EXPECT_NEAR(length, expected.at(tips), 1e-9);
    }
  }
  std::unique_ptr<Phylo_Tree> tree;
  std::unique_ptr<Dist_Matrix> matrix;
};

TEST_P(BionjTest, FindsTheTreeOfItsOwnDistances) {
  const auto result = Make_Tree(GetParam());
  matrix->tree = result.get();
  Bionj(*matrix);
  ExpectOriginal(*result);
}

TEST_P(BionjTest, FindsTheLengthsOfATopology) {
  const auto result = Make_Tree(GetParam());
  Copy_Tree(*tree, *result);
  // Wrong lengths everywhere, so that the copied ones can't make the test pass.
  for (Phylo_Edge& edge : result->edges) edge.len = 1.0;
  matrix->tree = result.get();
  // Rows are then joined with equal weights. For exact path lengths the weight makes no
  // difference, as both rows give the same distance to the new node.
  matrix->method = false;
  Bionj_Br_Length(*matrix);
  ExpectOriginal(*result);
}
// With 3 tips there is no pair to join and only the final step runs; 4 tips need one join.
INSTANTIATE_TEST_SUITE_P(Tips, BionjTest, testing::Values(3, 4, 5, 30));

}  // namespace
}  // namespace sorrel
