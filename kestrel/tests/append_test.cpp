/*
 * Tests that an analysis cut short can be continued from its checkpoint file. Each test starts a
 * run far too long to finish, stops it by a kill or a file size limit, reads from x.ckp the
 * generation reached, and starts a second run with append=yes that ends 1000 generations later.
 * The sample files must then look as if one run had written them, with no generation missing or
 * repeated.
 */
#include <sstream>

#include <gmock/gmock.h>

#include "common/format.hpp"
#include "common/testing/program_test.hpp"

namespace kestrel {
namespace {

using common::Format;
using testing::HasSubstr;

// Runs on a small alignment. All samples of an analysis are known by their generations.
class AppendTest : public common::ProgramTest {
 protected:
  // Must agree with the spacing of the samples in the files, so the analysis and the expected list
  // both take it from here.
  static constexpr int kSampleFreq = 20;

  void WriteAnalysis(const std::string& name, int numGen, const std::string& options = "") const {
    Write(name,
          "#NEXUS\nbegin data;\ndimensions ntax=5 nchar=12;\nformat datatype=dna;\nmatrix\n"
          "ape-1 ACGTACGTACGT\nbat ACGTACGAACGA\ncat ACCTACGAACGA\ndog ACCTACTAACTA\n"
          "eel TCCTACTAACTC\n;\nend;\nbegin kestrel;\nset autoclose=yes nowarn=yes;\n" +
              Format("mcmc filename=x nruns=2 nchains=2 samplefreq=%d checkfreq=100 "
                     "diagnfreq=100 ngen=%d %s;\nend;\n",
                     kSampleFreq, numGen, options.c_str()));
  }

  // The generations at the start of the lines, after the text.
  std::vector<int> Generations(const std::string& file, const std::string& before) const {
    std::vector<int> generations;
    std::istringstream lines(Read(file));
    for (std::string line; std::getline(lines, line);) {
      // With an empty `before` the whole line is the rest, and the digit test then drops headings
      // and blank lines.
      const std::string rest = line.starts_with(before) ? line.substr(before.size()) : "";
      if (!rest.empty() && std::isdigit(rest[0]) != 0) generations.push_back(std::stoi(rest));
    }
    return generations;
  }

  void ExpectSamplesUpTo(int lastGeneration) const {
    std::vector<int> all;
    // Generation 0 is sampled too: for a last generation of 1200 the list runs 0, 20, ..., 1200
    // and has 61 entries.
    for (int i = 0; i <= lastGeneration; i += kSampleFreq) all.push_back(i);
    for (const std::string run : {"x.run1", "x.run2"}) {
      EXPECT_EQ(Generations(run + ".p", ""), all);
      EXPECT_EQ(Generations(run + ".t", "   tree gen."), all);
      EXPECT_TRUE(Read(run + ".t").ends_with(";\nend;\n"));
    }
  }

  // The cold chain's ln likelihood in a sample of the first run.
  std::string SampledLnL(int generation) const {
    const std::string text = Read("x.run1.p");
    // The line break and the tab around the number keep 200 from matching within 1200 or 2000.
    const std::size_t start = text.find(Format("\n%d\t", generation));
    return Format("%.6f", std::stod(text.substr(text.find('\t', start))));
  }
};

TEST_F(AppendTest, AKilledRunGoesOnFromItsCheckpoint) {
  WriteAnalysis("long.nex", 1'000'000'000);
  // Waits for a checkpoint whose generation begins with 2 to 9. As checkpoints come every 100
  // generations, the one at 100 does not count. The kill -0 ends the wait if the program dies by
  // itself, and `wait` makes sure it is gone before the files are read.
  Write("kill.sh", PROGRAM_FOLDER
        "/ks long.nex >log &\n"
        "until grep -q 'generation: [2-9]' x.ckp || ! kill -0 $!; do sleep 0.01; done\n"
        "kill -9 $!; wait\n");
  Run({"sh", "kill.sh"});
  const std::string checkpoint = Read("x.ckp");
  // The 12 is the length of "generation: ", so the number starts right behind it.
  const int reached = std::stoi(checkpoint.substr(checkpoint.find("generation: ") + 12));

  WriteAnalysis("more.nex", reached + 1000, "append=yes");
  const common::Outcome outcome = Run({"ks", "more.nex"});
  EXPECT_EQ(outcome.status, 0) << outcome.output;
  // The continued run must start from the very state of the checkpoint, seen by the same
  // likelihood as in its sample.
  EXPECT_THAT(outcome.output, HasSubstr("Chain 1 -- " + SampledLnL(reached) + " -- "));
  ExpectSamplesUpTo(reached + 1000);
}

// The largest file reaches the limit first.
TEST_F(AppendTest, AFullDiskStopsTheRun) {
  WriteAnalysis("long.nex", 1'000'000'000);
  // Ignoring XFSZ, which exec passes on, makes a write beyond the limit fail with an error instead
  // of killing the program.
  const common::Outcome full =
      Run({"sh", "-c", "trap '' XFSZ; ulimit -f 40; exec " PROGRAM_FOLDER "/ks long.nex"});
  EXPECT_EQ(full.status, 1);
  EXPECT_THAT(full.output, HasSubstr("Could not write to file \"x.run1.t\""));
  EXPECT_TRUE(Read("x.run1.t").ends_with(";\nend;\n"));

  // The files of both runs must end at the same sample although just one of them hit the limit.
  const std::vector<int> samples = Generations("x.run2.t", "   tree gen.");
  for (const char* name : {"x.run1.p", "x.run2.p"}) EXPECT_EQ(Generations(name, ""), samples);

  const std::string checkpoint = Read("x.ckp");
  const int reached = std::stoi(checkpoint.substr(checkpoint.find("generation: ") + 12));
  WriteAnalysis("more.nex", reached + 1000, "append=yes");
  EXPECT_EQ(Run({"ks", "more.nex"}).status, 0);
  ExpectSamplesUpTo(reached + 1000);
}

}  // namespace
}  // namespace kestrel
