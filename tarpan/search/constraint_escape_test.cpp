/*
 * Checks on small examples that a search stuck under a grouping gets away from its dead end. Each
 * test reads a tree with open nodes, sweeps until nothing better turns up, and lets the escape go
 * on from there. The first compares the result with the best of all trees that keep the groups.
 * The second holds the returned flag against the likelihood, topology and groups of the tree that
 * is left.
 */
#include "tarpan/search/constraint_escape.hpp"

#include <algorithm>
#include <array>
#include <cstdint>
#include <random>
#include <string>

#include <gtest/gtest.h>

#include "tarpan/base/files.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/search/sweep_series.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/trees/grouping_reader.hpp"
#include "tarpan/trees/taxa_hash.hpp"
#include "tarpan/trees/testing/test_tree.hpp"

namespace tarpan {
namespace {

void ReadTree(std::string text, treeInstance& tr, unsigned seed = 1) {
  std::mt19937 random(seed);
  // The stream reads from the buffer of `text` itself, so this is a copy of the caller's string,
  // and it outlives the stream.
  treeReadLenMULT(File(fmemopen(text.data(), text.size(), "r")).get(), tr, random);
}

// Where series of better and better trees end.
void SweepToDeadEnd(treeInstance& tr) {
  const analysisDef adef;
  modOpt(tr, adef, true, false, kCoarseFit);
  SweepSeries sweeps(tr, adef, 20);
  while (sweeps.Run(1, adef.bestRearrangement)) {
  }
  sweeps.TakeBest();
}

// Under the model that suits this tree.
double Fit(treeInstance& tr, bool resetModel) {
  constexpr double kFineFit = 0.1;
  modOpt(tr, analysisDef(), resetModel, false, kFineFit);
  return tr.likelihood;
}

// Between five nodes there are 15 trees.
TEST(ConstraintEscapeTest, FindsTheBestOfAllTreesThatKeepTheGroups) {
  OneThread threads;
  treeInstance tr = MakeExampleTree(threads, {.taxa = 8, .patterns = 30, .seed = 15});
  const std::array<std::string, 5> parts = {"(t1,t5)", "(t2,(t7,t3))", "t4", "t6", "t8"};
  double best = unlikely;
  for (int middle = 0; middle < 5; ++middle) {
    for (int partner = 1; partner < 4; ++partner) {
      // Counts on from the part after the middle one and so never gives the middle: with middle 3,
      // the indices 0 to 3 give parts 4, 0, 1 and 2.
      const auto other = [&](int i) { return parts[(middle + 1 + i) % 5]; };
      const int third = partner == 1 ? 2 : 1, fourth = partner == 3 ? 2 : 3;
      ReadTree("((" + other(0) + "," + other(partner) + ")," + parts[middle] + ",(" + other(third) +
                   "," + other(fourth) + "));",
               tr);
      // The model starts afresh for each tree, so that no score depends on the trees before it.
      best = std::max(best, Fit(tr, true));
    }
  }
  ReadTree("((t1,t5),(t2,(t7,t3)),t4,t6,t8);", tr);
  SweepToDeadEnd(tr);
  EscapeConstraint(tr, analysisDef());
  EXPECT_GT(Fit(tr, false), best - 0.1);
}

// The data come from random trees that contradict the groups.
TEST(ConstraintEscapeTest, LeavesABetterTreeThatKeepsTheGroupsOrTheOneBefore) {
  OneThread threads;
  int escapes = 0;
  for (const unsigned seed : {2U, 3U}) {
    treeInstance tr = MakeExampleTree(threads, {.taxa = 9, .patterns = 60, .seed = seed});
    ReadTree("((t1,t5,t9),(t2,(t7,t3)),t4,t6,t8);", tr, seed);
    SweepToDeadEnd(tr);
    bestTreeList best(1);
    saveBestTree(best, tr);
    const double before = tr.likelihood;
    const std::uint64_t topology = HashOfTopology(tr);
    EscapeMemory memory;
    const bool isBetter = EscapeConstraint(tr, analysisDef(), best, memory);
    escapes += isBetter;
    EXPECT_GE(tr.likelihood, before);
    EXPECT_EQ(HashOfTopology(tr) != topology, isBetter);
    EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), best.entries.front().tree.likelihood, 1e-6);
    EXPECT_TRUE(KeepsGroups(tr, {1, 2, 3, 4, 5, 6, 7, 8, 9}, {{1, 5, 9}, {2, 3, 7}, {3, 7}}));
  }
  // One seed finds a way out and the other doesn't, so the checks above see both outcomes.
  EXPECT_EQ(escapes, 1);
}

}  // namespace
}  // namespace tarpan
