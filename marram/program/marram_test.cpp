/*
 * Runs marram as a user would, on simulated chromatograms, and compares exit status, output and
 * written files with what their known bases must give. The fixture puts its bin folder first in
 * PATH, so that scripts from WriteProgram can answer for phred, java and other outside programs.
 * One test drives ChromatogramRun in its own process instead, and the display test plays the user
 * on an X server while the program runs in a second thread.
 */
#include <cstdlib>
#include <future>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"
#include "common/testing/x_server.hpp"
#include "marram/program/chromatogram_run.hpp"
#include "marram/testing/simulated_trace.hpp"
#include "marram/testing/trace_file_writers.hpp"

namespace marram {
namespace {

namespace fs = std::filesystem;
using common::Outcome;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

// The fixed seed gives the same 63 bases in every run, and Fasta repeats that number in its
// header. The three As in front give the display test peaks of known colour and place.
const std::string kSequence = "AAA" + RandomSequence(60, 2);

std::string AbifFile() { return WriteAbif(ListAbifItems(SimulateTrace(kSequence))); }

// Outside programs are replaced by scripts in bin/, which leave their arguments in log.
class MarramTest : public common::ProgramTest {
 protected:
  MarramTest() {
    fs::create_directories(Folder() / "bin");
    fs::create_directories(Folder() / "data");
  }
  // The script logs to the path of the test's folder, because some steps start their program in
  // the run's private folder, where a log of its own would be removed with the rest.
  void WriteProgram(const std::string& name, const std::string& script) const {
    Write("bin/" + name, "#!/bin/sh\necho \"" + name + " $*\" >> '" + (Folder() / "log").string() +
                             "'\n" + script + "\n");
    fs::permissions(Folder() / "bin" / name, fs::perms::owner_all);
  }
  // The scripts hide installed programs of the same name. What has no script, such as gunzip, is
  // still found in the test's own PATH, which comes last.
  Outcome RunMarram(std::vector<std::string> arguments,
                    std::vector<std::string> environment = {}) const {
    arguments.insert(arguments.begin(), "marram");
    // A list run finds the program itself there too.
    environment.push_back("PATH=" + (Folder() / "bin").string() + ":" PROGRAM_FOLDER ":" +
                          std::getenv("PATH"));
    return Run(arguments, "", environment);
  }
  std::string Fasta(const std::string& name) const {
    return ">" + name + " Marram 63\n" + kSequence + "\n";
  }
};

TEST_F(MarramTest, CallsChromatogramsOfEveryForm) {
  const Chromatogram chromatogram = SimulateTrace(kSequence);
  Write("x.ab1", AbifFile());
  Write("x.mac", MacBinaryHeader() + AbifFile());
  Write("x.scf", WriteScf(chromatogram));
  // Version 2 keeps the four samples of a point together, whereas the default version 3 stores
  // trace after trace.
  Write("old.scf", MacBinaryHeader() + WriteScf(chromatogram, {2, 2}));
  for (const std::string name : {"x.ab1", "x.mac", "x.scf", "old.scf"}) {
    const Outcome run = RunMarram({"-c", name, "-out", "result", "-v"});
    EXPECT_EQ(run.status, 0);
    EXPECT_THAT(run.output, HasSubstr("writing fasta to file: result.fasta\n"));
    EXPECT_EQ(Read("result.fasta"), Fasta(name));
    EXPECT_TRUE(Exists("result.qscore.fasta"));
  }
  EXPECT_EQ(RunMarram({"-c", "x.ab1", "-prob", "-ABI"}).output, "") << "nothing is written unasked";
  EXPECT_FALSE(Exists("tmp_seq.calls.fasta"));
}

TEST_F(MarramTest, CallsTheExampleOfTheReadme) {
  const Outcome run = RunMarram({"-c", EXAMPLE_FOLDER "/anacamptis.ab1", "-out", "anacamptis"});
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(Read("anacamptis.fasta"),
            ">anacamptis.ab1 Marram 120\n"
            "GAGAGAATCTGAACCCAGTATTAGAATCCCAATCTTGTGAGAGTCAAATGAGGGATCCATGGAGTAAACAATGAGACTTA\n"
            "TACTATTATACCGTCATTTGATGGCCGTAGCCTCTATGCA\n");
}

TEST_F(MarramTest, CallsTheOtherStrand) {
  Write("x.ab1", AbifFile());
  EXPECT_EQ(RunMarram({"-c", "x.ab1", "-rc", "-out", "result"}).status, 0);
  std::string expected;
  // Walking from the back gives the reverse, and a base's place in ACGT picks its partner in TGCA:
  // A at 0 becomes T, C at 1 becomes G.
  for (auto base = kSequence.rbegin(); base != kSequence.rend(); ++base) {
    expected += "TGCA"[std::string("ACGT").find(*base)];
  }
  EXPECT_THAT(Read("result.fasta"), HasSubstr("\n" + expected + "\n"));
}

// Help ends with 0, input that can't be read with 1. The last row names a folder as the list,
// which must be refused like a missing file.
TEST_F(MarramTest, HelpsAndExplainsMissingInput) {
  struct Case {
    std::vector<std::string> arguments;
    int status;
    std::string output;
  };
  Write("text.ab1", "no chromatogram");
  Write("text.scf", "xscf");
  for (const auto& [arguments, status, output] :
       {Case{{}, 0, "\nusage: marram -g -c <chromatogram file>"},
        Case{{"-h"}, 0, "\nusage: marram"},
        Case{{"-v"}, 1, "no chromatogram found: name one with -c\n"},
        Case{{"-c", "none"}, 1, "\nchromatogram none not found...exiting Marram\n"},
        Case{{"-c", "text.ab1"}, 1, "Can't open text.ab1 as ABI trace file\n"},
        Case{{"-c", "text.scf"}, 1, "Can't open text.scf as SCF trace file\n"},
        Case{{"-d", "none"}, 1, "Error in opening none\n"},
        Case{{"-if", "none"}, 1, "cannot open none\n"},
        Case{{"-if", "data"}, 1, "cannot open data\n"}}) {
    const Outcome run = RunMarram(arguments);
    EXPECT_EQ(run.status, status) << output;
    EXPECT_THAT(run.output, HasSubstr(output));
  }
}

TEST_F(MarramTest, WorksThroughAListWhateverIsInIt) {
  Write("good 1.ab1", AbifFile());
  // WriteAbif puts the directory behind the data, so the header of this file points past the end
  // of what is left.
  Write("cut.ab1", AbifFile().substr(0, 3000));
  Write("good2.ab1", AbifFile());
  // The list has a byte order mark, a Windows line end, a name with a blank, an empty line and no
  // final newline. The empty line isn't counted, so good2.ab1 is number 4.
  Write("list", "\xEF\xBB\xBFgood 1.ab1\r\ncut.ab1\n\nnone.ab1\ngood2.ab1");
  const Outcome run = RunMarram({"-if", "list", "-fd", "data/", "-pd", "data"});
  EXPECT_EQ(run.status, 1);
  EXPECT_THAT(run.output, AllOf(HasSubstr("1)  "), HasSubstr(" -pd data -c good 1.ab1\n2)  "),
                                HasSubstr("\n4)  "), Not(HasSubstr("5)  "))));
  EXPECT_TRUE(run.output.ends_with("\nend of list\n"));
  EXPECT_EQ(Read("data/good 1.ab1.fasta"), Fasta("good 1.ab1"));
  EXPECT_EQ(Read("data/good2.ab1.fasta"), Fasta("good2.ab1"));
  EXPECT_TRUE(Exists("data/good2.ab1.phd.1"));
  EXPECT_FALSE(Exists("data/cut.ab1.fasta"));

  Write("list", "good2.ab1\n");
  EXPECT_THAT(RunMarram({"-if", "list", "-out", "x"}).output,
              HasSubstr("-out names the same files for every chromatogram"));
  EXPECT_EQ(RunMarram({"-if", "list", "-fd", "data/", "-ASC"}).status, 0);
  EXPECT_TRUE(Exists("data/good2.ab1.calls_qscores.fasta"));
}

// Outputs are named after the file without its folder, so A01.ab1 from two plates would end up in
// the same files. This is found before any chromatogram is worked on: the message is the whole
// output, and data stays empty.
TEST_F(MarramTest, WritesNoChromatogramOverAnother) {
  for (const char* folder : {"plate1", "plate2"}) {
    fs::create_directory(Folder() / folder);
    Write(std::string(folder) + "/A01.ab1", AbifFile());
  }
  Write("list", "plate1/A01.ab1\nplate2/A01.ab1\n");
  for (const std::vector<std::string>& output :
       {std::vector<std::string>{"-fd", "data/"}, {"-pd", "data"}, {"-wdphd"}}) {
    std::vector<std::string> arguments = {"-if", "list"};
    arguments.insert(arguments.end(), output.begin(), output.end());
    const Outcome run = RunMarram(arguments);
    EXPECT_EQ(run.status, 1);
    EXPECT_EQ(run.output,
              "these chromatograms would write the same files, A01.ab1.*:\n"
              "  plate1/A01.ab1\n  plate2/A01.ab1\n");
  }
  EXPECT_TRUE(fs::is_empty(Folder() / "data"));
  // The packed file doesn't even exist here: the names clash because .gz is dropped before the
  // outputs are named.
  Write("list", "plate1/A01.ab1.gz\nplate1/A01.ab1\n");
  EXPECT_THAT(RunMarram({"-if", "list", "-fd", "data/"}).output, HasSubstr("the same files"));

  Write("list", "plate1/A01.ab1\n./plate1/A01.ab1\n");
  EXPECT_EQ(RunMarram({"-if", "list", "-fd", "data/"}).status, 0) << "both are the same";
}

TEST_F(MarramTest, UnpacksWithoutTouchingTheUsersFiles) {
  // The unpacker is called by this unusual name, so the script passes its arguments on to the
  // installed bzip2.
  WriteProgram("bzip2-095d-alpha-digitalunix40", "exec bzip2 \"$@\"");
  for (const std::string name : {"-x.ab1", "y.ab1", "z.gz.ab1"}) Write("data/" + name, AbifFile());
  EXPECT_EQ(Run({"gzip", "--", "data/-x.ab1"}).status, 0);
  EXPECT_EQ(Run({"bzip2", "data/y.ab1"}).status, 0);

  // This is the name that the unpacked copy gets, so unpacking in the working folder would replace
  // the user's file.
  Write("-x.ab1", "mine");
  Outcome run = RunMarram({"-c", "data/-x.ab1.gz", "-out", "x"});
  EXPECT_EQ(run.output, "gunzip ./-x.ab1.gz -f\n");
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(Read("x.fasta"), Fasta("-x.ab1"));
  EXPECT_EQ(Read("-x.ab1"), "mine");
  EXPECT_EQ(RunMarram({"-c", "data/y.ab1.bz2", "-out", "y"}).status, 0);
  EXPECT_EQ(Read("y.fasta"), Fasta("y.ab1"));
  EXPECT_FALSE(Exists("y.ab1"));
  EXPECT_EQ(RunMarram({"-c", "data/z.gz.ab1", "-out", "z"}).output, "") << "it isn't packed";

  // Packed files in the working folder stay there, with their unpacked copy.
  fs::rename(Folder() / "data/y.ab1.bz2", Folder() / "y.ab1.bz2");
  EXPECT_EQ(RunMarram({"-c", "y.ab1.bz2"}).status, 0);
  EXPECT_TRUE(Exists("y.ab1.bz2"));
  EXPECT_EQ(Read("y.ab1"), AbifFile());

  Write("bad.ab1.gz", "not packed");
  run = RunMarram({"-c", "bad.ab1.gz"});
  EXPECT_THAT(run.output, HasSubstr("cannot unpack bad.ab1.gz\n"));
  EXPECT_EQ(run.status, 1);
}

TEST_F(MarramTest, AddsThePhredCalls) {
  Write("x.ab1", AbifFile());
  // Phred names its result after the chromatogram, so if it ran in the working folder it would
  // replace this file.
  Write("x.ab1.phd.1", "mine");
  // The third argument is the list file. The script writes to the folder it was started in, and
  // only if the listed path can be found from there.
  WriteProgram("phred",
               "for name in $(cat \"$3\"); do\n"
               "  test -f \"$name\" && printf 'BEGIN_DNA\\na 20 12\\nc 7 24\\nEND_DNA\\n' "
               "> $(basename \"$name\").phd.1\ndone; echo progress");
  Outcome run = RunMarram({"-c", "x.ab1", "-phd", "-out", "x"});
  EXPECT_EQ(run.status, 0);
  EXPECT_THAT(run.output, testing::MatchesRegex("phred -V -if [^ ]* -p -q >> /dev/null\n"));
  EXPECT_EQ(Read("x.phd.fasta"), ">x.ab1 phred\nAC\n");
  EXPECT_EQ(Read("x.phd.fasta.qual"), ">x.ab1 phred q-scores\n20 7 \n");
  EXPECT_EQ(Read("x.ab1.phd.1"), "mine");

  WriteProgram("phred", "exit 1");
  run = RunMarram({"-c", "x.ab1", "-phd", "-out", "x"});
  EXPECT_EQ(run.status, 1);
  EXPECT_THAT(run.output, HasSubstr("Cannot open "));
  EXPECT_EQ(Read("x.fasta"), Fasta("x.ab1")) << "the own calls are made all the same";
}

TEST_F(MarramTest, LooksChromatogramsUpInTheIndex) {
  Write("data/x.ab1", AbifFile());
  WriteProgram("mrm_retrieve_1", "echo \"$2 data/x.ab1\"");
  // CHROM_INDEX has to be matched by its whole name: the second variable ends with the same
  // letters but has another value.
  EXPECT_EQ(
      RunMarram({"-a", "EST7", "-out", "x"}, {"CHROM_INDEX=my_index", "NO_CHROM_INDEX=x"}).status,
      0);
  EXPECT_EQ(Read("log"), "mrm_retrieve_1 my_index EST7\n");
}

TEST_F(MarramTest, MakesThePictureOfAFoundStretchAndReadsItsDump) {
  Write("x.ab1", AbifFile());
  // This java draws nothing, so picture.gif keeps the dump that was written for it, and the checks
  // below can read that.
  WriteProgram("java", "");
  const std::string pattern = kSequence.substr(20, 12);
  EXPECT_EQ(RunMarram({"-c", "x.ab1", "-s", pattern, "-f", "picture.gif"}).status, 0);
  EXPECT_EQ(Read("log"), "java Pelorus picture.gif -gif picture.gif -siz 500 300\n");
  EXPECT_THAT(Read("picture.gif"), HasSubstr("\nPBAS.2\t" + pattern + "\n"));

  // The stored calls may lack some of the own ones, or all.
  Chromatogram chromatogram = SimulateTrace(kSequence);
  // The stretch begins at base 20, counted from 0, so the 53 calls that remain still cover it. The
  // second round has no stored calls.
  chromatogram.CALL.erase(chromatogram.CALL.begin(), chromatogram.CALL.begin() + 10);
  for (int i = 0; i < 2; ++i) {
    Write("x.scf", WriteScf(chromatogram));
    EXPECT_EQ(RunMarram({"-c", "x.scf", "-s", pattern, "-f", "picture.gif"}).status, 0);
    EXPECT_THAT(Read("picture.gif"), HasSubstr("\nPBAS.2\t" + pattern + "\n")) << i;
    chromatogram.CALL.clear();
  }

  const Outcome run = RunMarram({"-d", "./picture.gif", "-wdphd", "-out", "again", "-ABI"});
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(Read("again.abi.fasta"), ">./picture.gif contained in chromatogram\n" + pattern + "\n");
  EXPECT_THAT(Read("again.fasta"), HasSubstr(pattern.substr(1)));
  EXPECT_TRUE(Exists("picture.gif.phd.1"));
}

TEST_F(MarramTest, ReadsAChromatogramThroughADumpOfIt) {
  Write("x.ab1", "known to the dump program only");
  // Each trace begins with the number of its own item, so 12 and 7 in the last trace show that it
  // came from DATA.12.
  WriteProgram("abidump",
               "printf 'FWO_.1\\tGATC\\n'; for i in 9 10 11 12; do echo DATA.$i $i 7; done");
  // A copy, because setenv may invalidate what getenv returned. PATH is changed in this process,
  // since ChromatogramRun starts abidump from here, and put back for the tests that follow.
  const std::string path = std::getenv("PATH");
  setenv("PATH", ((Folder() / "bin").string() + ":" + path).c_str(), 1);
  Request request;
  request.settings.ReadDirectly = false;
  request.chromatogram = Folder() / "x.ab1";
  ChromatogramRun run(request);
  EXPECT_TRUE(run.Load());
  EXPECT_THAT(run.Result().trace[3], testing::ElementsAre(12, 7));
  EXPECT_EQ(Read("log"), "abidump -a -f " + *request.chromatogram + "\n");
  setenv("PATH", path.c_str(), 1);
}

TEST_F(MarramTest, ReportsWhatItCannotWrite) {
  Write("x.ab1", AbifFile());
  const Outcome run = RunMarram({"-c", "x.ab1", "-fd", "none/", "-wphd", "none/phd"});
  EXPECT_EQ(run.status, 1);
  EXPECT_EQ(run.output, "cannot open none/x.ab1.fasta\n\ncannot open none/phd\n\n");
}

TEST_F(MarramTest, WritesNothingOverWhatItReads) {
  WriteProgram("java", "");
  Write("x.ab1", AbifFile());
  Write("list", "x.ab1\n");
  // In each case the last argument is an input that is also named for output: under another
  // spelling, as the picture, and as the list itself.
  for (const std::vector<std::string>& arguments :
       {std::vector<std::string>{"-c", "x.ab1", "-wphd", "./x.ab1"},
        {"-c", "x.ab1", "-f", "x.ab1"},
        {"-if", "list", "-wphd", "list"}}) {
    const Outcome run = RunMarram(arguments);
    EXPECT_EQ(run.status, 1);
    EXPECT_THAT(run.output,
                HasSubstr(arguments.back() + " is read, so nothing is written to it\n"));
  }
  EXPECT_EQ(Read("x.ab1"), AbifFile());
  EXPECT_EQ(Read("list"), "x.ab1\n");
}

// The view has 5 pixels per point, so x = 180 is point 36 and x = 250 is point 50. Midway between
// two peaks, 6 points from either, a peak of width 3.2 has exp(-(6 / 3.2)^2 / 2) = 0.172 of its
// height, and the two add up.
TEST_F(MarramTest, ShowsTheTraceAndFollowsTheMouse) {
  constexpr unsigned long kGreen = 0x00ff00, kDarkGrey = 0xa9a9a9;
  Write("x.ab1", AbifFile());
  const common::XServer server;
  auto run = std::async(std::launch::async, [&] {
    return RunMarram({"-c", "x.ab1", "-g", "-md", server.Name(), "-loc", "50"});
  });
  common::XUser user(server.Name());
  ASSERT_TRUE(user.FindWindow("Marram: x.ab1"));
  // Points 0 to 100 in 500 pixels: the first three bases are peaks of A at the points 12, 24
  // and 36.
  EXPECT_TRUE(user.WaitForColor(180, 30, kGreen)) << "the tick of the third A";
  EXPECT_TRUE(user.WaitForColor(60, 55, kGreen)) << "the quality bar of the first A";
  // Between two peaks both have 17 percent of their height, which is 240 pixels.
  EXPECT_NEAR(user.FindColor(150, 95, kGreen), 280 - 2 * 0.172 * 240, 3);

  user.Click(1, 250, 150);
  EXPECT_TRUE(user.WaitForColor(250, 200, kDarkGrey)) << "the flag";
  user.Press(2);
  user.Move(300, 150);
  EXPECT_TRUE(user.WaitForColor(300, 200, kDarkGrey)) << "shifted with the mouse";
  user.Release(2);
  // No button is down during this move, so the flag must stay at 300.
  user.Move(400, 150);
  user.Press(3);
  // Moving up by 10 pixels widens the view about its middle at 250: the flag's distance of 50
  // becomes 52.5, which puts it near 303.
  user.Move(400, 140);
  EXPECT_TRUE(user.WaitForColor(303, 200, kDarkGrey)) << "5 percent further from the middle";
  user.Release(3);
  user.Click(1, 5, 20);
  user.Click(1, 5, 5);
  const Outcome outcome = run.get();
  EXPECT_EQ(outcome.status, 1);
  EXPECT_THAT(outcome.output, testing::StartsWith("flag at 50\nMRM call "));
}

TEST_F(MarramTest, ReportsAMissingDisplay) {
  Write("x.ab1", AbifFile());
  const Outcome run = RunMarram({"-c", "x.ab1", "-g", "-md", ":4711"});
  EXPECT_EQ(run.errors, "Can't open display\n");
  EXPECT_EQ(run.status, 1);
}

}  // namespace
}  // namespace marram
