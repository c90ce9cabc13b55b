/*
 * Turns the words behind the program's name into the settings of a run. get_args clears `runFiles`
 * and lets ApplyAll scan the words: mygetopt cuts out one option at a time, and Apply looks its
 * letter up in four tables whose rows name the field to set or the function to call. What several
 * options can change waits in Settings until the scan is over. Then ApplyAnalysis writes the
 * chosen analysis into the records, CheckOptions judges the combination, and the output directory
 * is settled last. A wrong option or value ends the run on the way.
 */
#include "tarpan/options/command_line.hpp"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdio>
#include <filesystem>
#include <string_view>

#include "common/parse_number.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/options/help_page.hpp"
#include "tarpan/options/model_names.hpp"
#include "tarpan/options/option_checks.hpp"
#include "tarpan/options/option_values.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

// No option has this value as its letter, so the two can't be confused in the int that mygetopt
// returns.
constexpr int kEndOfOptions = -1;

// What is scanned next: a character of an argument. Character 0 is the '-' in front.
struct ScanPosition {
  std::size_t argument = 0;
  // Goes above 1 only inside a group such as -dD, once 'd' has been read.
  std::size_t character = 1;
};

// The next option, '?' after a message about a wrong one, or kEndOfOptions. In `letters`, a ':'
// follows those that take an argument.
int mygetopt(std::span<const std::string> arguments, std::string_view letters, ScanPosition& at,
             std::string& optionArgument) {
  if (at.argument == arguments.size()) return kEndOfOptions;
  const std::string& word = arguments[at.argument];
  // Asked only at the start of a word; further on, the '-' has been seen already. An empty word
  // and a lone "-" end the scan too. `at` stays on that word, so that ApplyAll can name it.
  if (at.character == 1 && (!word.starts_with('-') || word == "-")) return kEndOfOptions;

  const char option = word[at.character];
  const std::string rest = word.substr(at.character + 1);
  // A ':' stands in `letters` as a mark, and find would take it for an option.
  const std::size_t found = option == ':' ? std::string_view::npos : letters.find(option);
  const bool isKnown = found != std::string_view::npos;
  const bool takesArgument = isKnown && letters.substr(found + 1).starts_with(':');
  // The word is used up if nothing follows the letter or if the rest is its argument. Assigning a
  // new ScanPosition also puts `character` back to 1. In -dD, 'd' leaves the rest "D" and moves
  // `character` to 2; 'D' leaves nothing and moves on to the next word.
  if (rest.empty() || takesArgument) {
    at = {.argument = at.argument + 1};
  } else {
    ++at.character;
  }
  if (!isKnown) {
    std::printf(": illegal option -- %c \n", option);
    return '?';
  }
  if (!takesArgument) return option;
  // `at` has already passed the option's own word, so the end of the arguments means that no word
  // is left to take.
  if (rest.empty() && at.argument == arguments.size()) {
    std::printf(": option requires an argument -- %c\n", option);
    return '?';
  }
  // "-nrun1" gives "run1" out of the same word; "-n run1" takes the next word and steps over it,
  // even if that one begins with '-'.
  optionArgument = rest.empty() ? arguments[at.argument++] : rest;
  return option;
}

// What -f, -I or -J makes of the run. It is put into the records when all options are known, so
// that nothing remains of an earlier choice.
struct Analysis {
  char letter;  // of -f
  analysisMode mode;
  // Switched on if it isn't null. The fields below are different: they are written into the
  // records in any case.
  bool analysisDef::*flag = nullptr;
  bool fastScaling = true;
  bool compressPatterns = true;
  bool searchCutoff = true;
  int consensusType = 0;
  bool leaveDropMode = false;
};
// The fields go by position, so a row that changes a late one must spell out those before it: 'o'
// repeats true, true to reach searchCutoff = false and is otherwise the same as 'd'. Letters may
// share a mode: 'i' and 'I' are both MESH_SEARCH, and 'I' adds thoroughLazySpr. These are
// arguments of -f, so 'd' here is unrelated to the option -d.
constexpr auto kAnalyses = std::to_array<Analysis>({
    {'a', ML_SEARCH, &analysisDef::searchAfterRapidBootstrap},
    {'A', ANCESTRAL_STATES},
    {'b', DRAW_SUPPORT, &analysisDef::treeTaxaOnly},
    {'c', VERIFY_ALIGNMENT},
    {'d', ML_SEARCH},
    {'e', MODEL_OPTIMIZATION},
    {'E', FAST_SEARCH, &analysisDef::veryFastSearch},
    {'F', FAST_SEARCH},
    {'g', SITE_LIKELIHOODS, nullptr, false},
    {'h', MODEL_OPTIMIZATION, &analysisDef::likelihoodTest, false},
    {'i', MESH_SEARCH},
    {'I', MESH_SEARCH, &analysisDef::thoroughLazySpr},
    {'j', BOOTSTRAP_ALIGNMENTS, &analysisDef::writeBootstrapAlignments},
    {'J', SH_SUPPORTS, nullptr, false},
    {'m', COMPARE_BIPARTITIONS, &analysisDef::treeTaxaOnly},
    {'n', TREE_SET_LIKELIHOODS},
    {'o', ML_SEARCH, nullptr, true, true, false},
    {'p', PARSIMONY_ADDITION},
    {'r', RF_DISTANCES, &analysisDef::treeTaxaOnly},
    {'s', SPLIT_PARTITIONS},
    {'S', PLACEMENT_BIAS, nullptr, false, false},
    {'t', ML_SEARCH, &analysisDef::fixedStartTreeRuns},
    {'u', MORPH_CALIBRATOR, nullptr, false, false},
    {'v', CLASSIFY_ML, nullptr, false},
    {'w', ELW_TEST, &analysisDef::elwTest},
    {'x', PAIRWISE_DISTANCES, &analysisDef::pairwiseDistances},
    {'y', CLASSIFY_MP},
});

// STRICT and STRICT_DROP have the same consensusType, 2; leaveDropMode alone tells them apart.
struct ConsensusKind {
  std::string_view name;
  int consensusType;
  bool leaveDropMode;
};
constexpr auto kConsensusKinds = std::to_array<ConsensusKind>({{"MR", 0, false},
                                                               {"MR_DROP", 0, true},
                                                               {"MRE", 1, false},
                                                               {"STRICT", 2, false},
                                                               {"STRICT_DROP", 2, true}});

// Only the first character counts, so "ab" selects 'a'. An empty text is looked up as '\0', which
// no row has, and is refused like an unknown letter. errorExit ends the run, so nothing is
// returned behind it.
Analysis ChooseAnalysis(const std::string& text) {
  const auto chosen =
      std::ranges::find(kAnalyses, text.empty() ? '\0' : text[0], &Analysis::letter);
  if (chosen != kAnalyses.end()) return *chosen;
  std::puts("Error select one of the following algorithms via -f :");
  printMinusFUsage();
  errorExit(-1);
}

// The whole name must match: "MRX" is refused and not read as "MR". The result takes the place of
// an earlier -f, and a later -f takes its place in turn.
Analysis ChooseConsensus(const std::string& text) {
  const auto kind = std::ranges::find(kConsensusKinds, text, &ConsensusKind::name);
  if (kind == kConsensusKinds.end()) {
    Refuse(
        "Use -J consensus tree option either as \"-J MR\" or \"-J MRE\" or \"-J STRICT\" or "
        "\"-J MR_DROP\"  or \"-J STRICT_DROP\"\n");
  }
  Analysis analysis = {'\0', CONSENSUS_TREE, &analysisDef::treeTaxaOnly};
  analysis.consensusType = kind->consensusType;
  analysis.leaveDropMode = kind->leaveDropMode;
  return analysis;
}

// The records that the options fill, and what can be settled only when all of them are known.
struct Settings {
  // Both are references, so flags and values reach the caller's records during the scan. Only the
  // members below wait for its end.
  analysisDef& adef;
  treeOptions& options;
  // Without -f, -I or -J, the run is the one of -f d.
  Analysis analysis = ChooseAnalysis("d");
  std::string workingDirectory = {};
};

// Serves -# and -N. Names of criteria are tried first, as they would fail the test for a number.
void ReadRuns(char option, const std::string& text, Settings& settings) {
  const int criterion = FindBootstopCriterion(text);
  if (criterion >= 0) {
    settings.adef.bootStopping = true;
    settings.adef.numberOfRuns = 1000;
    settings.options.bootStopCriterion = criterion;
    return;
  }
  // Asks only whether the text is an integer, so that "autoMRX" is answered with the usage. "0"
  // passes here and is refused by ReadCount, which names the option letter.
  if (!common::ParseNumber<int>(text)) {
    Refuse(
        "Use -# or -N option either with an integer, e.g., -# 100 or with -# autoFC or -# autoMR "
        "or -# autoMRE or -# autoMRE_IGN\n"
        "or -N 100 or  -N autoFC or -N autoMR or -N autoMRE or -N autoMRE_IGN respectively, note "
        "that auto will not work for the\n"
        "MPI-based parallel version\n");
  }
  // Takes back an earlier criterion: "-# autoFC -N 10" means ten runs without bootstopping.
  settings.adef.bootStopping = false;
  settings.adef.numberOfRuns = ReadCount(option, text);
}

// Shares bootStopCriterion with -# and -N, so the last criterion given stays. It also replaces the
// analysis of an earlier -f or -J.
void ReadBootstopOfTrees(const std::string& text, Settings& settings) {
  settings.options.bootStopCriterion = FindBootstopCriterion(text);
  if (settings.options.bootStopCriterion < 0) {
    Refuse(
        "Use -I a posteriori bootstop option either as \"-I autoFC\" or \"-I autoMR\" or "
        "\"-I autoMRE\" or \"-I autoMRE_IGN\"\n");
  }
  settings.analysis = {'\0', BOOTSTOP_ONLY, &analysisDef::treeTaxaOnly};
}

// For a name it knows, modelExists also fills the model fields of adef: PROTGAMMAWAGF sets
// modelCode 6 and WAG.
void ReadModel(const std::string& text, Settings& settings) {
  if (modelExists(text, settings.adef)) return;
  Refuse("Model %s does not exist\n\n%s", text.c_str(), kModelNames);
}

// An option without argument that switches on one bool. A row is all that the scan needs, since
// OptionLetters and Apply both go through the table. A letter may stand in only one of the four
// tables, because Apply stops at the first row it finds.
struct FlagOption {
  char letter;
  bool analysisDef::*field;
};
constexpr auto kFlags = std::to_array<FlagOption>({
    {'d', &analysisDef::randomStartingTree},
    {'j', &analysisDef::writeIntermediateTrees},
    {'k', &analysisDef::bootstrapBranchLengths},
    {'M', &analysisDef::perGeneBranchLengths},
    {'y', &analysisDef::parsimonyTreeOnly},
});

// Needs a type of its own, because a pointer to member is bound to its class.
struct TreeFlagOption {
  char letter;
  bool treeOptions::*field;
};
constexpr auto kTreeFlags = std::to_array<TreeFlagOption>({
    {'C', &treeOptions::multiGene},
    {'D', &treeOptions::searchConvergenceCriterion},
    {'F', &treeOptions::stayUnderCat},
    {'U', &treeOptions::saveMemory},
    {'X', &treeOptions::estimatePerSiteAA},
});

// -g, -r and -t all write tree_file, so the last path stays, while the flags of -g and -r remain
// set.
struct FileOption {
  char letter = '\0';
  std::string RunFiles::*path = nullptr;
  bool analysisDef::*flag = nullptr;
};
constexpr auto kFiles = std::to_array<FileOption>({
    {'a', &RunFiles::weightFileName, &analysisDef::useColumnWeights},
    {'E', &RunFiles::excludeFileName, &analysisDef::excludeColumns},
    {'g', &RunFiles::tree_file, &analysisDef::groupingConstraint},
    {'P', &RunFiles::proteinModelFileName, &analysisDef::userProteinFile},
    {'q', &RunFiles::modelFileName, &analysisDef::useMultipleModel},
    {'r', &RunFiles::tree_file, &analysisDef::binaryConstraint},
    {'R', &RunFiles::binaryModelParamsInputFileName, &analysisDef::useBinaryModelFile},
    {'s', &RunFiles::seq_file},
    {'S', &RunFiles::secondaryStructureFileName, &analysisDef::useSecondaryStructure},
    {'t', &RunFiles::tree_file},
    {'z', &RunFiles::bootStrapFile},
});

// Lambdas without captures convert to this plain pointer, so they can stand beside ordinary
// functions such as ReadModel.
struct ValueOption {
  char letter;
  void (*apply)(const std::string& text, Settings& to);
};
// '#' and 'N' have a row each so that a message can name the letter that was typed. 'n' writes to
// the global `runFiles`, not to `to`.
constexpr auto kValues = std::to_array<ValueOption>({
    {'#', [](auto& text, auto& to) { ReadRuns('#', text, to); }},
    {'A', [](auto& text, auto& to) { to.options.secondaryModel = ReadSecondaryModel(text); }},
    {'b', [](auto& text, auto& to) { to.adef.boot = ReadSeed('b', text, "Bootstrap"); }},
    {'B', [](auto& text, auto& to) { to.options.bootStopThreshold = ReadBootstopThreshold(text); }},
    {'c', [](auto& text, auto& to) { to.adef.rateCategoryCount = ReadCount('c', text); }},
    {'e', [](auto& text, auto& to) { to.adef.likelihoodEpsilon = ReadEpsilon(text); }},
    {'f', [](auto& text, auto& to) { to.analysis = ChooseAnalysis(text); }},
    {'G', [](auto& text, auto& to) { to.options.epaHeuristicThreshold = ReadEpaThreshold(text); }},
    {'i', [](auto& text, auto& to) { to.adef.initialRearrangement = ReadCount('i', text); }},
    {'I', ReadBootstopOfTrees},
    {'J', [](auto& text, auto& to) { to.analysis = ChooseConsensus(text); }},
    {'K', [](auto& text, auto& to) { to.options.multiStateModel = ReadMultiStateModel(text); }},
    {'m', ReadModel},
    {'n', [](auto& text, auto& /*to*/) { runFiles.run_id = ReadRunId(text); }},
    {'N', [](auto& text, auto& to) { ReadRuns('N', text, to); }},
    {'o', [](auto& text, auto& to) { to.options.outgroupNames = ReadOutgroups(text); }},
    {'p', [](auto& text, auto& to) { to.adef.parsimonySeed = ReadSeed('p', text, "Parsimony"); }},
    {'T', [](auto& text, auto& to) { to.adef.NumberOfThreads = ReadInteger('T', text); }},
    {'w', [](auto& text, auto& to) { to.workingDirectory = ReadFileName('w', text); }},
    {'W', [](auto& text, auto& to) { to.adef.slidingWindowSize = ReadWindowSize(text); }},
    {'x',
     [](auto& text, auto& to) { to.adef.rapidBootstrapSeed = ReadSeed('x', text, "Bootstrap"); }},
});

// For mygetopt. The letters H, l, L and Q have no row: they are refused with their argument.
std::string OptionLetters() {
  // Gives "djkMyCDFUXa:E:" and so on. The rows of the last two tables get a ':' because they take
  // an argument.
  std::string letters;
  for (const FlagOption& flag : kFlags) letters += flag.letter;
  for (const TreeFlagOption& flag : kTreeFlags) letters += flag.letter;
  for (const FileOption& file : kFiles) (letters += file.letter) += ':';
  for (const ValueOption& value : kValues) (letters += value.letter) += ':';
  return letters + "hvQH:l:L:";
}

// The row of that option, or nullptr.
template <class Row, std::size_t Count>
const Row* FindRow(const std::array<Row, Count>& table, char letter) {
  const auto row = std::ranges::find(table, letter, &Row::letter);
  return row == table.end() ? nullptr : &*row;
}

// `->` binds tighter than `.*`, so `adef.*flag->field` means adef.*(flag->field). The last branch
// meets letters that mygetopt knows but no table has, such as Q.
void Apply(char option, const std::string& argument, Settings& settings) {
  if (const auto* const flag = FindRow(kFlags, option)) {
    settings.adef.*flag->field = true;
  } else if (const auto* const treeFlag = FindRow(kTreeFlags, option)) {
    settings.options.*treeFlag->field = true;
  } else if (const auto* const file = FindRow(kFiles, option)) {
    runFiles.*file->path = ReadFileName(option, argument);
    if (file->flag != nullptr) settings.adef.*file->flag = true;
  } else if (const auto* const value = FindRow(kValues, option)) {
    value->apply(argument, settings);
  } else {
    Refuse(": illegal option -- %c \n", option);
  }
}

// Status 0: asking for help is no failure. Options in front of -h have been applied by now, and a
// wrong one among them has ended the run first.
void PrintAndEnd(char option) {
  printVersionInfo();
  if (option == 'h') printHelpPage();
  errorExit(0);
}

// All options, one after the other. The result has the letter of each.
std::string ApplyAll(std::span<const std::string> arguments, Settings& settings) {
  const std::string letters = OptionLetters();
  std::string given;
  ScanPosition at;
  std::string argument;
  for (;;) {
    const int option = mygetopt(arguments, letters, at, argument);
    if (option == kEndOfOptions) break;
    // mygetopt has printed its message already.
    if (option == '?') errorExit(-1);
    if (option == 'h' || option == 'v') PrintAndEnd(static_cast<char>(option));
    Apply(static_cast<char>(option), argument, settings);
    given += static_cast<char>(option);
  }
  // The scan stops at the first word that is no option. In "-s a.phy b.phy -b 1" that is b.phy,
  // and -b is not reached.
  if (at.argument < arguments.size()) {
    Refuse("\nError: \"%s\" belongs to no option, exiting ...\n", arguments[at.argument].c_str());
  }
  return given;
}

// Call it after the scan and once useEpaHeuristics is set, as the last assignment reads what -G
// and -X have left.
void ApplyAnalysis(const Analysis& analysis, analysisDef& adef, treeOptions& options) {
  adef.mode = analysis.mode;
  if (analysis.flag != nullptr) adef.*analysis.flag = true;
  adef.compressPatterns = analysis.compressPatterns;
  adef.leaveDropMode = analysis.leaveDropMode;
  options.consensusType = analysis.consensusType;
  options.useSearchCutoff = analysis.searchCutoff;
  // The row must allow it and neither -G nor -X be given: "-G 0.1 -f e" turns it off, although 'e'
  // has it on.
  options.useFastScaling =
      analysis.fastScaling && !options.useEpaHeuristics && !options.estimatePerSiteAA;
}

// With a '/' at the end. A relative path starts at the root of the file system.
std::string FindWorkingDirectory(const std::string& given) {
  // "out" becomes "/out/", and "/out/" stays as it is. For an empty text, the "/" is replaced by
  // the current directory.
  std::string directory = given.starts_with('/') ? "" : "/";
  if (given.empty()) {
    std::error_code error;
    // With an error code, a failure is reported and not thrown, so it can end in Refuse like other
    // errors.
    directory = std::filesystem::current_path(error).string();
    if (error) Refuse("\nError: the current directory can not be found, exiting ...\n");
  }
  directory += given;
  if (!directory.ends_with('/')) directory += '/';
  return directory;
}

}  // namespace

// `adef` and `options` are not cleared here, unlike `runFiles`, so the caller must bring fresh
// records. The steps build on each other: ApplyAnalysis needs the letters given, and CheckOptions
// needs the final mode.
void get_args(std::span<const std::string> arguments, bool threaded, analysisDef& adef,
              treeOptions& options) {
  runFiles = {};
  Settings settings{.adef = adef, .options = options};
  const GivenOptions given{ApplyAll(arguments, settings)};
  // These are the three options that name a tree_file.
  adef.restart = given('t') || given('r') || given('g');
  adef.initialRearrangementGiven = given('i');
  adef.outgroupGiven = given('o');
  options.useEpaHeuristics = given('G');
  ApplyAnalysis(settings.analysis, adef, options);
  CheckOptions(given, threaded, adef, options);
  runFiles.workdir = FindWorkingDirectory(settings.workingDirectory);
}

}  // namespace tarpan
