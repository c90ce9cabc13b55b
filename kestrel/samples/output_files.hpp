#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/samples/sample_file.hpp"

namespace kestrel {

// The run's stamp: ten digits that all its files carry.
inline std::string stamp;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)
void GetStamp();           // draws a new one

// Names of a run's files. Runs and trees are counted from 0; the names show a number only where
// there are several.
std::string ParameterFileName(const std::string& baseName, int run, int numRuns);
std::string TreeFileName(const std::string& baseName, int tree, int numTrees, int run, int numRuns);

// The comparetree command compares the first two runs, if there are two.
void SetComparedFiles(int numTrees);
void SetFileNames();  // the summaries read the files of chainParams.chainFileName

// Opens an output file for writing; asks before it replaces one, as the settings say. Process 0
// only.
File OpenNewKSPrintFile(const std::string& name);
// The same for a file whose earlier content, if it isn't to be kept, stays until there is new one.
// Not open after a failure.
SampleFile OpenNewSampleFile(const std::string& name, const std::string& closing = "");

// The files of a run, on process 0.
struct RunFiles {
  std::vector<SampleFile> fpParm;               // [run]
  std::vector<std::vector<SampleFile>> fpTree;  // [run][printed tree]
  SampleFile fpMcmc;
  SampleFile fpSS;
  int lastSample = 0;  // generation
};
Status PreparePrintFiles(RunFiles& files);  // for a new run
// All files get a sample or none does, so that the runs can still be summarized.
void BeginSample(RunFiles& files);
void DropSample(RunFiles& files);
Status FlushRunFiles(RunFiles& files);      // until they would survive a power failure
Status CloseKSPrintFiles(RunFiles& files);  // ERROR when something wasn't written

// What an appended run takes over from the files of the earlier one.
struct EarlierResults {
  int lastGeneration = 0;  // up to which samples are kept
  int lastStep = 0;        // of a stepping-stone run, up to which its results are kept
  int lastSample = -1;     // generation of the last one that must be there, -1 for unknown

  int numRows = 0;                       // samples in each parameter file
  int numTreeSamples = 0;                // in each tree file
  std::vector<KesFlt> marginalLnL;       // [run] sum over the steps
  std::vector<KesFlt> splitFrequencies;  // [topology * steps + step] how much the runs differed
};
// Shortens the files and opens them for more. The old ones are kept under names with "~".
Status ReusePreviousResults(RunFiles& files, EarlierResults& results);

}  // namespace kestrel
