/*
 * Joins node records into branches and moves the flags that say which record of an inner node's
 * ring its vector faces. Both ends of a branch hold their own copy of its values, so a change must
 * reach both.
 */
#include "tarpan/records/node_links.hpp"

#include <algorithm>
#include <cassert>

namespace tarpan {

void hookup(nodeptr p, nodeptr q, std::span<const double> z) {
  p->back = q;
  q->back = p;
  std::copy(z.begin(), z.end(), p->z);
  std::copy(z.begin(), z.end(), q->z);
}

void hookupDefault(nodeptr p, nodeptr q, int numBranches) {
  p->back = q;
  q->back = p;
  std::fill_n(p->z, numBranches, defaultz);
  std::fill_n(q->z, numBranches, defaultz);
}

void getxnode(nodeptr p) {
  // Some record of the ring must hold the flag already; afterwards p alone does.
  assert(p->x || p->next->x || p->next->next->x);
  p->next->x = p->next->next->x = false;
  p->x = true;
}

void getxsnode(nodeptr p, int model) {
  assert(p->next->next->next == p);
  assert(p->xs[model] + p->next->xs[model] + p->next->next->xs[model] == 1);
  p->next->xs[model] = p->next->next->xs[model] = 0;
  p->xs[model] = 1;
}

}  // namespace tarpan
