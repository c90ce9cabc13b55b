#include "kestrel/mcmc/append_check.hpp"

#include <algorithm>
#include <array>
#include <sstream>

#include "common/format.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/model/chain_trees.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/model_commands/prior_lines.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/earlier_results.hpp"
#include "kestrel/samples/output_files.hpp"
#include "kestrel/samples/sample_columns.hpp"
#include "kestrel/samples/tree_lines.hpp"

namespace kestrel {
namespace {

using common::Format;
using Texts = std::vector<std::string>;

struct DivisionSetting {
  const char* name;
  std::string ModelParams::*value;
};
constexpr auto kDivisionSettings = std::to_array<DivisionSetting>({
    {"nucmodel", &ModelParams::nucModel},
    {"nst", &ModelParams::nst},
    {"code", &ModelParams::geneticCode},
    {"coding", &ModelParams::coding},
    {"ploidy", &ModelParams::ploidy},
    {"omegavar", &ModelParams::omegaVar},
    {"rates", &ModelParams::ratesModel},
    {"covarion", &ModelParams::covarionModel},
    {"parsmodel", &ModelParams::parsModel},
});

// "" for a parameter that has only one.
std::string ScaleOf(const Param& param) {
  switch (param.paramType) {
    case PARAM_TRATIO:
      return SettingsOf(param).tratioFormat;
    case PARAM_REVMAT:
      return SettingsOf(param).revmatFormat;
    case PARAM_RATEMULT:
      return SettingsOf(param).ratemultFormat;
    default:
      return "";
  }
}

std::string Joined(const Texts& lines) {
  std::string text;
  for (const std::string& line : lines) text += (text.empty() ? "" : " ") + line;
  return text;
}

// What the prior lines leave out: how the states are weighted, or which frequencies are fixed.
std::string StateNumbers(const ModelParams& division) {
  const Prior prior = PriorOf(division, kStateFreqPr);
  const bool isFixed = prior.Is(kFixed);
  std::string text = isFixed ? " " + division.stateFreqsFixType : "";
  if (isFixed && division.stateFreqsFixType != "User") return text;
  for (int i = 0; i < division.nStates; ++i) text += Format(" %g", prior.numbers[i]);
  return text;
}

// A bracket would end the comment that keeps the text.
std::string WithoutBrackets(std::string text) {
  std::ranges::replace(text, '[', '(');
  std::ranges::replace(text, ']', ')');
  return text;
}

Status RefuseDifference(const std::string& what, const std::string& before,
                        const std::string& now) {
  PrintMessage("The present settings don't give the samples that the earlier run has written:\n");
  return Refuse("   %s was %s, now it is %s\n", what.c_str(), before.c_str(), now.c_str());
}

// Only what both know: another version may keep other settings.
Status CompareNotes(const Texts& before, const Texts& now) {
  for (const std::string& setting : before) {
    const std::size_t nameEnd = setting.find(": ");
    const std::string name = setting.substr(0, nameEnd);
    const auto same = std::ranges::find_if(
        now, [&](const std::string& other) { return other.starts_with(name + ": "); });
    if (same == now.end() || *same == setting) continue;
    return RefuseDifference(name, setting.substr(nameEnd + 2), same->substr(nameEnd + 2));
  }
  return NO_ERROR;
}

Status CompareLists(const std::string& what, const Texts& before, const Texts& now) {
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
    if (!(entry >> number) || !std::getline(entry >> std::ws, name)) continue;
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
  for (std::string line; ReadLine(file.get(), line) && line.find(" tree ") == std::string::npos;) {
    table += line + '\n';
  }
  return TaxaOf(table);
}

Status CompareFiles(int run) {
  const std::string& base = chainParams.chainFileName;
  const std::string parameters = ParameterFileName(base, run, chainParams.numRuns);
  const Texts columns = SplitAtTabs(LastHeader(parameters));
  std::string header = SampleHeader(InitPrintParams());
  header.pop_back();
  if (!columns.empty() && CompareLists("In file \"" + parameters + "\", column", columns,
                                       SplitAtTabs(header)) != NO_ERROR) {
    return ERROR;
  }
  const std::vector<const Param*> trees = PrintedTrees();
  for (int i = 0; i < std::ssize(trees); ++i) {
    const std::string name =
        TreeFileName(base, i, static_cast<int>(trees.size()), run, chainParams.numRuns);
    const Texts taxa = TaxaIn(name);
    if (taxa.empty()) continue;  // a missing file is reported when it is opened
    if (CompareLists("In file \"" + name + "\", taxon", taxa, TaxaOf(TreeFileHeader(*trees[i]))) !=
        NO_ERROR) {
      return ERROR;
    }
  }
  return NO_ERROR;
}

}  // namespace

std::vector<std::string> DescribeSamples() {
  Texts notes = {Format("number of characters: %d", compressedData.numLocalChar)};
  for (std::size_t division = 0; division < modelParams.size(); ++division) {
    for (const DivisionSetting& setting : kDivisionSettings) {
      notes.push_back(Format("%s of division %zu: %s", setting.name, division + 1,
                             (modelParams[division].*setting.value).c_str()));
    }
  }
  for (const Param& param : params) {
    notes.push_back("prior of " + param.name + ": " + Joined(PriorLines(param)) +
                    (param.paramType == PARAM_STATEFREQ ? StateNumbers(SettingsOf(param)) : ""));
    if (const std::string scale = ScaleOf(param); HasColumns(param) && !scale.empty()) {
      notes.push_back("scale of " + param.name + ": " + scale);
    }
  }
  for (const Param* tree : PrintedTrees()) {
    notes.push_back(Format("branch lengths of tree %d: %s", tree->treeIndex + 1,
                           tree->paramType == PARAM_TOPOLOGY ? "No" : "Yes"));
  }
  for (std::string& note : notes) note = WithoutBrackets(note);
  return notes;
}

Status CompareWithEarlier(const CheckPointInfo& earlier) {
  if (CompareNotes(earlier.notes, DescribeSamples()) != NO_ERROR) return ERROR;
  for (int run = 0; IsRoot() && run < chainParams.numRuns; ++run) {
    if (CompareFiles(run) != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

}  // namespace kestrel
