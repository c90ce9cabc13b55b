#include <algorithm>
#include <filesystem>
#include <sstream>
#include <string>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

class SeveralProcessesTest : public common::ProgramTest {
 protected:
  // Two runs of four chains.
  void Run(int processes, const std::string& commands) {
    Write("run.nex",
          "#NEXUS\nbegin kestrel;\nset autoclose=yes nowarnings=yes seed=5 swapseed=7;\nend;\n"
          "begin data;\ndimensions ntax=5 nchar=10;\nformat datatype=dna;\nmatrix\n"
          "ape ACGTACGTAA\nbat ACGTCCGTAC\ncat ACTTGCGTGA\ndog CCTTTCGTGA\nelk CCTTTCATGA\n;\n"
          "end;\nbegin kestrel;\nlset rates=gamma;\n"
          "mcmcp samplefreq=20 printfreq=1000 diagnfreq=100 checkfreq=100 relburnin=yes;\n" +
              commands + "\nend;\n");
    const common::Outcome run =
        ProgramTest::Run({"mpirun", "--oversubscribe", "-np", std::to_string(processes),
                          std::string(PROGRAM_FOLDER) + "/ks", "run.nex"},
                         "",
                         {"OMPI_ALLOW_RUN_AS_ROOT=1", "OMPI_ALLOW_RUN_AS_ROOT_CONFIRM=1",
                          "ASAN_OPTIONS=detect_leaks=0"});
    ASSERT_EQ(run.status, 0) << run.output << run.errors;
    output_ = run.output;
  }

  // What stands in a file behind the line with the stamp.
  std::string Samples(const std::string& name) const {
    const std::string text = Read(name);
    return text.substr(text.find('\n', text.find("[ID")) + 1);
  }

  // The mean of a column in a file of parameter samples.
  double MeanOf(const std::string& name, const std::string& file) const {
    std::istringstream lines(Samples(file));
    std::string line;
    std::getline(lines, line);
    const auto column = std::count(line.begin(), line.begin() + line.find(name), '\t');
    double sum = 0.0;
    int count = 0;
    for (; std::getline(lines, line); ++count) {
      std::istringstream values(line);
      double value = 0.0;
      for (int i = 0; i <= column; ++i) values >> value;
      sum += value;
    }
    return sum / count;
  }

  std::string output_;
};

TEST_F(SeveralProcessesTest, TheSeedDecidesTheSamples) {
  Run(8, "mcmc ngen=60 filename=one;");
  Run(8, "mcmc ngen=60 filename=other;");
  for (const std::string file : {".run1.p", ".run2.p", ".run1.t", ".run2.t"}) {
    EXPECT_NE(Samples("one" + file), "");
    EXPECT_EQ(Samples("one" + file), Samples("other" + file)) << file;
  }
}

// The chains of a run choose their proposals by the same number, which must not bind their states.
TEST_F(SeveralProcessesTest, ChainsWithoutDataSampleThePrior) {
  Run(2,
      "mcmc data=no nruns=1 nchains=2 temp=1 ngen=60000 samplefreq=10 printfreq=60000 "
      "diagnfreq=60000 checkfreq=60000 filename=prior;");
  EXPECT_NEAR(MeanOf("TL", "prior.p"), 7 * 0.1, 0.04) << "seven branches";
}

// The earlier run went on after its last checkpoint, as one does that is killed.
TEST_F(SeveralProcessesTest, AppendGoesOnFromTheCheckpoint) {
  Run(3, "mcmc ngen=260 filename=walk;");
  const std::string before = Samples("walk.run2.p");
  Run(3, "mcmc ngen=400 append=yes filename=walk;");
  const std::string after = Samples("walk.run2.p");
  const std::string kept = before.substr(0, before.find("\n220\t") + 1);
  EXPECT_EQ(after.substr(0, kept.size()), kept);
  EXPECT_THAT(after.substr(kept.size()), testing::StartsWith("220\t"));
  EXPECT_THAT(after, HasSubstr("\n400\t"));
}

TEST_F(SeveralProcessesTest, StepsGoOnFromTheCheckpoint) {
  Run(3, "ss ngen=1100 nsteps=4 burninss=5 samplefreq=10 filename=stones;");
  const std::string before = Samples("stones.ss");
  // As if it had been killed after the checkpoint at generation 900, in the fourth step.
  std::filesystem::rename(Folder() / "stones.ckp~", Folder() / "stones.ckp");
  Run(3, "ss ngen=1100 nsteps=4 burninss=5 samplefreq=10 append=yes filename=stones;");
  EXPECT_THAT(output_, HasSubstr("   Continue sampling step 4 out of 4 steps...\n"));
  const std::string after = Samples("stones.ss");
  const std::string kept = before.substr(0, before.find("\n  4\t") + 1);
  EXPECT_EQ(after.substr(0, kept.size()), kept);
  EXPECT_THAT(after.substr(kept.size()), testing::StartsWith("  4\t0.0000\t"));
}

}  // namespace
}  // namespace kestrel
