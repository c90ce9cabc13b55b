/*
 * Names, opens and closes the output files of sumt. One table ties each member of SumtFiles to its
 * ending, and asking, opening and closing all go through it, so a new file needs only a new entry
 * there. For the first tree parameter, questions about earlier results come before anything is
 * opened.
 */
#include "kestrel/summary/sumt_files.hpp"

#include <algorithm>
#include <array>

#include "common/format.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/output_files.hpp"
#include "kestrel/samples/overwrite_permission.hpp"

namespace kestrel {
namespace {

struct SumtFile {
  File SumtFiles::*file;
  const char* ending;
  bool isNexus;
};
constexpr auto kFiles = std::to_array<SumtFile>({
    {&SumtFiles::fpParts, ".parts", NO},
    {&SumtFiles::fpTstat, ".tstat", NO},
    {&SumtFiles::fpVstat, ".vstat", NO},
    {&SumtFiles::fpCon, ".con.tre", YES},
    {&SumtFiles::fpTrees, ".trprobs", YES},
});

Status AskToOverwrite(int treeNo) {
  const auto isThere = [&](const SumtFile& file) {
    return TestOpenTextFileR(SumtOutputName(treeNo) + file.ending) != nullptr;
  };
  // One existing file of the five is enough to ask, and the answer covers them all.
  if (std::ranges::none_of(kFiles, isThere)) return NO_ERROR;
  KestrelPrint("\n");
  PrintMessage("There are previous tree sample summaries saved using the same filenames.\n");
  if (MayReplaceResults()) return NO_ERROR;
  PrintMessage("Please specify a different output file name before running the sumt command.\n");
  PrintMessage("   You can do that using 'sumt outputfile=<name>'. You can also move or\n");
  return Refuse("   rename the old result files.\n");
}

}  // namespace

std::string SumtOutputName(int treeNo) {
  if (sumtParams.numTrees == 1) return sumtParams.sumtOutfile;
  return common::Format("%s.tree%d", sumtParams.sumtOutfile.c_str(), treeNo + 1);
}

Status OpenSumtFiles(int treeNo, SumtFiles& files) {
  if (treeNo == 0 && !settings.noWarn) {
    for (int tree = 0; tree < sumtParams.numTrees; ++tree) {
      if (AskToOverwrite(tree) != NO_ERROR) return ERROR;
    }
  }
  for (const SumtFile& file : kFiles) {
    // All names are tried before the first file is opened for output, so a name that can't be
    // written stops the command early.
    if (TestWriting(SumtOutputName(treeNo) + file.ending) != NO_ERROR) return ERROR;
  }
  for (const SumtFile& file : kFiles) {
    // The file stays null, and CloseSumtFile passes over it without an error.
    if (file.file == &SumtFiles::fpTrees && !sumtParams.calcTreeprobs) continue;
    File& opened = files.*file.file;
    opened = OpenNewKSPrintFile(SumtOutputName(treeNo) + file.ending);
    if (opened == nullptr) return ERROR;
    if (file.isNexus) KestrelPrintf(opened.get(), "#NEXUS\n\n");
    if (stamp.size() > 1) KestrelPrintf(opened.get(), "[ID: %s]\n", stamp.c_str());
  }
  return NO_ERROR;
}

Status CloseSumtFile(File& file, const std::string& name) {
  // Buffered text may be written only on closing, so a full disk can show up as late as here.
  if (file == nullptr || SafeFclose(file) == 0) return NO_ERROR;
  return Refuse("Could not write all of file \"%s\"\n", name.c_str());
}

Status CloseSumtFiles(int treeNo, SumtFiles& files) {
  Status status = NO_ERROR;
  for (const SumtFile& file : kFiles) {
    const std::string name = SumtOutputName(treeNo) + file.ending;
    // The loop goes on after a failure, so that the remaining files are closed too.
    if (CloseSumtFile(files.*file.file, name) != NO_ERROR) status = ERROR;
  }
  return status;
}

}  // namespace kestrel
