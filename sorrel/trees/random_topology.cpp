/*
 * Joins random pairs of unjoined nodes under new internal nodes until two remain, and links those.
 * Slots 1 and 2 of an internal node hold its pair, slot 0 its later partner. The edge walk from
 * tip 0 follows these links, so they must be complete first.
 */
#include "sorrel/trees/random_topology.hpp"

#include <numeric>
#include <vector>

#include "sorrel/base/console.hpp"
#include "sorrel/base/random.hpp"
#include "sorrel/trees/directions.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

int DrawAndRemove(std::vector<int>& numbers) {
  const int place = Rand_Int(0, static_cast<int>(numbers.size()) - 1);
  const int number = numbers[place];
  numbers.erase(numbers.begin() + place);
  return number;
}

}  // namespace

void Random_Tree(Phylo_Tree& tree) {
  Sorrel_Printf("\n. Randomising the tree...\n");
  Clean_Tree_Connections(tree);
  std::vector<int> unjoined(tree.n_taxa);
  std::iota(unjoined.begin(), unjoined.end(), 0);
  for (int i = tree.n_taxa; i < 2 * tree.n_taxa - 2; ++i) {
    LinkNodes(&tree.nodes[i], 1, &tree.nodes[DrawAndRemove(unjoined)], 0);
    LinkNodes(&tree.nodes[i], 2, &tree.nodes[DrawAndRemove(unjoined)], 0);
    unjoined.push_back(i);
  }
  // Each round takes two entries and adds one: with 4 tips the list goes from 4 to 3 to 2.
  LinkNodes(&tree.nodes[unjoined[0]], 0, &tree.nodes[unjoined[1]], 0);

  tree.next_edge_num = 0;
  Connect_Edges_To_Nodes_Recur(&tree.nodes[0], tree.nodes[0].v[0], tree);
  Fill_Dir_Table(tree);
  Update_Dirs(tree);
}

}  // namespace sorrel
