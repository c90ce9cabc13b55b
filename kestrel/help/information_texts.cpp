/*
 * Prints the program's fixed pages, each between two rules. A Do function hands a title and a text
 * to PrintFramed, which sends out the title as it stands and lets PrintPageText fill the text. The
 * line breaks inside the literals are therefore not those of the output: lines are joined until a
 * blank line or a mark such as "# " or "> " ends the paragraph, and the paragraph is then broken
 * again at 75 columns. No state is kept here between calls, so the pages do not depend on one
 * another.
 */
#include "kestrel/help/information_texts.hpp"

#include <string>

#include "kestrel/base/settings.hpp"
#include "kestrel/help/page_layout.hpp"

namespace kestrel {
namespace {

// The literal opens with a line break, which PrintPageText reads as an empty first line; that
// gives the blank line between title and text. The break before the closing parenthesis adds no
// such line, since no text is left behind it. The formula needs its "> " to stay on a line of its
// own. Such a line is never filled, so it has to fit into 72 characters: three of the 75 columns
// go to its indent.
constexpr std::string_view kAbout = R"(
Kestrel infers phylogenies by Bayes's formula. The posterior probability of a tree is the
probability that it is true, given the data X:

> Pr[Ti | X] = Pr[X | Ti] X Pr[Ti] / Pr[X]

Here Pr[Ti] is the prior probability of the i-th tree: often all trees are taken to be equally
probable before anything is known. Pr[X | Ti] is the likelihood of the tree: how probable the data
are if it is true. Pr[X] is the same sum over all trees, which makes the probabilities add up to one.
The likelihood of a tree depends on the lengths of its branches and on the parameters of the model
of substitution. As they are not known either, the likelihood is integrated over all their values,
weighted by how probable these are.

No formula gives this integral and this sum, so the posterior is approximated by Markov chain Monte
Carlo. A chain moves from tree to tree, and from one set of parameters to the next, in such a way that
it visits each as often as the posterior probability says. Sampled trees go to a file with the '.t'
extension, and model parameters to one with the '.p' extension. The 'sumt' command summarizes the
trees, and the 'sump' command the parameters.
)";

// The blank lines keep the four paragraphs apart. A single line break counts as a space, so
// without them the thanks would run together into one block. Each blank line is printed as one, so
// two in a row would leave a gap of two lines.
constexpr std::string_view kAcknowledgments = R"(
Kestrel is written by the developers of the Quillon workbench.

We thank everybody who has contributed code to the program, and the authors of the free libraries and
tools that it is built with.

We thank the biologists who have tested it on their data, and who have told us of errors and of what
they were missing.

We thank those who fund and support this work.
)";

// Each "# " begins a reference and ends the one before, so references can follow one another
// without a blank line. The further lines of a reference carry no mark and are joined to it. A
// plain sentence behind a reference needs the blank line, or it would become part of that
// reference. The nine amino-acid models are matched with their nine references by position alone,
// so a new model needs its name and its reference at the same place in both lists.
constexpr std::string_view kCitations = R"(
If you publish results of this program, please cite it as

# Kestrel, version 3.2.1. The Kestrel developers.

The version for several processes is part of the same program and needs no reference of its own. If
you use the BEAGLE library, cite

# BEAGLE: an application programming interface and high-performance computing library for statistical
phylogenetics. Systematic Biology, 2012.

Bayesian inference of phylogeny was introduced in

# Probability distribution of molecular evolutionary trees: a new method of phylogenetic inference.
Journal of Molecular Evolution, 1996.
# Bayesian phylogenetic inference using DNA sequences: a Markov chain Monte Carlo method. Molecular
Biology and Evolution, 1997.
# Markov chain Monte Carlo algorithms for the Bayesian analysis of phylogenetic trees. Molecular
Biology and Evolution, 1999.

The sources of Markov chain Monte Carlo, and of its variant with heated chains, are

# Equation of state calculations by fast computing machines. Journal of Chemical Physics, 1953.
# Monte Carlo sampling methods using Markov chains and their applications. Biometrika, 1970.
# Markov chain Monte Carlo maximum likelihood. Computing Science and Statistics, 1991.

Nucleotides can be modelled one by one (4by4), in pairs (doublet) or in codons. The doublet and codon
models come from

# A stochastic model for the evolution of autocorrelated DNA sequences. Molecular Phylogenetics and
Evolution, 1994.
# A codon-based model of nucleotide substitution for protein-coding DNA sequences. Molecular Biology
and Evolution, 1994.
# A likelihood approach for comparing synonymous and nonsynonymous nucleotide substitution rates, with
application to the chloroplast genome. Molecular Biology and Evolution, 1994.

Positive selection at amino-acid sites is described in

# Likelihood models for detecting positively selected amino acid sites and applications to the HIV-1
envelope gene. Genetics, 1998.
# Codon-substitution models for heterogeneous selection pressure at amino acid sites. Genetics, 2000.

The models with one type of substitution (nst=1) are those of

# Evolution of protein molecules. In: Mammalian Protein Metabolism, 1969.
# Evolutionary trees from DNA sequences: a maximum likelihood approach. Journal of Molecular
Evolution, 1981.

With two types (nst=2) they are those of

# A simple method for estimating evolutionary rates of base substitutions through comparative studies
of nucleotide sequences. Journal of Molecular Evolution, 1980.
# Dating of the human-ape splitting by a molecular clock of mitochondrial DNA. Journal of Molecular
Evolution, 1985.

and with six types (nst=6) that of

# Some probabilistic and statistical problems in the analysis of DNA sequences. Lectures on Mathematics
in the Life Sciences, 1986.

The amino-acid models are, in this order, Dayhoff, Jones, Blosum, Mtrev, Mtmam, Cprev, Vt, Wag and
Rtrev:

# A model of evolutionary change in proteins. In: Atlas of Protein Sequence and Structure, 1978.
# The rapid generation of mutation data matrices from protein sequences. Computer Applications in the
Biosciences, 1992.
# Amino acid substitution matrices from protein blocks. Proceedings of the National Academy of
Sciences, 1992.
# Model of amino acid substitution in proteins encoded by mitochondrial DNA. Journal of Molecular
Evolution, 1996.
# Models of amino acid substitution and applications to mitochondrial protein evolution. Molecular
Biology and Evolution, 1998.
# Plastid genome phylogeny and a model of amino acid substitution for proteins encoded by chloroplast
DNA. Journal of Molecular Evolution, 2000.
# Modeling amino acid replacement. Journal of Computational Biology, 2000.
# A general empirical model of protein evolution derived from multiple protein families using a
maximum-likelihood approach. Molecular Biology and Evolution, 2001.
# rtREV: an amino acid substitution matrix for inference of retrovirus and reverse transcriptase
phylogeny. Journal of Molecular Evolution, 2002.

Restriction sites, and the correction for characters that could not be seen, follow

# Phylogenies from restriction sites: a maximum-likelihood approach. Evolution, 1992.

Standard (morphological) characters follow

# A likelihood approach to estimating phylogeny from discrete morphological character data. Systematic
Biology, 2001.

The covarion model is that of

# Modeling the covarion hypothesis of nucleotide substitution. Mathematical Biosciences, 1998.

Invariable sites, gamma-distributed rates, their approximation by categories and the autocorrelated
gamma model are described in

# Maximum likelihood estimation of the heterogeneity of substitution rate among nucleotide sites.
Molecular Biology and Evolution, 1995.
# Maximum-likelihood estimation of phylogeny from DNA sequences when substitution rates differ over
sites. Molecular Biology and Evolution, 1993.
# Maximum likelihood phylogenetic estimation from DNA sequences with variable rates over sites:
approximate methods. Journal of Molecular Evolution, 1994.
# A space-time process model for the evolution of DNA sequences. Genetics, 1995.

Ancestral states are reconstructed as in

# A new method of inference of ancestral nucleotide and amino acid sequences. Genetics, 1995.

The multispecies coalescent is described in

# Bayes estimation of species divergence times and ancestral population sizes using DNA sequences from
multiple loci. Genetics, 2003.
# Species trees from gene trees: reconstructing Bayesian posterior distributions of a species phylogeny
using estimated gene tree distributions. Systematic Biology, 2007.

The model with many parameters that orders trees as parsimony does is that of

# Links between maximum likelihood and maximum parsimony under a simple model of site substitution.
Bulletin of Mathematical Biology, 1997.

The relaxed-clock models CPP, TK02 and IGR come from

# A compound Poisson process for relaxing the molecular clock. Genetics, 2000.
# Divergence time and evolutionary rate estimation with multilocus data. Systematic Biology, 2002.
# A general comparison of relaxed molecular clock models. Molecular Biology and Evolution, 2007.

Proposals of trees are compared in

# Efficiency of Markov chain Monte Carlo tree proposals in Bayesian phylogenetics. Systematic Biology,
2008.

The potential scale reduction factor, with which runs are compared beside the average standard deviation
of split frequencies, and the tuning of proposals are described in

# Inference from iterative simulation using multiple sequences. Statistical Science, 1992.
# Examples of adaptive MCMC. Journal of Computational and Graphical Statistics, 2009.

Marginal likelihoods are estimated by harmonic means, stepping stones or thermodynamic integration:

# Approximate Bayesian inference with the weighted likelihood bootstrap. Journal of the Royal
Statistical Society B, 1994.
# Improving marginal likelihood estimation for Bayesian phylogenetic model selection. Systematic
Biology, 2011.
# Computing Bayes factors using thermodynamic integration. Systematic Biology, 2006.
)";

// A raw literal takes quotes and backslashes as they are, but a closing parenthesis directly
// followed by a double quote would end it. New wording in any of these texts must not contain that
// pair.
constexpr std::string_view kDisclaimer = R"(
This program is provided without warranty of any kind, expressed or implied. Its authors accept no
liability for any damage that results from its use, or from the impossibility to use it.
)";

// Both views are read only during the call, so a caller may pass a temporary string. There is no
// failing path here; the status exists so that the Do functions can return the result of this call
// as their own.
Status PrintFramed(std::string_view title, std::string_view text) {
  PrintRule();
  // The title is not filled. A line is padded to 75 columns but never cut, so a longer title would
  // stick out beyond the rules.
  PrintTextLine(title);
  // The filled text is printed as the argument of a "%s" format, so a percent sign in a page comes
  // out like any other character.
  PrintPageText(text);
  // PrintPageText closes its last paragraph even when the text has no final line break, so this
  // rule starts on a line of its own.
  PrintRule();
  return NO_ERROR;
}

}  // namespace

Status DoAbout() { return PrintFramed("About the program", kAbout); }
Status DoAcknowledgments() { return PrintFramed("Acknowledgments", kAcknowledgments); }
// The version number in the first reference is part of the literal and does not follow kVersion,
// which DoVersion prints. The two have to be changed together.
Status DoCitations() { return PrintFramed("Citations", kCitations); }
Status DoDisclaimer() { return PrintFramed("Disclaimer", kDisclaimer); }
// The text is put together at run time but laid out like the literals. With kVersion 3.2.1 it is
// "\nKestrel v3.2.1\n": the first break becomes a blank line below the title, and the last one
// only ends the line, so the page has five lines with its two rules. The temporary string lives
// until the whole return expression is evaluated, which keeps the view in PrintFramed valid while
// it prints.
Status DoVersion() { return PrintFramed("Version", std::string("\nKestrel v") + kVersion + "\n"); }

}  // namespace kestrel
