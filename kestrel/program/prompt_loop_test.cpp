/*
 * Runs the built program as a child process and checks its exit status together with what it
 * printed. Most of the behaviour is covered by a table of cases, each giving the arguments, the
 * standard input, the expected status and the expected end of the output. The fixture writes the
 * small command files that the cases execute. Two further tests cover what the table can't
 * express: output that can't be written, and several processes running under mpirun.
 */
#include "kestrel/program/prompt_loop.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common/testing/program_test.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;
using testing::Not;

// DoQuit prints this, so it ends the output both after a typed quit and at the end of the input,
// where the loop parses "quit;" itself.
const std::string kQuitting = "   Quitting program\n\n";
// Comes when the files run out in noninteractive mode, without a quit command, so kQuitting
// doesn't follow it. The space before the second line break is part of the program's text and has
// to stay.
const std::string kBatchEnd =
    "   Tasks completed, exiting program because mode is noninteractive\n"
    "   To return control to the command line after completion of file processing, \n"
    "   set mode to interactive with 'ks -i <filename>' (i is for interactive)\n"
    "   or use 'set mode=interactive'\n\n";
// Nothing comes after this, since the loop returns 1 right after printing it and doesn't go
// through the quit command.
const std::string kErrorExit =
    "   Will exit with signal 1 (error) because quitonerror is set to yes\n"
    "   If you want control to be returned to the command line on error,\n"
    "   use 'ks -i <filename>' (i is for interactive) or use 'set quitonerror=no'\n\n";
// The message stands on the line of the prompt because ReadCommand prints a line break only after
// it has got a line. Of the four spaces after ">", one belongs to the prompt and three to the
// message's indent.
const std::string kInputEnd = "Kestrel >    End of File encountered on stdin; quitting\n\n";

// One run of the program.
struct LoopCase {
  // Becomes part of the test's name, so it must be unique and have only letters, digits and
  // underscores.
  std::string name;
  // What follows "ks" on the command line. With none, the program starts in interactive mode and
  // reads its commands from the input.
  std::vector<std::string> arguments;
  // The whole standard input. The last line needs no line break, and the input ends where the
  // string does.
  std::string input;
  int status;
  // Only the tail is compared, so a case can leave out whatever was printed earlier.
  std::string ending;  // of the output
};
// The plain TEST_F tests below share this fixture for its files. They must not call GetParam,
// which has a value only in the TEST_P cases.
class LoopTest : public common::ProgramTest, public testing::WithParamInterface<LoopCase> {
 protected:
  // Runs anew before each test, so no test depends on files that another one left behind.
  LoopTest() {
    // The space in the name shows that RunFile passes a name to the execute command whole instead
    // of letting the parser split it.
    Write("good file", "set precision=5;");
    // No command has this name, so executing the file fails. The file named quit, in contrast,
    // ends the program with status 0.
    Write("bad", "frobnicate;");
    Write("quit", "quit;");
  }
};

// Checks the status and the ending separately with EXPECT, so a failing case reports both.
TEST_P(LoopTest, EndsWithAStatus) {
  std::vector<std::string> command = {"ks"};
  command.insert(command.end(), GetParam().arguments.begin(), GetParam().arguments.end());
  const common::Outcome run = Run(command, GetParam().input);
  EXPECT_EQ(run.status, GetParam().status);
  EXPECT_THAT(run.output, testing::EndsWith(GetParam().ending));
}
// An error in piped input doesn't stop the loop but makes the status 1, as ErrorInAScript shows;
// with quitonerror set, the loop stops at once. In Lines, the open comment keeps the set command
// alive over two lines, so precision=6 still belongs to it. OpenComment and OpenSkippedBlock both
// reach kQuitting because EndInput resets the parser first, but only the open comment counts as a
// failure. In Files, the input is never read, as batch mode ends after the last file. In
// MissingFile, "-i" comes second and so is taken for a file name.
INSTANTIATE_TEST_SUITE_P(
    Commands, LoopTest,
    testing::Values(LoopCase{"NoInput", {}, "", 0, kInputEnd + kQuitting},
                    LoopCase{"Lines",
                             {},
                             "\nset precision=5;\nset [over\ntwo lines] precision=6\nquit",
                             0,
                             "Kestrel > \n"
                             "Kestrel > \n   Setting Precision to 5\n\n"
                             "Kestrel > \n   The comment goes on until a \"]\" ends it\n\n"
                             "Kestrel > \n   Setting Precision to 6\n\n"
                             "Kestrel > \n" +
                                 kQuitting},
                    LoopCase{"ErrorInAScript",
                             {},
                             "frobnicate\nset precision=5\n",
                             1,
                             "Kestrel > \n   Could not find command \"frobnicate\"\n\n"
                             "Kestrel > \n   Setting Precision to 5\n\n" +
                                 kInputEnd + kQuitting},
                    LoopCase{"QuitOnError", {}, "set quitonerror=yes\nfrob\nquit\n", 1, kErrorExit},
                    LoopCase{"UnknownCharacter",
                             {},
                             "\xE9\nquit\n",
                             1,
                             "   Unknown character in command string\n\nKestrel > \n" + kQuitting},
                    LoopCase{"OpenComment",
                             {},
                             "set precision=5 [\n",
                             1,
                             "   ERROR: Reached end of file while in comment.\n\n" + kQuitting},
                    LoopCase{"OpenSkippedBlock", {}, "begin sets;\nfoo;", 0, kInputEnd + kQuitting},
                    LoopCase{"Files",
                             {"good file", "good file"},
                             "frobnicate\n",
                             0,
                             "   Setting Precision to 5\n   Reached end of file\n\n" + kBatchEnd},
                    LoopCase{"ErrorInAFile",
                             {"bad", "good file"},
                             "",
                             1,
                             "   Error in command \"Execute\"\n" + kErrorExit},
                    LoopCase{"MissingFile", {"good file", "-i"}, "", 1, kErrorExit},
                    LoopCase{"QuitInAFile", {"quit", "bad"}, "", 0, kQuitting},
                    LoopCase{"InteractiveFile",
                             {"-i", "good file"},
                             "quit",
                             0,
                             "   Reached end of file\n\nKestrel > \n" + kQuitting}),
    [](const auto& test) { return test.param.name; });

// Opening /dev/full works but each write to it fails for lack of space, so the first run loses its
// log and the second its standard output. DoQuit drops the result of CloseLog, and this test holds
// the program to showing the loss in its status all the same. The second run needs a shell for the
// redirection, and its complaint is looked for in the error stream because the output is what was
// lost.
TEST_F(LoopTest, LostOutputIsAFailure) {
  EXPECT_EQ(Run({"ks"}, "log start filename=/dev/full\nquit\n").status, 1);
  const common::Outcome full = Run({"sh", "-c", PROGRAM_FOLDER "/ks quit > /dev/full"});
  EXPECT_EQ(full.status, 1);
  EXPECT_THAT(full.errors, HasSubstr("Could not write all messages"));
}

// Process 0 alone reads the input and broadcasts each line, so the three processes must go through
// the same commands and leave the loop together.
TEST_F(LoopTest, RunsTheSameCommandsOnAllProcesses) {
  // Open MPI refuses to start more processes than it has slots for unless it may oversubscribe,
  // and a small machine can have fewer than three.
  const std::vector<std::string> mpirun = {"mpirun", "--oversubscribe", "-np", "3",
                                           std::string(PROGRAM_FOLDER) + "/ks"};
  // Open MPI runs as root, as is common in containers, only when both of its variables are set.
  // Leak detection is off because a leak report at exit would turn the status into a failure.
  const std::vector<std::string> environment = {"OMPI_ALLOW_RUN_AS_ROOT=1",
                                                "OMPI_ALLOW_RUN_AS_ROOT_CONFIRM=1",
                                                "ASAN_OPTIONS=detect_leaks=0"};
  // The empty first line makes process 0 ask again before it broadcasts anything. The last command
  // executes the file named quit, so the request to quit comes from within a file.
  const common::Outcome good = Run(mpirun, "\nset precision=5\nexecute quit\n", environment);
  EXPECT_EQ(good.status, 0) << good.errors;
  // The prompt has to follow the answer directly, which would fail if another process printed its
  // own copy in between.
  EXPECT_THAT(good.output, HasSubstr("Setting Precision to 5\n\nKestrel > \n   Executing"));
  EXPECT_THAT(good.output, testing::EndsWith(kQuitting));

  // Only process 0 notices this error.
  const common::Outcome bad =
      Run(mpirun, "set quitonerror=yes\nlog start filename=missing/log\nquit\n", environment);
  // The folder "missing" doesn't exist, so process 0 can't open the log. AnyFailed turns this into
  // an error on all processes, and quitonerror then ends each of them; otherwise the others would
  // go on to wait for a line that process 0 never sends.
  EXPECT_EQ(bad.status, 1);
}

}  // namespace
}  // namespace kestrel
