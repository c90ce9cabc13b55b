#include "marram/program/driver.hpp"

#include <cstdio>
#include <fstream>

#include "common/outside_program.hpp"
#include "marram/program/chromatogram_run.hpp"
#include "marram/program/command_line.hpp"

namespace marram {
namespace {

// Options by which every chromatogram of a list would write the same files.
void WarnOfSharedNames(const Request& request) {
  const Settings& settings = request.settings;
  const auto warn = [](const char* option) {
    std::printf("%s names the same files for every chromatogram: only the last one's will stay\n",
                option);
  };
  if (settings.DUMP_OUTPUT && !settings.WRITE_FASTA_DIR) warn("-out");
  if (settings.WRITE_PHD_FILE && !settings.DefaultPHDFileName) warn("-wphd");
  if (settings.WRITEABI) warn("-f");
}

// Runs the program once for each line of the list, so that no chromatogram can stop the others.
int RunList(const std::vector<std::string>& arguments, const Request& request) {
  std::ifstream list(*request.listFile);
  if (!list) {
    std::printf("cannot open %s\n", request.listFile->c_str());
    return 1;
  }
  WarnOfSharedNames(request);
  std::string commandLine;
  for (const std::string& argument : arguments) commandLine += ' ' + argument;

  int status = 0, count = 0;
  for (std::string line; std::getline(list, line);) {
    if (line.ends_with('\r')) line.pop_back();
    if (line.empty()) continue;
    std::printf("%i) %s -c %s\n", ++count, commandLine.c_str(), line.c_str());
    std::vector<std::string> command = arguments;
    command.insert(command.end(), {"-c", line});
    const common::ProgramEnd run = common::RunProgram(command);
    if (!run.Succeeded()) status = 1;
    if (!run.started || run.status > 128) std::printf("chromatogram %s failed\n", line.c_str());
  }
  std::printf("end of list\n");
  return status;
}

}  // namespace

int RunMarram(const std::vector<std::string>& arguments) {
  if (arguments.size() < 2) {
    usage();
    return 0;
  }
  const auto request = ParseCommandLine({arguments.begin() + 1, arguments.end()});
  if (!request) return 1;
  if (request->wantsHelp) usage();
  if (request->listFile && !request->chromatogram) return RunList(arguments, *request);
  const bool hasInput = request->chromatogram || request->sequenceId || request->dumpFile;
  if (request->wantsHelp && !hasInput) return 0;

  ChromatogramRun run(*request);
  if (!run.Load()) return 1;
  const bool isCalled = run.Call();
  const bool isWritten = run.WriteFiles();
  if (request->settings.GRAPHICS) return run.ShowWindow();
  return isCalled && isWritten ? 0 : 1;
}

}  // namespace marram
