/*
 * Starts the processes, sets up the command tables and defaults, runs the command line and turns
 * the result into the exit status. The tables have to be in place before CommandLine runs.
 */
#include <cstdio>
#include <exception>

#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/program/command_table.hpp"
#include "kestrel/program/prompt_loop.hpp"
#include "kestrel/program/start_up.hpp"

namespace {

// A session isn't a success when its output got lost on the way.
int FinalStatus(int status) {
  // Only the root process answers for lost output; the others keep their status.
  if (!kestrel::IsRoot()) return status;
  if (std::fflush(stdout) == 0 && std::ferror(stdout) == 0) {
    return kestrel::settings.hasLostLog ? 1 : status;
  }
  std::fprintf(stderr, "   Could not write all messages to the standard output\n");
  return 1;
}

int Run(int argc, char** argv) {
  std::printf("                             Parallel version of\n\n");
  kestrel::StartProcesses(argc, argv);
  kestrel::SetUpParms();
  kestrel::InitializeKestrel();
  kestrel::GetTimeSeed();
  kestrel::PrintHeader();
  const int status = FinalStatus(kestrel::CommandLine(argc, argv));
  kestrel::FinishProcesses();
  return status;
}

}  // namespace

int main(int argc, char** argv) {
  try {
    return Run(argc, argv);
  } catch (const std::exception& error) {
    std::printf("%s   %s", kestrel::settings.spacer, error.what());
    // The message may still be in the buffer, and an abort needn't write it out.
    std::fflush(stdout);
    kestrel::AbortProcesses(1);
  }
}
