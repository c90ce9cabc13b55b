#include "kestrel/program/command_table.hpp"

#include <algorithm>
#include <array>
#include <cassert>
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

// Its place in the parameter table.
short Row(ParamHandler handler, std::string_view option) {
  const auto* const row = std::ranges::find_if(kParameterRows, [=](const ParamTableEntry& entry) {
    return entry.handler == handler && entry.name == option;
  });
  assert(row != kParameterRows.end());
  return static_cast<short>(row - kParameterRows.begin());
}

template <class... Names>
std::array<short, sizeof...(Names)> Options(ParamHandler handler, Names... names) {
  return {Row(handler, names)...};
}

template <std::size_t N, std::size_t M>
std::array<short, N + M> Join(const std::array<short, N>& first,
                              const std::array<short, M>& second) {
  std::array<short, N + M> rows = {};
  std::ranges::copy(second, std::ranges::copy(first, rows.begin()).out);
  return rows;
}

template <ParamHandler handler>
const auto kAnyWord = Options(handler, "Xxxxxxxxxx");

const auto kNexus = Options(DoNexusParm, "NEXUS");
const auto kBegin =
    Options(DoBeginParm, "Data", "Kestrel", "Trees", "Characters", "Taxa", "Xxxxxxxxxx");
const auto kComparetree = Options(DoCompareTreeParm, "Filename1", "Filename2", "Outputname",
                                  "Burnin", "Relburnin", "Burninfrac", "Minpartfreq");
const auto kDimensions = Options(DoDimensionsParm, "Ntax", "Nchar");
const auto kExecute = Options(DoExecuteParm, "Filename");
const auto kFormat = Options(DoFormatParm, "Interleave", "Datatype", "Gap", "Missing", "Matchchar",
                             "Symbols", "Equate");
const auto kUnlink =
    Options(DoLinkParm, "Tratio", "Revmat", "Omega", "Statefreq", "Shape", "Pinvar", "Correlation",
            "Ratemultiplier", "Switchrates", "Topology", "Brlens", "Speciationrate",
            "Extinctionrate", "Theta", "Aamodel", "Growthrate", "Cpprate", "Cppmultdev",
            "Cppevents", "TK02var", "TK02branchrates", "Igrvar", "Igrbranchlens");
const auto kLink =
    Join(kUnlink, Options(DoLinkParm, "Bmvar", "Bmbranchrates", "Ibrvar", "Ibrbranchlens"));
const auto kLog = Options(DoLogParm, "Start", "Stop", "Filename", "Append", "Replace");
const auto kLset = Options(DoLsetParm, "Nucmodel", "Nst", "Aamodel", "Parsmodel", "Omegavar",
                           "Code", "Coding", "Ngammacat", "Applyto", "Rates", "Covarion",
                           "Nbetacat", "Augment", "Ploidy", "Usegibbs", "Gibbsfreq");
const auto kManual = Options(DoManualParm, "Filename");
const auto kMatrix = Options(DoMatrixParm, "MatrixInfo");
const auto kMcmc = Options(
    DoMcmcParm, "Seed", "Ngen", "Samplefreq", "Printfreq", "Nchains", "Temp", "Filename", "Burnin",
    "Starttree", "Nperts", "Savebrlens", "Swapfreq", "Reweight", "Pbf", "Pbfinitburnin",
    "Pbfsamplefreq", "Pbfsampletime", "Pbfsampleburnin", "Swapadjacent", "Redirect", "Swapseed",
    "Runidseed", "Minpartfreq", "Allchains", "Mcmcdiagn", "Diagnfreq", "Nruns", "Stoprule",
    "Stopval", "Relburnin", "Burninfrac", "Allcomps", "Printall", "Printmax", "Data", "Ordertaxa",
    "Nswaps", "Checkpoint", "Checkfreq", "Savetrees", "Diagnstat", "Startparams", "Startingtrees",
    "Append", "Autotune", "Tunefreq");
const auto kPlot =
    Options(DoPlotParm, "Filename", "Parameter", "Match", "Burnin", "Relburnin", "Burninfrac");
const auto kPrset =
    Options(DoPrsetParm, "Seqerror", "Tratiopr", "Revmatpr", "Omegapr", "Statefreqpr", "Shapepr",
            "Ratecorrpr", "Pinvarpr", "Covswitchpr", "Applyto", "Symdirihyperpr", "Topologypr",
            "Brlenspr", "Speciationpr", "Extinctionpr", "Popsizepr", "Ratepr", "Ny98omega1pr",
            "Ny98omega3pr", "Codoncatfreqs", "Sampleprob", "Aamodelpr", "Brownscalepr",
            "Browncorrpr", "Growthpr", "Calwaitpr", "M3omegapr", "Treeagepr", "Aarevmatpr",
            "Cppratepr", "Cppmultdevpr", "TK02varpr", "Clockratepr", "Nodeagepr", "Clockvarpr",
            "Igrvarpr", "Popvarpr", "Revratepr", "Samplestrat", "Bmvarpr", "Ibrvarpr");
const auto kReport = Options(DoReportParm, "Applyto", "Tratio", "Revmat", "Ratemult", "Ancstates",
                             "Siterates", "Possel", "Tree", "Siteomega");
const auto kSet =
    Join(Options(DoSetParm, "Autoclose", "Partition", "Nowarnings", "Quitonerror", "Autoreplace",
                 "Npthreads", "Userlevel", "Seed", "Swapseed", "Scientific", "Dir", "Usebeagle",
                 "Beagledevice", "Beagleprecision", "Beaglesse", "Beagleopenmp", "Beaglethreads",
                 "Beaglescaling", "Beaglefreq", "Speciespartition", "Precision"),
         kNexus);
const auto kShowmoves = Options(DoShowmovesParm, "Allavailable");
const auto kSs = Join(kMcmc, Options(DoSsParm, "Burninss", "Nsteps", "Alpha", "FromPrior"));
const auto kSump =
    Options(DoSumpParm, "Filename", "Burnin", "Plot", "Table", "Minprob", "Printtofile",
            "Outputname", "Nruns", "Allruns", "Autocomplete", "Relburnin", "Burninfrac", "Hpd");
const auto kSumss = Options(DoSumSsParm, "Filename", "Burnin", "Nruns", "Allruns", "Askmore",
                            "Relburnin", "Burninfrac", "Discardfrac", "Smoothing", "Steptoplot");
const auto kSumt = Options(
    DoSumtParm, "Filename", "Burnin", "Contype", "Showtreeprobs", "Printbrlens", "Brlensgeq",
    "Nruns", "Ntrees", "Calctreeprobs", "Ordertaxa", "Pfile", "Autocomplete", "Outputname", "Table",
    "Summary", "Consensus", "Minpartfreq", "Relburnin", "Burninfrac", "Conformat", "Hpd");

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
    {"Calibrate", DoCalibrate, NO, kAnyWord<DoCalibrateParm>, kParameter, 0, YES, "Assigns dates to terminals or interior nodes"},
    {"Charset", DoCharset, NO, kAnyWord<DoCharsetParm>, kParameter, 0, YES, "Assigns a group of sites to a set"},
    {"Charstat", DoCharStat, NO, {}, kEnd, 0, YES, "Shows status of characters"},
    {"Citations", DoCitations, NO, {}, kEnd, 0, YES, "Citation of program, models, and methods"},
    {"Comparetree", DoCompareTree, NO, kComparetree, kParameter | kEnd, 0, YES, "Compares the trees from two tree files"},
    {"Constraint", DoConstraint, NO, kAnyWord<DoConstraintParm>, kParameter, 0, YES, "Defines a constraint on tree topology"},
    {"Ctype", DoCtype, NO, kAnyWord<DoCtypeParm>, kParameter, 0, YES, "Assigns ordering for the characters"},
    {"Databreaks", DoBreaks, YES, kAnyWord<DoBreaksParm>, kNumber, 0, YES, "Defines data breaks for autodiscrete gamma model"},
    {"Delete", DoDelete, YES, kAnyWord<DoDeleteParm>, kWord | kNumber, 0, YES, "Deletes taxa from the analysis"},
    {"Dimensions", DoDimensions, NO, kDimensions, kParameter, 1, YES, "Defines size of character matrix"},
    {"Disclaimer", DoDisclaimer, NO, {}, kEnd, 0, YES, "Describes program disclaimer"},
    {"End", DoEndBlock, NO, {}, kEnd, 1, YES, "Denotes end of a block in file"},
    {"Endblock", DoEndBlock, NO, {}, kEnd, 1, YES, "Alternative way of denoting end of a block"},
    {"Exclude", DoExclude, YES, kAnyWord<DoExcludeParm>, kWord | kNumber, 0, YES, "Excludes sites from the analysis"},
    {"Execute", DoExecute, YES, kExecute, kWord, 0, YES, "Executes a file"},
    {"Format", DoFormat, NO, kFormat, kParameter, 1, YES, "Defines character format in data block"},
    {"Help", DoHelp, YES, kAnyWord<DoHelpParm>, kEnd | kWord, 0, YES, "Provides detailed description of commands"},
    {"Include", DoInclude, YES, kAnyWord<DoIncludeParm>, kWord | kNumber, 0, YES, "Includes sites"},
    {"Link", DoLink, NO, kLink, kParameter, 0, YES, "Links parameters across character partitions"},
    {"Log", DoLog, NO, kLog, kParameter, 0, YES, "Logs screen output to a file"},
    {"Lset", DoLset, NO, kLset, kParameter, 0, YES, "Sets the parameters of the likelihood model"},
    {"Manual", DoManual, NO, kManual, kParameter | kEnd, 0, YES, "Prints a command reference to a text file"},
    {"Matrix", DoMatrix, YES, kMatrix, kMatrixTokens, 1, YES, "Defines matrix of characters in data block"},
    {"Mcmc", DoMcmc, NO, kMcmc, kParameter | kEnd, 0, YES, "Starts Markov chain Monte Carlo analysis"},
    {"Mcmcp", DoMcmcp, NO, kMcmc, kParameter, 0, YES, "Sets the parameters of a chain (without starting analysis)"},
    {"Outgroup", DoOutgroup, YES, kAnyWord<DoOutgroupParm>, kWord | kNumber, 0, YES, "Changes outgroup taxon"},
    {"Pairs", DoPairs, YES, kAnyWord<DoPairsParm>, kNumber, 0, YES, "Defines nucleotide pairs (doublets) for stem models"},
    {"Partition", DoPartition, NO, kAnyWord<DoPartitionParm>, kParameter, 0, YES, "Assigns a character partition"},
    {"Plot", DoPlot, NO, kPlot, kParameter | kEnd, 0, YES, "Plots parameters from MCMC analysis"},
    {"Prset", DoPrset, NO, kPrset, kParameter, 0, YES, "Sets the priors for the parameters"},
    {"Propset", DoPropset, NO, kAnyWord<DoPropsetParm>, kParameter, 0, YES, "Sets proposal probabilities and tuning parameters"},
    {"Quit", DoQuit, NO, {}, kEnd, 0, YES, "Quits the program"},
    {"Report", DoReport, NO, kReport, kParameter, 0, YES, "Controls how model parameters are reported"},
    {"Restore", DoRestore, YES, kAnyWord<DoRestoreParm>, kWord | kNumber, 0, YES, "Restores taxa"},
    {"Set", DoSet, NO, kSet, kParameter, 0, YES, "Sets run conditions and defines active data partition"},
    {"Showbeagle", DoShowBeagle, NO, {}, kEnd, 0, YES, "Show available BEAGLE resources"},
    {"Showmatrix", DoShowMatrix, NO, {}, kEnd, 0, YES, "Shows current character matrix"},
    {"Showmcmctrees", DoShowMcmcTrees, NO, {}, kEnd, 0, YES, "Shows trees used in mcmc analysis"},
    {"Showmodel", DoShowModel, NO, {}, kEnd, 0, YES, "Shows model settings"},
    {"Showmoves", DoShowMoves, NO, kShowmoves, kParameter | kEnd, 0, YES, "Shows moves for current model"},
    {"Showparams", DoShowParams, NO, {}, kEnd, 0, YES, "Shows parameters in current model"},
    {"Showusertrees", DoShowUserTrees, NO, {}, kEnd, 0, YES, "Shows user-defined trees"},
    {"Speciespartition", DoSpeciespartition, NO, kAnyWord<DoSpeciespartitionParm>, kParameter, 0, YES, "Defines a partition of tips into species"},
    {"Ss", DoSs, NO, kSs, kParameter | kEnd, 0, YES, "Starts stepping-stone sampling"},
    {"Ssp", DoSsp, NO, kSs, kParameter | kEnd, 0, YES, "Sets the parameters of a stepping-stone (without starting)"},
    {"Startvals", DoStartvals, NO, kAnyWord<DoStartvalsParm>, kParameter, 0, YES, "Sets starting values of parameters"},
    {"Sump", DoSump, NO, kSump, kParameter | kEnd, 0, YES, "Summarizes parameters from MCMC analysis"},
    {"Sumss", DoSumSs, NO, kSumss, kParameter | kEnd, 0, YES, "Summarizes parameters from stepping-stone analysis"},
    {"Sumt", DoSumt, NO, kSumt, kParameter | kEnd, 0, YES, "Summarizes trees from MCMC analysis"},
    {"Taxastat", DoTaxaStat, NO, {}, kEnd, 0, YES, "Shows status of taxa"},
    {"Taxset", DoTaxaset, NO, kAnyWord<DoTaxasetParm>, kParameter, 0, YES, "Assigns a group of taxa to a set"},
    {"Taxlabels", DoTaxlabels, YES, kAnyWord<DoTaxlabelsParm>, kWord | kNumber, 1, YES, "Defines taxon labels"},
    {"Translate", DoTranslate, YES, kAnyWord<DoTranslateParm>, kWord | kNumber, 1, YES, "Defines alternative names for taxa"},
    {"Tree", DoTree, NO, kAnyWord<DoTreeParm>, kParameter, 1, YES, "Defines a tree"},
    {"Unlink", DoUnlink, NO, kUnlink, kParameter, 0, YES, "Unlinks parameters across character partitions"},
    {"Usertree", DoUserTree, YES, kAnyWord<DoUserTreeParm>, Expecting(TOKEN_EQUALS), 0, NO, "Defines a single user tree"},
    {"Version", DoVersion, NO, {}, kEnd, 0, YES, "Shows program version"},
});
// clang-format on

}  // namespace

void SetUpParms() { commandTables = {kCommands, kParameterRows}; }

}  // namespace kestrel
