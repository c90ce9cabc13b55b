/*
 * Gives the output files of a run their names and guards the files that are there already.
 * makeFileNames builds each path from the directory and the name of the run in `runFiles`, so
 * get_args must have filled these before. It then refuses a run whose info file exists, or whose
 * input looks like one of its own results. CheckInputFiles opens each given input once, to find an
 * unreadable one early.
 */
#include "tarpan/options/file_names.hpp"

#include <algorithm>
#include <cstddef>
#include <filesystem>
#include <string>
#include <string_view>

#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

// The longest path allowed: 1023 characters pass, 1024 are refused.
constexpr std::size_t kMaxPathLength = 1023;

// The directory must end in '/', as nothing is put between. "/out/", "info" and "r.1" give
// "/out/Tarpan_info.r.1".
std::string PathOf(const char* kind) {
  std::string path = runFiles.workdir + "Tarpan_" + kind + "." + runFiles.run_id;
  if (path.size() > kMaxPathLength) {
    Refuse("\nError: the output file name %s has more than %zu characters\n", path.c_str(),
           kMaxPathLength);
  }
  return path;
}

// Takes a label and the number behind it off the front of a text, if it begins with them.
bool TakeNumber(std::string_view& text, std::string_view label) {
  // The text is changed only on success. ".RUN.3" is taken whole; ".RUN.x" has no digit behind the
  // label and stays as it is.
  if (!text.starts_with(label)) return false;
  const std::size_t end = std::min(text.find_first_not_of("0123456789", label.size()), text.size());
  if (end == label.size()) return false;
  text.remove_prefix(end);
  return true;
}

// Whether a run of this name may write the file: all results are called Tarpan_KIND.NAME, some with
// the number of a search, a partition or a checkpoint behind it.
bool IsResultOfThisRun(const std::string& path) {
  std::error_code error;
  // Made absolute, because a bare file name has no parent directory to compare.
  const std::filesystem::path file = std::filesystem::absolute(path, error);
  // Compares the directories themselves, not their spelling, so "./" in a path makes no
  // difference. If one can't be looked up, the answer is no.
  if (!std::filesystem::equivalent(file.parent_path(), runFiles.workdir, error)) return false;
  const std::string name = file.filename().string();
  // The first dot ends the KIND; later ones may belong to the run's name.
  // "Tarpan_result.r.1.RUN.3" leaves "r.1.RUN.3", then ".RUN.3", then nothing: a result of r.1.
  const std::size_t dot = name.find('.');
  if (!name.starts_with("Tarpan_") || dot == std::string::npos) return false;
  std::string_view rest = name;
  rest.remove_prefix(dot + 1);
  if (!rest.starts_with(runFiles.run_id)) return false;
  rest.remove_prefix(runFiles.run_id.size());
  // May be absent, so the answer is ignored. A partition or plain number can still follow.
  TakeNumber(rest, ".RUN.");
  // Whatever is left over belongs to another name: for the run r.1, "r.10" leaves "0".
  return rest.empty() ||
         ((TakeNumber(rest, ".PARTITION.") || TakeNumber(rest, ".")) && rest.empty());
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

  // The info file stands for the whole run: if it exists, the name is taken.
  const std::string info = PathOf("info");
  if (filexists(info)) {
    Refuse(
        "Tarpan output files with the run ID <%s> already exist \n"
        "in directory %s ...... exiting\n",
        runFiles.run_id.c_str(), runFiles.workdir.c_str());
  }
  // Trees and model parameters are what an earlier run may have written, so only these inputs are
  // compared.
  for (const std::string* input :
       {&runFiles.tree_file, &runFiles.bootStrapFile, &runFiles.binaryModelParamsInputFileName}) {
    if (!input->empty() && IsResultOfThisRun(*input)) {
      Refuse(
          "\nError: the input file %s would be overwritten by this run,\n"
          "please choose another name for the run with -n\n",
          input->c_str());
    }
  }
  // Set last, so a refused run does not get the info file of the run before it.
  infoFile = {.infoFileName = info};
}

void CheckInputFiles() {
  for (const std::string* input :
       {&runFiles.seq_file, &runFiles.tree_file, &runFiles.weightFileName, &runFiles.modelFileName,
        &runFiles.excludeFileName, &runFiles.bootStrapFile, &runFiles.proteinModelFileName,
        &runFiles.secondaryStructureFileName, &runFiles.binaryModelParamsInputFileName}) {
    // An empty name means that the option wasn't given. Opening is the whole test; nothing is
    // read.
    if (!input->empty()) myfopen(*input, "rb");
  }
}

}  // namespace tarpan
