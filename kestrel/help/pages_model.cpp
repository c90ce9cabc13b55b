/*
 * Supplies the help for commands that set up and inspect the model: its structure, priors,
 * proposals, start values, reporting, and which divisions share a parameter. Link and unlink are
 * opposites that accept the same parameter names, so their list is stored once and attached to
 * both pages as a separate third part. The other pages carry their whole text in the second part.
 * All of it is constant data, reached through the accessor at the end. Several options depend on
 * commands described elsewhere, such as nodeagepr on calibrate and topologypr on constraint, so
 * their wording has to agree across the page tables.
 */
#include <array>

#include "kestrel/help/help_pages.hpp"

namespace kestrel {

namespace {

// What link and unlink take.
constexpr std::string_view kSharedParameters = R"(
= Tratio: Transition/transversion rate ratio
= Revmat: Substitution rates of the GTR model
= Omega: Nonsynonymous/synonymous rate ratio
= Statefreq: Stationary state frequencies
= Shape: Shape of the gamma distribution of site rates
= Pinvar: Proportion of invariable sites
= Correlation: Correlation of rates at neighbouring sites
= Switchrates: Switching rates of the covarion model
= Brlens: Branch lengths
= Topology: Topology of the tree
= Speciationrate: Speciation rates of the birth-death process
= Ratemultiplier: Relative rates of the divisions
= Extinctionrate: Extinction rates of the birth-death process
= Theta: Population size of the coalescence process
= Growthrate: Growth rate of the coalescence process
= Aamodel: Amino-acid rate matrix
= Cpprate: Rate of the compound Poisson process (CPP)
= Cppmultdev: Standard deviation of CPP rate multipliers
= Cppevents: CPP events
= TK02var: Variance increase of the TK02 relaxed clock
= TK02branchrates: Branch rates of the TK02 relaxed clock
= Igrvar: Variance increase of the IGR relaxed clock
= Igrbranchlens: Branch lengths of the IGR relaxed clock
)";

// kSharedParameters has to be declared above and be constexpr, since this constant table is
// initialized from it. The introductions of Link and Unlink end with a line break and the list
// begins with one, so printing the two parts in turn leaves a blank line between them. With three
// divisions, the Link example runs so: 'unlink shape=(all)' gives three shape parameters, and
// 'link shape=(1,2)' then leaves two, one for divisions 1 and 2 and one for division 3. In the
// Prset page, dirichlet(190) over 190 rates gives 190/190 = 1 for each; keep these numbers
// consistent when editing.
constexpr auto kPages = std::to_array<HelpPage>({
    {"Link", R"(
This command makes divisions of the data share a parameter. The format is

> link <parameter name> = (<all> or <partition list>)

For example, after 'unlink shape=(all)' each division has a shape parameter of its own, and 'link
shape=(1,2)' lets the first two share one again. Only divisions with equal models and priors can
share a parameter. The parameters are:
)",
     kSharedParameters},
    {"Lset", R"(
This command sets the model of evolution of the data. The format is

> lset <parameter>=<option> ... <parameter>=<option>

For example, 'lset nst=6 rates=invgamma' sets the GTR model with gamma-distributed rates and a
proportion of invariable sites. The options are:

= Applyto: The divisions that the following options are set for, as in 'lset applyto=(1,3) nst=2'.
Without it, they are set for all.
= Nucmodel: How nucleotides are modelled: each site alone (4by4), in pairs (doublet), in codons
(codon), or translated into amino acids (protein).
= Nst: Number of substitution types: 1, 2, 6, or mixed, which samples over all ways to group the
six rates.
= Aamodel: Accepted only to say that amino-acid models are set with 'prset aamodelpr'.
= Code: The genetic code of the codon and protein models.
= Ploidy: How many copies of a gene there are, for the coalescence process.
= Rates: How rates vary over sites: equal, gamma-distributed (gamma), with a proportion of invariable
sites (propinv), with both (invgamma), or gamma-distributed and correlated between neighbours
(adgamma).
= Ngammacat: Number of categories that stand for the gamma distribution.
= Nbetacat: Number of categories that stand for the beta distribution of state frequencies of
standard characters.
= Omegavar: How the nonsynonymous/synonymous rate ratio varies over codons: equal, or in the
classes of the models Ny98, M3 and M10.
= Covarion: Whether sites switch between variable and invariable along the tree.
= Coding: Which characters could not be seen in the data: none (all), the constant ones (variable),
those without presences (noabsencesites) or without absences (nopresencesites), or those that
parsimony has no use for (informative).
= Parsmodel: If set to 'yes', trees are weighted by their parsimony scores in place of likelihoods.
= Augment: If set to 'yes', sites with missing or ambiguous entries are computed one by one, even if
they are equal. The results stay the same.
= Usegibbs: Whether site rates are sampled in place of summing over categories. Only 'no' is
available.
= Gibbsfreq: Number of generations between two such samples.
)"},
    {"Propset", R"(
This command sets how often a proposal is chosen, and how bold it is. The formats are

> propset  <move_name>$<tuning-parameter>=<value>
> propset  <move_name>$<tuning-parameter>(<run>,<chain>)=<value>

'prob' is the relative probability of a proposal; its other tuning parameters are listed by
'showmoves'. Without run and chain, the value is set for all chains. For example,

> propset ExtSPR(Tau,V)$prob=20 NNI(Tau,V)$prob(1,2)=0;
)"},
    {"Prset", R"(
This command sets the priors of the model's parameters. The format is

> prset <parameter>=<option> ... <parameter>=<option>

A prior is written as a keyword with its numbers, as in 'prset shapepr=exponential(2.0)'. 'Fixed'
keeps a parameter at a value. The options are:

= Applyto: The divisions that the following options are set for, as in 'prset applyto=(2)
pinvarpr=fixed(0.2)'. Without it, they are set for all.
= Tratiopr: Transition/transversion rate ratio: beta(<a>,<b>) or fixed(<ratio>).
= Revmatpr: Substitution rates of the GTR model: dirichlet or fixed, with six numbers in the order
AC, AG, AT, CG, CT, GT.
= Revratepr: Rates of the mixed model of substitution types: symdir(<number>).
= Aamodelpr: Amino-acid model: fixed(<model>) or mixed, which samples over all fixed-rate models. The
models are Poisson, Jones, Dayhoff, Mtrev, Mtmam, Wag, Rtrev, Cprev, Vt, Blosum, Equalin and Gtr.
= Aarevmatpr: Rates of the Gtr amino-acid model: dirichlet or fixed, with 190 numbers. A single
number for dirichlet is shared out among the rates: dirichlet(190) gives each the parameter 1, a
flat prior.
= Omegapr: Nonsynonymous/synonymous rate ratio: dirichlet(<a>,<b>) or fixed(<ratio>).
= Ny98omega1pr: The ratio of the class under purifying selection: beta(<a>,<b>) or fixed(<ratio>).
= Ny98omega3pr: The ratio of the class under positive selection: uniform(<min>,<max>),
exponential(<rate>) or fixed(<ratio>).
= M3omegapr: The ratios of the three classes of the M3 model: exponential or
fixed(<a>,<b>,<c>).
= Codoncatfreqs: Frequencies of the classes of codons: dirichlet or fixed, with three numbers.
= Statefreqpr: State frequencies: dirichlet with a number for each state, or with one that is shared
out among them; or fixed with equal, with empirical, or with a number for each state.
= Shapepr: Shape of the gamma distribution of site rates: uniform(<min>,<max>), exponential(<rate>)
or fixed(<shape>).
= Ratecorrpr: Correlation of rates at neighbouring sites: uniform(<min>,<max>) or
fixed(<correlation>).
= Pinvarpr: Proportion of invariable sites: uniform(<min>,<max>) or fixed(<proportion>).
= Covswitchpr: Switching rates of the covarion model: uniform(<min>,<max>), exponential(<rate>) or
fixed(<on>,<off>).
= Symdirihyperpr: How much the state frequencies of standard characters vary:
uniform(<min>,<max>), exponential(<rate>) or fixed(<number>). fixed(infinity) keeps them equal.
= Topologypr: Topology: uniform, constraints(<list>), fixed(<tree name>) or speciestree.
= Brlenspr: Branch lengths: unconstrained:exponential(<rate>), unconstrained:uniform(<min>,<max>),
clock:uniform, clock:birthdeath, clock:coalescence, clock:speciestreecoalescence, clock:fixed(<tree
name>) or fixed(<tree name>).
= Treeagepr: Age of the root of clock trees with uniform prior: gamma(<shape>,<rate>),
exponential(<rate>) or fixed(<age>).
= Speciationpr: Net speciation rate: uniform(<min>,<max>), exponential(<rate>) or fixed(<rate>).
= Extinctionpr: Relative extinction rate: beta(<a>,<b>) or fixed(<rate>).
= Samplestrat: How the taxa were chosen from the living ones: at random, to keep their diversity
(diversity), or in clusters (cluster).
= Sampleprob: The share of living taxa that are in the analysis.
= Popsizepr: Population size: lognormal(<mean>,<deviation>), gamma(<shape>,<rate>),
uniform(<min>,<max>), normal(<mean>,<deviation>) or fixed(<size>).
= Popvarpr: Whether the population size is equal over the species tree or variable.
= Growthpr: Growth rate of the population: uniform(<min>,<max>), exponential(<rate>),
normal(<mean>,<deviation>) or fixed(<rate>).
= Nodeagepr: Whether the dates of 'calibrate' are used (calibrated) or not (unconstrained).
= Clockratepr: Substitutions per site and unit of time: fixed(<rate>), normal(<mean>,<deviation>),
lognormal(<mean>,<deviation>), exponential(<rate>) or gamma(<shape>,<rate>).
= Clockvarpr: How the clock rate varies over the tree: strict, or relaxed by the CPP, TK02 or IGR
model.
= Cppratepr: Rate of the compound Poisson process: fixed(<rate>) or exponential(<rate>).
= Cppmultdevpr: Standard deviation of its rate multipliers, on the log scale: fixed(<number>).
= TK02varpr: Variance increase of the TK02 model: fixed(<number>), exponential(<rate>) or
uniform(<min>,<max>).
= Igrvarpr: Variance increase of the IGR model, with the same forms.
= Ratepr: Relative rates of the divisions: fixed, variable, or dirichlet with a number for each
division.
= Calwaitpr: Not in use.
= Brownscalepr: Scale of Brownian motion, for continuous data.
= Browncorrpr: Correlation of Brownian motion, for continuous data.
= Seqerror: Not in use.
= Bmvarpr: Another name of TK02varpr.
= Ibrvarpr: Another name of Igrvarpr.
)"},
    {"Report", R"(
This command sets how parameters are written into the sample files, and what is sampled beside
them. The format is

> report <parameter>=<option> ... <parameter>=<option>

= Applyto: The divisions that the following options are set for. Without it, they are set for all.
= Tratio: The transition/transversion rate as a ratio, or both rates as shares (dirichlet).
= Revmat: The substitution rates as shares (dirichlet), or relative to the last one (ratio).
= Ratemult: The rates of the divisions scaled to a mean of one, relative to the first (ratio), or as
shares (dirichlet).
= Tree: Trees with their branch lengths (brlens), or the topology alone.
= Ancstates: Whether the probabilities of the states at constrained nodes are sampled (Yes/No).
= Siterates: Whether the rate of each site is sampled (Yes/No).
= Possel: Whether the probability of positive selection is sampled for each codon (Yes/No).
= Siteomega: Whether the nonsynonymous/synonymous rate ratio of each codon is sampled (Yes/No).
)"},
    {"Showmodel", R"(
This command shows the present model of each division. The format is

> showmodel
)"},
    {"Showmoves", R"(
This command shows the proposals that the next analysis will use, with their probabilities and
tuning parameters. The formats are

> showmoves
> showmoves allavailable=yes

= Allavailable: If set to 'yes', proposals that are switched off are shown too.
)"},
    {"Showparams", R"(
This command shows the parameters of the present model, with their priors, their proposals and
their start values. The format is

> showparams
)"},
    {"Startvals", R"(
This command sets start values of parameters. The formats are

> startvals <param>=(<value_1>,<value_2>,...,<value_n>)
> startvals <param>=<tree_name>
> startvals <param>(<run>,<chain>)=(<value_1>,...)

The names are those of 'showparams'. A topology or branch lengths start from a tree that was read
from a trees block. Without run and chain, the value is set for all chains. For example,

> startvals alpha=(0.5) tau(1,1)=mytree;
)"},
    {"Unlink", R"(
This command gives divisions of the data a parameter of their own. The format is

> unlink <parameter name> = (<all> or <partition list>)

For example, 'unlink statefreq=(all) shape=(all)' gives every division state frequencies and a
shape parameter of its own. The parameters are:
)",
     kSharedParameters},
});

}  // namespace

// The first and last elements of this span refer to the same list of parameters, so an edit to
// kSharedParameters changes the Link and Unlink pages together. Code that prints these pages has
// to output the third part after the second; otherwise those two would stop at "The parameters
// are:". The name kPages is also used for the tables behind the other accessors; the unnamed
// namespace keeps each one private to its source file, so this function can only mean the table
// above.
std::span<const HelpPage> ModelPages() { return kPages; }

}  // namespace kestrel
