/*
 * Checks the counting, the hash table and the order of the splits. The order is compared with
 * PlainOrder, which follows the same rules in the simplest way, with a real search tree and
 * recursion, so that a change in the order of equal counts is noticed.
 */
#include "kestrel/samples/split_table.hpp"

#include <random>

#include <gmock/gmock.h>

namespace kestrel {
namespace {

using testing::ElementsAre;

TEST(SplitTable, CountsByRun) {
  SplitTable table(2);
  const BitSet first = {6, 0};
  const BitSet second = {6, 1};
  // Nothing was added yet, so the table has no slots to search.
  EXPECT_EQ(table.Remove(first, 0), ERROR);
  EXPECT_EQ(table.Add(first, 0), 0);
  EXPECT_EQ(table.Add(second, 1), 1);
  EXPECT_EQ(table.Add(first, 1), 0);
  EXPECT_EQ(table.Add(first, 1), 0);
  EXPECT_THAT(table.Splits()[0].count, ElementsAre(1, 2));
  EXPECT_EQ(table.Splits()[0].totCount, 3);
  EXPECT_EQ(table.Splits()[1].partition, second);
  // The split is known, but from run 1 only.
  EXPECT_EQ(table.Remove(second, 0), ERROR);
  EXPECT_EQ(table.Remove(second, 1), NO_ERROR);
  EXPECT_EQ(table.Remove(second, 1), ERROR);
}

// The numbering as its rules put it: a search tree that the splits enter one by one, walked from
// the top, and a recursive quicksort.
class PlainOrder {
 public:
  explicit PlainOrder(const std::vector<SplitCount>& splits) : splits_(splits) {
    for (int i = 0; i < std::ssize(splits); ++i) Insert(root_, i);
    Walk(root_.get());
    // Needs at least one split, for it reads the middle element at once. The empty case is tested
    // without this class.
    Sort(0, static_cast<int>(order.size()) - 1);
  }
  std::vector<int> order;

 private:
  struct Node {
    int number;
    std::unique_ptr<Node> left, right;
  };

  void Insert(std::unique_ptr<Node>& node, int number) {
    if (node == nullptr) {
      node = std::make_unique<Node>(Node{number, nullptr, nullptr});
      return;
    }
    const BitSet& a = splits_[number].partition;
    const BitSet& b = splits_[node->number].partition;
    // The loop ends because the table holds no split twice.
    int word = 0;
    while (a[word] == b[word]) ++word;
    // A word with its highest bit set is negative here and so less than the others.
    const bool isGreater = static_cast<int>(a[word]) > static_cast<int>(b[word]);
    Insert(isGreater ? node->left : node->right, number);
  }

  void Walk(const Node* node) {
    if (node == nullptr) return;
    order.push_back(node->number);
    Walk(node->left.get());
    Walk(node->right.get());
  }

  int Count(int i) const { return splits_[order[i]].totCount; }

  void Sort(int first, int last) {
    const int pivot = Count((first + last) / 2);
    int i = first;
    int j = last;
    do {
      while (Count(i) > pivot && i < last) ++i;
      while (Count(j) < pivot && j > first) --j;
      if (i <= j) std::swap(order[i++], order[j--]);
    } while (i <= j);
    if (first < j) Sort(first, j);
    if (i < last) Sort(i, last);
  }

  const std::vector<SplitCount>& splits_;
  std::unique_ptr<Node> root_;
};

TEST(SplitTable, NumbersEquallyFrequentSplitsAsEver) {
  std::mt19937 random(1);
  SplitTable table(1);
  // Two words of 16 values each make at most 256 splits for 3000 trees, so many counts are equal
  // and the starting order matters. From 8 upwards the shift by 28 sets the sign bit.
  std::uniform_int_distribution<BitsLong> draw(0, 15);  // up to the highest bits
  for (int i = 0; i < 3000; ++i) table.Add(BitSet{draw(random) << 28, draw(random) << 28}, 0);
  EXPECT_EQ(SortPartCtr(table.Splits()), PlainOrder(table.Splits()).order);
  EXPECT_TRUE(SortPartCtr({}).empty());
}

TEST(SplitTable, FindsEverySplitAfterGrowingAndDropping) {
  SplitTable table(1);
  constexpr int kSplits = 1000;
  // The splits differ in bits 20 to 29 only, so they would all fall into one slot if the hash
  // didn't bring high bits down.
  for (int i = 0; i < kSplits; ++i) EXPECT_EQ(table.Add(BitSet{BitsLong(i) << 20}, 0), i);
  for (int i = 0; i < kSplits; i += 2) {
    EXPECT_EQ(table.Remove(BitSet{BitsLong(i) << 20}, 0), NO_ERROR);
  }
  table.DropEmpty();
  ASSERT_EQ(table.Splits().size(), kSplits / 2);
  for (int i = 0; i < kSplits / 2; ++i) {
    // The odd splits have moved up: 1 is now number 0, 3 is number 1. Getting these numbers also
    // shows that none was entered a second time.
    EXPECT_EQ(table.Add(BitSet{BitsLong(2 * i + 1) << 20}, 0), i);
  }
  // Split 0 was dropped, so it counts as new and gets the number behind the 500 others.
  EXPECT_EQ(table.Add(BitSet{0}, 0), kSplits / 2);
}

}  // namespace
}  // namespace kestrel
