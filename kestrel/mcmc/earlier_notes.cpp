/*
 * Rebuilds, from the present data and model settings, the texts that a checkpoint may hold about
 * its run. The notes go from the number of characters through the divisions and parameters to the
 * trees, and brackets are replaced at the very end. Since the notes serve for comparison, a change
 * of wording or number format here would make equal settings look different.
 */
#include "kestrel/mcmc/earlier_notes.hpp"

#include <algorithm>
#include <array>

#include "common/format.hpp"
#include "kestrel/model/chain_trees.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/model_commands/prior_lines.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/samples/sample_columns.hpp"

namespace kestrel {
namespace {

using common::Format;
using Texts = std::vector<std::string>;

// The pointer to a member lets one loop read the same setting from any division.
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
  // An empty scale keeps EarlierNotes from adding a scale note.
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
  // Fixed frequencies of a type other than User are told by the type alone, as in " Equal". Type
  // User is followed by its numbers, as in " User 0.1 0.2 0.3 0.4", and a prior that isn't fixed
  // gives numbers only. The leading space parts them from the prior lines they are appended to.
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

}  // namespace

std::vector<std::string> EarlierNotes() {
  Texts notes = {Format("number of characters: %d", compressedData.numLocalChar)};
  for (std::size_t division = 0; division < modelParams.size(); ++division) {
    for (const DivisionSetting& setting : kDivisionSettings) {
      // Divisions count from 0 here but from 1 in the notes. The member access in setting.value
      // binds tighter than the pointer-to-member operator, so no brackets are needed around it.
      notes.push_back(Format("%s of division %zu: %s", setting.name, division + 1,
                             (modelParams[division].*setting.value).c_str()));
    }
  }
  for (const Param& param : params) {
    notes.push_back("prior of " + param.name + ": " + Joined(PriorLines(param)) +
                    (param.paramType == PARAM_STATEFREQ ? StateNumbers(SettingsOf(param)) : ""));
    // A scale matters only for a parameter whose values are printed in columns.
    if (const std::string scale = ScaleOf(param); HasColumns(param) && !scale.empty()) {
      notes.push_back("scale of " + param.name + ": " + scale);
    }
  }
  for (const Param* tree : PrintedTrees()) {
    // A tree parameter that is a bare topology has no branch lengths.
    notes.push_back(Format("branch lengths of tree %d: %s", tree->treeIndex + 1,
                           tree->paramType == PARAM_TOPOLOGY ? "No" : "Yes"));
  }
  // Done on the finished notes, so that brackets in parameter names are covered too.
  for (std::string& note : notes) note = WithoutBrackets(note);
  return notes;
}

}  // namespace kestrel
