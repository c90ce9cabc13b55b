/*
 * Tests the two steps that change a loaded chromatogram in place: cleaning and rounding the
 * traces, and turning a read into its reverse complement. Small hand-made traces of a few points
 * make each expected value easy to work out.
 */
#include "marram/loading/trace_preparation.hpp"

#include <gmock/gmock.h>

namespace marram {
namespace {

using testing::ElementsAre;

TEST(PreProcessTraceTest, RoundsFlatTopsOfSaturatedPeaks) {
  Chromatogram chromatogram;
  chromatogram.trace[0] = {0, 1000, 1000, 1000, 1000, 0, 0};     // wide enough
  chromatogram.trace[1] = {0, 1000, 1000, 1000, 0, 0, 0};        // not
  chromatogram.trace[2] = {0, 900, 900, 900, 900, 0, 0};         // not saturated
  // The plateau reaches the last point, so no fall follows it and no top is rounded.
  chromatogram.trace[3] = {0, 0, 1000, 1000, 1000, 1000, 1000};  // no end in sight
  const Traces before = chromatogram.trace;
  pre_process_trace(chromatogram);
  // The maximum is taken before the rounding, so it stays 1000 although the new top reaches 1225.
  EXPECT_EQ(chromatogram.maxPeakGlobal, 1000);
  // The width is 4 - 1 = 3, so the height is 1000 * 9 / 40 = 225 and the fall 225 / 4, cut to 56.
  // The center is (1 + 4) / 2 = 2, which puts the top left of the middle: 1225 - 56 = 1169 on both
  // sides of it and 1225 - 4 * 56 = 1001 at the end.
  EXPECT_THAT(chromatogram.trace[0], ElementsAre(0, 1169, 1225, 1169, 1001, 0, 0));
  for (const int k : {1, 2, 3}) EXPECT_EQ(chromatogram.trace[k], before[k]) << k;
}

TEST(PreProcessTraceTest, TakesNegativeValuesForTheBaseline) {
  Chromatogram chromatogram;
  // Each run above 32,767 touches a low value on at least one side, also at the two ends of the
  // trace, and so becomes 0.
  chromatogram.trace[0] = {65533, 65500, 2, -3, 65535, 300, 65534};
  // Both neighbours of the high run are 9000, which is not below 4096, so the run counts as signal
  // and is kept.
  chromatogram.trace[1] = {0, 9000, 32768, 60000, 40000, 9000, 0};  // a peak
  chromatogram.trace[2] = chromatogram.trace[3] = std::vector<int>(7, 65535);
  pre_process_trace(chromatogram);
  EXPECT_THAT(chromatogram.trace[0], ElementsAre(0, 0, 2, 0, 0, 300, 0));
  EXPECT_THAT(chromatogram.trace[1], ElementsAre(0, 9000, 32768, 60000, 40000, 9000, 0));
}

TEST(ReverseAndComplementTest, TurnsTracesAndCalls) {
  Chromatogram chromatogram;
  chromatogram.baseT = "CATG";
  // Gives the places of A, C, G and T in CATG. The swap of A with T and C with G therefore
  // exchanges traces 1 and 2 as well as 0 and 3.
  chromatogram.order = {1, 0, 3, 2};
  chromatogram.trace = {{{1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}}};
  // Location 7 lies beyond the three points. It is mirrored like the others, to 3 - 1 - 7 = -5,
  // and not clamped.
  chromatogram.CALL = {{0, 'A'}, {1, 'C'}, {7, '-'}};
  chromatogram.PHD_CALL.resize(1);
  chromatogram.PHD_CALL[0].base = 'G';
  reverse_and_complement(chromatogram);
  EXPECT_THAT(chromatogram.trace, ElementsAre(ElementsAre(0, 0, 4), ElementsAre(0, 0, 3),
                                              ElementsAre(0, 0, 2), ElementsAre(0, 0, 1)));
  EXPECT_EQ(calledSequence(chromatogram), "-GT");
  EXPECT_EQ(chromatogram.CALL[0].location, -5);
  EXPECT_EQ(chromatogram.CALL[2].location, 2);
  EXPECT_EQ(chromatogram.PHD_CALL[0].base, 'C');
  EXPECT_EQ(chromatogram.PHD_CALL[0].location, 2);
}

TEST(ReverseAndComplementTest, ComplementsAmbiguityCodes) {
  Chromatogram chromatogram;
  // The expected text is the reversed input with R and Y, K and M, B and V, D and H exchanged,
  // while S, W and N stay.
  for (const char base : std::string("RYKMBVDHSWN")) chromatogram.CALL.push_back({0, base});
  reverse_and_complement(chromatogram);
  EXPECT_EQ(calledSequence(chromatogram), "NWSDHBVKMRY");
}

}  // namespace
}  // namespace marram
