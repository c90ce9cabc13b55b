#include "kestrel/program/command_table.hpp"

#include <array>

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

// Rows of the parameter table.
// clang-format off
constexpr auto kNexus = std::to_array<short>({0});
constexpr auto kBegin = std::to_array<short>({1, 2, 3, 201, 226, 227});
constexpr auto kCalibrate = std::to_array<short>({119});
constexpr auto kCharset = std::to_array<short>({15});
constexpr auto kComparetree = std::to_array<short>({127, 128, 129, 130, 221, 222, 223});
constexpr auto kConstraint = std::to_array<short>({66});
constexpr auto kCtype = std::to_array<short>({65});
constexpr auto kDatabreaks = std::to_array<short>({93});
constexpr auto kDelete = std::to_array<short>({47});
constexpr auto kDimensions = std::to_array<short>({4, 5});
constexpr auto kExclude = std::to_array<short>({45});
constexpr auto kExecute = std::to_array<short>({12});
constexpr auto kFormat = std::to_array<short>({6, 7, 8, 9, 10, 219, 220});
constexpr auto kHelp = std::to_array<short>({50});
constexpr auto kInclude = std::to_array<short>({46});
constexpr auto kLink = std::to_array<short>({55, 56, 57, 58, 59, 60, 61, 62, 63, 72, 73, 74, 75, 76, 105, 118, 193, 194, 195, 196, 197, 242, 243, 252, 253, 255, 256});
constexpr auto kLog = std::to_array<short>({85, 86, 87, 88, 89});
constexpr auto kLset = std::to_array<short>({28, 29, 30, 31, 32, 33, 34, 40, 51, 52, 53, 90, 91, 131, 188, 189});
constexpr auto kManual = std::to_array<short>({126});
constexpr auto kMatrix = std::to_array<short>({11});
constexpr auto kMcmc = std::to_array<short>({17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 84, 98, 112, 113, 114, 115, 116, 132, 142, 143, 144, 148, 149, 150, 151, 152, 153, 154, 155, 156, 157, 158, 159, 160, 166, 169, 190, 191, 198, 199, 200, 202, 213, 214, 215});
constexpr auto kOutgroup = std::to_array<short>({78});
constexpr auto kPairs = std::to_array<short>({92});
constexpr auto kPartition = std::to_array<short>({16});
constexpr auto kPlot = std::to_array<short>({106, 107, 108, 109, 224, 225});
constexpr auto kPrset = std::to_array<short>({35, 36, 37, 38, 39, 41, 42, 43, 44, 54, 64, 67, 68, 69, 70, 71, 77, 100, 101, 102, 103, 104, 110, 111, 117, 120, 121, 133, 168, 172, 173, 174, 183, 184, 185, 218, 241, 246, 247, 251, 254});
constexpr auto kPropset = std::to_array<short>({186});
constexpr auto kReport = std::to_array<short>({122, 123, 124, 125, 134, 135, 136, 192, 217});
constexpr auto kRestore = std::to_array<short>({48});
constexpr auto kSet = std::to_array<short>({13, 14, 94, 145, 170, 171, 179, 181, 182, 216, 229, 233, 234, 235, 236, 237, 238, 239, 240, 245, 268, 0});
constexpr auto kShowmoves = std::to_array<short>({180});
constexpr auto kSpeciespartition = std::to_array<short>({244});
constexpr auto kSs = std::to_array<short>({17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 84, 98, 112, 113, 114, 115, 116, 132, 142, 143, 144, 148, 149, 150, 151, 152, 153, 154, 155, 156, 157, 158, 159, 160, 166, 169, 190, 191, 198, 199, 200, 202, 213, 214, 215, 248, 249, 250, 257});
constexpr auto kStartvals = std::to_array<short>({187});
constexpr auto kSump = std::to_array<short>({96, 97, 137, 138, 139, 140, 141, 161, 162, 178, 211, 212, 231});
constexpr auto kSumss = std::to_array<short>({258, 259, 260, 261, 262, 263, 264, 265, 266, 267});
constexpr auto kSumt = std::to_array<short>({80, 81, 82, 95, 146, 147, 163, 164, 165, 167, 175, 177, 204, 205, 206, 207, 208, 209, 210, 230, 232});
constexpr auto kTaxset = std::to_array<short>({49});
constexpr auto kTaxlabels = std::to_array<short>({228});
constexpr auto kTranslate = std::to_array<short>({83});
constexpr auto kTree = std::to_array<short>({79});
constexpr auto kUnlink = std::to_array<short>({55, 56, 57, 58, 59, 60, 61, 62, 63, 72, 73, 74, 75, 76, 105, 118, 193, 194, 195, 196, 197, 242, 243});
constexpr auto kUsertree = std::to_array<short>({203});
// clang-format on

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
    {"#", nullptr, NO, kNexus, kParameter, 1, NO, ""},
    {"About", DoAbout, NO, {}, kEnd, 0, YES, "Describes the program"},
    {"Acknowledgments", DoAcknowledgments, NO, {}, kEnd, 0, YES, "Shows program acknowledgments"},
    {"Begin", nullptr, NO, kBegin, kParameter, 1, YES, "Denotes beginning of block in file"},
    {"Calibrate", DoCalibrate, NO, kCalibrate, kParameter, 0, YES, "Assigns dates to terminals or interior nodes"},
    {"Charset", DoCharset, NO, kCharset, kParameter, 0, YES, "Assigns a group of sites to a set"},
    {"Charstat", DoCharStat, NO, {}, kEnd, 0, YES, "Shows status of characters"},
    {"Citations", DoCitations, NO, {}, kEnd, 0, YES, "Citation of program, models, and methods"},
    {"Comparetree", DoCompareTree, NO, kComparetree, kParameter | kEnd, 0, YES, "Compares the trees from two tree files"},
    {"Constraint", DoConstraint, NO, kConstraint, kParameter, 0, YES, "Defines a constraint on tree topology"},
    {"Ctype", DoCtype, NO, kCtype, kParameter, 0, YES, "Assigns ordering for the characters"},
    {"Databreaks", DoBreaks, YES, kDatabreaks, kNumber, 0, YES, "Defines data breaks for autodiscrete gamma model"},
    {"Delete", DoDelete, YES, kDelete, kWord | kNumber, 0, YES, "Deletes taxa from the analysis"},
    {"Dimensions", DoDimensions, NO, kDimensions, kParameter, 1, YES, "Defines size of character matrix"},
    {"Disclaimer", DoDisclaimer, NO, {}, kEnd, 0, YES, "Describes program disclaimer"},
    {"End", DoEndBlock, NO, {}, kEnd, 1, YES, "Denotes end of a block in file"},
    {"Endblock", DoEndBlock, NO, {}, kEnd, 1, YES, "Alternative way of denoting end of a block"},
    {"Exclude", DoExclude, YES, kExclude, kWord | kNumber, 0, YES, "Excludes sites from the analysis"},
    {"Execute", DoExecute, YES, kExecute, kWord, 0, YES, "Executes a file"},
    {"Format", DoFormat, NO, kFormat, kParameter, 1, YES, "Defines character format in data block"},
    {"Help", DoHelp, YES, kHelp, kEnd | kWord, 0, YES, "Provides detailed description of commands"},
    {"Include", DoInclude, YES, kInclude, kWord | kNumber, 0, YES, "Includes sites"},
    {"Link", DoLink, NO, kLink, kParameter, 0, YES, "Links parameters across character partitions"},
    {"Log", DoLog, NO, kLog, kParameter, 0, YES, "Logs screen output to a file"},
    {"Lset", DoLset, NO, kLset, kParameter, 0, YES, "Sets the parameters of the likelihood model"},
    {"Manual", DoManual, NO, kManual, kParameter | kEnd, 0, YES, "Prints a command reference to a text file"},
    {"Matrix", DoMatrix, YES, kMatrix, kMatrixTokens, 1, YES, "Defines matrix of characters in data block"},
    {"Mcmc", DoMcmc, NO, kMcmc, kParameter | kEnd, 0, YES, "Starts Markov chain Monte Carlo analysis"},
    {"Mcmcp", DoMcmcp, NO, kMcmc, kParameter, 0, YES, "Sets the parameters of a chain (without starting analysis)"},
    {"Outgroup", DoOutgroup, YES, kOutgroup, kWord | kNumber, 0, YES, "Changes outgroup taxon"},
    {"Pairs", DoPairs, YES, kPairs, kNumber, 0, YES, "Defines nucleotide pairs (doublets) for stem models"},
    {"Partition", DoPartition, NO, kPartition, kParameter, 0, YES, "Assigns a character partition"},
    {"Plot", DoPlot, NO, kPlot, kParameter | kEnd, 0, YES, "Plots parameters from MCMC analysis"},
    {"Prset", DoPrset, NO, kPrset, kParameter, 0, YES, "Sets the priors for the parameters"},
    {"Propset", DoPropset, NO, kPropset, kParameter, 0, YES, "Sets proposal probabilities and tuning parameters"},
    {"Quit", DoQuit, NO, {}, kEnd, 0, YES, "Quits the program"},
    {"Report", DoReport, NO, kReport, kParameter, 0, YES, "Controls how model parameters are reported"},
    {"Restore", DoRestore, YES, kRestore, kWord | kNumber, 0, YES, "Restores taxa"},
    {"Set", DoSet, NO, kSet, kParameter, 0, YES, "Sets run conditions and defines active data partition"},
    {"Showbeagle", DoShowBeagle, NO, {}, kEnd, 0, YES, "Show available BEAGLE resources"},
    {"Showmatrix", DoShowMatrix, NO, {}, kEnd, 0, YES, "Shows current character matrix"},
    {"Showmcmctrees", DoShowMcmcTrees, NO, {}, kEnd, 0, YES, "Shows trees used in mcmc analysis"},
    {"Showmodel", DoShowModel, NO, {}, kEnd, 0, YES, "Shows model settings"},
    {"Showmoves", DoShowMoves, NO, kShowmoves, kParameter | kEnd, 0, YES, "Shows moves for current model"},
    {"Showparams", DoShowParams, NO, {}, kEnd, 0, YES, "Shows parameters in current model"},
    {"Showusertrees", DoShowUserTrees, NO, {}, kEnd, 0, YES, "Shows user-defined trees"},
    {"Speciespartition", DoSpeciespartition, NO, kSpeciespartition, kParameter, 0, YES, "Defines a partition of tips into species"},
    {"Ss", DoSs, NO, kSs, kParameter | kEnd, 0, YES, "Starts stepping-stone sampling"},
    {"Ssp", DoSsp, NO, kSs, kParameter | kEnd, 0, YES, "Sets the parameters of a stepping-stone (without starting)"},
    {"Startvals", DoStartvals, NO, kStartvals, kParameter, 0, YES, "Sets starting values of parameters"},
    {"Sump", DoSump, NO, kSump, kParameter | kEnd, 0, YES, "Summarizes parameters from MCMC analysis"},
    {"Sumss", DoSumSs, NO, kSumss, kParameter | kEnd, 0, YES, "Summarizes parameters from stepping-stone analysis"},
    {"Sumt", DoSumt, NO, kSumt, kParameter | kEnd, 0, YES, "Summarizes trees from MCMC analysis"},
    {"Taxastat", DoTaxaStat, NO, {}, kEnd, 0, YES, "Shows status of taxa"},
    {"Taxset", DoTaxaset, NO, kTaxset, kParameter, 0, YES, "Assigns a group of taxa to a set"},
    {"Taxlabels", DoTaxlabels, YES, kTaxlabels, kWord | kNumber, 1, YES, "Defines taxon labels"},
    {"Translate", DoTranslate, YES, kTranslate, kWord | kNumber, 1, YES, "Defines alternative names for taxa"},
    {"Tree", DoTree, NO, kTree, kParameter, 1, YES, "Defines a tree"},
    {"Unlink", DoUnlink, NO, kUnlink, kParameter, 0, YES, "Unlinks parameters across character partitions"},
    {"Usertree", DoUserTree, YES, kUsertree, Expecting(TOKEN_EQUALS), 0, NO, "Defines a single user tree"},
    {"Version", DoVersion, NO, {}, kEnd, 0, YES, "Shows program version"},
});
// clang-format on

}  // namespace

void SetUpParms() { commandTables = {kCommands, ParameterRows()}; }

}  // namespace kestrel
