/*
 * Builds the table that ties each command name to the function that carries it out, the tokens
 * allowed right after the name, and its options. The options aren't listed by hand: Options finds
 * them in kParameterRows by their handler and keeps row numbers, which mean something only
 * together with that same table. The rows for "#" and "Begin" have no function of their own. The
 * order of kCommands matters, because the lookup stops at an exact name: "Ss" has to stand before
 * "Ssp". SetUpParms has to run before the first command is parsed.
 */
#include "kestrel/program/command_table.hpp"

#include <array>
#include <span>
#include <string_view>
#include <vector>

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
bool IsOption(std::size_t row) {
  // The index isn't checked here; Options passes only rows below kParameterRows.size().
  const std::string_view name = kParameterRows[row].name;
  // Only the row right above is compared, so rows that repeat an option have to be neighbours in
  // the parameter table. If rows 10 and 11 are both "Pfile" with one handler, 10 stays an option
  // and 11 doesn't. The handler has to match too, so that neighbouring rows of two commands may
  // share a name. Row 0 has nothing above it, hence the test of row > 0 first.
  const bool isRepeated = row > 0 && name == kParameterRows[row - 1].name &&
                          kParameterRows[row].handler == kParameterRows[row - 1].handler;
  // A handler whose rows all fail here ends up with an empty list, and the table's test then fails
  // for a command that expects a parameter.
  return name != "Noop" && !isRepeated;
}

// The rows of the handlers' options, in the order of the parameter table.
template <ParamHandler... handlers>
std::span<const short> Options() {
  // Each list of handlers has its own vector, filled on the first call, which happens while
  // kCommands is being initialized. kParameterRows therefore has to be ready before kCommands.
  // Commands that name the same handlers share one vector, as "Mcmc" and "Mcmcp" do. The lambda
  // allows the vector to be filled in a loop and still be const afterwards.
  static const std::vector<short> kRows = [] {
    std::vector<short> rows;
    // The handlers form the outer loop, so the table's order holds only within one handler. If the
    // first handler owns rows 3 and 7 and the second owns row 5, the result is 3, 7, 5. "Ss" thus
    // lists the options it shares with "Mcmc" before those of DoSsParm.
    for (const ParamHandler handler : {handlers...}) {
      for (std::size_t row = 0; row < kParameterRows.size(); ++row) {
        const bool isTaken = kParameterRows[row].handler == handler && IsOption(row);
        // The command entries hold row numbers as short, so the parameter table has to stay small
        // enough for its last row number to fit.
        if (isTaken) rows.push_back(static_cast<short>(row));
      }
    }
    return rows;
  }();
  // The span only points into kRows. It stays valid after the return because the vector is static
  // and never changes once it is built.
  return kRows;
}

// All that can be linked but the parameters of two clock models.
std::span<const short> UnlinkOptions() {
  // This is the same storage that "Link" uses, so both commands follow the parameter table without
  // a second list.
  const std::span<const short> rows = Options<DoLinkParm>();
  // The cut goes by position: the four excluded parameters have to be the last options of
  // DoLinkParm in the parameter table. With 30 such rows, 30 - 4 = 26 keeps entries 0 to 25. A new
  // linkable parameter has to go before those four; behind them it would be cut off itself and let
  // one of the four through. There must be at least four rows, since the unsigned subtraction
  // would wrap around otherwise.
  return rows.first(rows.size() - 4);
}

// These masks say what may follow a command's name, and | joins alternatives. With kParameter
// alone a command needs at least one option, while kParameter | kEnd also lets it run bare, as in
// "sumt;".
constexpr int kParameter = Expecting(TOKEN_PARAMETER);
// Commands with only this mask take no options, so their option list has to be empty.
constexpr int kEnd = Expecting(TOKEN_SEMICOLON);
// A command that starts with a word or a number instead of an option name needs YES in the third
// column of its row. The table's test ties that flag, or kParameter, to a list of options that
// isn't empty.
constexpr int kWord = Expecting(TOKEN_WORD);
constexpr int kNumber = Expecting(TOKEN_NUMBER);
// The content of a matrix follows the command's name directly, so its first token can be a sign
// such as "?", "-" or "(" as well as a word or a number. TOKEN_PARAMETER is left out, because no
// option name is expected there.
constexpr int kMatrixTokens = kEnd | Expecting(TOKEN_QUESTION) | Expecting(TOKEN_DASH) |
                              Expecting(TOKEN_LEFTPAREN) | Expecting(TOKEN_RIGHTPAREN) | kWord |
                              kNumber | Expecting(TOKEN_ASTERISK) | Expecting(TOKEN_EXCLAMATION) |
                              Expecting(TOKEN_PERCENT) | Expecting(TOKEN_OTHER) |
                              Expecting(TOKEN_LEFTCURL) | Expecting(TOKEN_RIGHTCURL);

// clang-format off
const auto kCommands = std::to_array<CommandEntry>({
    {"#", nullptr, NO, Options<DoNexusParm>(), kParameter, 1, NO, ""},
    {"About", DoAbout, NO, {}, kEnd, 0, YES, "Describes the program"},
    {"Acknowledgments", DoAcknowledgments, NO, {}, kEnd, 0, YES, "Shows program acknowledgments"},
    {"Begin", nullptr, NO, Options<DoBeginParm>(), kParameter, 1, YES, "Denotes beginning of block in file"},
    {"Calibrate", DoCalibrate, NO, Options<DoCalibrateParm>(), kParameter, 0, YES, "Assigns dates to terminals or interior nodes"},
    {"Charset", DoCharset, NO, Options<DoCharsetParm>(), kParameter, 0, YES, "Assigns a group of sites to a set"},
    {"Charstat", DoCharStat, NO, {}, kEnd, 0, YES, "Shows status of characters"},
    {"Citations", DoCitations, NO, {}, kEnd, 0, YES, "Citation of program, models, and methods"},
    {"Comparetree", DoCompareTree, NO, Options<DoCompareTreeParm>(), kParameter | kEnd, 0, YES, "Compares the trees from two tree files"},
    {"Constraint", DoConstraint, NO, Options<DoConstraintParm>(), kParameter, 0, YES, "Defines a constraint on tree topology"},
    {"Ctype", DoCtype, NO, Options<DoCtypeParm>(), kParameter, 0, YES, "Assigns ordering for the characters"},
    {"Databreaks", DoBreaks, YES, Options<DoBreaksParm>(), kNumber, 0, YES, "Defines data breaks for autodiscrete gamma model"},
    {"Delete", DoDelete, YES, Options<DoDeleteParm>(), kWord | kNumber, 0, YES, "Deletes taxa from the analysis"},
    {"Dimensions", DoDimensions, NO, Options<DoDimensionsParm>(), kParameter, 1, YES, "Defines size of character matrix"},
    {"Disclaimer", DoDisclaimer, NO, {}, kEnd, 0, YES, "Describes program disclaimer"},
    {"End", DoEndBlock, NO, {}, kEnd, 1, YES, "Denotes end of a block in file"},
    {"Endblock", DoEndBlock, NO, {}, kEnd, 1, YES, "Alternative way of denoting end of a block"},
    {"Exclude", DoExclude, YES, Options<DoExcludeParm>(), kWord | kNumber, 0, YES, "Excludes sites from the analysis"},
    {"Execute", DoExecute, YES, Options<DoExecuteParm>(), kWord, 0, YES, "Executes a file"},
    {"Format", DoFormat, NO, Options<DoFormatParm>(), kParameter, 1, YES, "Defines character format in data block"},
    {"Help", DoHelp, YES, Options<DoHelpParm>(), kEnd | kWord, 0, YES, "Provides detailed description of commands"},
    {"Include", DoInclude, YES, Options<DoIncludeParm>(), kWord | kNumber, 0, YES, "Includes sites"},
    {"Link", DoLink, NO, Options<DoLinkParm>(), kParameter, 0, YES, "Links parameters across character partitions"},
    {"Log", DoLog, NO, Options<DoLogParm>(), kParameter, 0, YES, "Logs screen output to a file"},
    {"Lset", DoLset, NO, Options<DoLsetParm>(), kParameter, 0, YES, "Sets the parameters of the likelihood model"},
    {"Manual", DoManual, NO, Options<DoManualParm>(), kParameter | kEnd, 0, YES, "Prints a command reference to a text file"},
    {"Matrix", DoMatrix, YES, Options<DoMatrixParm>(), kMatrixTokens, 1, YES, "Defines matrix of characters in data block"},
    {"Mcmc", DoMcmc, NO, Options<DoMcmcParm>(), kParameter | kEnd, 0, YES, "Starts Markov chain Monte Carlo analysis"},
    {"Mcmcp", DoMcmcp, NO, Options<DoMcmcParm>(), kParameter, 0, YES, "Sets the parameters of a chain (without starting analysis)"},
    {"Outgroup", DoOutgroup, YES, Options<DoOutgroupParm>(), kWord | kNumber, 0, YES, "Changes outgroup taxon"},
    {"Pairs", DoPairs, YES, Options<DoPairsParm>(), kNumber, 0, YES, "Defines nucleotide pairs (doublets) for stem models"},
    {"Partition", DoPartition, NO, Options<DoPartitionParm>(), kParameter, 0, YES, "Assigns a character partition"},
    {"Plot", DoPlot, NO, Options<DoPlotParm>(), kParameter | kEnd, 0, YES, "Plots parameters from MCMC analysis"},
    {"Prset", DoPrset, NO, Options<DoPrsetParm>(), kParameter, 0, YES, "Sets the priors for the parameters"},
    {"Propset", DoPropset, NO, Options<DoPropsetParm>(), kParameter, 0, YES, "Sets proposal probabilities and tuning parameters"},
    {"Quit", DoQuit, NO, {}, kEnd, 0, YES, "Quits the program"},
    {"Report", DoReport, NO, Options<DoReportParm>(), kParameter, 0, YES, "Controls how model parameters are reported"},
    {"Restore", DoRestore, YES, Options<DoRestoreParm>(), kWord | kNumber, 0, YES, "Restores taxa"},
    {"Set", DoSet, NO, Options<DoSetParm, DoNexusParm>(), kParameter, 0, YES, "Sets run conditions and defines active data partition"},
    {"Showbeagle", DoShowBeagle, NO, {}, kEnd, 0, YES, "Show available BEAGLE resources"},
    {"Showmatrix", DoShowMatrix, NO, {}, kEnd, 0, YES, "Shows current character matrix"},
    {"Showmcmctrees", DoShowMcmcTrees, NO, {}, kEnd, 0, YES, "Shows trees used in mcmc analysis"},
    {"Showmodel", DoShowModel, NO, {}, kEnd, 0, YES, "Shows model settings"},
    {"Showmoves", DoShowMoves, NO, Options<DoShowmovesParm>(), kParameter | kEnd, 0, YES, "Shows moves for current model"},
    {"Showparams", DoShowParams, NO, {}, kEnd, 0, YES, "Shows parameters in current model"},
    {"Showusertrees", DoShowUserTrees, NO, {}, kEnd, 0, YES, "Shows user-defined trees"},
    {"Speciespartition", DoSpeciespartition, NO, Options<DoSpeciespartitionParm>(), kParameter, 0, YES, "Defines a partition of tips into species"},
    {"Ss", DoSs, NO, Options<DoMcmcParm, DoSsParm>(), kParameter | kEnd, 0, YES, "Starts stepping-stone sampling"},
    {"Ssp", DoSsp, NO, Options<DoMcmcParm, DoSsParm>(), kParameter | kEnd, 0, YES, "Sets the parameters of a stepping-stone (without starting)"},
    {"Startvals", DoStartvals, NO, Options<DoStartvalsParm>(), kParameter, 0, YES, "Sets starting values of parameters"},
    {"Sump", DoSump, NO, Options<DoSumpParm>(), kParameter | kEnd, 0, YES, "Summarizes parameters from MCMC analysis"},
    {"Sumss", DoSumSs, NO, Options<DoSumSsParm>(), kParameter | kEnd, 0, YES, "Summarizes parameters from stepping-stone analysis"},
    {"Sumt", DoSumt, NO, Options<DoSumtParm>(), kParameter | kEnd, 0, YES, "Summarizes trees from MCMC analysis"},
    {"Taxastat", DoTaxaStat, NO, {}, kEnd, 0, YES, "Shows status of taxa"},
    {"Taxset", DoTaxaset, NO, Options<DoTaxasetParm>(), kParameter, 0, YES, "Assigns a group of taxa to a set"},
    {"Taxlabels", DoTaxlabels, YES, Options<DoTaxlabelsParm>(), kWord | kNumber, 1, YES, "Defines taxon labels"},
    {"Translate", DoTranslate, YES, Options<DoTranslateParm>(), kWord | kNumber, 1, YES, "Defines alternative names for taxa"},
    {"Tree", DoTree, NO, Options<DoTreeParm>(), kParameter, 1, YES, "Defines a tree"},
    {"Unlink", DoUnlink, NO, UnlinkOptions(), kParameter, 0, YES, "Unlinks parameters across character partitions"},
    {"Usertree", DoUserTree, YES, Options<DoUserTreeParm>(), Expecting(TOKEN_EQUALS), 0, NO, "Defines a single user tree"},
    {"Version", DoVersion, NO, {}, kEnd, 0, YES, "Shows program version"},
});
// clang-format on

}  // namespace

// The commands come first and the parameters second, and both have to be replaced together, since
// the row numbers in the one refer to the other. Both tables last as long as the program, and a
// repeated call just sets the same tables again, which the tests rely on.
void SetUpParms() { commandTables = {kCommands, kParameterRows}; }

}  // namespace kestrel
