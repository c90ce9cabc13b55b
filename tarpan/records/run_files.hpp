#pragma once

#include <string>

namespace tarpan {

// The files of a run, as the options name them, and the paths that its results go to. The info file
// belongs to base/console.hpp.
struct RunFiles {
  std::string run_id;
  std::string workdir;  // ends in '/'

  // Input. Empty: not given.
  std::string seq_file;
  std::string tree_file;  // -t, -r and -g
  std::string weightFileName;
  std::string modelFileName;  // partitions
  std::string excludeFileName;
  std::string bootStrapFile;  // several trees (-z)
  std::string proteinModelFileName;
  std::string secondaryStructureFileName;
  std::string binaryModelParamsInputFileName;

  // Output.
  std::string permFileName;  // parsimony start trees
  std::string resultFileName;
  std::string logFileName;
  std::string checkpointFileName;
  std::string randomFileName;
  std::string bootstrapFileName;
  std::string bipartitionsFileName;
  std::string bipartitionsFileNameBranchLabels;
  std::string perSiteLLsFileName;
  std::string binaryModelParamsOutputFileName;
  // Named like the others, but no run writes them.
  std::string ratesFileName;
  std::string lengthFileName;
  std::string lengthFileNameModel;
};
inline RunFiles runFiles;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// The path of a result file whose kind belongs to a single analysis.
inline std::string ResultPath(const std::string& kind) {
  return runFiles.workdir + "Tarpan_" + kind + "." + runFiles.run_id;
}

}  // namespace tarpan
