/*
 * Checks the placement bias against a slow, plain calculation on a small tree. MeasureWindows
 * prunes one taxon, tries it on each branch that is left with the functions of the tree search,
 * and notes for each window how far the best branch lies from the old place. The test averages
 * these distances over the windows around a site and over the taxa, and compares them with the
 * file that computePlacementBias writes.
 */
#include "tarpan/placement/placement_bias.hpp"

#include <algorithm>
#include <sstream>

#include <gtest/gtest.h>

#include "common/testing/folder_test.hpp"
#include "tarpan/placement/testing/tree_insertion.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/search/spr_moves.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/threads/worker_threads.hpp"

namespace tarpan {
namespace {

// How deep the branch of `wanted` lies behind p, or -1.
int FindDepth(nodeptr p, nodeptr wanted) {
  if (p == wanted || p->back == wanted) return 0;
  if (p->next == p) return -1;
  // The branch lies behind one side at most. The other side gives -1, which the maximum drops.
  const int depth =
      std::max(FindDepth(p->next->back, wanted), FindDepth(p->next->next->back, wanted));
  return depth < 0 ? -1 : depth + 1;
}

// How far the best place of the taxon lies from its own, for each window.
std::vector<int> MeasureWindows(treeInstance& tr, int taxon, int window) {
  const nodeptr p = tr.nodep[taxon]->back;
  const nodeptr q = p->next->back, r = p->next->next->back;
  // These are copies, because joining q and r after the removal changes their lengths.
  const std::vector<double> zq(q->z, q->z + 1), zr(r->z, r->z + 1), zp(p->z, p->z + 1);
  removeNodeBIG(tr, p);
  --tr.ntips;
  tr.start = tr.nodep[taxon == 1 ? 2 : 1];
  const referenceTree reference = setupBranchMetaInfo(tr, false);
  std::vector<double> best(tr.cdta.endsite - window + 1, unlikely);
  std::vector<int> distances(best.size());
  for (const branchInfo& branch : reference.branchInfoArray) {
    // The branch that now joins q and r has distance 0, its neighbours 1. This must come before
    // the insertion, which cuts the branch open.
    const int distance = std::max(FindDepth(q, branch.oP), FindDepth(r, branch.oP));
    TreeInsertion insertion(tr, branch, p, taxon);
    insertion.Fit();
    evaluateGenericVector(tr, p);
    for (std::size_t k = 0; k < best.size(); ++k) {
      double sum = 0.0;
      for (std::size_t i = k; i < k + window; ++i)
        sum += tr.cdta.patternWeight[i] * tr.perSiteLL[i];
      if (sum <= best[k]) continue;
      best[k] = sum;
      distances[k] = distance;
    }
  }
  hookup(p->next, q, zq);
  hookup(p->next->next, r, zr);
  hookup(p, tr.nodep[taxon], zp);
  ++tr.ntips;
  tr.start = tr.nodep[1];
  evaluateGenericInitrav(tr, tr.start);
  return distances;
}

class PlacementBiasTest : public common::FolderTest {
 protected:
  // runFiles outlives the test, so a later one must not find this folder in it.
  ~PlacementBiasTest() override { runFiles = {}; }
};

TEST_F(PlacementBiasTest, IsTheMeanDistanceOfTheWindowsAroundASite) {
  constexpr int kSites = 30, kWindow = 8;
  runFiles.workdir = Folder() / "";
  runFiles.run_id = "r";
  WorkerThreads threads(3);
  treeInstance tr = MakeExampleTree(threads, {.taxa = 7, .patterns = kSites, .gaps = 0.0});
  tr.useFastScaling = false;
  tr.fracchange = 1.0;
  for (int i = 1; i <= kSites; ++i) tr.cdta.patternColumn.push_back(i);
  evaluateGenericInitrav(tr, tr.start);
  std::vector<double> expected(kSites);
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    const std::vector<int> distances = MeasureWindows(tr, taxon, kWindow);
    for (int site = 0; site < kSites; ++site) {
      int sum = 0, count = 0;
      for (int k = 0; k < static_cast<int>(distances.size()); ++k) {
        // Sites near the ends lie in fewer windows: of the 23 windows here, site 0 is in one and
        // site 10 in eight.
        if (site < k || site >= k + kWindow) continue;
        sum += distances[k];
        ++count;
      }
      expected[site] += static_cast<double>(sum) / count / tr.mxtips;
    }
  }
  // If all taxa went back to their own branches, every value would be 0 and the comparison would
  // show little.
  EXPECT_GT(*std::ranges::max_element(expected), 0.5);

  analysisDef adef;
  adef.slidingWindowSize = kWindow;
  computePlacementBias(tr, adef);
  std::istringstream file(Read("Tarpan_SiteSpecificPlacementBias.r"));
  for (int site = 0; site < kSites; ++site) {
    int number = -1;
    double bias = -1.0;
    file >> number >> bias;
    EXPECT_EQ(number, site);
    EXPECT_NEAR(bias, expected[site], 1e-5);
  }
}

}  // namespace
}  // namespace tarpan
