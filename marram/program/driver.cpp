/*
 * Decides whether a start of the program prints the usage, works through a list or handles a
 * single chromatogram. RunMarram parses the arguments and turns to RunList only when a list but no
 * chromatogram is named. RunList starts the program again for each line with -c added, so the new
 * process takes the path for a single one. Clashes between output names are looked for before the
 * first of these starts.
 */
#include "marram/program/driver.hpp"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <optional>

#include "common/byte_order_mark.hpp"
#include "common/outside_program.hpp"
#include "marram/program/chromatogram_run.hpp"
#include "marram/program/command_line.hpp"
#include "marram/program/outside_steps.hpp"

namespace marram {
namespace {

namespace fs = std::filesystem;

// Options by which every chromatogram of a list would write the same files.
void WarnOfSharedNames(const Request& request) {
  const Settings& settings = request.settings;
  const auto warn = [](const char* option) {
    std::printf("%s names the same files for every chromatogram: only the last one's will stay\n",
                option);
  };
  // With -fd the sequence files are named after their chromatograms and the name from -out isn't
  // used.
  if (settings.DUMP_OUTPUT && !settings.WRITE_FASTA_DIR) warn("-out");
  if (settings.WRITE_PHD_FILE && !settings.DefaultPHDFileName) warn("-wphd");
  if (settings.WRITEABI) warn("-f");
}

// Nothing, with a message, when the list can't be read.
std::optional<std::vector<std::string>> ReadList(const std::string& name) {
  std::ifstream list(name);
  std::vector<std::string> chromatograms;
  // A mark left in place would become part of the first path.
  common::SkipByteOrderMark(list);
  for (std::string line; std::getline(list, line);) {
    // Lists with Windows line ends leave a '\r' behind, which would become part of the path.
    if (line.ends_with('\r')) line.pop_back();
    if (!line.empty()) chromatograms.push_back(line);
  }
  // The normal end of a file sets eof and fail, so only bad tells of a read error. An empty list
  // is accepted.
  if (list.is_open() && !list.bad()) return chromatograms;
  std::printf("cannot open %s\n", name.c_str());
  return std::nullopt;
}

// Whether files that are named after their chromatograms all get names of their own. Those that
// don't are reported.
bool HaveOwnNames(const std::vector<std::string>& chromatograms, const Settings& settings) {
  const bool isNamedAfterThem =
      settings.WRITE_FASTA_DIR || (settings.WRITE_PHD_FILE && settings.DefaultPHDFileName);
  if (!isNamedAfterThem) return true;
  // The inner key is the resolved path, so a file listed twice, as a.ab1 and ./a.ab1, counts once
  // and is no clash. Only different files with the same output name are.
  std::map<std::string, std::map<fs::path, std::string>> sources;  // by the name of the outputs
  for (const std::string& path : chromatograms) {
    std::error_code error;
    sources[UnpackedName(path)].emplace(fs::weakly_canonical(path, error), path);
  }
  bool haveOwnNames = true;
  for (const auto& [name, paths] : sources) {
    if (paths.size() == 1) continue;
    haveOwnNames = false;
    std::printf("these chromatograms would write the same files, %s.*:\n", name.c_str());
    for (const auto& [place, path] : paths) std::printf("  %s\n", path.c_str());
  }
  return haveOwnNames;
}

// Runs the program once for each line of the list, so that no chromatogram can stop the others.
int RunList(const std::vector<std::string>& arguments, const Request& request) {
  const auto chromatograms = ReadList(*request.listFile);
  if (!chromatograms || !HaveOwnNames(*chromatograms, request.settings)) return 1;
  WarnOfSharedNames(request);
  std::string commandLine;
  for (const std::string& argument : arguments) commandLine += ' ' + argument;

  int status = 0, count = 0;
  for (const std::string& line : *chromatograms) {
    std::printf("%i) %s -c %s\n", ++count, commandLine.c_str(), line.c_str());
    std::vector<std::string> command = arguments;
    // The arguments have already been parsed, so their last option has its value and can't swallow
    // -c. They hold no other -c either, or the list would not have been run.
    command.insert(command.end(), {"-c", line});
    const common::ProgramEnd run = common::RunProgram(command);
    // One failure makes the status of the whole list 1, but the loop goes on.
    if (!run.Succeeded()) status = 1;
    // A run that ends with status 1, as RunMarram does after a failure, gets no extra line here.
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
  // Help asked for alone ends here. With an input named, the usage is printed and the run still
  // goes on.
  if (request->wantsHelp && !hasInput) return 0;

  ChromatogramRun run(*request);
  if (!run.Load()) return 1;
  const bool isCalled = run.Call();
  // Files are written even when Call was incomplete. If the window is shown, its status replaces
  // both results.
  const bool isWritten = run.WriteFiles();
  if (request->settings.GRAPHICS) return run.ShowWindow();
  return isCalled && isWritten ? 0 : 1;
}

}  // namespace marram
