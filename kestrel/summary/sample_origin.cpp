/*
 * Finds out whether a file of samples belongs to a stepping-stone run and whether the present
 * settings fit that run. The evidence is the ID that a run writes into its files, the powers in
 * the ".ss" file, a note in the checkpoint and the times of the files. What isn't known counts as
 * no objection. The checks that return a status stop the command, while TellOfNewerSamples just
 * prints notes.
 */
#include "kestrel/summary/sample_origin.hpp"

#include <filesystem>

#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/mcmc/analysis_notes.hpp"
#include "kestrel/mcmc/earlier_steps.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/checkpoint.hpp"
#include "kestrel/samples/earlier_results.hpp"

namespace kestrel {
namespace {

// The run that wrote the last samples of a file; "" where the file doesn't say.
std::string LastId(const std::string& fileName) { return LastLine(fileName, "[ID:"); }

// A file that is missing or can't be asked counts as the oldest, so it is not reported as newer.
std::filesystem::file_time_type TimeOf(const std::string& fileName) {
  std::error_code error;
  const auto time = std::filesystem::last_write_time(settings.workingDir + fileName, error);
  return error ? std::filesystem::file_time_type::min() : time;
}

}  // namespace

// Equal IDs mean that the run of the ".ss" file also wrote these samples. If a later run has
// replaced the samples, the IDs differ and they are accepted.
Status RefuseStepSamples(const std::string& baseName, const std::string& fileName) {
  const std::string id = LastId(baseName + ".ss");
  if (id.empty() || LastId(fileName) != id) return NO_ERROR;
  PrintMessage("The samples in file \"%s\" come from a stepping-stone run, most of them not\n",
               fileName.c_str());
  return Refuse("from the posterior distribution. Only the command 'sumss' can summarize them.\n");
}

Status CompareWithSteps(const std::string& baseName, const std::string& fileName) {
  const std::string stepFile = baseName + ".ss";
  const std::string id = LastId(stepFile);
  const std::string idOfSamples = LastId(fileName);
  // The reverse of RefuseStepSamples: here the IDs must agree, but two different ones are needed
  // to refuse.
  if (!id.empty() && !idOfSamples.empty() && id != idOfSamples) {
    return Refuse("The samples in file \"%s\" aren't those of the stepping-stone run in \"%s\"\n",
                  fileName.c_str(), stepFile.c_str());
  }
  const std::string difference = FindDifference(ReadPowers(stepFile));
  if (difference.empty()) return NO_ERROR;
  PrintMessage("The present settings don't plan the steps of the run in file \"%s\":\n",
               stepFile.c_str());
  PrintMessage("   %s\n", difference.c_str());
  return Refuse("Set them with 'ssp' as they were in the run.\n");
}

Status CompareWithBurnin(const std::string& baseName, int generation) {
  if (TestOpenTextFileR(baseName + ".ss") == nullptr) return NO_ERROR;
  const std::string name = std::string(kFirstStepNote) + ": ";
  for (const std::string& note : ReadCheckPointNotes(baseName + ".ckp")) {
    // Skips other notes and the one that agrees. The whole note is compared, so 60 doesn't pass
    // for 600.
    if (!note.starts_with(name) || note == name + std::to_string(generation)) continue;
    PrintMessage("The run took its first step after generation %s, not after %d.\n",
                 note.substr(name.size()).c_str(), generation);
    return Refuse("Set 'burninss' with 'ssp' as it was in the run.\n");
  }
  return NO_ERROR;
}

void TellOfNewerSamples(const std::string& baseName, const std::string& fileName) {
  // The file name must contain a dot, or substr throws.
  const std::string ending = fileName.substr(fileName.rfind('.'));
  // One name for each mix of one or several runs and trees. The file itself is among them, but it
  // isn't newer than itself.
  for (const char* const kind : {"", ".run1", ".tree1", ".tree1.run1"}) {
    std::string other = baseName;
    other.append(kind).append(ending);
    if (TimeOf(other) <= TimeOf(fileName)) continue;
    PrintMessage("NOTE: The samples in file \"%s\" are newer. To summarize them, set the numbers\n",
                 other.c_str());
    PrintMessage("   of runs and trees to those of their run.\n");
  }
}

}  // namespace kestrel
