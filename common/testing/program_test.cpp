/*
 * Runs a program in a child process and collects how it ended and what it printed. Run writes the
 * input to a file and forks; the child ties its standard streams to files, enters the test's
 * folder and becomes the program. The parent waits, then reads the files back.
 */
#include "common/testing/program_test.hpp"

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>

#include <sys/wait.h>
#include <unistd.h>

namespace common {
namespace {

namespace fs = std::filesystem;

std::string ReadFile(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
}

void WriteFile(const fs::path& path, const std::string& text) {
  std::ofstream file(path, std::ios::binary);
  file << text;
  file.close();
  if (!file) ADD_FAILURE() << "can't write " << path;
}

// In the child: streams, folder and environment are set, then the program takes over.
[[noreturn]] void StartProgram(const std::vector<std::string>& command, const fs::path& folder,
                               const fs::path& streams,
                               const std::vector<std::string>& environment) {
  // Opening for reading creates nothing, so "input" has to exist before the fork.
  const bool ready = std::freopen((streams / "input").c_str(), "rb", stdin) != nullptr &&
                     std::freopen((streams / "output").c_str(), "wb", stdout) != nullptr &&
                     std::freopen((streams / "errors").c_str(), "wb", stderr) != nullptr &&
                     chdir(folder.c_str()) == 0;
  // _exit skips the exit handlers and the stream buffers that were copied from the test process.
  if (!ready) _exit(126);
  for (const std::string& entry : environment) {
    // The first equals sign divides, so "A=b=c" sets A to "b=c".
    const std::size_t equals = entry.find('=');
    setenv(entry.substr(0, equals).c_str(), entry.substr(equals + 1).c_str(), 1);
  }
  std::vector<char*> arguments;
  for (const std::string& word : command) arguments.push_back(const_cast<char*>(word.c_str()));
  arguments.push_back(nullptr);
  // A program from the build folder comes first; any other name is searched for in PATH.
  const fs::path built = fs::path(PROGRAM_FOLDER) / command[0];
  execvp(fs::exists(built) ? built.c_str() : arguments[0], arguments.data());
  // Reached only when execvp failed, as it doesn't return otherwise.
  _exit(127);
}

}  // namespace

Outcome ProgramTest::Run(const std::vector<std::string>& command, const std::string& input,
                         const std::vector<std::string>& environment) const {
  // A folder apart from the test's own, so that these files don't show up among those the test
  // looks at.
  const fs::path streams = MakeTestFolder();
  WriteFile(streams / "input", input);
  const pid_t child = fork();
  if (child == 0) StartProgram(command, Folder(), streams, environment);
  int state = 0;
  // The output is complete only once the child has ended.
  waitpid(child, &state, 0);
  Outcome outcome;
  // Death by a signal is told as shells do it: signal 9 gives 137.
  outcome.status = WIFEXITED(state) ? WEXITSTATUS(state) : 128 + WTERMSIG(state);
  outcome.output = ReadFile(streams / "output");
  outcome.errors = ReadFile(streams / "errors");
  fs::remove_all(streams);
  return outcome;
}

}  // namespace common
