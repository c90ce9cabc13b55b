/*
 * Checks base calling from end to end on simulated traces whose true sequence is known. A test
 * makes a trace from a sequence and a Simulation, often damages or reverses it, runs baseCall and
 * compares the called letters with the sequence. Locations, qualities and probabilities are
 * checked on top of that where a test is about them. Seeds are fixed, so a failure can be
 * repeated. The last test leaves baseCall aside and checks the search for slope changes alone.
 */
#include "marram/calling/base_calling.hpp"

#include <numeric>

#include <gmock/gmock.h>

#include "marram/calling/peak_calls.hpp"
#include "marram/loading/trace_preparation.hpp"
#include "marram/testing/simulated_trace.hpp"

namespace marram {
namespace {

using testing::ElementsAre;

std::string Sequence(const std::vector<MrmCall>& calls) {
  std::string sequence;
  for (const MrmCall& call : calls) sequence += call.base;
  return sequence;
}

std::vector<MrmCall> CallSequence(const std::string& sequence, const Simulation& simulation) {
  Chromatogram chromatogram = SimulateTrace(sequence, simulation);
  return baseCall(chromatogram, false);
}

struct TraceCase {
  std::string name;
  Simulation simulation;
};
class BaseCallTest : public testing::TestWithParam<TraceCase> {};

TEST_P(BaseCallTest, GivesTheSequenceBack) {
  for (unsigned seed = 1; seed <= 5; ++seed) {
    const std::string sequence = "AAA" + RandomSequence(600, seed);
    Simulation simulation = GetParam().simulation;
    simulation.seed = seed;
    Chromatogram chromatogram = SimulateTrace(sequence, simulation);
    const auto calls = baseCall(chromatogram, false);
    // This has to stop the test on a mismatch: after one missing or extra call, the locations
    // below would be compared with those of other bases.
    ASSERT_EQ(Sequence(calls), sequence);
    for (std::size_t i = 0; i < calls.size(); ++i) {
      EXPECT_NEAR(calls[i].location, chromatogram.CALL[i].location, 3) << i;
    }
  }
}

// The cases override the leading fields of Simulation and leave the others at their defaults; the
// seed is replaced inside the test. The lambda makes the case name part of the test name, so names
// must be unique and consist of letters and digits.
INSTANTIATE_TEST_SUITE_P(Traces, BaseCallTest,
                         testing::Values(TraceCase{"Even", {}},
                                         TraceCase{"SilentStart", {12, 3.2, 200}},
                                         TraceCase{"Uneven", {12, 3.2, 12, 1000, 0.15, 0.04}},
                                         TraceCase{"Broad", {12, 4.5, 12, 1000, 0.1, 0.02}},
                                         TraceCase{"Narrow", {10, 2, 12, 1000, 0.15, 0.04}},
                                         TraceCase{"Close", {6, 1.6, 12, 1000, 0.1, 0.02}},
                                         TraceCase{"Saturated", {12, 3.2, 12, 60000, 0.15, 0.04}}),
                         [](const auto& test) { return test.param.name; });

TEST(BaseCallTest, RatesClearPeaksAboveMixedOnes) {
  const std::string sequence = RandomSequence(300, 7);
  Chromatogram chromatogram = SimulateTrace(sequence);
  const int location = chromatogram.CALL[150].location;
  const int base = static_cast<int>(std::string("ACGT").find(sequence[150]));
  for (int p = location - 6; p <= location + 6; ++p) {
    // The next trace, wrapping round from T to A, gains 70 % of this peak over 13 points. That is
    // enough to spoil the call, but the true base stays the larger one, so the sequence must not
    // change.
    chromatogram.trace[(base + 1) % kBaseCount][p] += chromatogram.trace[base][p] * 7 / 10;
  }
  const auto calls = baseCall(chromatogram, false);
  ASSERT_EQ(Sequence(calls), sequence);
  EXPECT_LT(calls[150].quality, 0.5F * calls[100].quality);
  EXPECT_GT(calls[150].probability[base], calls[150].probability[(base + 1) % kBaseCount]);
  EXPECT_GT(calls[100].probability[static_cast<int>(std::string("ACGT").find(sequence[100]))],
            0.95F);
  EXPECT_NEAR(calls[100].localSpacing, 12, 0.01);
}

TEST(BaseCallTest, RemovesNoiseBetweenPeaks) {
  const std::string sequence = RandomSequence(200, 3);
  Chromatogram chromatogram = SimulateTrace(sequence, {12, 2});
  // Peaks are 12 points apart here, so 6 points on is half-way to the next one.
  const int between = chromatogram.CALL[100].location + 6;
  for (int k = 0; k < kBaseCount; ++k) {
    // Adds a small peak of 60, 90, 120, 90 and 60 to all four traces at once, so that no base
    // stands out in it.
    for (const int p : {-2, -1, 0, 1, 2})
      chromatogram.trace[k][between + p] += 120 - 30 * std::abs(p);
  }
  EXPECT_EQ(Sequence(baseCall(chromatogram, false)), sequence);
}

TEST(BaseCallTest, TakesNoiseInShortReadsForNoBases) {
  Simulation simulation{12, 3.2, 12, 1000, 0.3, 0.08, 200};
  std::size_t callCount = 0;
  // The seed in the simulation drives the loop, so both the sequence and the trace differ from
  // round to round.
  for (simulation.seed = 1; simulation.seed <= 10; ++simulation.seed) {
    callCount += CallSequence(RandomSequence(40, simulation.seed), simulation).size();
  }
  // Ten reads of 40 bases make 400 calls. Only their number is checked, within a tenth, because
  // single bases may well be misread at this noise.
  EXPECT_NEAR(static_cast<double>(callCount), 400, 40);
}

// Where the signal is lost, as many unknown bases stand as have room there.
TEST(BaseCallTest, FillsAGapWithUnknownBases) {
  const std::string sequence = RandomSequence(100, 5) + "GTCGT" + "AACC" + RandomSequence(100, 6);
  Chromatogram chromatogram = SimulateTrace(sequence);
  for (auto& trace : chromatogram.trace) {
    // Calls 100 to 104 are the GTCGT. With peaks 12 points apart, the cleared stretch is 4 * 12 +
    // 6 + 6 = 60 points long, which is room for exactly five bases.
    std::fill(trace.begin() + chromatogram.CALL[100].location - 6,
              trace.begin() + chromatogram.CALL[104].location + 6, 0);
  }
  std::string expected = sequence;
  expected.replace(100, 5, "NNNNN");
  const auto calls = baseCall(chromatogram, false);
  EXPECT_EQ(Sequence(calls), expected);
  EXPECT_TRUE(std::ranges::is_sorted(calls, {}, &MrmCall::location));
  // A call added to an empty stretch gets only a fraction of a neighbour's quality: the third one
  // gets a fifth.
  EXPECT_LT(calls[102].quality, calls[50].quality);
}

TEST(BaseCallTest, GivesTheSameBasesFromTheOtherEnd) {
  const Simulation withNoisyEnds{12, 3, 40, 1000, 0.2, 0.05, 5},
      close{6, 2, 12, 1000, 0.2, 0.05, 10};
  for (Simulation simulation : {withNoisyEnds, close}) {
    for (simulation.seed = 1; simulation.seed <= 3; ++simulation.seed) {
      Chromatogram chromatogram = SimulateTrace(RandomSequence(500, simulation.seed), simulation);
      const std::string forward = Sequence(baseCall(chromatogram, false));
      reverse_and_complement(chromatogram);
      std::string backward = Sequence(baseCall(chromatogram, false));
      std::ranges::reverse(backward);
      const std::string& letters = chromatogram.baseT;
      // In the order ACGT a base and its complement lie at mirrored places, 0 with 3 and 1 with 2,
      // so C at 1 becomes G at 2. N has no place among the letters and stays as it is.
      for (char& base : backward) base = base == 'N' ? 'N' : letters[3 - letters.find(base)];
      EXPECT_EQ(backward, forward) << simulation.spacing << ' ' << simulation.seed;
    }
  }
}

TEST(BaseCallTest, GivesEachCallTheProbabilitiesOfItsBase) {
  int placedCount = 0;
  for (unsigned seed = 1; seed <= 10; ++seed) {
    Chromatogram chromatogram =
        SimulateTrace(RandomSequence(300, seed), {12, 4.5, 12, 1000, 0.4, 0.12, 40, seed});
    for (const MrmCall& call : baseCall(chromatogram, false)) {
      const auto& shares = call.probability;
      EXPECT_NEAR(std::accumulate(shares.begin(), shares.end(), 0.0), 1, 1e-5);
      const auto base = chromatogram.baseT.find(call.base);
      // An N is not found among the letters, so only its sum is checked.
      if (base != std::string::npos) {
        EXPECT_EQ(shares[base], std::ranges::max(shares));
      }
      if (call.placed) ++placedCount;
    }
  }
  // Makes sure that the traces were uneven enough for calls to be placed; otherwise the checks
  // above would say nothing about those.
  EXPECT_GT(placedCount, 10);
}

TEST(BaseCallTest, TakesTracesWithHardlyAnyPeaks) {
  EXPECT_TRUE(CallSequence("", {}).empty());
  testing::internal::CaptureStdout();
  for (const char* sequence : {"A", "AC", "ACG", "ACGT", "AAAA"}) {
    EXPECT_EQ(Sequence(CallSequence(sequence, {})), sequence);
  }
  testing::internal::GetCapturedStdout();
  // Traces of zeros have no peaks, and even a single point must give an empty result.
  for (const int points : {1, 2, 5, 100}) {
    Chromatogram flat;
    for (auto& trace : flat.trace) trace.assign(static_cast<std::size_t>(points), 0);
    EXPECT_TRUE(baseCall(flat, false).empty()) << points;
  }
}

TEST(FindSlopeChangesTest, EntersLevelStretchesAtTheirMiddle) {
  // Writes each change as its position, with ^ after a maximum, so that a whole list can be
  // compared as one string.
  const auto describe = [](const std::vector<float>& values) {
    std::string text;
    for (const SlopeChange& change : FindSlopeChanges(values)) {
      text += std::to_string(change.position) + (change.isMaximum ? "^ " : " ");
    }
    return text;
  };
  EXPECT_EQ(describe({0, 10, 20, 10, 0, 10}), "0 2^ 4 5 ");
  // The level stretch covers positions 2 to 5; its middle, 3.5, is rounded down to 3.
  EXPECT_EQ(describe({0, 10, 20, 20, 20, 20, 10, 0}), "0 3^ 7 ");
  EXPECT_EQ(describe({0, 10, 10, 10, 20, 10}), "0 1 4^ 5 ") << "a step is no maximum";
}

}  // namespace
}  // namespace marram
