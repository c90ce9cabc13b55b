/*
 * Checks sampled unrooted and clock trees of four taxa against the posterior for the same
 * sequences, under one substitution rate and equal state frequencies. A test sets the model by
 * commands, lists the moves that share one chain and lets the bench compare the result. A mismatch
 * therefore tells that some move is wrong, but not which.
 */
#include <gtest/gtest.h>

#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/moves/clock_nodes.hpp"
#include "kestrel/moves/clock_spr.hpp"
#include "kestrel/moves/clock_topology.hpp"
#include "kestrel/moves/nearest_neighbours.hpp"
#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"

namespace kestrel {
namespace {

const std::vector<std::string> kSequences = {"AACGTA", "AACGTC", "CACGTC", "CACGTA"};

// Chains with data, on trees so small that the posterior can be integrated.
class PosteriorTest : public KestrelTest {
 protected:
  // The text in priors lands right behind the last word of the prset command, so it has to start
  // with a space.
  void SetUpJukesCantor(const std::string& priors) {
    std::vector<std::string> rows;
    for (const std::string& sequence : kSequences) {
      // The number is taken before the row is added: the taxa are t0 to t3.
      rows.push_back("t" + std::to_string(rows.size()) + " " + sequence);
    }
    ASSERT_EQ(Execute(DataBlock(rows)), NO_ERROR);
    ASSERT_EQ(Execute("lset nst=1;\nprset statefreqpr=fixed(equal)" + priors + ";"), NO_ERROR);
  }
};

TEST_F(PosteriorTest, UnrootedTreesFollowTheData) {
  SetUpJukesCantor("");
  MoveBench bench;
  bench.Use(Move_NNI, PARAM_TOPOLOGY);
  bench.Use(Move_Local, PARAM_TOPOLOGY, {2.0});
  bench.Use(Move_BrLen, PARAM_BRLENS, {4.0});
  bench.ExpectPosterior(kSequences);
  bench.Run();
}

TEST_F(PosteriorTest, ClockTreesFollowTheData) {
  SetUpJukesCantor(" brlenspr=clock:uniform");
  MoveBench bench;
  bench.Use(Move_TreeStretch, PARAM_BRLENS, {2.0});
  bench.Use(Move_NodeSliderClock, PARAM_BRLENS, {2.0});
  for (const MoveFunction function :
       {Move_NNIClock, Move_ExtSPRClock, Move_ExtSSClock, Move_ParsSPRClock, Move_LocalClock}) {
    bench.Use(function, PARAM_TOPOLOGY);
  }
  bench.Use(Move_SPRClock, PARAM_TOPOLOGY, {10.0, 2.0});
  bench.ExpectPosterior(kSequences);
  bench.Run();
}

}  // namespace
}  // namespace kestrel
