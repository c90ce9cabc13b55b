/*
 * Tests whether the options of a command line fit together, and ends the run with a message at the
 * first conflict. CheckOptions calls the single checks in a fixed order. They compare two views of
 * the same command line: GivenOptions tells which letters were typed, while the settings hold what
 * came of them. Which needs an analysis has, and what it can take, comes from the traits that
 * TraitsOf looks up. Nothing here changes a setting, and a few doubtful choices only print a
 * warning.
 */
#include "tarpan/options/option_checks.hpp"

#include <cstdio>

#include "tarpan/base/run_end.hpp"
#include "tarpan/records/analyses.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

// The message is passed as an argument and not as the format, so a percent sign in it would be
// printed as it stands. Checks that have to insert a value call Refuse themselves.
void RefuseIf(bool wrong, const char* message) {
  if (wrong) Refuse("%s\n", message);
}

// Whether the run scores trees by their likelihood.
bool ComputesLikelihood(const analysisDef& adef) {
  // These three settings outrank the mode: with one of them set, the traits of the analysis are
  // not consulted, and the checks for likelihood models leave the run alone.
  if (adef.treeTaxaOnly || adef.excludeColumns || adef.parsimonyTreeOnly) return false;
  return TraitsOf(adef).computesLikelihood;
}

void CheckThreads(bool threaded, int numberOfThreads) {
  // The count only matters to the threaded program. There 0 and 1 are refused and 2 is the
  // smallest count that passes.
  if (!threaded || numberOfThreads >= 2) return;
  Refuse(
      "\nThe number of threads is currently set to %d\n"
      "Specify the number of threads to run via -T numberOfThreads\n"
      "NumberOfThreads must be set to an integer value greater than 1\n\n",
      numberOfThreads);
}

void CheckReplicates(const GivenOptions& given, const analysisDef& adef) {
  // Once this has passed, at most one of the two bootstrap seeds is present, which the later
  // checks can build on.
  RefuseIf(given('b') && given('x'),
           "Error, you can't seed random seeds by using -x and -b at the same time\n"
           "use either -x or -b, exiting ......");
  if (!given('b') && !given('x')) return;
  // Either spelling of the replicate count will do, so the run is refused only if both are absent.
  RefuseIf(!given('#') && !given('N'),
           "Error, you have specified a random number seed via -x or -b for some sort of "
           "bootstrapping,\n"
           "but you have not specified a number of replicates via -N or -#, exiting ....");
  // One replicate is legal, so the run goes on after the warning. CheckElwTest is stricter and
  // refuses it.
  if (adef.numberOfRuns == 1) {
    std::puts(
        "WARNING, you have specified a random number seed via -x or -b for some sort of "
        "bootstrapping,\n"
        "but you have specified a number of replicates via -N or -# euqal to one\n"
        "Are you really sure that this is what you want to do?");
  }
}

void CheckElwTest(const GivenOptions& given, const analysisDef& adef) {
  if (!adef.elwTest) return;
  // Only -b satisfies this test; a rapid bootstrap seed given with -x does not. With -b present,
  // CheckReplicates has already made sure that -N or -# was given too.
  RefuseIf(!given('b'),
           "Error, you must specify a bootstrap seed via \"-b\" to compute ELW statistics");
  RefuseIf(adef.numberOfRuns < 2,
           "Error, you must specify the number of BS replicates via \"-#\" or \"-N\" to compute "
           "ELW statistics\n"
           "it should be larger than 1, recommended setting is 100");
  RefuseIf(!given('z'),
           "Error, you must specify an input file containing several candidate trees\n"
           "via \"-z\" to compute ELW statistics.");
  RefuseIf(!isGamma(adef),
           "Error ELW test can only be conducted undetr GAMMA or GAMMA+P-Invar models");
}

void CheckBootstraps(const GivenOptions& given, const analysisDef& adef) {
  // A starting tree or a tree file is refused beside -x, unless a constraint tree came with -g or
  // -r. So -x with -t ends here, while -x with -r gets past this line.
  RefuseIf(given('x') && (adef.restart || given('z')) && !given('g') && !given('r'),
           "Error, starting tree(s) will be ignored by rapid Bootstrapping");
  // Automatic stopping decides how many replicates are enough, so it needs one of the two kinds of
  // bootstrap to act on.
  RefuseIf(!given('x') && !given('b') && adef.bootStopping,
           "Can't use automatic bootstopping without actually doing a Bootstrap\n"
           "Specify either -x randomNumberSeed (rapid) or -b randomNumberSeed (standard)");
  RefuseIf(adef.searchAfterRapidBootstrap && !given('x'),
           "Error, to carry out an ML search after a rapid BS inference you must specify a random "
           "number seed with -x");
  // The conflict is with the letter -F itself, whatever model was chosen with -m.
  RefuseIf(
      adef.searchAfterRapidBootstrap && given('F'),
      "\n Error, the search after rapid bootstraps (-f a) ends under a GAMMA model and can not be "
      "combined with -F");
  RefuseIf(adef.writeBootstrapAlignments && !given('b'),
           "Error, to generate bootstrapped alignments you must specify a random number seed with "
           "-b");
}

// Someone who gives a seed expects replicates.
void CheckSeedIsUsed(const GivenOptions& given, const analysisDef& adef) {
  // Runs that only handle taxa or columns are exempt, since their mode says nothing about what
  // they really do. Without a seed there is nothing to test.
  if (adef.treeTaxaOnly || adef.excludeColumns || (!given('b') && !given('x'))) return;
  RefuseIf(!TraitsOf(adef).takesBootstrapSeed,
           "\n Error, this analysis does no bootstrapping and can not be combined with -b or -x");
}

void CheckFilesOfMode(const GivenOptions& given, const analysisDef& adef) {
  // Both needs of this mode are tested apart, so that the user learns which one is unmet. The rate
  // model comes first: under CAT, a missing -z is not mentioned.
  RefuseIf(adef.mode == SITE_LIKELIHOODS && !isGamma(adef),
           "\n ERROR: Computation of per-site log LHs is only allowed under GAMMA model of rate "
           "heterogeneity!");
  RefuseIf(adef.mode == SITE_LIKELIHOODS && !given('z'),
           "\n ERROR: For Computation of per-site log LHs you need to specify several input trees "
           "with \"-z\"");
  RefuseIf(adef.mode == SPLIT_PARTITIONS && !given('q'),
           "\n  Error, you are trying to split a multi-gene alignment into individual genes with "
           "the \"-f s\" option\n"
           "Without specifying a multiple model file with \"-q modelFileName\" ");
  RefuseIf(adef.mode == DRAW_SUPPORT && !given('z'),
           "\n  Error, in bipartition computation mode you must specify a file containing multiple "
           "trees with the \"-z\" option");
  // This asks for the setting and not for the letter -t, unlike the test of needsTree below.
  RefuseIf(
      adef.mode == DRAW_SUPPORT && !adef.restart,
      "\n  Error, in bipartition computation mode you must specify a tree on which bipartition "
      "information will be drawn with the \"-t\" option");
  // likelihoodTest is a setting beside the mode, so the traits of the mode alone would not reveal
  // that a set of trees is needed.
  RefuseIf(!given('z') && (adef.likelihoodTest || TraitsOf(adef).needsTreeSet),
           "\n Error, for this analysis you must specify a file containing multiple trees with the "
           "\"-z\" option");
  RefuseIf(!given('t') && TraitsOf(adef).needsTree,
           "\n Error, for this analysis you must specify a tree file with the \"-t\" option");
}

void CheckPairwiseDistances(const GivenOptions& given, const analysisDef& adef) {
  if (!adef.pairwiseDistances) return;
  // Distances are refused under CAT before the trees and seeds are looked at. The remaining tests
  // rule out constraint trees and bootstrapping, each with its own message.
  RefuseIf(isCat(adef),
           "\n Error pairwise distance computation only allowed for GAMMA-based models of rate "
           "heterogeneity");
  RefuseIf(adef.restart && given('d'),
           "\n Error pairwise distance computation not allowed for random starting trees");
  RefuseIf(given('r'),
           "\n Error pairwise distance computation not allowed for binary backbone  constraint "
           "tree");
  RefuseIf(given('g'), "\n Error pairwise distance computation not allowed for constraint tree");
  RefuseIf(given('b') || given('x'),
           "\n Bootstrapping not implemented for pairwise distance computation");
}

void CheckTreeFiles(const GivenOptions& given, const analysisDef& adef) {
  if (adef.restart && given('d')) {
    // restart does not tell where the tree came from, so the letters decide the wording. With both
    // -r and -g present, -r is the one named; with neither, it must be the starting tree.
    const char* const kind = given('r')   ? "binary constraint tree with -r"
                             : given('g') ? "multifurcating constraint tree with -g"
                                          : "starting tree with -t";
    Refuse(
        "\n Error you specified a %s AND the computation\n"
        "of a random starting tree with -d for the same run\n",
        kind);
  }
  // Stepwise addition completes a tree that the user supplies, so there has to be one to begin
  // with.
  RefuseIf(!adef.restart && adef.mode == PARSIMONY_ADDITION,
           "\n You need to specify an incomplete binary input tree with \"-t\" to execute \n"
           " Tarpan MP stepwise addition with \"-f p\"");
  // This test and those for -t with -g and -r with -g cover the three possible pairs. Past the
  // last of them, at most one of the three tree options is left.
  RefuseIf(given('t') && given('r'),
           "\n Error you specified a binary constraint tree AND a starting tree for the same run");
  RefuseIf(given('t') && given('g'),
           "\n Error you specified a multifurcating constraint tree AND a starting tree for the "
           "same run");
  RefuseIf(!given('t') && adef.mode == ANCESTRAL_STATES,
           "\n Error you need to specify a ROOTED binary reference tree for ancestral state "
           "computations");
  RefuseIf(given('r') && given('g'),
           "\n Error you specified a bifurcating constraint tree AND a multifurcating constraint "
           "tree for the same run");
  // The name of the tree file goes into the message, which RefuseIf has no room for.
  if (adef.restart && adef.parsimonyTreeOnly) {
    Refuse(
        "\n Error conflicting options: you want to compute only a parsimony starting tree with "
        "-y\n while you actually specified a starting tree with -t %s\n",
        runFiles.tree_file.c_str());
  }
  // An analysis without this trait would search as if the constraint were not there, so the run
  // ends instead of giving an unconstrained result.
  RefuseIf((given('r') || given('g')) && !TraitsOf(adef).takesConstraints,
           "\n Error, this tree search can not respect a constraint tree specified with -r or -g");
}

void CheckTreeEvaluation(const GivenOptions& given, const analysisDef& adef) {
  if (adef.mode != MODEL_OPTIMIZATION) return;
  RefuseIf(!adef.restart,
           "\n Error: please specify a treefile for the tree you want to evaluate with -t");
  // Having restart set is not enough here, because it can also be set when the tree came with -g,
  // and a multifurcating tree is not a binary one.
  RefuseIf(given('g'),
           "\n Error: the groups of a multifurcating constraint tree (-g) can not be evaluated, "
           "specify a\n binary tree with -t");
  // Evaluation under CAT is allowed, but its likelihoods are easily misread, hence a warning and
  // no refusal.
  if (isCat(adef)) {
    std::puts(
        "\n Warning: tree evaluation with CAT model of rate heterogeneity\n"
        "Only compare likelihood values for identical rate category assignments\n"
        "CAT-based Branch lengths are on average shorter by factor 0.5 than GAMMA-based branch "
        "lengths\n"
        "... but highly correlated with GAMMA branch lengths");
  }
}

void CheckStartingTreeOnly(const GivenOptions& given, const analysisDef& adef) {
  // A setting for taxa or columns makes -y irrelevant, so the test is skipped then. Otherwise a
  // run count of 1 passes and 2 is refused.
  if (adef.treeTaxaOnly || adef.excludeColumns || !adef.parsimonyTreeOnly) return;
  RefuseIf(given('b') || given('x') || adef.numberOfRuns > 1,
           "\n Error, -y writes one starting tree and can not be combined with -b, -x or a number "
           "of runs (-#)");
}

// Trees that are built, completed or walked through at random need -p.
bool BuildsRandomTrees(const analysisDef& adef) {
  // Unlike in ComputesLikelihood, parsimonyTreeOnly gives no exemption, because a starting tree
  // has to be built too.
  if (adef.treeTaxaOnly || adef.excludeColumns) return false;
  const AnalysisTraits& analysis = TraitsOf(adef);
  // The first two conditions hold whether or not the user gave a tree. An analysis that merely
  // builds its own starting trees needs the seed only when restart is off.
  return analysis.alwaysDrawsTrees || adef.fixedStartTreeRuns ||
         (analysis.buildsTrees && !adef.restart);
}

// The model file replaces the fit of the model, which these runs can't do without.
void CheckBinaryModelFile(const GivenOptions& given, const analysisDef& adef,
                          const treeOptions& options) {
  // Without a likelihood there is no model to fit, so -R can't conflict with anything and the rest
  // is skipped.
  if (!adef.useBinaryModelFile || !ComputesLikelihood(adef)) return;
  RefuseIf(options.estimatePerSiteAA,
           "\n Error, a model file (-R) has no protein models of single sites (-X)");
  RefuseIf(!TraitsOf(adef).takesModelFile,
           "\n Error, this analysis has to optimize the model and can not read it from a file with "
           "-R");
  // The remaining conflicts concern bootstrapping and the final evaluation of a tree search; other
  // modes are done here.
  if (adef.mode != ML_SEARCH) return;
  // Rapid bootstrapping is refused outright, the standard kind only with -k or under CAT. So -b
  // under GAMMA without -k may read its model from the file.
  RefuseIf(
      given('x') || (given('b') && (given('k') || isCat(adef))),
      "\n Error, this kind of bootstrapping has to optimize the model and can not read it from "
      "a file with -R");
  // With stayUnderCat the search never changes to GAMMA, so the model from the file serves to the
  // end.
  RefuseIf(isCat(adef) && !options.stayUnderCat,
           "\n Error, the trees of a search under CAT are finally evaluated under GAMMA, whose "
           "model can not be read from a file with -R");
}

void CheckSpecialModels(bool threaded, const GivenOptions& given, const analysisDef& adef,
                        const treeOptions& options) {
  // With -q each partition names its own protein model file, so a single file from -P would have
  // no clear place.
  RefuseIf(
      given('P') && given('q'),
      "\n Error, with a partition file (-q) a protein model file is not given by -P, but in the "
      "line of its partition: [FILE], gene = 1-30");
  // The needs of -C are tested only if likelihoods are computed; in other runs the option passes
  // without complaint.
  if (options.multiGene && ComputesLikelihood(adef)) {
    RefuseIf(threaded, "\n Error, the option -C only works in the sequential version of Tarpan");
    RefuseIf(adef.mode != MESH_SEARCH, "\n Error, the option -C only works with -f i and -f I");
    RefuseIf(!given('M') || !given('q'),
             "\n Error, the option -C needs several partitions (-q) with branch lengths of their "
             "own (-M)");
    RefuseIf(options.saveMemory, "\n Error, the options -C and -U can not be combined");
  }
  if (options.estimatePerSiteAA && ComputesLikelihood(adef)) {
    RefuseIf(threaded, "\n Error, the option -X only works in the sequential version of Tarpan");
    RefuseIf(!isGamma(adef) || adef.estimateInvariant,
             "\n Error, the option -X only works under the GAMMA model of rate heterogeneity");
    RefuseIf(adef.likelihoodTest || !TraitsOf(adef).takesSiteTables,
             "\n Error, the option -X can not be used for this analysis");
  }
  RefuseIf(options.saveMemory && adef.mode == ANCESTRAL_STATES,
           "\n Error, the option -U can not be used for ancestral state computations");
  // All three parts must come together: -k, a CAT model, and either staying under CAT or the
  // classification mode. A CAT search that ends under GAMMA may use -k.
  RefuseIf(adef.bootstrapBranchLengths && isCat(adef) &&
               (options.stayUnderCat || adef.mode == CLASSIFY_ML),
           "\n Error, the option -k needs a GAMMA model and can not be combined with -F or -f v");
}

void CheckStructureFile(const analysisDef& adef) {
  // The conflicts below arise only when a structure is in use, so other runs leave at once.
  if (!adef.useSecondaryStructure) return;
  RefuseIf(adef.useColumnWeights,
           "\n Error, column weights (-a) can not be combined with a secondary structure (-S)");
  RefuseIf(adef.writeBootstrapAlignments,
           "\n Error, bootstrapped alignments can not be written with a secondary structure (-S)");
  RefuseIf(adef.mode == ANCESTRAL_STATES,
           "\n Error, ancestral states can not be computed with a secondary structure (-S)");
}

}  // namespace

// The order of the calls decides which message a command line with several mistakes gets, as the
// first refusal ends the run. CheckReplicates has to stay ahead of CheckElwTest, which relies on a
// replicate count having been given.
void CheckOptions(const GivenOptions& given, bool threaded, const analysisDef& adef,
                  const treeOptions& options) {
  CheckThreads(threaded, adef.NumberOfThreads);
  CheckReplicates(given, adef);
  CheckElwTest(given, adef);
  CheckBootstraps(given, adef);
  CheckFilesOfMode(given, adef);
  RefuseIf(!given('m'),
           "\n Error, you must specify a model of substitution with the \"-m\" option");
  CheckPairwiseDistances(given, adef);
  CheckTreeFiles(given, adef);
  CheckTreeEvaluation(given, adef);
  RefuseIf(!given('n'), "\n Error: please specify a name for this run with -n");
  // A run that only looks at the taxa of trees is the one case that does without an alignment.
  RefuseIf(!given('s') && !adef.treeTaxaOnly,
           "\n Error: please specify an alignment for this run with -s");
  CheckBinaryModelFile(given, adef, options);
  CheckSpecialModels(threaded, given, adef, options);
  CheckStructureFile(adef);
  CheckSeedIsUsed(given, adef);
  CheckStartingTreeOnly(given, adef);
  // The seed comes last, so a missing -p is reported only when the other options already fit
  // together.
  if (BuildsRandomTrees(adef)) checkSeed(adef);
}

}  // namespace tarpan
