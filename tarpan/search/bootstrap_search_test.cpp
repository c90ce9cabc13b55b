/*
 * The same tests run for each of the three searches, always from a random tree on generated data.
 * One asks whether the search gets back to the tree that the data came from, the other whether the
 * number of threads leaves the result untouched. Fixed seeds make every run repeatable.
 */
#include "tarpan/search/bootstrap_search.hpp"

#include <functional>
#include <string>
#include <utility>

#include <gtest/gtest.h>

#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/optimise/smoothing.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/trees/taxa_hash.hpp"

namespace tarpan {
namespace {

struct SearchCase {
  std::string name;
  std::function<void(treeInstance& tr, const analysisDef& adef)> search;
};
class BootstrapSearchTest : public testing::TestWithParam<SearchCase> {};

TEST_P(BootstrapSearchTest, FindsTheTreeOfTheData) {
  OneThread threads;
  // Many patterns and no gaps make the signal so clear that even the short search can be expected
  // to find the tree.
  treeInstance tr = MakeExampleTree(threads, {.taxa = 10, .patterns = 1000, .gaps = 0.0});
  const std::uint64_t truth = HashOfTopology(tr);
  std::mt19937 random(7);
  LinkRandomTree(tr, random);
  // If the random tree were the right one already, the test would show nothing.
  ASSERT_NE(HashOfTopology(tr), truth);
  // The searches start from a likelihood that is up to date.
  evaluateGenericInitrav(tr, tr.start);
  treeEvaluate(tr, 1.0);
  analysisDef adef;
  adef.rapidBootstrapSeed = 1;  // no log file
  GetParam().search(tr, adef);
  EXPECT_EQ(HashOfTopology(tr), truth);
  const double likelihood = tr.likelihood;
  // All vectors are computed anew here, so a likelihood that the search had left out of step with
  // its tree would show.
  EXPECT_NEAR(evaluateGenericInitrav(tr, tr.start), likelihood, 1e-6);
}

// A few threads, in turn. Another one joins whenever it may, until all leave again.
class ChangingThreads : public OneThread {
 public:
  int Threads() const override { return threads_; }
  // The parts of a job run one after the other on the calling thread, so the work is divided as
  // for several threads but without their timing.
  void Run(const Job& job) override {
    for (int thread = 0; thread < threads_; ++thread) job(thread);
  }
  bool TakeInThreads() override {
    // The number goes 2, 3, 4 and then back to 1, so the division of the work changes in the
    // middle of a search.
    threads_ = threads_ % 4 + 1;
    return true;
  }

 private:
  int threads_ = 1;
};

TEST_P(BootstrapSearchTest, GivesTheSameDigitsWhenThreadsJoin) {
  // Each call builds its tree and its random numbers afresh from the same seeds, so the runner is
  // all that differs. The likelihoods are then compared exactly, without a tolerance.
  const auto search = [](JobRunner& threads) {
    treeInstance tr = MakeExampleTree(threads, {.taxa = 14, .patterns = 100});
    std::mt19937 random(7);
    LinkRandomTree(tr, random);
    evaluateGenericInitrav(tr, tr.start);
    analysisDef adef;
    adef.rapidBootstrapSeed = 1;  // no log file
    GetParam().search(tr, adef);
    return std::pair(tr.likelihood, HashOfTopology(tr));
  };
  OneThread one;
  ChangingThreads several;
  EXPECT_EQ(search(several), search(one));
}

INSTANTIATE_TEST_SUITE_P(Searches, BootstrapSearchTest,
                         testing::Values(SearchCase{"OfAReplicate",
                                                    [](treeInstance& tr, const analysisDef& adef) {
                                                      // The search draws its distance from this seed and
                                                      // advances it, so each call needs a fresh one with
                                                      // the same value.
                                                      std::int64_t seed = 12345;
                                                      computeBOOTRAPID(tr, adef, seed);
                                                    }},
                                         SearchCase{"Fast", optimizeRAPID},
                                         SearchCase{"Thorough", thoroughOptimization}),
                         [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan
