/*
 * Runs another program and reports how it ended, with its standard output if wanted. Output and
 * folder are set by actions that take place in the child, so the caller's own stay as they are. A
 * kept output is read to its end before the wait, because a child that fills the pipe would
 * otherwise block while the caller waits for it.
 */
#include "common/outside_program.hpp"

#include <array>
#include <cerrno>
#include <cstdio>

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace common {
namespace {

// Ties the release of the actions to the scope. A copy would release them twice.
class SpawnActions {
 public:
  SpawnActions() { posix_spawn_file_actions_init(&actions_); }
  ~SpawnActions() { posix_spawn_file_actions_destroy(&actions_); }
  SpawnActions(const SpawnActions&) = delete;
  SpawnActions& operator=(const SpawnActions&) = delete;

  posix_spawn_file_actions_t* Get() { return &actions_; }

 private:
  posix_spawn_file_actions_t actions_{};
};

// An interrupted read is tried again; another error ends the text with what has come so far.
std::string ReadToEnd(int descriptor) {
  std::string text;
  std::array<char, 4096> block{};
  for (;;) {
    const ssize_t count = read(descriptor, block.data(), block.size());
    if (count > 0) text.append(block.data(), static_cast<std::size_t>(count));
    if (count == 0 || (count < 0 && errno != EINTR)) return text;
  }
}

// Without further options waitpid reports only an exit or a signal, so the second case is a
// signal: 9 gives 137.
int WaitForEnd(pid_t child) {
  int state = 0;
  while (waitpid(child, &state, 0) < 0) {
    if (errno != EINTR) return -1;
  }
  return WIFEXITED(state) ? WEXITSTATUS(state) : 128 + WTERMSIG(state);
}

}  // namespace

ProgramEnd RunProgram(const std::vector<std::string>& command, ProgramOutput output,
                      const std::string& folder) {
  // Lines printed so far come before the program's own, and not a second time out of its copy.
  std::fflush(stdout);
  std::vector<char*> arguments;
  for (const std::string& word : command) arguments.push_back(const_cast<char*>(word.c_str()));
  arguments.push_back(nullptr);

  ProgramEnd end;
  std::array<int, 2> pipeEnds{-1, -1};
  // The flag keeps both ends from the new program, while the copy that dup2 makes for its output
  // stays open.
  if (output == ProgramOutput::kKept && pipe2(pipeEnds.data(), O_CLOEXEC) != 0) return end;
  SpawnActions actions;
  if (output == ProgramOutput::kKept) {
    posix_spawn_file_actions_adddup2(actions.Get(), pipeEnds[1], STDOUT_FILENO);
  } else if (output == ProgramOutput::kDropped) {
    posix_spawn_file_actions_addopen(actions.Get(), STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
  }
  if (!folder.empty()) posix_spawn_file_actions_addchdir_np(actions.Get(), folder.c_str());

  pid_t child = 0;
  end.started =
      posix_spawnp(&child, arguments[0], actions.Get(), nullptr, arguments.data(), environ) == 0;
  if (output == ProgramOutput::kKept) {
    // As long as this copy is open, reading would not come to an end.
    close(pipeEnds[1]);
    if (end.started) end.output = ReadToEnd(pipeEnds[0]);
    close(pipeEnds[0]);
  }
  if (end.started) end.status = WaitForEnd(child);
  return end;
}

}  // namespace common
