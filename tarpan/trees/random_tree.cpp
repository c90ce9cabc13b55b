/*
 * Builds a random tree by adding shuffled taxa one at a time: the first three meet at one inner
 * node, and each later one goes into a branch drawn from those already there. The order comes from
 * `parsimonySeed`, the branches from std::rand, so repeating a tree takes the same state of both.
 */
#include "tarpan/trees/random_tree.hpp"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <utility>

#include "tarpan/base/random.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {

std::vector<int> makePermutation(int n, treeInstance& tr, const analysisDef& adef) {
  checkSeed(adef);
  std::vector<int> permutation(n + 1);
  std::iota(permutation.begin(), permutation.end(), 0);
  for (int i = 1; i <= n; ++i) {
    // Picks from the places i to n: with n = 5 and i = 2, k is 0 to 3.
    const int k = static_cast<int>((n + 1 - i) * randum(tr.parsimonySeed));
    std::swap(permutation[i], permutation[i + k]);
  }
  return permutation;
}

int randomInt(int n) { return std::rand() % n; }

nodeptr buildNewTip(treeInstance& tr, nodeptr tip) {
  const nodeptr q = tr.nodep[tr.nextnode++];
  hookupDefault(tip, q, tr.numBranches);
  q->next->back = q->next->next->back = nullptr;
  return q;
}

void insertRandom(const treeInstance& tr, nodeptr p, nodeptr q) {
  // Taken first, because the next line gives q a new neighbour.
  const nodeptr r = q->back;
  hookupDefault(p->next, q, tr.numBranches);
  hookupDefault(p->next->next, r, tr.numBranches);
}

void makeRandomTree(treeInstance& tr, const analysisDef& adef) {
  const std::vector<int> taxa = makePermutation(tr.mxtips, tr, adef);
  tr.nextnode = tr.mxtips + 1;
  tr.start = tr.nodep[std::min({taxa[1], taxa[2], taxa[3]})];
  hookupDefault(tr.nodep[taxa[1]], tr.nodep[taxa[2]], tr.numBranches);
  insertRandom(tr, buildNewTip(tr, tr.nodep[taxa[3]]), tr.nodep[taxa[1]]);

  for (tr.ntips = 3; tr.ntips < tr.mxtips;) {
    const nodeptr p = buildNewTip(tr, tr.nodep[taxa[++tr.ntips]]);
    const std::vector<nodeptr> branches = markBranches(tr.start->back, tr.mxtips);
    insertRandom(tr, p, branches[randomInt(static_cast<int>(branches.size()))]);
  }
}

}  // namespace tarpan
