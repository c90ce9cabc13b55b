#include "tarpan/search/constraint_escape.hpp"

#include <cstdint>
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

// The data come from random trees that contradict the groups.
TEST(ConstraintEscapeTest, LeavesABetterTreeThatKeepsTheGroupsOrTheOneBefore) {
  OneThread threads;
  int escapes = 0;
  for (const unsigned seed : {2U, 3U}) {
    treeInstance tr = MakeExampleTree(threads, {.taxa = 9, .patterns = 60, .seed = seed});
    std::string text = "((t1,t5,t9),(t2,(t7,t3)),t4,t6,t8);";
    std::mt19937 random(seed);
    treeReadLenMULT(File(fmemopen(text.data(), text.size(), "r")).get(), tr, random);
    analysisDef adef;
    modOpt(tr, adef, true, false, kCoarseFit);
    SweepSeries sweeps(tr, adef, 20);
    while (sweeps.Run(1, adef.bestRearrangement)) {
    }
    sweeps.TakeBest();
    bestTreeList best(1);
    saveBestTree(best, tr);
    const double before = tr.likelihood;
    const std::uint64_t topology = HashOfTopology(tr);
    EscapeMemory memory;
    const bool isBetter = EscapeConstraint(tr, adef, best, memory);
    escapes += isBetter;
    EXPECT_GE(tr.likelihood, before);
    EXPECT_EQ(HashOfTopology(tr) != topology, isBetter);
    EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), best.entries.front().tree.likelihood, 1e-6);
    EXPECT_TRUE(KeepsGroups(tr, {1, 2, 3, 4, 5, 6, 7, 8, 9}, {{1, 5, 9}, {2, 3, 7}, {3, 7}}));
  }
  EXPECT_EQ(escapes, 1);
}

}  // namespace
}  // namespace tarpan
