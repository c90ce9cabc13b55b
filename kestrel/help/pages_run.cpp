/*
 * Supplies the help for commands that run an analysis and summarize or plot its output. Option
 * lists too long or too common to sit inside a page are separate constants, which the table
 * attaches to a page as its third part. Pages for commands that only set parameters name the page
 * of the command that runs the analysis instead of repeating its options. The texts follow the
 * flow of work: sampling writes '.p' and '.t' files, and the summarizing commands read them by the
 * same base name. A change to a file ending therefore touches several pages.
 */
#include <array>

#include "kestrel/help/help_pages.hpp"

namespace kestrel {
namespace {

// Shared by the pages of the commands that discard a burn-in when they read finished samples. The
// leading line break matters: those pages end their own text without one, so this one puts
// Relburnin on a line of its own, directly below their last option. Relburnin decides which of the
// other two settings counts. With 1000 samples, relburnin=yes and burninfrac=0.25 discard 250, and
// burnin is ignored; with relburnin=no and burnin=100, 100 are discarded and burninfrac is
// ignored.
constexpr std::string_view kBurninOptions = R"(
= Relburnin: Whether a fraction of the samples is discarded as burn-in (yes) or a number of them (no).
= Burnin: Number of samples discarded, if 'relburnin=no'.
= Burninfrac: Fraction of samples discarded, if 'relburnin=yes'.

These three settings are shared by all commands that discard a burn-in.
)";

// Repeats the three burn-in options in place of using kBurninOptions, because they stand in the
// middle of the list and the closing sentence of that constant would interrupt it. Change both
// when their meaning changes. The formula under Temp gives the first chain the heat 1 whatever
// Temp is, as i-1 is then 0; with Temp=0.25 the second gets 1/1.25 = 0.8 and the third 1/1.5,
// about 0.67. Under Append, Ngen is a total: to add 500000 generations to a run of 1000000, it has
// to be 1500000.
constexpr std::string_view kRunOptions = R"(
= Ngen: Number of generations. Each chain tries one proposal in a generation.
= Nruns: Number of independent runs. They start from different trees, and the diagnostics compare
them.
= Nchains: Number of chains in each run. All but the first are heated: they cross valleys more easily
and hand better trees down to the first, which alone is sampled.
= Temp: How much the chains are heated: chain i has the heat 1/(1+Temp*(i-1)). A list such as
(1.0,0.8,0.6) gives the heat of each chain.
= Reweight: Percentages of characters that count less, and more, in heated chains.
= Swapfreq: Number of generations between attempts to swap chains.
= Nswaps: Number of swaps attempted each time.
= Samplefreq: Number of generations between samples.
= Printfreq: Number of generations between lines on the screen.
= Printall: Whether the lines show all chains or only the cold ones.
= Printmax: Greatest number of chains shown.
= Mcmcdiagn: Whether runs are compared while they go on.
= Diagnfreq: Number of generations between comparisons.
= Diagnstat: How the split frequencies of the runs are compared: by their average (avgstddev) or
greatest (maxstddev) standard deviation. It should approach 0.
= Minpartfreq: Splits count in the comparison if they have this frequency in at least one run.
= Allchains: Whether diagnostics are computed for heated chains too.
= Allcomps: Whether all pairs of runs are compared one by one.
= Relburnin: Whether a fraction of the samples is discarded as burn-in (yes) or a number of them
(no).
= Burnin: Number of samples discarded, if 'relburnin=no'.
= Burninfrac: Fraction of samples discarded, if 'relburnin=yes'.
= Stoprule: Whether the analysis ends as soon as the runs agree.
= Stopval: The value of the diagnostic at which they agree.
= Savetrees: Whether sampled trees are kept in memory for the diagnostics.
= Checkpoint: Whether the state of the analysis is saved, so that it can be continued.
= Checkfreq: Number of generations between checkpoints.
= Filename: Name of the output files, to which '.p', '.t', '.mcmc' and others are added.
= Startparams: Whether parameters start from their current values or are reset.
= Starttree: Whether trees start from the current ones, at random, or from trees built by parsimony.
= Nperts: Number of random changes made to each start tree.
= Data: If set to 'no', the analysis samples from the prior.
= Ordertaxa: Whether the taxa of sampled trees are put in order.
= Append: Whether the analysis continues an earlier one from its checkpoint. Ngen then counts the
generations of both. The data, the model and the reports must be as they were.
= Autotune: Whether the tuning parameters of proposals are adjusted.
= Tunefreq: Number of tries of a proposal between adjustments.
= Runidseed: Seed of the number that marks the files of a run.
= Seed: No longer set here: use 'set seed'.
= Swapseed: No longer set here: use 'set swapseed'.
)";

// How a page's own text ends depends on the list that follows. Mcmc closes with a line break, and
// kRunOptions opens with one, so a blank line parts the introduction from the options. The pages
// with kBurninOptions already hold options of their own and stop right after the last word, so
// that the list runs on with no gap. There, the parenthesis before the closing quote belongs to
// the raw literal and not to the text. Ss, Ssp and Mcmcp have no third part: they send the reader
// to another page, which must keep its name.
constexpr auto kPages = std::to_array<HelpPage>({
    {"Comparetree", R"(
This command compares the trees of two tree files, for example of two analyses of the same data. It
plots the frequencies of all splits in one file against those in the other, and the distances
between the trees along both files. The format is

> comparetree filename1=<file> filename2=<file> outputname=<name>

= Filename1: The first tree file.
= Filename2: The second tree file.
= Outputname: Name of the output files, to which '.pairs' and '.dists' are added.
= Minpartfreq: Splits are shown if they have this frequency in at least one file.)",
     kBurninOptions},
    {"Mcmc", R"(
This command starts the analysis: Markov chain Monte Carlo sampling of trees and model parameters.
The format is

> mcmc <parameter> = <value> ... <parameter> = <value>

The program samples parameters into files that end in '.p' and trees into files that end in '.t',
which 'sump' and 'sumt' summarize. The options are:
)",
     kRunOptions},
    {"Mcmcp", R"(
This command sets the parameters of the analysis without starting it. The options are those of
'mcmc'; see 'help mcmc'.
)"},
    {"Plot", R"(
This command plots parameters of a '.p' file against the generation. The format is

> plot filename=<file> parameter=<name>

= Filename: The file, with its ending.
= Parameter: Name of the parameter, as in the first line of the file.
= Match: Which parameters are plotted: the one of that name (perfect), those whose names begin so
(consistentwith), or all.)",
     kBurninOptions},
    {"Ss", R"(
This command estimates the marginal likelihood of the model by stepping-stone sampling: the
analysis goes in steps from the posterior to the prior. The difference between the marginal
likelihoods of two models tells how much the data favour one of them. The format is

> ss <parameter>=<value> ... <parameter>=<value>

The command takes the options of 'mcmc' (see 'help mcmc') and these:

= Alpha: Shape of the beta distribution that spaces the steps. Small values put more of them near the
prior.
= BurninSS: Number of samples discarded before the first step. A negative number counts in lengths of
a step.
= Nsteps: Number of steps.
= FromPrior: Whether the steps lead from the prior to the posterior instead.
)"},
    {"Ssp", R"(
This command sets the parameters of stepping-stone sampling without starting the analysis. For a
description of the parameters, see the help
menu for Ss.
)"},
    {"Sump", R"(
This command summarizes the parameters sampled in '.p' files: their means, intervals and convergence
diagnostics, the probabilities of models, and estimates of the marginal likelihood. The format is

> sump <parameter>=<value> ... <parameter>=<value>

= Filename: Name of the files, without '.run1.p' or '.p'. It becomes the output name too.
= Outputname: Name of the output files, to which '.pstat', '.lstat' and '.mstat' are added.
= Nruns: Number of runs.
= Allruns: Whether each run is summarized too.
= Hpd: Whether intervals are as short as possible (highest posterior density) or leave out as much on
either side.
= Minprob: Models are listed if they are more probable.)",
     kBurninOptions},
    {"Sumss", R"(
This command summarizes the samples of a stepping-stone analysis, with other burn-ins if you like. The
format is

> sumss <parameter>=<value> ... <parameter>=<value>

= Filename: Name of the '.p' files, without '.run1.p' or '.p'.
= Nruns: Number of runs.
= Allruns: Whether the runs are plotted one by one or in one plot.
= Steptoplot: The step whose likelihoods are plotted; 0 is the burn-in before the first step.
= Discardfrac: Fraction of the step that is left out of its plot.
= Smoothing: How many neighbours on either side the plot of all steps is averaged over.
= Askmore: Whether the command offers further plots at the end.)",
     kBurninOptions},
    {"Sumt", R"(
This command summarizes the trees sampled in '.t' files: the frequencies of splits, branch lengths and
node ages with their convergence diagnostics, a consensus tree, and the probabilities of trees. The
format is

> sumt <parameter>=<value> ... <parameter>=<value>

= Filename: Name of the files, without '.run1.t' or '.t'. It becomes the output name too.
= Outputname: Name of the output files, to which '.parts', '.tstat', '.vstat', '.con.tre' and
'.trprobs' are added.
= Nruns: Number of runs.
= Ntrees: Number of tree parameters, each with files of its own.
= Contype: Consensus tree with all splits found in more than half of the trees (halfcompat), or with
further ones that fit (allcompat).
= Conformat: Whether the consensus tree is written with all statistics (figtree) or in simple Newick
format (simple).
= Minpartfreq: Splits are listed if they are as frequent.
= Table: Whether the table of splits is shown.
= Summary: Whether the statistics of splits and branches are shown.
= Consensus: Whether the consensus tree is shown.
= Calctreeprobs: Whether the probabilities of trees are calculated.
= Showtreeprobs: Whether these trees are shown.
= Printbrlens: Whether the sampled lengths of branches are written into files.
= Brlensgeq: The lowest frequency of branches that are written so.
= Ordertaxa: Whether the taxa of the trees are put in order.
= Hpd: Whether intervals are as short as possible (highest posterior density) or leave out as much on
either side.)",
     kBurninOptions},
});

}  // namespace

// Some names in this table begin others: Mcmc begins Mcmcp, and Ss begins Ssp. The alphabetical
// order puts the shorter one first, but a lookup that accepts shortened names still has to prefer
// a whole match, or 'help ss' would fit two pages. As with the other accessors, the result is a
// view of static data that the caller neither owns nor frees.
std::span<const HelpPage> RunPages() { return kPages; }

}  // namespace kestrel
