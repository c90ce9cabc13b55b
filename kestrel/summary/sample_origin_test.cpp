/*
 * Checks that sump and sumss tell apart the samples of a stepping-stone run and those of other
 * runs. The fixture writes "x.ss" and "x.p" with the same ID, 123; the tests then change an ID, a
 * setting, the checkpoint or a file's time and run the commands again. Options such as the file
 * name carry over from one command to the next within a test.
 */
#include "kestrel/summary/sample_origin.hpp"

#include <filesystem>

#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;
using testing::Not;

// Beside the samples of a run with four steps and alpha 0.5.
class SampleOriginTest : public KestrelTest {
 protected:
  // The powers follow from the settings: with alpha 0.5 they are the squares of 3/4, 2/4, 1/4 and
  // 0, that is 0.5625, 0.25, 0.0625 and 0.
  void SetUp() override {
    chainParams.numStepsSS = 4;
    chainParams.alphaSS = 0.5;
    Write("x.ss",
          "[ID: 123]\nStep\tPower\trun1\n  1\t0.5625\t-9\n  2\t0.2500\t-9\n  3\t0.0625\t-9\n"
          "  4\t0.0000\t-9\n");
    WriteSamples("x.p", "123");
  }
  // Generations 0 to 500, ten apart.
  void WriteSamples(const std::string& name, const std::string& id) const {
    std::string text = "[ID: " + id + "]\nGen\tLnL\n";
    for (int i = 0; i < 51; ++i) text += std::to_string(10 * i) + "\t-100\n";
    Write(name, text);
  }
};

TEST_F(SampleOriginTest, SumpRefusesSamplesOfAllPowers) {
  EXPECT_EQ(Execute("sump filename=x nruns=1;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("The samples in file \"x.p\" come from a stepping-stone run"));
  WriteSamples("x.p", "124");  // of a later run
  EXPECT_EQ(Execute("sump;"), NO_ERROR) << printed;
  EXPECT_EQ(Execute("sumss nruns=1 askmore=no;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("aren't those of the stepping-stone run in \"x.ss\"\n"));
}

TEST_F(SampleOriginTest, SumssNeedsTheStepsOfTheRun) {
  EXPECT_EQ(Execute("sumss filename=x nruns=1 askmore=no;"), NO_ERROR) << printed;
  const std::string data = DataBlock({"a A", "b A", "c A", "d A"});
  // Settings add up over the cases: the third must take fromprior back, and the ssp after the loop
  // restores nsteps and alpha.
  for (const auto& [settings, difference] : std::vector<std::pair<std::string, std::string>>{
           {"alpha=0.4", "alpha was 0.5, now it is 0.4\n"},
           {"fromprior=yes", "fromprior was No, now it is Yes\n"},
           {"fromprior=no nsteps=5", "nsteps was 4, now it is 5\n"}}) {
    EXPECT_EQ(Execute(data + "ssp " + settings + ";\nsumss filename=x;"), ERROR);
    EXPECT_THAT(printed, HasSubstr(difference));
  }
  // The text before the number must equal the note that CompareWithBurnin looks for, or the note
  // would be skipped and the next sumss accepted.
  Write("x.ckp",
        "#NEXUS\n[note number of generations before the first step (ngen, burninss): 60]\n");
  EXPECT_EQ(Execute("ssp nsteps=4 alpha=0.5;\nsumss;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("first step after generation 60, not after 100.\n"));
  // With samples ten generations apart, a burnin of 6 samples ends at generation 60, as the note
  // says.
  EXPECT_EQ(Execute("ssp burninss=6;\nsumss;"), NO_ERROR) << printed;
  std::filesystem::remove("x.ss");  // then nothing is known
  EXPECT_EQ(Execute("ssp nsteps=4;\nsumss;"), NO_ERROR) << printed;
}

TEST_F(SampleOriginTest, NewerSamplesOfTheSameNameAreMentioned) {
  // The IDs differ from the 123 in "x.ss", so sump doesn't refuse these samples.
  WriteSamples("x.run1.p", "122");
  WriteSamples("x.run2.p", "122");
  WriteSamples("x.p", "124");
  const std::string note = "NOTE: The samples in file \"x.p\" are newer.";
  const auto now = std::filesystem::last_write_time("x.p");
  // The times are set by hand because files written in quick succession may get the same one, and
  // equal times give no note.
  std::filesystem::last_write_time("x.run1.p", now - std::chrono::hours(1));
  EXPECT_EQ(Execute("sump filename=x nruns=2;"), NO_ERROR) << printed;
  EXPECT_THAT(printed, HasSubstr(note));
  std::filesystem::last_write_time("x.run1.p", now + std::chrono::hours(1));
  EXPECT_EQ(Execute("sump;"), NO_ERROR) << printed;
  EXPECT_THAT(printed, Not(HasSubstr(note)));
}

}  // namespace
}  // namespace kestrel
