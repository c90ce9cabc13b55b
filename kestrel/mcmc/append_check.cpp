/*
 * Decides whether a run can be appended to an earlier one by holding the present settings against
 * what that run left: the notes in its checkpoint and the headers and taxa in its files.
 * CompareWithEarlier goes from the command over taxa, notes and steps to the columns and stops at
 * the first difference. CompareFiles and CompareSteps do their work on process 0 alone, so an
 * ERROR from them doesn't appear on the other processes. The scores work on the state itself:
 * ScoresOf makes the values that a checkpoint stores as notes, and CompareScores finds them again
 * by name.
 */
#include "kestrel/mcmc/append_check.hpp"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <sstream>

#include "common/format.hpp"
#include "common/parse_number.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/mcmc/analysis_notes.hpp"
#include "kestrel/mcmc/earlier_notes.hpp"
#include "kestrel/mcmc/earlier_steps.hpp"
#include "kestrel/model/chain_trees.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/earlier_results.hpp"
#include "kestrel/samples/output_files.hpp"
#include "kestrel/samples/sample_columns.hpp"
#include "kestrel/samples/tree_lines.hpp"

namespace kestrel {
namespace {

using common::Format;
using Texts = std::vector<std::string>;

Status RefuseDifference(const std::string& difference) {
  PrintMessage("The present settings don't give the samples that the earlier run has written:\n");
  return Refuse("   %s\n", difference.c_str());
}

Status RefuseDifference(const std::string& what, const std::string& before,
                        const std::string& now) {
  return RefuseDifference(what + " was " + before + ", now it is " + now);
}

// The values of notes by their names.
using NoteTable = std::map<std::string, std::string>;
NoteTable TableOf(const Texts& notes) {
  NoteTable table;
  for (const std::string& note : notes) {
    // The first ": " ends the name, so a value may contain another one but a name can't. Notes
    // without it are dropped, and of two notes with one name the later wins.
    const std::size_t nameEnd = note.find(": ");
    if (nameEnd != std::string::npos) table[note.substr(0, nameEnd)] = note.substr(nameEnd + 2);
  }
  return table;
}

// Only what both know: another version may keep other notes.
Status CompareNotes(const NoteTable& before, const Texts& now) {
  for (const std::string& note : now) {
    const std::size_t nameEnd = note.find(": ");
    const auto earlier = before.find(note.substr(0, nameEnd));
    const std::string value = note.substr(nameEnd + 2);
    if (earlier == before.end() || earlier->second == value) continue;
    return RefuseDifference(earlier->first, earlier->second, value);
  }
  return NO_ERROR;
}

Status CompareLists(const std::string& what, const Texts& before, const Texts& now) {
  // Going up to the longer length catches entries at the end that only one side has: a, b before
  // and only a now gives "taxon 2 was b, now it is missing". The order counts too.
  for (std::size_t i = 0; i < std::max(before.size(), now.size()); ++i) {
    const std::string was = i < before.size() ? before[i] : "missing";
    const std::string is = i < now.size() ? now[i] : "missing";
    if (was != is) return RefuseDifference(what + " " + std::to_string(i + 1), was, is);
  }
  return NO_ERROR;
}

Texts SplitAtTabs(const std::string& line) {
  Texts words;
  std::istringstream rest(line);
  // An empty line gives no words at all, which is how CompareColumns recognizes that there was no
  // header to read.
  for (std::string word; std::getline(rest, word, '\t');) words.push_back(word);
  return words;
}

// The names in the lines of a translate table.
Texts TaxaOf(const std::string& table) {
  Texts names;
  std::istringstream lines(table);
  for (std::string line; std::getline(lines, line);) {
    std::istringstream entry(line);
    int number = 0;
    std::string name;
    // Lines without a leading number and a name, such as the opening of the block, are passed
    // over. From "3 'Homo sapiens'," the name Homo sapiens remains, with its space, since getline
    // takes the rest of the line.
    if (!(entry >> number) || !std::getline(entry >> std::ws, name)) continue;
    // The name has at least one character here, or getline would have failed. The last one goes
    // whatever it is, which does no harm to the comparison as both sides come through this
    // function.
    name.pop_back();  // the comma
    std::erase(name, '\'');
    names.push_back(name);
  }
  return names;
}

Texts TaxaIn(const std::string& fileName) {
  const File file = TestOpenTextFileR(fileName);
  if (!file) return {};
  std::fseek(file.get(), LastBlock(file.get()), SEEK_SET);
  std::string table;
  // Reading stops at the first tree, so the length of the file after its table doesn't matter.
  for (std::string line; ReadLine(file.get(), line) && line.find(" tree ") == std::string::npos;) {
    table += line + '\n';
  }
  return TaxaOf(table);
}

Status CompareColumns(int run) {
  const std::string name = ParameterFileName(chainParams.chainFileName, run, chainParams.numRuns);
  const Texts columns = SplitAtTabs(LastHeader(name));
  std::string header = SampleHeader(InitPrintParams());
  // The header's closing character could otherwise stay in the last column's name and count as a
  // difference.
  header.pop_back();
  if (columns.empty()) return NO_ERROR;  // a missing file is reported when it is opened
  return CompareLists("In file \"" + name + "\", column", columns, SplitAtTabs(header));
}

Status CompareTaxa(int run) {
  const std::vector<const Param*> trees = PrintedTrees();
  for (int i = 0; i < std::ssize(trees); ++i) {
    const std::string name = TreeFileName(chainParams.chainFileName, i,
                                          static_cast<int>(trees.size()), run, chainParams.numRuns);
    const Texts taxa = TaxaIn(name);
    // No taxa also means that the file couldn't be opened; that is not a difference.
    if (taxa.empty()) continue;
    if (CompareLists("In file \"" + name + "\", taxon", taxa, TaxaOf(TreeFileHeader(*trees[i]))) !=
        NO_ERROR) {
      return ERROR;
    }
  }
  return NO_ERROR;
}

// Process 0 reads the files.
Status CompareFiles(Status (*compare)(int run)) {
  for (int run = 0; IsRoot() && run < chainParams.numRuns; ++run) {
    if (compare(run) != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

// For a state without notes on the schedule: the files show most of it.
Status CompareSteps(const CheckPointInfo& earlier, const NoteTable& notes) {
  // A state that has the note is left to CompareNotes, which runs before this.
  if (!IsRoot() || !earlier.isSS || notes.contains(kFirstStepNote)) return NO_ERROR;
  const std::string& name = chainParams.chainFileName;
  const std::vector<KesFlt> powers = ReadPowers(name + ".ss");
  const std::string difference = FindDifference(powers);
  if (!difference.empty()) return RefuseDifference(difference);
  const int count = static_cast<int>(powers.size());
  const std::string samples = ParameterFileName(name, 0, chainParams.numRuns);
  // Equal powers still leave the length of the steps open. It is checked here from the number of
  // finished steps, the generation of the checkpoint and the parameter file of the first run.
  if (FitsSchedule(count, earlier.generation, samples)) return NO_ERROR;
  return RefuseDifference(
      Format("the %d finished steps had another length (ngen, nsteps, burninss)", count));
}

}  // namespace

Status CompareWithEarlier(const CheckPointInfo& earlier) {
  // Settled first, because from here on earlier.isSS also holds for the present run, and
  // CompareSteps relies on it alone when it looks for the .ss file.
  if (earlier.isSS != chainParams.isSS) {
    const auto name = [](bool isSS) { return isSS ? "ss" : "mcmc"; };
    return RefuseDifference("the command", name(earlier.isSS), name(chainParams.isSS));
  }
  if (CompareFiles(CompareTaxa) != NO_ERROR) return ERROR;
  const NoteTable notes = TableOf(earlier.notes);
  if (CompareNotes(notes, DescribeAnalysis()) != NO_ERROR) return ERROR;
  if (CompareNotes(notes, EarlierNotes()) != NO_ERROR) return ERROR;
  if (CompareSteps(earlier, notes) != NO_ERROR) return ERROR;
  // Coming last, a changed setting is named by its note, if there is one, before it shows up as a
  // differing column.
  return CompareFiles(CompareColumns);
}

// TableOf must be able to split this again, so a name must not contain ": ". Six decimals lose far
// less than the tolerance in CompareScores allows.
std::string Score::Note() const { return name + ": " + Format("%.6f", value); }

std::vector<Score> ScoresOf(const ActiveRun& run) {
  const int numRuns = chainParams.numRuns;
  std::vector<KesFlt> values(2 * numRuns);
  for (std::size_t slot = 0; slot < run.chains.size(); ++slot) {
    const int id = chainStates.chainId[slot];
    // Chain numbers go run by run, and the first of each run is its cold chain. With 4 chains per
    // run, number 4 is the cold chain of the second run and fills places 2 and 3.
    if (id % chainParams.numChains != 0) continue;
    const int place = 2 * (id / chainParams.numChains);
    values[place] = run.chains[slot].curLnL;
    values[place + 1] = run.chains[slot].curLnPr;
  }
  // A cold chain lies on one process and the others leave zeros in its places, so the sum simply
  // collects the values.
  SumToRoot(values);
  std::vector<Score> scores;
  for (int i = 0; i < numRuns; ++i) {
    const std::string ofRun = Format(" of the saved state of run %d", i + 1);
    scores.push_back({"ln likelihood" + ofRun, values[2 * i]});
    scores.push_back({"ln prior" + ofRun, values[2 * i + 1]});
  }
  return scores;
}

Status CompareScores(const CheckPointInfo& earlier, const ActiveRun& run) {
  NoteTable notes = TableOf(earlier.notes);
  // ScoresOf adds up over all processes, so each of them has to get here, although only process 0
  // compares.
  for (const Score& score : ScoresOf(run)) {
    const std::string& before = notes[score.name];
    const std::optional<KesFlt> value = common::ParseNumber<KesFlt>(before);
    if (!IsRoot() || !value) continue;
    // Another processor or a library may round otherwise.
    const KesFlt tolerance = 0.01 + 1e-5 * std::abs(*value);
    if (std::abs(*value - score.value) > tolerance) {
      return RefuseDifference(score.name, before, Format("%.6f", score.value));
    }
  }
  return NO_ERROR;
}

}  // namespace kestrel
