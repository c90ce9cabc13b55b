/*
 * Opens and closes NEXUS blocks by setting and clearing flags in execution, which other commands
 * consult. DoBeginParm and DoEndBlock both search kBlocks, so a row there defines a block's name,
 * flag and the data it replaces. Blocks may be nested, and the table's order then decides which
 * one an end command closes.
 */
#include "kestrel/data/nexus_blocks.hpp"

#include <array>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/language/file_execution.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/records/user_trees.hpp"

namespace kestrel {
namespace {

struct Block {
  std::string_view parmName;
  const char* name;
  // Points to a member, so that one loop can test and set the flag of any block.
  bool Execution::*flag;
  void (*release)();  // what a new block of this kind replaces
};

// Unlike ReleaseData, leaves the taxa in place, so a characters block can follow a taxa block.
void ReleaseCharacters() {
  FreeModel();
  FreeCharacters();
}
void ReleaseData() {
  FreeModel();
  FreeMatrix();
}

// The end command leaves the first of them that is open.
constexpr auto kBlocks = std::to_array<Block>({
    {"Kestrel", "kestrel", &Execution::inKestrelBlock, nullptr},
    {"Data", "data", &Execution::inDataBlock, ReleaseData},
    {"Characters", "characters", &Execution::inCharactersBlock, ReleaseCharacters},
    {"Taxa", "taxa", &Execution::inTaxaBlock, ReleaseData},
    {"Trees", "trees", &Execution::inTreesBlock, nullptr},
});

}  // namespace

Status DoNexusParm(std::string_view /*parmName*/, const std::string& /*tkn*/) {
  PrintMessage("Expecting NEXUS formatted file\n");
  parser.expecting = Expecting(TOKEN_COMMAND);
  return NO_ERROR;
}

Status DoBeginParm(std::string_view parmName, const std::string& tkn) {
  parser.expecting = Expecting(TOKEN_SEMICOLON);
  for (const Block& block : kBlocks) {
    if (block.parmName != parmName) continue;
    // Old data go as soon as the block begins, even if it turns out to be empty.
    if (block.release != nullptr) block.release();
    KestrelPrint("   Reading %s block\n", block.name);
    execution.*block.flag = YES;
    settings.spacer = "   ";
    return NO_ERROR;
  }
  KestrelPrint("   Skipping \"%s\" block\n", tkn.c_str());
  execution.inForeignBlock = YES;
  settings.spacer = "";
  return NO_ERROR;
}

Status DoEndBlock() {
  for (const Block& block : kBlocks) {
    if (!(execution.*block.flag)) continue;
    KestrelPrint("   Exiting %s block\n", block.name);
    // Taxa are of use only with a name for each, so a count without all its labels is dropped.
    if (block.flag == &Execution::inTaxaBlock && taxa.numNamedTaxa < taxa.numTaxa) {
      PrintMessage("Leaving taxa block without taxon labels being defined\n");
      FreeTaxa();
    }
    if (block.flag == &Execution::inTreesBlock) ResetTranslateTable();
    execution.*block.flag = NO;
    settings.spacer = "";
    return NO_ERROR;
  }
  KestrelPrint("   Unknown \"end\" statement\n");
  return ERROR;
}

}  // namespace kestrel
