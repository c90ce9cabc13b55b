#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"

namespace kestrel {

// The run's stamp: ten digits that all its files carry.
inline std::string stamp;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)
void GetStamp();           // draws a new one

// Names of a run's files. Runs and trees are counted from 0; the names show a number only where
// there are several.
std::string ParameterFileName(const std::string& baseName, int run, int numRuns);
std::string TreeFileName(const std::string& baseName, int tree, int numTrees, int run, int numRuns);

void SetFileNames();  // the summaries read the files of chainParams.chainFileName

// Opens an output file for writing; asks before it replaces one, as the settings say. Process 0
// only.
File OpenNewKSPrintFile(const std::string& name);

// The files of a run, on process 0.
struct RunFiles {
  std::vector<File> fpParm;               // [run]
  std::vector<std::vector<File>> fpTree;  // [run][printed tree]
  File fpMcmc;
  File fpSS;
};
Status PreparePrintFiles(RunFiles& files);  // for a new run
// For an appended run: the old samples up to the generation, each file replaced only once its new
// one is whole. Gives the number of trees and the last stepping-stone step that were kept.
Status ReusePreviousResults(RunFiles& files, int lastGeneration, int& numTreeSamples,
                            int& lastStep);
Status CloseKSPrintFiles(RunFiles& files);  // ERROR when something wasn't written

}  // namespace kestrel
