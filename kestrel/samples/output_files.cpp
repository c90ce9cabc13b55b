/*
 * Names, opens, shortens and closes the output files of a run. ListFiles pairs each file name with
 * its place in RunFiles, and both ways to start a run work through that list. PreparePrintFiles
 * asks about old files and opens them for a new run; ReusePreviousResults writes shortened copies
 * under other names and moves them into place once all are complete. During the run, the remaining
 * functions act on whichever of the files are open, so samples can be marked, dropped and flushed
 * together.
 */
#include "kestrel/samples/output_files.hpp"

#include <algorithm>
#include <filesystem>

#include "common/format.hpp"
#include "common/save_file.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/model/chain_trees.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/earlier_results.hpp"
#include "kestrel/samples/overwrite_permission.hpp"

namespace kestrel {
namespace {

using common::Format;

// Ends the trees block, whose old end CopyTreeResults leaves out of a shortened file.
const char* const kTreesEnd = "end;\n";

bool Exists(const std::string& name) { return TestOpenTextFileR(name) != nullptr; }

// A program that was killed may have left half a line.
void EndLastLine(std::FILE* file) {
  // In an empty file the seek fails, so no blank line is added. The second seek is needed because
  // a stream must be repositioned between reading and writing.
  if (std::fseek(file, -1, SEEK_END) == 0 && std::getc(file) != '\n') {
    std::fseek(file, 0, SEEK_END);
    std::fputc('\n', file);
  }
}

// Whether an output file keeps its content; asks as the settings say.
bool IsKept(const std::string& name) {
  if (!Exists(name)) return NO;
  // With noWarn the setting decides alone; otherwise the user's answer replaces it.
  bool overwrites = settings.autoOverwrite;
  if (!settings.noWarn) {
    KestrelPrint("\n");
    PrintMessage("File \"%s\" already exists\n", name.c_str());
    overwrites = WantTo("Overwrite information in this file");
  }
  PrintMessage("%s file \"%s\"\n", overwrites ? "Overwriting" : "Appending to", name.c_str());
  return !overwrites;
}

File OpenForMore(const std::string& name) {
  File file = OpenTextFileA(name);
  if (file) EndLastLine(file.get());
  return file;
}

// The files of a run with their names, in the order in which they are opened.
struct NamedFile {
  std::string name;
  SampleFile* file;
  const char* closing = "";
};
std::vector<NamedFile> ListFiles(RunFiles& files) {
  const std::string& base = chainParams.chainFileName;
  const int numRuns = chainParams.numRuns;
  const int numTrees = static_cast<int>(PrintedTrees().size());
  // The vectors get their full size before any address is taken. A later resize could move the
  // elements and leave the pointers in the list dangling; the same holds for the trees below.
  files.fpParm.resize(numRuns);
  files.fpTree.resize(numRuns);
  std::vector<NamedFile> list;
  for (int run = 0; run < numRuns; ++run) {
    list.push_back({ParameterFileName(base, run, numRuns), &files.fpParm[run]});
    files.fpTree[run].resize(numTrees);
    for (int tree = 0; tree < numTrees; ++tree) {
      list.push_back(
          {TreeFileName(base, tree, numTrees, run, numRuns), &files.fpTree[run][tree], kTreesEnd});
    }
  }
  if (chainParams.mcmcDiagn) list.push_back({base + ".mcmc", &files.fpMcmc});
  if (chainParams.isSS) list.push_back({base + ".ss", &files.fpSS});
  return list;
}

Status CheckNoOtherRun(const std::vector<NamedFile>& list) {
  // An analysis with another number of runs would share the checkpoint.
  const std::string& base = chainParams.chainFileName;
  // Checks the names for one run and for several, whatever this run uses. With base "b" these are
  // "b.p" and "b.run1.p", so a run with another number of runs is noticed as well.
  std::vector<std::string> names = {ParameterFileName(base, 0, 1), ParameterFileName(base, 0, 2)};
  for (const NamedFile& entry : list) names.push_back(entry.name);
  const auto found = std::ranges::find_if(names, IsOfOtherProcess);
  if (found == names.end()) return NO_ERROR;
  PrintMessage("Another run is writing to file \"%s\". Wait until it has ended, or\n",
               found->c_str());
  return Refuse("specify a different file name using 'mcmc filename=<name>'.\n");
}

// Asks once for all files of an earlier run.
Status AskToOverwrite(const std::vector<NamedFile>& list) {
  const auto isThere = [](const NamedFile& file) {
    // An .ss file alone doesn't raise the question.
    return !file.name.ends_with(".ss") && Exists(file.name);
  };
  if (std::ranges::none_of(list, isThere)) return NO_ERROR;
  KestrelPrint("\n");
  PrintMessage("There are results from a previous run saved using the same filename(s).\n");
  if (MayReplaceResults()) return NO_ERROR;
  PrintMessage("Please specify a different file name before running the mcmc analysis.\n");
  PrintMessage("   You can do that using 'mcmc filename=<name>'. You can also move or\n");
  return Refuse("   rename the old result files.\n");
}

std::string CheckpointPath() { return settings.workingDir + chainParams.chainFileName + ".ckp"; }

// The earlier run can't be appended to any more, but its last state isn't lost.
void PutCheckpointAside() {
  const std::string path = CheckpointPath();
  std::error_code ignored;
  // A missing checkpoint is normal here, so the error is ignored.
  std::filesystem::rename(path, path + "~", ignored);
}

// Where the shortened copy of a file is made.
std::string NewName(const std::string& name) { return name + ".new"; }

Status CopyEarlier(std::FILE* newFile, const std::string& name, EarlierResults& results) {
  if (name.ends_with(".ss")) {
    return CopyProcessSsFile(newFile, name, results.lastStep, results.marginalLnL,
                             results.splitFrequencies);
  }
  KeptSamples kept;
  const bool hasTrees = name.ends_with(".t");
  // Both functions have the same signature, so the file's ending picks the one to call.
  if ((hasTrees ? CopyTreeResults : CopyResults)(newFile, name, results.lastGeneration, kept) !=
      NO_ERROR) {
    return ERROR;
  }
  if (name.ends_with(".mcmc")) return NO_ERROR;
  int& number = hasTrees ? results.numTreeSamples : results.numRows;
  // The first file with samples sets the number and the others must match it. Trees and parameter
  // rows are counted apart.
  if (number == 0) number = kept.number;
  if (kept.number != number) {
    return Refuse("File \"%s\" has %d %s up to generation %d, others have %d\n", name.c_str(),
                  kept.number, hasTrees ? "trees" : "samples", results.lastGeneration, number);
  }
  // When the last sample isn't known, the first file checked sets it. If that one ends at
  // generation 500 and another at 400, the second is refused, as the files would no longer line
  // up.
  if (results.lastSample < 0) results.lastSample = kept.last;
  if (kept.last == results.lastSample) return NO_ERROR;
  return Refuse("The last sample in file \"%s\" is that of generation %d, it should be %d\n",
                name.c_str(), kept.last, results.lastSample);
}

Status Shorten(const NamedFile& entry, EarlierResults& results) {
  File file = OpenOwnFile(NewName(entry.name));
  // Emptied first, since an attempt that was broken off may have left a copy under this name.
  if (!file || Empty(file, NewName(entry.name)) != NO_ERROR) return ERROR;
  const Status status = CopyEarlier(file.get(), entry.name, results);
  *entry.file = SampleFile(std::move(file), entry.name, entry.closing);
  // The file is handed to entry.file before the status is looked at. After a failure
  // ReusePreviousResults finds it open and so knows that there is a copy to remove.
  if (status != NO_ERROR || entry.file->Write("") != NO_ERROR) return ERROR;
  return entry.file->Flush();
}

// A longer backup holds samples that no other file has.
Status ReplaceFile(const std::string& name) {
  const std::string path = settings.workingDir + name;
  std::error_code error;
  // Without a backup this sets the error, and isLonger becomes false.
  const auto backupSize = std::filesystem::file_size(path + "~", error);
  const bool isLonger = !error && backupSize > std::filesystem::file_size(path, error);
  // A backup of 900 bytes isn't replaced by a file of 600: the shorter file is then simply
  // overwritten by the rename.
  if (!isLonger && KeepBackup(name) != NO_ERROR) return ERROR;
  std::filesystem::rename(settings.workingDir + NewName(name), path, error);
  return error ? Refuse("Could not rename file %s\n", path.c_str()) : NO_ERROR;
}

std::vector<SampleFile*> OpenFiles(RunFiles& files) {
  std::vector<SampleFile*> open;
  for (SampleFile& file : files.fpParm) open.push_back(&file);
  for (std::vector<SampleFile>& row : files.fpTree) {
    for (SampleFile& file : row) open.push_back(&file);
  }
  open.insert(open.end(), {&files.fpMcmc, &files.fpSS});
  // Files that this run doesn't use, such as fpSS without stepping stones, were not opened and
  // drop out here.
  std::erase_if(open, [](const SampleFile* file) { return !file->IsOpen(); });
  return open;
}

Status ForEachFile(RunFiles& files, Status (SampleFile::*function)()) {
  Status status = NO_ERROR;
  for (SampleFile* file : OpenFiles(files)) {
    // Goes on after a failure, so that the other files are still flushed or closed.
    if ((file->*function)() != NO_ERROR) status = ERROR;
  }
  return status;
}

}  // namespace

void GetStamp() {
  stamp.clear();
  for (int i = 0; i < 10; ++i) {
    // RandomIndex picks one of ten values, which added to '0' gives a digit.
    stamp += static_cast<char>('0' + RandomIndex(10, settings.runIDSeed));
  }
  PrintMessage("MCMC stamp = %s\n", stamp.c_str());
}

std::string ParameterFileName(const std::string& baseName, int run, int numRuns) {
  // Run 0 of 2 with base "b" gives "b.run1.p", a single run "b.p".
  return baseName + (numRuns > 1 ? Format(".run%d.p", run + 1) : ".p");
}

std::string TreeFileName(const std::string& baseName, int tree, int numTrees, int run,
                         int numRuns) {
  // Tree 1 of 3 in run 0 of 2 with base "b" gives "b.tree2.run1.t".
  return baseName + (numTrees > 1 ? Format(".tree%d", tree + 1) : "") +
         (numRuns > 1 ? Format(".run%d.t", run + 1) : ".t");
}

void SetComparedFiles(int numTrees) {
  const std::string& base = chainParams.chainFileName;
  const int numRuns = chainParams.numRuns;
  comptreeParams.filename1 = TreeFileName(base, 0, numTrees, 0, numRuns);
  // With a single run both names are the same file.
  comptreeParams.filename2 = TreeFileName(base, 0, numTrees, numRuns > 1 ? 1 : 0, numRuns);
}

void SetFileNames() {
  const std::string& base = chainParams.chainFileName;
  const int numRuns = chainParams.numRuns;
  sumtParams.sumtFileName = sumtParams.sumtOutfile = base;
  sumpParams.fileName = sumpParams.outputName = base;
  SetComparedFiles(1);
  comptreeParams.outputName = base;
  plotParams.fileName = ParameterFileName(base, 0, numRuns);
  PrintMessage("Setting chain output file names to \"%s%s.<p/t>\"\n", base.c_str(),
               numRuns > 1 ? ".run<i>" : "");
}

File OpenNewKSPrintFile(const std::string& name) {
  return IsKept(name) ? OpenForMore(name) : OpenTextFileW(name);
}

SampleFile OpenNewSampleFile(const std::string& name, const std::string& closing) {
  // Asked before the file is opened, because opening creates it and it would then seem to exist
  // already.
  const bool isKept = IsKept(name);
  File file = OpenOwnFile(name);
  if (!file) return {};
  if (isKept) EndLastLine(file.get());
  SampleFile opened(std::move(file), name, closing);
  if (!isKept) opened.StartAnew();
  return opened;
}

Status PreparePrintFiles(RunFiles& files) {
  if (!IsRoot()) return NO_ERROR;
  OverwritePermission permission;
  const std::vector<NamedFile> list = ListFiles(files);
  if (CheckNoOtherRun(list) != NO_ERROR) return ERROR;
  if (!settings.noWarn && AskToOverwrite(list) != NO_ERROR) return ERROR;
  for (const NamedFile& entry : list) {
    *entry.file = OpenNewSampleFile(entry.name, entry.closing);
    if (!entry.file->IsOpen()) return ERROR;
  }
  // Comes after all files are open, so a failure before this point leaves the old checkpoint in
  // its place.
  PutCheckpointAside();
  common::RemoveUnfinished(CheckpointPath());
  // Reached only on success; the earlier returns leave without keeping the permission.
  permission.Keep();
  return NO_ERROR;
}

Status ReusePreviousResults(RunFiles& files, EarlierResults& results) {
  // Reset before the process check, so the counts are 0 on the other processes too. lastSample
  // isn't reset, since the caller may pass in a known one.
  results.numRows = results.numTreeSamples = 0;
  if (!IsRoot()) return NO_ERROR;
  const std::vector<NamedFile> list = ListFiles(files);
  if (CheckNoOtherRun(list) != NO_ERROR) return ERROR;
  // No file is touched before all new ones are whole.
  const bool areReady = std::ranges::all_of(
      list, [&](const NamedFile& entry) { return Shorten(entry, results) == NO_ERROR; });
  for (const NamedFile& entry : list) {
    if (areReady && ReplaceFile(entry.name) != NO_ERROR) return ERROR;
    std::error_code ignored;
    // all_of stops at the first failure, so later entries may not have been opened and have no
    // copy to remove.
    if (!areReady && entry.file->IsOpen()) {
      std::filesystem::remove(settings.workingDir + NewName(entry.name), ignored);
    }
  }
  common::RemoveUnfinished(CheckpointPath());
  files.lastSample = results.lastSample;
  return areReady ? NO_ERROR : ERROR;
}

void BeginSample(RunFiles& files) {
  // The marks set here are where DropSample goes back to, so this must be called before a sample
  // is written.
  for (SampleFile* file : OpenFiles(files)) file->Mark();
}

void DropSample(RunFiles& files) {
  for (SampleFile* file : OpenFiles(files)) file->GoBackToMark();
}

Status FlushRunFiles(RunFiles& files) { return ForEachFile(files, &SampleFile::Flush); }

Status CloseKSPrintFiles(RunFiles& files) { return ForEachFile(files, &SampleFile::Close); }

}  // namespace kestrel
