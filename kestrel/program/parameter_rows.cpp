/*
 * Holds one constant table in which each row pairs a parameter's name with the values it accepts
 * and the function of the command that takes it. Its position in the table, counted from 0, is a
 * row's identity, so a row put in or taken out before others shifts all the numbers after it,
 * while a row added at the end leaves them alone. Names can't serve instead, because they repeat:
 * Burnin is row 24 for DoMcmcParm and row 81 for DoSumtParm. Value lists end each choice with a
 * bar, as in "Yes|No|", and are empty where the table offers no fixed choices.
 */
#include "kestrel/program/parameter_rows.hpp"

#include <array>

#include "kestrel/data/calibrate_command.hpp"
#include "kestrel/data/character_partitions.hpp"
#include "kestrel/data/constraint_command.hpp"
#include "kestrel/data/ctype_command.hpp"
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
#include "kestrel/help/manual_command.hpp"
#include "kestrel/language/file_execution.hpp"
#include "kestrel/mcmc/run_options.hpp"
#include "kestrel/model_commands/link_command.hpp"
#include "kestrel/model_commands/lset_command.hpp"
#include "kestrel/model_commands/proposal_display.hpp"
#include "kestrel/model_commands/propset_command.hpp"
#include "kestrel/model_commands/prset_command.hpp"
#include "kestrel/model_commands/report_command.hpp"
#include "kestrel/model_commands/startvals_command.hpp"
#include "kestrel/program/log_command.hpp"
#include "kestrel/program/set_command.hpp"
#include "kestrel/summary/comparetree_command.hpp"
#include "kestrel/summary/plot_command.hpp"
#include "kestrel/summary/sump_command.hpp"
#include "kestrel/summary/sumss_command.hpp"
#include "kestrel/summary/sumt_command.hpp"

namespace kestrel {
namespace {

// clang-format off
const auto kRows = std::to_array<ParamTableEntry>({
    {"NEXUS", "NEXUS|", DoNexusParm},  // 0
    {"Data", "", DoBeginParm},
    {"Kestrel", "", DoBeginParm},
    {"Trees", "", DoBeginParm},
    {"Ntax", "", DoDimensionsParm},
    {"Nchar", "", DoDimensionsParm},  // 5
    {"Interleave", "Yes|No|", DoFormatParm},
    {"Datatype", "Dna|Rna|Protein|Restriction|Standard|Continuous|Mixed|", DoFormatParm},
    {"Gap", "", DoFormatParm},
    {"Missing", "", DoFormatParm},
    {"Matchchar", "", DoFormatParm},  // 10
    {"MatrixInfo", "", DoMatrixParm},
    {"Filename", "", DoExecuteParm},
    {"Autoclose", "Yes|No|", DoSetParm},
    {"Partition", "", DoSetParm},
    {"Xxxxxxxxxx", "", DoCharsetParm},  // 15
    {"Xxxxxxxxxx", "", DoPartitionParm},
    {"Seed", "", DoMcmcParm},
    {"Ngen", "", DoMcmcParm},
    {"Samplefreq", "", DoMcmcParm},
    {"Printfreq", "", DoMcmcParm},  // 20
    {"Nchains", "", DoMcmcParm},
    {"Temp", "", DoMcmcParm},
    {"Filename", "", DoMcmcParm},
    {"Burnin", "", DoMcmcParm},
    {"Starttree", "Random|Current|User|Parsimony|NJ|", DoMcmcParm},  // 25
    {"Nperts", "", DoMcmcParm},
    {"Savebrlens", "Yes|No|", DoMcmcParm},
    {"Nucmodel", "4by4|Doublet|Codon|Protein|", DoLsetParm},
    {"Nst", "1|2|6|Mixed|", DoLsetParm},
    {"Aamodel", "Poisson|Equalin|Jones|Dayhoff|Mtrev|Mtmam|Wag|Rtrev|Cprev|Vt|Blosum|Blossum|", DoLsetParm},  // 30
    {"Parsmodel", "Yes|No|", DoLsetParm},
    {"Omegavar", "Equal|Ny98|M3|M10|", DoLsetParm},
    {"Code", "Universal|Vertmt|Mycoplasma|Yeast|Ciliates|Metmt|", DoLsetParm},
    {"Coding", "All|Variable|Noabsencesites|Nopresencesites|Informative|", DoLsetParm},
    {"Seqerror", "", DoPrsetParm},  // 35
    {"Tratiopr", "Beta|Fixed|", DoPrsetParm},
    {"Revmatpr", "Dirichlet|Fixed|", DoPrsetParm},
    {"Omegapr", "Dirichlet|Fixed|", DoPrsetParm},
    {"Statefreqpr", "Dirichlet|Fixed|", DoPrsetParm},
    {"Ngammacat", "", DoLsetParm},  // 40
    {"Shapepr", "Uniform|Exponential|Fixed|", DoPrsetParm},
    {"Ratecorrpr", "Uniform|Fixed|", DoPrsetParm},
    {"Pinvarpr", "Uniform|Fixed|", DoPrsetParm},
    {"Covswitchpr", "Uniform|Exponential|Fixed|", DoPrsetParm},
    {"Xxxxxxxxxx", "", DoExcludeParm},  // 45
    {"Xxxxxxxxxx", "", DoIncludeParm},
    {"Xxxxxxxxxx", "", DoDeleteParm},
    {"Xxxxxxxxxx", "", DoRestoreParm},
    {"Xxxxxxxxxx", "", DoTaxasetParm},
    {"Xxxxxxxxxx", "", DoHelpParm},  // 50
    {"Applyto", "", DoLsetParm},
    {"Rates", "Equal|Gamma|Propinv|Invgamma|Adgamma|", DoLsetParm},
    {"Covarion", "Yes|No|", DoLsetParm},
    {"Applyto", "", DoPrsetParm},
    {"Tratio", "", DoLinkParm},  // 55
    {"Revmat", "", DoLinkParm},
    {"Omega", "", DoLinkParm},
    {"Statefreq", "", DoLinkParm},
    {"Shape", "", DoLinkParm},
    {"Pinvar", "", DoLinkParm},  // 60
    {"Correlation", "", DoLinkParm},
    {"Ratemultiplier", "", DoLinkParm},
    {"Switchrates", "", DoLinkParm},
    {"Symdirihyperpr", "Uniform|Exponential|Fixed|", DoPrsetParm},
    {"Xxxxxxxxxx", "", DoCtypeParm},  // 65
    {"Xxxxxxxxxx", "", DoConstraintParm},
    {"Topologypr", "Uniform|Constraints|Fixed|Speciestree|", DoPrsetParm},
    {"Brlenspr", "Unconstrained|Clock|Relaxedclock|Fixed|", DoPrsetParm},
    {"Speciationpr", "Uniform|Exponential|Fixed|", DoPrsetParm},
    {"Extinctionpr", "Beta|Fixed|", DoPrsetParm},  // 70
    {"Popsizepr", "Lognormal|Uniform|Gamma|Normal|Fixed|", DoPrsetParm},
    {"Topology", "", DoLinkParm},
    {"Brlens", "", DoLinkParm},
    {"Speciationrate", "", DoLinkParm},
    {"Extinctionrate", "", DoLinkParm},  // 75
    {"Theta", "", DoLinkParm},
    {"Ratepr", "Variable|Dirichlet|Fixed|", DoPrsetParm},
    {"Xxxxxxxxxx", "", DoOutgroupParm},
    {"Xxxxxxxxxx", "", DoTreeParm},
    {"Filename", "", DoSumtParm},  // 80
    {"Burnin", "", DoSumtParm},
    {"Contype", "Halfcompat|Allcompat|", DoSumtParm},
    {"Xxxxxxxxxx", "", DoTranslateParm},
    {"Swapfreq", "", DoMcmcParm},
    {"Start", "", DoLogParm},  // 85
    {"Stop", "", DoLogParm},
    {"Filename", "", DoLogParm},
    {"Append", "", DoLogParm},
    {"Replace", "", DoLogParm},
    {"Nbetacat", "", DoLsetParm},  // 90
    {"Augment", "Yes|No|", DoLsetParm},
    {"Xxxxxxxxxx", "", DoPairsParm},
    {"Xxxxxxxxxx", "", DoBreaksParm},
    {"Nowarnings", "Yes|No|", DoSetParm},
    {"Showtreeprobs", "Yes|No|", DoSumtParm},  // 95
    {"Filename", "", DoSumpParm},
    {"Burnin", "", DoSumpParm},
    {"Reweight", "", DoMcmcParm},
    {"Noop", "", DoMcmcParm},
    {"Ny98omega1pr", "Beta|Fixed|", DoPrsetParm},  // 100
    {"Ny98omega3pr", "Uniform|Exponential|Fixed|", DoPrsetParm},
    {"Codoncatfreqs", "Dirichlet|Fixed|", DoPrsetParm},
    {"Sampleprob", "", DoPrsetParm},
    {"Aamodelpr", "Fixed|Mixed|", DoPrsetParm},
    {"Aamodel", "", DoLinkParm},  // 105
    {"Filename", "", DoPlotParm},
    {"Parameter", "", DoPlotParm},
    {"Match", "Perfect|Consistentwith|All|", DoPlotParm},
    {"Burnin", "", DoPlotParm},
    {"Brownscalepr", "Uniform|Gamma|Gammamean|Fixed|", DoPrsetParm},  // 110
    {"Browncorrpr", "Uniform|Fixed|", DoPrsetParm},
    {"Pbf", "Yes|No|", DoMcmcParm},
    {"Pbfinitburnin", "", DoMcmcParm},
    {"Pbfsamplefreq", "", DoMcmcParm},
    {"Pbfsampletime", "", DoMcmcParm},  // 115
    {"Pbfsampleburnin", "", DoMcmcParm},
    {"Growthpr", "Uniform|Exponential|Fixed|Normal|", DoPrsetParm},
    {"Growthrate", "", DoLinkParm},
    {"Xxxxxxxxxx", "Uniform|Offsetexponential|Fixed|Unconstrained|", DoCalibrateParm},
    {"Calwaitpr", "Exponential|Fixed|", DoPrsetParm},  // 120
    {"M3omegapr", "Exponential|Fixed|", DoPrsetParm},
    {"Applyto", "", DoReportParm},
    {"Tratio", "Dirichlet|Ratio|", DoReportParm},
    {"Revmat", "Dirichlet|Ratio|", DoReportParm},
    {"Ratemult", "Dirichlet|Scaled|Ratio|", DoReportParm},  // 125
    {"Filename", "", DoManualParm},
    {"Filename1", "", DoCompareTreeParm},
    {"Filename2", "", DoCompareTreeParm},
    {"Outputname", "", DoCompareTreeParm},
    {"Burnin", "", DoCompareTreeParm},  // 130
    {"Ploidy", "Haploid|Diploid|Zlinked|", DoLsetParm},
    {"Swapadjacent", "Yes|No|", DoMcmcParm},
    {"Treeagepr", "Gamma|Exponential|Fixed|", DoPrsetParm},
    {"Ancstates", "Yes|No|", DoReportParm},
    {"Siterates", "Yes|No|", DoReportParm},  // 135
    {"Possel", "Yes|No|", DoReportParm},
    {"Plot", "Yes|No|", DoSumpParm},
    {"Table", "Yes|No|", DoSumpParm},
    {"Minprob", "", DoSumpParm},
    {"Printtofile", "Yes|No|", DoSumpParm},  // 140
    {"Outputname", "", DoSumpParm},
    {"Redirect", "Yes|No|", DoMcmcParm},
    {"Swapseed", "", DoMcmcParm},
    {"Runidseed", "", DoMcmcParm},
    {"Quitonerror", "Yes|No|", DoSetParm},  // 145
    {"Printbrlens", "Yes|No|", DoSumtParm},
    {"Brlensgeq", "", DoSumtParm},
    {"Minpartfreq", "", DoMcmcParm},
    {"Allchains", "Yes|No|", DoMcmcParm},
    {"Mcmcdiagn", "Yes|No|", DoMcmcParm},  // 150
    {"Diagnfreq", "", DoMcmcParm},
    {"Nruns", "", DoMcmcParm},
    {"Stoprule", "Yes|No|", DoMcmcParm},
    {"Stopval", "", DoMcmcParm},
    {"Relburnin", "Yes|No|", DoMcmcParm},  // 155
    {"Burninfrac", "", DoMcmcParm},
    {"Allcomps", "Yes|No|", DoMcmcParm},
    {"Printall", "Yes|No|", DoMcmcParm},
    {"Printmax", "", DoMcmcParm},
    {"Data", "Yes|No|", DoMcmcParm},  // 160
    {"Nruns", "", DoSumpParm},
    {"Allruns", "Yes|No|", DoSumpParm},
    {"Nruns", "", DoSumtParm},
    {"Ntrees", "", DoSumtParm},
    {"Calctreeprobs", "Yes|No|", DoSumtParm},  // 165
    {"Ordertaxa", "Yes|No|", DoMcmcParm},
    {"Ordertaxa", "Yes|No|", DoSumtParm},
    {"Aarevmatpr", "Dirichlet|Fixed|", DoPrsetParm},
    {"Nswaps", "", DoMcmcParm},
    {"Autoreplace", "Yes|No|", DoSetParm},  // 170
    {"Npthreads", "", DoSetParm},
    {"Cppratepr", "Fixed|Exponential|", DoPrsetParm},
    {"Cppmultdevpr", "Fixed|", DoPrsetParm},
    {"TK02varpr", "Fixed|Exponential|Uniform|", DoPrsetParm},
    {"Pfile", "", DoSumtParm},  // 175
    {"Pfile", "", DoSumtParm},
    {"Autocomplete", "Yes|No|", DoSumtParm},
    {"Autocomplete", "Yes|No|", DoSumpParm},
    {"Userlevel", "Standard|Developer|", DoSetParm},
    {"Allavailable", "Yes|No|", DoShowmovesParm},  // 180
    {"Seed", "", DoSetParm},
    {"Swapseed", "", DoSetParm},
    {"Clockratepr", "Fixed|Normal|Lognormal|Exponential|Gamma|", DoPrsetParm},
    {"Nodeagepr", "Unconstrained|Calibrated|", DoPrsetParm},
    {"Clockvarpr", "Strict|Cpp|TK02|Igr|Bm|Ibr|", DoPrsetParm},  // 185
    {"Xxxxxxxxxx", "", DoPropsetParm},
    {"Xxxxxxxxxx", "", DoStartvalsParm},
    {"Usegibbs", "Yes|No|", DoLsetParm},
    {"Gibbsfreq", "", DoLsetParm},
    {"Checkpoint", "Yes|No|", DoMcmcParm},  // 190
    {"Checkfreq", "", DoMcmcParm},
    {"Tree", "Topology|Brlens|", DoReportParm},
    {"Cpprate", "", DoLinkParm},
    {"Cppmultdev", "", DoLinkParm},
    {"Cppevents", "", DoLinkParm},  // 195
    {"TK02var", "", DoLinkParm},
    {"TK02branchrates", "", DoLinkParm},
    {"Savetrees", "Yes|No|", DoMcmcParm},
    {"Diagnstat", "Avgstddev|Maxstddev|", DoMcmcParm},
    {"Startparams", "Reset|Current|", DoMcmcParm},  // 200
    {"Characters", "", DoBeginParm},
    {"Startingtrees", "", DoMcmcParm},
    {"Xxxxxxxxxx", "", DoUserTreeParm},
    {"Outputname", "", DoSumtParm},
    {"Table", "Yes|No|", DoSumtParm},  // 205
    {"Summary", "Yes|No|", DoSumtParm},
    {"Consensus", "Yes|No|", DoSumtParm},
    {"Minpartfreq", "", DoSumtParm},
    {"Relburnin", "Yes|No|", DoSumtParm},
    {"Burninfrac", "", DoSumtParm},  // 210
    {"Relburnin", "Yes|No|", DoSumpParm},
    {"Burninfrac", "", DoSumpParm},
    {"Append", "Yes|No|", DoMcmcParm},
    {"Autotune", "Yes|No|", DoMcmcParm},
    {"Tunefreq", "", DoMcmcParm},  // 215
    {"Scientific", "Yes|No|", DoSetParm},
    {"Siteomega", "Yes|No|", DoReportParm},
    {"Igrvarpr", "Fixed|Exponential|Uniform|", DoPrsetParm},
    {"Symbols", "", DoFormatParm},
    {"Equate", "", DoFormatParm},  // 220
    {"Relburnin", "Yes|No|", DoCompareTreeParm},
    {"Burninfrac", "", DoCompareTreeParm},
    {"Minpartfreq", "", DoCompareTreeParm},
    {"Relburnin", "Yes|No|", DoPlotParm},
    {"Burninfrac", "", DoPlotParm},  // 225
    {"Taxa", "", DoBeginParm},
    {"Xxxxxxxxxx", "", DoBeginParm},
    {"Xxxxxxxxxx", "", DoTaxlabelsParm},
    {"Dir", "", DoSetParm},
    {"Conformat", "Figtree|Simple|", DoSumtParm},  // 230
    {"Hpd", "Yes|No|", DoSumpParm},
    {"Hpd", "Yes|No|", DoSumtParm},
    {"Usebeagle", "Yes|No|", DoSetParm},
    {"Beagledevice", "Cpu|Gpu|", DoSetParm},
    {"Beagleprecision", "Single|Double|", DoSetParm},  // 235
    {"Beaglesse", "Yes|No|", DoSetParm},
    {"Beagleopenmp", "Yes|No|", DoSetParm},
    {"Beaglethreads", "Yes|No|", DoSetParm},
    {"Beaglescaling", "Always|Dynamic|", DoSetParm},
    {"Beaglefreq", "", DoSetParm},  // 240
    {"Popvarpr", "Equal|Variable|", DoPrsetParm},
    {"Igrvar", "", DoLinkParm},
    {"Igrbranchlens", "", DoLinkParm},
    {"Xxxxxxxxxx", "", DoSpeciespartitionParm},
    {"Speciespartition", "", DoSetParm},  // 245
    {"Revratepr", "Symdir|", DoPrsetParm},
    {"Samplestrat", "Random|Diversity|Cluster|", DoPrsetParm},
    {"Burninss", "", DoSsParm},
    {"Nsteps", "", DoSsParm},
    {"Alpha", "", DoSsParm},  // 250
    {"Bmvarpr", "Fixed|Exponential|Uniform|", DoPrsetParm},
    {"Bmvar", "", DoLinkParm},
    {"Bmbranchrates", "", DoLinkParm},
    {"Ibrvarpr", "Fixed|Exponential|Uniform|", DoPrsetParm},
    {"Ibrvar", "", DoLinkParm},  // 255
    {"Ibrbranchlens", "", DoLinkParm},
    {"FromPrior", "Yes|No|", DoSsParm},
    {"Filename", "", DoSumSsParm},
    {"Burnin", "", DoSumSsParm},
    {"Nruns", "", DoSumSsParm},  // 260
    {"Allruns", "Yes|No|", DoSumSsParm},
    {"Askmore", "Yes|No|", DoSumSsParm},
    {"Relburnin", "Yes|No|", DoSumSsParm},
    {"Burninfrac", "", DoSumSsParm},
    {"Discardfrac", "", DoSumSsParm},  // 265
    {"Smoothing", "", DoSumSsParm},
    {"Steptoplot", "", DoSumSsParm},
    {"Precision", "", DoSetParm},
});
// clang-format on

}  // namespace

// Hands out a view of the table itself, not a copy, so the index into the span is the row number:
// ParameterRows()[18] is Ngen and ParameterRows()[20] is Printfreq, as the count beside that row
// says. The rows have static storage, so a caller may keep the span while the program runs, and
// they are const, so nothing can be changed through it. std::to_array takes the length from the
// rows, and the span takes it from the array, so a new row needs no size to be changed by hand.
std::span<const ParamTableEntry> ParameterRows() { return kRows; }

}  // namespace kestrel
