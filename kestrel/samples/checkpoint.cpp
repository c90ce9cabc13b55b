/*
 * Saves the current state of all chains as a NEXUS text whose commands set it again, and reads
 * back the comments at the head of such a file. PrintCheckPoint joins a heading, a trees block,
 * start values and tuning values; the start values refer to the trees by name. Chains are spread
 * over processes, so all of them must build the text in step, while process 0 alone writes it.
 * Reading stops before the first block and leaves the commands alone.
 */
#include "kestrel/samples/checkpoint.hpp"

#include <optional>
#include <sstream>
#include <utility>

#include "common/format.hpp"
#include "common/parse_number.hpp"
#include "common/save_file.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/model/chain_trees.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/samples/output_files.hpp"
#include "kestrel/samples/sample_columns.hpp"
#include "kestrel/samples/tree_lines.hpp"
#include "kestrel/trees/newick_writer.hpp"

namespace kestrel {
namespace {

using common::Format;

// Otherwise numbers in trees have only as many digits as the user wants to see.
class AllDigits {
 public:
  // The user's settings are copied before they are overwritten, and the destructor puts them back
  // however the scope is left.
  AllDigits() : scientific_(settings.scientific), precision_(settings.precision) {
    settings.scientific = YES;
    settings.precision = 15;
  }
  ~AllDigits() {
    settings.scientific = scientific_;
    settings.precision = precision_;
  }
  AllDigits(const AllDigits&) = delete;
  AllDigits& operator=(const AllDigits&) = delete;

 private:
  bool scientific_;
  int precision_;
};

// The lines of all chains, on process 0.
template <class Line>
std::string ForEachChain(Line line) {
  std::string lines;
  for (int slot = 0; slot < chainStates.numLocalChains; ++slot) lines += line(slot);
  // The other processes send their lines and still return them, so their result is partial. As
  // each call pairs one send with one receive, all processes must make the same calls in the same
  // order; a call skipped on one of them would mix up the text.
  if (!IsRoot()) SendTo(0, lines);
  for (int i = 1; IsRoot() && i < processes.num_procs; ++i) lines += ReceiveFrom(i);
  return lines;
}

// The chain that the slot stands for at the moment, as commands name it.
std::string ChainLabel(int slot) {
  const int id = chainStates.chainId[slot];
  // Chain ids run on through the runs, and commands count both from 1: with 4 chains per run, id 6
  // is run 6 / 4 + 1 = 2 and chain 6 % 4 + 1 = 3, giving "(2,3)=".
  return Format("(%d,%d)=", id / chainParams.numChains + 1, id % chainParams.numChains + 1);
}

std::string NameOfTree(const Param& param, int slot) {
  // Both the trees block and the start values take the name from here, which is what ties them
  // together. Chains must not change slots between the two.
  return TreeName(param.treeIndex, chainStates.chainId[slot]);
}

bool IsFirstWithTree(const Param& param) {
  // Picks the parameters whose trees get a line in the trees block. A topology counts only when it
  // is its own first subparameter, so subParams of a topology must not be empty.
  return param.paramType == PARAM_BRLENS || param.paramType == PARAM_SPECIESTREE ||
         (param.paramType == PARAM_TOPOLOGY && param.subParams[0] == &param);
}

std::string Newick(const Param& param, const ChainState& state) {
  const BinaryTree& tree = state.Tree(param);
  // Events are recognized only as the first subparameter of the branch lengths.
  const bool hasEvents = param.paramType == PARAM_BRLENS && !param.subParams.empty() &&
                         param.subParams[0]->paramType == PARAM_CPPEVENTS;
  if (hasEvents) return EventTreeText(tree.root->left, state, param, YES);
  return TreeText(param, state, tree.root->left, param.paramType != PARAM_TOPOLOGY, tree.isRooted);
}

std::string TreeLine(const Param& param, int slot) {
  const ChainState state = CurrentState(slot);
  std::string text = "\ttree " + NameOfTree(param, slot) + BranchValueNames(param, " ") + " = ";
  // Being a clock tree isn't enough: the model may have no clock rate parameter, and then the
  // comment is left out.
  if (state.Tree(param).isClock && ModelOf(param).clockRateParam != nullptr) {
    const Param& clockRate = *ModelOf(param).clockRateParam;
    const KesFlt rate = state.Values(clockRate)[0];
    text += "[&R] [&clockrate = " + KsPrintNum(rate) + "] ";
  }
  return text + Newick(param, state) + ";\n";
}

std::string TreesBlock() {
  std::string text = "\nbegin trees;\n\ttranslate\n" + TranslateLines(localTaxa.localTaxonNames);
  for (const Param& param : params) {
    if (!IsFirstWithTree(param)) continue;
    text += ForEachChain([&param](int slot) { return TreeLine(param, slot); });
  }
  return text + "end;\n\n";
}

// Sets a parameter from a tree of the trees block.
std::string FromTree(const Param& param, const Param& ofTree) {
  return ForEachChain([&](int slot) {
    return "\t\t" + param.name + ChainLabel(slot) + NameOfTree(ofTree, slot) + "\n";
  });
}

std::string StartTrees() {
  // Three passes fix the order of the commands, whatever the order in params: topologies, branch
  // lengths with their subparameters, then species trees with their population sizes.
  std::string text;
  for (const Param& param : params) {
    if (param.paramType == PARAM_TOPOLOGY) text += FromTree(param, param);
  }
  for (const Param& param : params) {
    if (param.paramType != PARAM_BRLENS) continue;
    text += FromTree(param, param);
    // These parameters refer to the tree of the branch lengths, not to one of their own.
    for (const Param* clock : param.subParams) text += FromTree(*clock, param);
  }
  for (const Param& param : params) {
    if (param.paramType != PARAM_SPECIESTREE) continue;
    text += FromTree(param, param);
    if (const Param* popSizes = BranchPopSizes(param)) text += FromTree(*popSizes, param);
  }
  return text;
}

// The numbers that the startvals command expects for a parameter.
std::vector<std::string> Numbers(const Param& param, const ChainState& state) {
  std::vector<std::string> numbers;
  const auto add = [&numbers](std::span<const KesFlt> values) {
    for (const KesFlt value : values) numbers.push_back(Format("%.15e", value));
  };
  const std::span<const KesFlt> subValues = state.SubValues(param);
  // Outside standard data the frequencies are the subvalues alone; the main values are left out.
  if (param.paramType == PARAM_STATEFREQ && SettingsOf(param).dataType != STANDARD) {
    add(subValues);
    return numbers;
  }
  add(state.Values(param));
  for (const int value : state.IntValues(param)) {
    numbers.push_back(std::to_string(value));
  }
  if (param.paramType == PARAM_STATEFREQ) {
    // With binary characters the list starts with two derived frequencies for each beta category,
    // which are skipped: 4 categories skip 8 numbers.
    const int derived = param.hasBinaryStd ? 2 * ModelOf(param).numBetaCats : 0;
    add(state.StdStateFreqs(param).subspan(derived));
  }
  if (param.paramType == PARAM_OMEGA) {
    // From kOmegaM10 up all subvalues are written, below it just the first half, so 12 become 6.
    // The comparison relies on the order of the parameter ids.
    const bool hasShapes = param.paramId >= kOmegaM10;
    add(subValues.first(hasShapes ? subValues.size() : subValues.size() / 2));
  }
  return numbers;
}

std::string StartNumbers() {
  std::string text;
  for (const Param& param : params) {
    if (!HasColumns(param)) continue;
    text += ForEachChain([&param](int slot) {
      std::string line = "\t\t" + param.name + ChainLabel(slot);
      char separator = '(';
      for (const std::string& number : Numbers(param, CurrentState(slot))) {
        // exchange returns the old separator, so '(' comes before the first number and ',' before
        // the later ones.
        line += std::exchange(separator, ',') + number;
      }
      return line + ")\n";
    });
  }
  return text;
}

// Empty when no proposal in use is tuned: the command can't stand alone.
std::string Propset() {
  std::string text;
  for (const McmcMove* move : usedMoves) {
    if (move->moveType->autotuneFunction == nullptr) continue;
    text += ForEachChain([move](int slot) {
      // A move keeps its tuning by chain id, not by slot, so the value stays with the chain when
      // it changes slots.
      const ChainMove& chain = move->chains[chainStates.chainId[slot]];
      return "\t\t" + move->name + "$" + move->moveType->tuning[0].abbreviation + ChainLabel(slot) +
             Format("%.15e\n", chain.tuningParam[0]);
    });
  }
  return text.empty() ? text : "\tpropset\n" + text + "\t;\n";
}

// Writer and reader share these two beginnings. "[generation:" is spelled out in both Heading and
// ReadCheckPointInfo and must be changed in both.
constexpr std::string_view kStepSums = "[SsAcumulators:";
constexpr std::string_view kNote = "[note ";

std::string Heading(int generation, const std::vector<KesFlt>& stepSums,
                    const std::vector<std::string>& notes) {
  std::string text =
      Format("#NEXUS\n[run stamp:%s]\n[generation: %d]\n", stamp.c_str(), generation);
  if (chainParams.isSS) {
    text += std::string(kStepSums);
    for (const KesFlt sum : stepSums) text += Format(" %.4f", sum);
    text += "]\n";
  }
  // NotesIn ends a note at the first ']', so a note that contains one would come back cut short.
  for (const std::string& note : notes) text += std::string(kNote) + note + "]\n";
  return text;
}

Status Save(const std::string& text) {
  const std::string name = chainParams.chainFileName + ".ckp";
  // An existing checkpoint is backed up first. If that fails, nothing is written and the old file
  // stays.
  if (TestOpenTextFileR(name) && KeepBackup(name) != NO_ERROR) return ERROR;
  if (common::SaveFile(settings.workingDir + name, text)) return NO_ERROR;
  PrintMessage("Could not write to file \"%s\"\n", name.c_str());
  return Refuse("Problem opening checkpoint file\n");
}

// The comments at the start of the file.
std::string ReadHeading(const std::string& fileName) {
  std::string heading;
  const File file = TestOpenTextFileR(fileName);
  // Stopping at the first block keeps the trees and numbers out of the search. Lines are joined
  // without a break, and a file that can't be opened gives an empty heading.
  for (std::string line; file && ReadLine(file.get(), line) && !line.starts_with("begin");) {
    heading += line;
  }
  return heading;
}

// The numbers in the comment that begins like this.
std::vector<KesFlt> NumbersAfter(std::string_view beginning, const std::string& text) {
  std::vector<KesFlt> numbers;
  const std::size_t found = text.find(beginning);
  if (found == std::string::npos) return numbers;
  const std::size_t start = found + beginning.size();
  std::istringstream words(text.substr(start, text.find(']', start) - start));
  for (std::string word; words >> word;) {
    const std::optional<KesFlt> number = common::ParseNumber<KesFlt>(word);
    // One unreadable word discards the whole list, so callers see an empty result rather than a
    // partial one.
    if (!number) return {};
    numbers.push_back(*number);
  }
  return numbers;
}

std::vector<std::string> NotesIn(const std::string& heading) {
  std::vector<std::string> found;
  for (std::size_t at = heading.find(kNote); at != std::string::npos;
       at = heading.find(kNote, at)) {
    // Moving past the beginning keeps the next search from finding the same note again: "[note
    // a][note b]" gives "a" and "b".
    at += kNote.size();
    found.push_back(heading.substr(at, heading.find(']', at) - at));
  }
  return found;
}

}  // namespace

Status PrintCheckPoint(int generation, const std::vector<KesFlt>& stepSums,
                       const std::vector<std::string>& notes) {
  // Must come before the trees are turned into text and live until the end, since their numbers
  // follow the global settings.
  const AllDigits allDigits;
  std::string text = Heading(generation, stepSums, notes);
  text += TreesBlock();
  text += "begin kestrel;\n\tstartvals\n" + StartTrees();
  text += StartNumbers();
  text += "\t;\n" + Propset() + "end;\n\n";
  return IsRoot() ? Save(text) : NO_ERROR;
}

std::vector<std::string> ReadCheckPointNotes(const std::string& fileName) {
  return NotesIn(ReadHeading(fileName));
}

Status ReadCheckPointInfo(const std::string& fileName, CheckPointInfo& info) {
  std::string heading = IsRoot() ? ReadHeading(fileName) : "";
  // Process 0 alone reads the file; sharing the text lets all processes reach the same info and
  // the same verdict.
  Broadcast(heading);
  info = {};
  const std::vector<KesFlt> generation = NumbersAfter("[generation:", heading);
  // Without a readable generation the value stays 0.
  if (!generation.empty()) info.generation = static_cast<int>(generation[0]);
  info.notes = NotesIn(heading);
  info.isSS = heading.find(kStepSums) != std::string::npos;
  // The sums matter only when both the saved run and the present one are stepping-stone runs.
  // Otherwise stepSums stays empty without an error, and isSS still tells what the file holds.
  if (!chainParams.isSS || !info.isSS) return NO_ERROR;
  info.stepSums = NumbersAfter(kStepSums, heading);
  if (info.stepSums.empty()) {
    return Refuse("Error: Reading SsAcumulators from .ckp file fails.\n");
  }
  // There must be one sum for each run, so a file saved with another number of runs is refused.
  if (static_cast<int>(info.stepSums.size()) == chainParams.numRuns) return NO_ERROR;
  return Refuse("Error: Not enough values in SsAcumulators comment of .ckp file.   \n");
}

}  // namespace kestrel
