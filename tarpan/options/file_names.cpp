#include "tarpan/options/file_names.hpp"

#include <array>
#include <cstddef>
#include <filesystem>
#include <regex>
#include <string>

#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

constexpr std::size_t kMaxPathLength = 1023;

std::string PathOf(const char* kind) {
  std::string path = runFiles.workdir + "Tarpan_" + kind + "." + runFiles.run_id;
  if (path.size() > kMaxPathLength) {
    Refuse("\nError: the output file name %s has more than %zu characters\n", path.c_str(),
           kMaxPathLength);
  }
  return path;
}

// Whether a run of this name may write the file: all results are called Tarpan_KIND.NAME, some with
// the number of a search, a partition or a checkpoint behind it.
bool IsResultOfThisRun(const std::string& path) {
  std::error_code error;
  const std::filesystem::path file = std::filesystem::absolute(path, error);
  if (!std::filesystem::equivalent(file.parent_path(), runFiles.workdir, error)) return false;
  const std::string name = file.filename().string();
  const std::size_t dot = name.find('.');
  if (!name.starts_with("Tarpan_") || dot == std::string::npos) return false;
  const std::string rest = name.substr(dot + 1);
  static const std::regex kNumbers(R"((\.RUN\.\d+)?(\.PARTITION\.\d+|\.\d+)?)");
  return rest.starts_with(runFiles.run_id) &&
         std::regex_match(rest.substr(runFiles.run_id.size()), kNumbers);
}

}  // namespace

void makeFileNames() {
  runFiles.permFileName = PathOf("parsimonyTree");
  runFiles.resultFileName = PathOf("result");
  runFiles.logFileName = PathOf("log");
  runFiles.checkpointFileName = PathOf("checkpoint");
  runFiles.randomFileName = PathOf("randomTree");
  runFiles.bootstrapFileName = PathOf("bootstrap");
  runFiles.bipartitionsFileName = PathOf("bipartitions");
  runFiles.bipartitionsFileNameBranchLabels = PathOf("bipartitionsBranchLabels");
  runFiles.ratesFileName = PathOf("perSiteRates");
  runFiles.lengthFileName = PathOf("treeLength");
  runFiles.lengthFileNameModel = PathOf("treeLengthModel");
  runFiles.perSiteLLsFileName = PathOf("perSiteLLs");
  runFiles.binaryModelParamsOutputFileName = PathOf("binaryModelParameters");

  const std::string info = PathOf("info");
  if (filexists(info)) {
    Refuse(
        "Tarpan output files with the run ID <%s> already exist \n"
        "in directory %s ...... exiting\n",
        runFiles.run_id.c_str(), runFiles.workdir.c_str());
  }
  for (const std::string* input :
       {&runFiles.tree_file, &runFiles.bootStrapFile, &runFiles.binaryModelParamsInputFileName}) {
    if (!input->empty() && IsResultOfThisRun(*input)) {
      Refuse(
          "\nError: the input file %s would be overwritten by this run,\n"
          "please choose another name for the run with -n\n",
          input->c_str());
    }
  }
  infoFile = {.infoFileName = info};
}

}  // namespace tarpan
