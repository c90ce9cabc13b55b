/*
 * Holds the texts that the program prints about itself and writes them to standard output. The
 * help page is cut into three pieces, since the middle one, the list of analyses, is also printed
 * alone after a wrong -f. printHelpPage puts the pieces together in their order, and
 * printMinusFUsage gives the middle one. The version text is separate, and PrintAndEnd in
 * command_line.cpp prints it in front of the help. Nothing here reads a setting: letters, value
 * names and defaults are plain words that must be kept in step with the option tables by hand.
 */
#include "tarpan/options/help_page.hpp"

#include <cstdio>

namespace tarpan {
namespace {

// Has an entry for each letter in the table of the same name in command_line.cpp; both lie in
// unnamed namespaces, so the names don't clash. A letter added there needs an entry here and a
// place in the -f line of kSynopsis. Tests look for two of the entries: the one of "-f y" after a
// wrong letter and the one of "-f d" in the help. The raw string opens before the first line
// break, so the text starts with an empty line, which sets it off from the error line that
// ChooseAnalysis prints first.
constexpr const char* kAnalyses = R"(
              "-f a": rapid Bootstrap analysis and search for best-scoring ML tree in one program run
              "-f A": compute marginal ancestral states on a ROOTED reference tree provided with "t"
              "-f b": draw bipartition information on a tree provided with "-t" based on multiple trees
                      in a file provided with "-z", for example from a bootstrap
              "-f c": check if the alignment can be properly read by Tarpan
              "-f d": new rapid hill-climbing 
                      DEFAULT: ON
              "-f e": optimize model+branch lengths for given input tree under GAMMA/GAMMAI only
              "-f E": execute very fast experimental tree search, at present only for testing
              "-f F": execute fast experimental tree search, at present only for testing
              "-f g": compute per site log Likelihoods for one ore more trees passed via
                      "-z"; they are written to a file that CONSEL can read
              "-f h": compute log likelihood test (SH-test) between best tree passed via "-t"
                      and the other trees, passed via "-z"
              "-f i": EXPERIMENTAL do not use for real tree inferences: conducts a single cycle of fast lazy SPR moves
                      to be used with -C and -M
              "-f I": EXPERIMENTAL do not use for real tree inferences: conducts a single cycle of thorough lazy SPR moves
                      to be used with -C and -M
              "-f j": generate a bunch of bootstrapped alignment files from an original alignemnt file.
                      Needs a seed with "-b" and the number of replicates with "-#"
              "-f J": Compute SH-like support values on a given tree passed via "-t".
              "-f m": compare bipartitions between two bunches of trees passed via "-t" and "-z" 
                      and print the Pearson correlation of all bipartitions of the two files into a file
                      Tarpan_bipartitionFrequencies.outpuFileName
              "-f n": compute the log likelihood score of all trees contained in a tree file provided by
                      "-z", under GAMMA or GAMMA+P-Invar
              "-f o": old and slower rapid hill-climbing without heuristic cutoff
              "-f p": perform pure stepwise MP addition of new sequences to an incomplete starting tree and exit
              "-f r": compute pairwise Robinson-Foulds (RF) distances between all pairs of trees in a tree file passed via "-z" 
                      and two weighted RF distances when integer support values label the nodes of the trees
              "-f s": split up a multi-gene partitioned alignment into the respective subalignments 
              "-f S": compute site-specific placement bias using a leave one out test inspired by the evolutionary placement algorithm
              "-f t": do randomized tree searches on one fixed starting tree
              "-f u": execute morphological weight calibration using maximum likelihood, this will return a weight vector.
                      Needs a morphological alignment and a reference tree via "-t"
              "-f v": classify a bunch of environmental sequences into a reference tree using thorough read insertions
                      Start with a non-comprehensive reference tree and an alignment of all sequences
                      (reference + query)
              "-f w": compute ELW test on a bunch of trees passed via "-z" 
              "-f x": compute pair-wise ML distances, ML model parameters will be estimated on an MP 
                      tree or on a tree passed via "-t"; only for GAMMA models
              "-f y": classify a bunch of environmental sequences into a reference tree using parsimony
                      Start with a non-comprehensive reference tree and an alignment of all sequences
                      (reference + query)
              DEFAULT for "-f": new rapid hill climbing

)";

// Stops in the middle of the option list, at the heading of -f, so kAnalyses must be printed right
// behind it. The paragraphs go by letter, the small one before the capital, from -a to -f here and
// from -F on in kMoreOptions. Value names are repeated in several places: a new kind of consensus
// needs a row in kConsensusKinds, a word in the message of ChooseConsensus, one in the -J line
// here and one in the paragraph of -J. The letters Q, H, l and L, which the scan knows only to
// refuse, are not listed.
constexpr const char* kSynopsis = R"(
Please also consult the Tarpan-manual
This help and the README of the Quillon workbench are all there is of it.

Please report problems to the makers of the Quillon workbench.
Tell them the exact invocation, the hardware and all messages on the screen,
and attach the input files.

tarpanHPC[-SSE3|-PTHREADS|-PTHREADS-SSE3|-HYBRID|-HYBRID-SSE3]
      -s sequenceFileName -n outputFileName -m substitutionModel
      [-a weightFileName] [-A secondaryStructureSubstModel]
      [-b bootstrapRandomNumberSeed] [-B wcCriterionThreshold]
      [-c numberOfCategories] [-C] [-d] [-D]
      [-e likelihoodEpsilon] [-E excludeFileName]
      [-f a|A|b|c|d|e|E|F|g|h|i|I|j|J|m|n|o|p|r|s|S|t|u|v|w|x|y] [-F]
      [-g groupingFileName] [-G placementThreshold] [-h]
      [-i initialRearrangementSetting] [-I autoFC|autoMR|autoMRE|autoMRE_IGN]
      [-j] [-J MR|MR_DROP|MRE|STRICT|STRICT_DROP] [-k] [-K] [-M]
      [-o outGroupName1[,outGroupName2[,...]]]
      [-p parsimonyRandomSeed] [-P proteinModel]
      [-q multipleModelFileName] [-r binaryConstraintTree]
      [-R binaryModelParamFile] [-S secondaryStructureFile]
      [-t userStartingTree] [-T numberOfThreads] [-U] [-v]
      [-w outputDirectory] [-W slidingWindowSize]
      [-x rapidBootstrapRandomNumberSeed] [-X] [-y]
      [-z multipleTreesFile]
      [-#|-N numberOfRuns|autoFC|autoMR|autoMRE|autoMRE_IGN]

     -a       File with a weight for each column of the alignment: integers, separated by blanks or
              line ends.

     -A       Model for the paired columns of a secondary structure (-S):
              S6A, S6B, S6C, S6D or S6E with 6 states,
              S7A, S7B, S7C, S7D, S7E or S7F with 7 states,
              S16, S16A, S16B, S16C, S16D, S16E, S16F, S16I, S16J or S16K with 16 states.

              DEFAULT: 16-state GTR model (S16)

     -b       Seed of the standard bootstrap, which it switches on. Give the number of replicates
              with -#.

              DEFAULT: OFF

     -B       Threshold of the bootstopping criteria, between 0.0 and 1.0.

              DEFAULT: 0.03 (recommended empirically determined setting)

     -c       Number of rate categories of the CAT models.

              DEFAULT: 25

     -C       Give every partition a tree of its own taxa. Only with -f i or -f I, together with -M
              and -q, and not in the threaded version.

     -d       Start the search from a random tree instead of a parsimony tree.

              DEFAULT: OFF

     -D       End a search when two successive cycles give nearly the same tree.

              DEFAULT: OFF

     -e       Precision of the model optimization, in log likelihood units.

              DEFAULT: 0.1   for models not using proportion of invariant sites estimate
                       0.001 for models using proportion of invariant sites estimate

     -E       File with ranges of columns, such as "100-199 250-250". The program writes an alignment
              without them, with the partition file that fits, and ends.

     -f       The analysis:
)";

// A raw string keeps backslashes, so "1-900\3" is printed as it stands; in an ordinary literal,
// "\3" would become a single control character. Quotes are free as well, but a ')' with a '"'
// right behind it would end the string. The brackets listed under -S are no problem, as a '<'
// follows the ')' there. Some paragraphs describe what command_line.cpp does and must change with
// it: for -w, FindWorkingDirectory turns "out" into "/out/" and takes the current directory if
// nothing is given; for -#, ReadRuns accepts a number or the name of a criterion.
constexpr const char* kMoreOptions = R"(
     -F       Stay under the CAT model to the end of a search, which saves memory.

              DEFAULT: OFF

     -g       File with a multifurcating constraint tree. It may lack taxa.

     -G       Fraction of the branches, between 0.0 and 1.0, at which -f v tests a sequence
              thoroughly after a fast look at all of them.

     -h       Print this help.

     -i       Initial rearrangement setting of the tree search: how many branches away from its
              place a subtree is tried. Without it, the search finds a setting itself.

     -I       Tell whether the bootstrap trees of a file (-z) are enough, by the criterion
              autoFC       frequencies of the bipartitions,
              autoMR       majority-rule consensus trees,
              autoMRE      extended majority-rule consensus trees, or
              autoMRE_IGN  bipartitions above a threshold, compatible or not.

     -j       Write the trees that a search finds on its way.

              DEFAULT: OFF

     -J       Compute a consensus of the trees in a file (-z): majority rule (MR), extended majority
              rule (MRE) or STRICT. MR_DROP and STRICT_DROP look for rogue taxa instead, without
              which that consensus is better resolved.

     -k       Write the bootstrap trees with branch lengths.

              DEFAULT: OFF

     -K       Model for multi-state data: ORDERED, MK or GTR.

              DEFAULT: GTR model 

     -m       The substitution model. With CAT in its name, every site has one rate, from a few
              categories, and the final trees are evaluated under GAMMA; with GAMMA, the rates follow
              a gamma distribution. An I adds a proportion of invariable sites.

              With an I, branch lengths and distances count changes per site that can change. Times
              1 - p they are changes per site; p is printed as "invar". Several partitions have a p
              each, so there is no single factor for them.

              BINCAT, BINCATI                binary data, one rate for each site
              BINGAMMA, BINGAMMAI            binary data, gamma distributed rates
              GTRCAT, GTRCATI                DNA, one rate for each site
              GTRGAMMA, GTRGAMMAI            DNA, gamma distributed rates
              MULTICAT, MULTICATI            multi-state data, one rate for each site
              MULTIGAMMA, MULTIGAMMAI        multi-state data, gamma distributed rates
              PROTCATmatrixName[F],
              PROTCATImatrixName[F]          proteins, one rate for each site
              PROTGAMMAmatrixName[F],
              PROTGAMMAImatrixName[F]        proteins, gamma distributed rates

              The matrix of a protein model is DAYHOFF, DCMUT, JTT, MTREV, WAG, RTREV, CPREV, VT,
              BLOSUM62, MTMAM, LG, MTART, MTZOA, PMB, HIVB, HIVW, JTTDCMUT, FLU or GTR. An F takes
              the base frequencies from the data instead of the matrix; GTR always does.

              Multi-state data have up to 32 states. Their characters must be used in this order:
              0, 1, 2, 3, 4, 5, 6, 7, 8, 9, A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V

     -M       Estimate branch lengths for each partition (-q).

              DEFAULT: OFF

     -n       Name of the run. All its output files end in it.

     -o       The outgroup: one name, or several with commas and no blanks between them. If they
              aren't monophyletic, the first one alone is used.

     -p       Seed of the parsimony starting trees and of the random ones.

     -P       File with a protein model for the whole alignment: 420 entries, the 400 symmetric rates
              and then the 20 base frequencies.

     -q       File with the partitions of the alignment and their models: a line for each, with its
              model, a comma, a name, "=" and its columns. They are single ones or ranges, separated
              by commas; a "\" and a number behind a range take every column that is so many apart:

              DNA, codon12 = 1-900\3, 2-900\3
              DNA, codon3 = 3-900\3
              WAGF, enzyme = 901-1200, 1301

              The model is DNA, BIN (binary data), MULTI (multi-state data) or the matrix of a
              protein model (see -m), where an F takes the base frequencies from the data. In
              brackets stands a file with a protein model as for -P: [FILE], enzyme = 901-1200
              GTR here means proteins. The name after -m tells only how rates vary among sites.

     -r       File with a binary constraint tree. It may lack taxa.

     -R       File with model parameters that -f e has written for the same data:
              Tarpan_binaryModelParameters.runID

     -s       File with the alignment, in PHYLIP format: interleaved, or with each sequence on one
              line. Names have up to 255 characters without blanks.

     -S       File with the secondary structure: "." for a single column and the brackets "()<>[]{}"
              for paired ones.

     -t       File with a starting tree, in Newick format. It must be binary, rooted or not.

     -T       Number of threads, at least 2 and at most the number of free processors. For the
              threaded version only.

     -U       Try to save memory by using SEV-based implementation for gap columns on large gappy alignments
              WARNING: this will only work for DNA under GTRGAMMA and is still in an experimental state.

     -v       Print the version.

     -w       Directory of the output files. Its path starts at the root directory, even without a
              leading "/".

              DEFAULT: current directory

     -W       Size of the sliding window of -f S.

              DEFAULT: 100 sites

     -x       Seed of the rapid bootstrap, which it switches on. Give the number of replicates with
              -#.

              DEFAULT: OFF

     -X       Choose a protein matrix for each site, by its likelihood. For one protein partition
              under GAMMA, and not in the threaded version.

              DEFAULT: OFF

     -y       Write a parsimony starting tree and end.

              DEFAULT: OFF

     -z       File with several trees, for -f b, g, h, m, n, r and w, for -I and for -J.

     -#|N     Number of searches, each from a starting tree of its own, or of bootstrap replicates.
              With autoFC, autoMR, autoMRE or autoMRE_IGN, a bootstrap ends as soon as that criterion
              (see -I) finds that the replicates are enough.

              DEFAULT: 1 single analysis



)";

}  // namespace

// The empty lines at both ends part it from what stands on the screen before and from the help
// page that may follow. It lies outside the unnamed namespace, unlike the other texts; a constant
// in that place can be used from other files only if an extern declaration comes before it. The
// second const keeps the pointer itself from being changed.
const char* const kVersionInfo = R"(

This is Tarpan version 7.3.0 released in June 2011.

With greatly appreciated code contributions by:
The Quillon workbench (alignments and partitions)
The Quillon workbench (models and likelihoods)
The Quillon workbench (tree searches)
The Quillon workbench (sets of trees)
The Quillon workbench (placement of sequences)

)";

// fputs takes the text as it is: a '%' would be printed and not read as a format, and no line
// break is added at the end as puts would do. So the line breaks on the screen are exactly those
// of the literal. Both -v and -h come through here.
void printVersionInfo() { std::fputs(kVersionInfo, stdout); }

// ChooseAnalysis calls this between its error line and errorExit(-1). Both write to stdout, so the
// list comes out behind the line that announces it. It only prints; ending the run is left to the
// caller, which is why the same text can serve the help page.
void printMinusFUsage() { std::fputs(kAnalyses, stdout); }

// Prints and returns; PrintAndEnd has written the version before and ends the run with status 0
// afterwards. The order of the three calls is part of the text, because each piece goes on where
// the one before it stops.
void printHelpPage() {
  // Its last line is the heading "The analysis:" of -f, which the next piece fills.
  std::fputs(kSynopsis, stdout);
  // The same constant that a wrong -f prints, so the two lists can't differ. Its lines are
  // indented as deep as the paragraphs of the other options and so read as the body of -f.
  std::fputs(kAnalyses, stdout);
  // Takes up the list at -F and carries it to -# and -N. The empty line at its start adds to the
  // one at the end of the analyses, so -F stands clearly apart from them.
  std::fputs(kMoreOptions, stdout);
}

}  // namespace tarpan
