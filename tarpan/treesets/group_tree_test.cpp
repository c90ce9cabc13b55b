/*
 * Checks the tree of groups against plain set arithmetic. Random groups are offered to a tree one
 * by one, and the list of those accepted so far predicts whether the next one fits. At the end the
 * parent of each group is compared with the smallest accepted group that contains it.
 */
#include "tarpan/treesets/group_tree.hpp"

#include <algorithm>
#include <random>
#include <set>

#include <gmock/gmock.h>

namespace tarpan {
namespace {

using Group = std::set<int>;

bool IsSubset(const Group& a, const Group& b) { return std::ranges::includes(b, a); }

bool Contradict(const Group& a, const Group& b) {
  Group both;
  std::ranges::set_intersection(a, b, std::inserter(both, both.end()));
  return !both.empty() && !IsSubset(a, b) && !IsSubset(b, a);
}

TEST(GroupTreeTest, TakesExactlyWhatFits) {
  constexpr int kTaxa = 9;
  std::mt19937 random(1);
  for (int repeat = 0; repeat < 200; ++repeat) {
    GroupTree tree(kTaxa);
    std::vector<Group> groups;
    std::set<Group> seen;
    for (int i = 0; i < 60; ++i) {
      Group group;
      // Sizes run from 2 to 7 and taxa from 2 to 9, so no group is a single taxon or all that the
      // top holds.
      const auto size = 2 + random() % (kTaxa - 3);
      while (group.size() < size) group.insert(static_cast<int>(2 + random() % (kTaxa - 1)));
      if (!seen.insert(group).second) continue;
      const bool fits = std::ranges::none_of(
          groups, [&](const Group& other) { return Contradict(group, other); });
      ASSERT_EQ(tree.Add(std::vector<int>(group.begin(), group.end())), fits);
      if (fits) groups.push_back(group);
    }
    // Each group lies in the smallest one around it.
    for (std::size_t i = 0; i < groups.size(); ++i) {
      // 0 is the top, right when no other group is around this one. Group k is node k + 10, after
      // the top and the 9 taxa.
      int smallest = 0;
      for (std::size_t k = 0; k < groups.size(); ++k) {
        if (i == k || !IsSubset(groups[i], groups[k])) continue;
        if (smallest == 0 || groups[k].size() < groups[smallest - kTaxa - 1].size()) {
          smallest = static_cast<int>(k) + kTaxa + 1;
        }
      }
      EXPECT_EQ(tree.Parents()[i + kTaxa + 1], smallest);
    }
  }
}

}  // namespace
}  // namespace tarpan
