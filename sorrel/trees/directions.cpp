/*
 * Numbers the nodes in a walk from tip 0, so that those behind a slot form one unbroken range. The
 * table keeps each node's number and the first and last number behind its slots. In
 * "((ant,bee),cat,dog)" the slot from the inner pair to the other inner node has the range 2 to 4.
 */
#include "sorrel/trees/directions.hpp"

namespace sorrel {
namespace {

// Numbers the nodes behind `a`'s neighbour `d` in the order of a walk; the last number is returned.
int NumberNodes(const Phylo_Node* a, const Phylo_Node* d, int next, std::vector<int>& position,
                std::vector<std::array<int, 3>>& last) {
  position[d->num] = next;
  if (d->is_tip) return next;
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] == a) continue;
    next = NumberNodes(d, d->v[slot], next + 1, position, last);
    last[d->num][slot] = next;
  }
  return next;
}

}  // namespace

void Fill_Dir_Table(Phylo_Tree& tree) {
  DirTable& table = tree.dir_table;
  const std::size_t nodes = tree.nodes.size();
  std::vector<std::array<int, 3>> last(nodes, {-1, -1, -1});
  table.position_.assign(nodes, 0);
  table.behind_.assign(nodes, {});
  const Phylo_Node& tip = tree.nodes[0];
  NumberNodes(&tip, tip.v[0], 1, table.position_, last);
  for (const Phylo_Node& node : tree.nodes) {
    for (int slot = 0; slot < 3; ++slot) {
      // Slots that lead back towards tip 0, and those of the tips, have no range.
      if (last[node.num][slot] < 0) continue;
      table.behind_[node.num][slot] = {table.position_[node.v[slot]->num], last[node.num][slot]};
    }
  }
}

}  // namespace sorrel
