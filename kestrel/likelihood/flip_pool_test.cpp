/*
 * Checks that flips can be taken back and that the slots share one spare for each node.
 */
#include "kestrel/likelihood/flip_pool.hpp"

#include <gtest/gtest.h>

namespace kestrel {
namespace {

// Each buffer holds the slot and node it was made for: 12 is slot 1, node 2, and the spares are 20
// to 22.
FlipPool<int> Pool() {
  return FlipPool<int>(2, 3, [](int slot, int node) { return 10 * slot + node; });
}

TEST(FlipPool, UndoTakesBackWhatWasFlipped) {
  FlipPool<int> pool = Pool();
  pool.Flip(1, 2);
  EXPECT_EQ(pool.Current(1, 2), 22);
  EXPECT_EQ(pool.Previous(1, 2), 12);
  EXPECT_EQ(pool.Previous(1, 0), 10);
  pool.Flip(1, 2);  // computed a second time in the same try
  pool.Current(1, 2) = 99;
  pool.Undo();
  EXPECT_EQ(pool.Current(1, 2), 12);
  pool.Undo();  // nothing flipped since
  EXPECT_EQ(pool.Current(1, 2), 12);
}

TEST(FlipPool, ChainsShareTheSpares) {
  FlipPool<int> pool = Pool();
  pool.Flip(0, 1);
  pool.Accept();
  pool.Flip(1, 1);
  // Slot 0 kept 21, the first spare, and left its own 1 as the spare that slot 1 then took.
  EXPECT_EQ(pool.Current(0, 1), 21);
  EXPECT_EQ(pool.Current(1, 1), 1);
  pool.Undo();
  EXPECT_EQ(pool.Current(1, 1), 11);
  EXPECT_EQ(pool.Spare(1), 1);
}

}  // namespace
}  // namespace kestrel
