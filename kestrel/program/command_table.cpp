#include "kestrel/program/command_table.hpp"

#include <algorithm>
#include <array>
#include <span>
#include <string_view>

#include "kestrel/data/calibrate_command.hpp"
#include "kestrel/data/character_partitions.hpp"
#include "kestrel/data/constraint_command.hpp"
#include "kestrel/data/ctype_command.hpp"
#include "kestrel/data/data_displays.hpp"
#include "kestrel/data/dimensions_command.hpp"
#include "kestrel/data/exclusion_commands.hpp"
#include "kestrel/data/format_command.hpp"
#include "kestrel/data/matrix_command.hpp"
#include "kestrel/data/nexus_blocks.hpp"
#include "kestrel/data/outgroup_command.hpp"
#include "kestrel/data/set_commands.hpp"
#include "kestrel/data/site_commands.hpp"
#include "kestrel/data/species_partitions.hpp"
#include "kestrel/data/taxon_names.hpp"
#include "kestrel/data/tree_commands.hpp"
#include "kestrel/help/help_command.hpp"
#include "kestrel/help/information_texts.hpp"
#include "kestrel/help/manual_command.hpp"
#include "kestrel/language/command_tables.hpp"
#include "kestrel/language/file_execution.hpp"
#include "kestrel/language/tokens.hpp"
#include "kestrel/likelihood/beagle_resources.hpp"
#include "kestrel/mcmc/mcmc_command.hpp"
#include "kestrel/mcmc/run_options.hpp"
#include "kestrel/model_commands/link_command.hpp"
#include "kestrel/model_commands/lset_command.hpp"
#include "kestrel/model_commands/model_display.hpp"
#include "kestrel/model_commands/parameter_display.hpp"
#include "kestrel/model_commands/proposal_display.hpp"
#include "kestrel/model_commands/propset_command.hpp"
#include "kestrel/model_commands/prset_command.hpp"
#include "kestrel/model_commands/report_command.hpp"
#include "kestrel/model_commands/startvals_command.hpp"
#include "kestrel/program/log_command.hpp"
#include "kestrel/program/parameter_rows.hpp"
#include "kestrel/program/quit_command.hpp"
#include "kestrel/program/set_command.hpp"
#include "kestrel/summary/comparetree_command.hpp"
#include "kestrel/summary/plot_command.hpp"
#include "kestrel/summary/sump_command.hpp"
#include "kestrel/summary/sumss_command.hpp"
#include "kestrel/summary/sumt_command.hpp"

namespace kestrel {
namespace {

// Whether the row is an option of the commands that its handler serves. The table also has rows
// that no command offers: "Noop", and a second "Pfile".
constexpr bool IsOption(std::size_t row) {
  const std::string_view name = kParameterRows[row].name;
  const bool isRepeated = row > 0 && name == kParameterRows[row - 1].name &&
                          kParameterRows[row].handler == kParameterRows[row - 1].handler;
  return name != "Noop" && !isRepeated;
}

// The rows of a handler's options, in the order of the parameter table.
template <ParamHandler handler>
constexpr auto kOptions = [] {
  constexpr auto isTaken = [](std::size_t row) {
    return kParameterRows[row].handler == handler && IsOption(row);
  };
  constexpr std::size_t count = [=] {
    std::size_t taken = 0;
    for (std::size_t row = 0; row < kParameterRows.size(); ++row) taken += isTaken(row) ? 1 : 0;
    return taken;
  }();
  std::array<short, count> rows = {};
  auto next = rows.begin();
  for (std::size_t row = 0; row < kParameterRows.size(); ++row) {
    if (isTaken(row)) *next++ = static_cast<short>(row);
  }
  return rows;
}();

template <std::size_t N, std::size_t M>
constexpr std::array<short, N + M> Join(const std::array<short, N>& first,
                                        const std::array<short, M>& second) {
  std::array<short, N + M> rows = {};
  std::ranges::copy(second, std::ranges::copy(first, rows.begin()).out);
  return rows;
}

constexpr auto kSetOptions = Join(kOptions<DoSetParm>, kOptions<DoNexusParm>);
constexpr auto kSsOptions = Join(kOptions<DoMcmcParm>, kOptions<DoSsParm>);
// All that can be linked but the parameters of two clock models.
constexpr std::span<const short> kUnlinkOptions =
    std::span(kOptions<DoLinkParm>).first(kOptions<DoLinkParm>.size() - 4);

constexpr int kParameter = Expecting(TOKEN_PARAMETER);
constexpr int kEnd = Expecting(TOKEN_SEMICOLON);
constexpr int kWord = Expecting(TOKEN_WORD);
constexpr int kNumber = Expecting(TOKEN_NUMBER);
constexpr int kMatrixTokens = kEnd | Expecting(TOKEN_QUESTION) | Expecting(TOKEN_DASH) |
                              Expecting(TOKEN_LEFTPAREN) | Expecting(TOKEN_RIGHTPAREN) | kWord |
                              kNumber | Expecting(TOKEN_ASTERISK) | Expecting(TOKEN_EXCLAMATION) |
                              Expecting(TOKEN_PERCENT) | Expecting(TOKEN_OTHER) |
                              Expecting(TOKEN_LEFTCURL) | Expecting(TOKEN_RIGHTCURL);

// clang-format off
const auto kCommands = std::to_array<CommandEntry>({
    {"#", nullptr, NO, kOptions<DoNexusParm>, kParameter, 1, NO, ""},
    {"About", DoAbout, NO, {}, kEnd, 0, YES, "Describes the program"},
    {"Acknowledgments", DoAcknowledgments, NO, {}, kEnd, 0, YES, "Shows program acknowledgments"},
    {"Begin", nullptr, NO, kOptions<DoBeginParm>, kParameter, 1, YES, "Denotes beginning of block in file"},
    {"Calibrate", DoCalibrate, NO, kOptions<DoCalibrateParm>, kParameter, 0, YES, "Assigns dates to terminals or interior nodes"},
    {"Charset", DoCharset, NO, kOptions<DoCharsetParm>, kParameter, 0, YES, "Assigns a group of sites to a set"},
    {"Charstat", DoCharStat, NO, {}, kEnd, 0, YES, "Shows status of characters"},
    {"Citations", DoCitations, NO, {}, kEnd, 0, YES, "Citation of program, models, and methods"},
    {"Comparetree", DoCompareTree, NO, kOptions<DoCompareTreeParm>, kParameter | kEnd, 0, YES, "Compares the trees from two tree files"},
    {"Constraint", DoConstraint, NO, kOptions<DoConstraintParm>, kParameter, 0, YES, "Defines a constraint on tree topology"},
    {"Ctype", DoCtype, NO, kOptions<DoCtypeParm>, kParameter, 0, YES, "Assigns ordering for the characters"},
    {"Databreaks", DoBreaks, YES, kOptions<DoBreaksParm>, kNumber, 0, YES, "Defines data breaks for autodiscrete gamma model"},
    {"Delete", DoDelete, YES, kOptions<DoDeleteParm>, kWord | kNumber, 0, YES, "Deletes taxa from the analysis"},
    {"Dimensions", DoDimensions, NO, kOptions<DoDimensionsParm>, kParameter, 1, YES, "Defines size of character matrix"},
    {"Disclaimer", DoDisclaimer, NO, {}, kEnd, 0, YES, "Describes program disclaimer"},
    {"End", DoEndBlock, NO, {}, kEnd, 1, YES, "Denotes end of a block in file"},
    {"Endblock", DoEndBlock, NO, {}, kEnd, 1, YES, "Alternative way of denoting end of a block"},
    {"Exclude", DoExclude, YES, kOptions<DoExcludeParm>, kWord | kNumber, 0, YES, "Excludes sites from the analysis"},
    {"Execute", DoExecute, YES, kOptions<DoExecuteParm>, kWord, 0, YES, "Executes a file"},
    {"Format", DoFormat, NO, kOptions<DoFormatParm>, kParameter, 1, YES, "Defines character format in data block"},
    {"Help", DoHelp, YES, kOptions<DoHelpParm>, kEnd | kWord, 0, YES, "Provides detailed description of commands"},
    {"Include", DoInclude, YES, kOptions<DoIncludeParm>, kWord | kNumber, 0, YES, "Includes sites"},
    {"Link", DoLink, NO, kOptions<DoLinkParm>, kParameter, 0, YES, "Links parameters across character partitions"},
    {"Log", DoLog, NO, kOptions<DoLogParm>, kParameter, 0, YES, "Logs screen output to a file"},
    {"Lset", DoLset, NO, kOptions<DoLsetParm>, kParameter, 0, YES, "Sets the parameters of the likelihood model"},
    {"Manual", DoManual, NO, kOptions<DoManualParm>, kParameter | kEnd, 0, YES, "Prints a command reference to a text file"},
    {"Matrix", DoMatrix, YES, kOptions<DoMatrixParm>, kMatrixTokens, 1, YES, "Defines matrix of characters in data block"},
    {"Mcmc", DoMcmc, NO, kOptions<DoMcmcParm>, kParameter | kEnd, 0, YES, "Starts Markov chain Monte Carlo analysis"},
    {"Mcmcp", DoMcmcp, NO, kOptions<DoMcmcParm>, kParameter, 0, YES, "Sets the parameters of a chain (without starting analysis)"},
    {"Outgroup", DoOutgroup, YES, kOptions<DoOutgroupParm>, kWord | kNumber, 0, YES, "Changes outgroup taxon"},
    {"Pairs", DoPairs, YES, kOptions<DoPairsParm>, kNumber, 0, YES, "Defines nucleotide pairs (doublets) for stem models"},
    {"Partition", DoPartition, NO, kOptions<DoPartitionParm>, kParameter, 0, YES, "Assigns a character partition"},
    {"Plot", DoPlot, NO, kOptions<DoPlotParm>, kParameter | kEnd, 0, YES, "Plots parameters from MCMC analysis"},
    {"Prset", DoPrset, NO, kOptions<DoPrsetParm>, kParameter, 0, YES, "Sets the priors for the parameters"},
    {"Propset", DoPropset, NO, kOptions<DoPropsetParm>, kParameter, 0, YES, "Sets proposal probabilities and tuning parameters"},
    {"Quit", DoQuit, NO, {}, kEnd, 0, YES, "Quits the program"},
    {"Report", DoReport, NO, kOptions<DoReportParm>, kParameter, 0, YES, "Controls how model parameters are reported"},
    {"Restore", DoRestore, YES, kOptions<DoRestoreParm>, kWord | kNumber, 0, YES, "Restores taxa"},
    {"Set", DoSet, NO, kSetOptions, kParameter, 0, YES, "Sets run conditions and defines active data partition"},
    {"Showbeagle", DoShowBeagle, NO, {}, kEnd, 0, YES, "Show available BEAGLE resources"},
    {"Showmatrix", DoShowMatrix, NO, {}, kEnd, 0, YES, "Shows current character matrix"},
    {"Showmcmctrees", DoShowMcmcTrees, NO, {}, kEnd, 0, YES, "Shows trees used in mcmc analysis"},
    {"Showmodel", DoShowModel, NO, {}, kEnd, 0, YES, "Shows model settings"},
    {"Showmoves", DoShowMoves, NO, kOptions<DoShowmovesParm>, kParameter | kEnd, 0, YES, "Shows moves for current model"},
    {"Showparams", DoShowParams, NO, {}, kEnd, 0, YES, "Shows parameters in current model"},
    {"Showusertrees", DoShowUserTrees, NO, {}, kEnd, 0, YES, "Shows user-defined trees"},
    {"Speciespartition", DoSpeciespartition, NO, kOptions<DoSpeciespartitionParm>, kParameter, 0, YES, "Defines a partition of tips into species"},
    {"Ss", DoSs, NO, kSsOptions, kParameter | kEnd, 0, YES, "Starts stepping-stone sampling"},
    {"Ssp", DoSsp, NO, kSsOptions, kParameter | kEnd, 0, YES, "Sets the parameters of a stepping-stone (without starting)"},
    {"Startvals", DoStartvals, NO, kOptions<DoStartvalsParm>, kParameter, 0, YES, "Sets starting values of parameters"},
    {"Sump", DoSump, NO, kOptions<DoSumpParm>, kParameter | kEnd, 0, YES, "Summarizes parameters from MCMC analysis"},
    {"Sumss", DoSumSs, NO, kOptions<DoSumSsParm>, kParameter | kEnd, 0, YES, "Summarizes parameters from stepping-stone analysis"},
    {"Sumt", DoSumt, NO, kOptions<DoSumtParm>, kParameter | kEnd, 0, YES, "Summarizes trees from MCMC analysis"},
    {"Taxastat", DoTaxaStat, NO, {}, kEnd, 0, YES, "Shows status of taxa"},
    {"Taxset", DoTaxaset, NO, kOptions<DoTaxasetParm>, kParameter, 0, YES, "Assigns a group of taxa to a set"},
    {"Taxlabels", DoTaxlabels, YES, kOptions<DoTaxlabelsParm>, kWord | kNumber, 1, YES, "Defines taxon labels"},
    {"Translate", DoTranslate, YES, kOptions<DoTranslateParm>, kWord | kNumber, 1, YES, "Defines alternative names for taxa"},
    {"Tree", DoTree, NO, kOptions<DoTreeParm>, kParameter, 1, YES, "Defines a tree"},
    {"Unlink", DoUnlink, NO, kUnlinkOptions, kParameter, 0, YES, "Unlinks parameters across character partitions"},
    {"Usertree", DoUserTree, YES, kOptions<DoUserTreeParm>, Expecting(TOKEN_EQUALS), 0, NO, "Defines a single user tree"},
    {"Version", DoVersion, NO, {}, kEnd, 0, YES, "Shows program version"},
});
// clang-format on

}  // namespace

void SetUpParms() { commandTables = {kCommands, kParameterRows}; }

}  // namespace kestrel
