/*
 * Runs the outside programs that find, unpack, call or dump a chromatogram, and hands back a path
 * or calls, or nothing after a failure. Except for the index lookup, each step puts its files into
 * the folder that the caller gives. Unpacking and phred judge success by whether the expected file
 * is there afterwards, while the dump step goes by the program's own success.
 */
#include "marram/program/outside_steps.hpp"

#include <cstdio>
#include <filesystem>
#include <sstream>

#include <unistd.h>

#include "common/format.hpp"
#include "common/outside_program.hpp"
#include "common/save_file.hpp"
#include "marram/loading/text_loading.hpp"

namespace marram {
namespace {

namespace fs = std::filesystem;
using common::ProgramOutput;
using common::RunProgram;

// A name that begins with '-' would be taken for an option.
std::string AsArgument(const std::string& name) {
  return name.starts_with('-') ? "./" + name : name;
}

}  // namespace

// The answer is read as two words, a name and a path: "EST7 data/x.ab1" gives data/x.ab1. With
// fewer than two words nothing was found, whatever the exit status.
std::optional<std::string> LookUpChromatogram(const std::string& indexFile,
                                              const std::string& sequenceId, bool verbose) {
  if (verbose) {
    std::printf("mrm_retrieve_1 %s %s\n", indexFile.c_str(), sequenceId.c_str());
    std::printf("index file = %s\n", indexFile.c_str());
  }
  const auto lookup = RunProgram({"mrm_retrieve_1", indexFile, sequenceId}, ProgramOutput::kKept);
  std::istringstream words(lookup.output);
  std::string id, path;
  if (!(words >> id >> path)) {
    std::printf("no chromatogram found\n");
    return std::nullopt;
  }
  if (verbose) std::printf("read chromatogram from %s\n", path.c_str());
  return path;
}

bool IsPacked(const std::string& path) { return path.ends_with(".gz") || path.ends_with(".bz2"); }

std::string UnpackedName(const std::string& path) {
  const fs::path name = fs::path(path).filename();
  return IsPacked(path) ? name.stem() : name;
}

std::optional<std::string> UnpackChromatogram(const std::string& path, const std::string& folder,
                                              bool verbose) {
  const std::string packedName = fs::path(path).filename();
  const std::string name = UnpackedName(path);
  const std::string argument = AsArgument(packedName);
  std::error_code error;
  // The unpackers replace the file they are given, so they get a copy. A failed copy isn't
  // reported here: it shows below, when there is no unpacked file.
  fs::copy_file(path, fs::path(folder) / packedName, error);
  if (path.ends_with(".bz2")) {
    constexpr const char* kUnpacker = "bzip2-095d-alpha-digitalunix40";
    if (verbose) std::printf("%s -d %s -f\n", kUnpacker, argument.c_str());
    RunProgram({kUnpacker, "-d", argument, "-f"}, ProgramOutput::kShown, folder);
  } else {
    std::printf("gunzip %s -f\n", argument.c_str());
    RunProgram({"gunzip", argument, "-f"}, ProgramOutput::kShown, folder);
  }
  const fs::path unpacked = fs::path(folder) / name;
  if (!fs::is_regular_file(unpacked, error)) {
    std::printf("cannot unpack %s\n", path.c_str());
    return std::nullopt;
  }
  // Where the working folder is read-only, the run does without this copy.
  if (fs::equivalent(fs::absolute(path).parent_path(), ".", error)) {
    // The bare name means the working folder. An existing file of that name stays as it is, and an
    // error is ignored.
    fs::copy_file(unpacked, name, fs::copy_options::skip_existing, error);
  }
  return unpacked;
}

std::optional<std::vector<MrmCall>> RunPhred(const std::string& path, const std::string& folder) {
  const std::string list = common::Format("tmp_chromat_phd_file%i", static_cast<int>(getpid()));
  // Phred is started in the other folder, where a relative path would lead nowhere, so the list
  // holds the absolute one.
  if (!common::SaveFile(fs::path(folder) / list, fs::absolute(path).string() + '\n')) {
    std::printf("cannot open %s\n", list.c_str());
    return std::nullopt;
  }
  std::printf("phred -V -if %s -p -q >> /dev/null\n", list.c_str());
  RunProgram({"phred", "-V", "-if", list, "-p", "-q"}, ProgramOutput::kDropped, folder);
  const std::string result = fs::path(folder) / (fs::path(path).filename().string() + ".phd.1");
  // This comes before the check for the file, since this function prints no message of its own
  // about a missing result.
  auto calls = readPhredCalls(result);
  if (!fs::exists(result)) return std::nullopt;
  return calls;
}

std::optional<std::string> DumpChromatogram(const std::string& path, const std::string& folder,
                                            bool verbose) {
  const std::string dump = fs::path(folder) / (fs::path(path).filename().string() + ".dump");
  if (verbose) std::printf("abidump -a -f %s > %s\n", path.c_str(), dump.c_str());
  // No folder is passed here, unlike in the other steps, so a relative path still holds for the
  // program.
  const auto program = RunProgram({"abidump", "-a", "-f", AsArgument(path)}, ProgramOutput::kKept);
  if (program.Succeeded() && common::SaveFile(dump, program.output)) return dump;
  std::printf("Error in opening %s\n", dump.c_str());
  return std::nullopt;
}

}  // namespace marram
