/*
 * Puts supports on the edges of a finished tree that comes and goes as Newick text. For the
 * bootstrap, RunReplicate draws a new alignment from that of the tree, analyses it with a copy of
 * the model and lets Compare_Bip count the shared edges in the main tree, where the counts gather
 * until Write_Tree turns them into text. The likelihood-ratio test works on the tree itself,
 * without replicates. Replicates share the options of the run, so Bootstrap pauses the reports
 * that these switch on.
 */
#include "sorrel/run/bootstrap.hpp"

#include <algorithm>
#include <utility>

#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/base/random.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/models/model_setup.hpp"
#include "sorrel/run/starting_tree.hpp"
#include "sorrel/run/statistics_file.hpp"
#include "sorrel/run/tree_search.hpp"
#include "sorrel/search/branch_supports.hpp"
#include "sorrel/search/joint_fit.hpp"
#include "sorrel/search/tree_preparation.hpp"
#include "sorrel/trees/bipartitions.hpp"
#include "sorrel/trees/newick_reader.hpp"
#include "sorrel/trees/newick_writer.hpp"

namespace sorrel {
namespace {

// Keeps the files of the main analysis free of what the replicates do.
class PausedReports {
 public:
  // exchange saves a switch and clears it in one step. The destructor puts both back, also when an
  // exception leaves Bootstrap.
  explicit PausedReports(Run_Options& options)
      : options_(options),
        trace_(std::exchange(options.print_trace, false)),
        sites_(std::exchange(options.print_site_lnl, false)) {}
  PausedReports(const PausedReports&) = delete;
  PausedReports& operator=(const PausedReports&) = delete;
  ~PausedReports() {
    options_.print_trace = trace_;
    options_.print_site_lnl = sites_;
  }

 private:
  Run_Options& options_;
  bool trace_;
  bool sites_;
};

std::unique_ptr<Phylo_Tree> PreparedTree(const std::string& newick, Compressed_Align& data,
                                         Subst_Model& model, Run_Options& options) {
  // Without a semicolon find returns npos, and substr keeps the whole text.
  std::unique_ptr<Phylo_Tree> tree = Read_Tree(newick.substr(0, newick.find(';')));
  Prepare_Tree_For_Lk(*tree, data, model, options);
  return tree;
}

void ShuffleSequences(Compressed_Align& data) {
  for (Seq_Record& sequence : data.seqs) {
    std::swap(sequence, data.seqs[RandomIndex(data.n_taxa)]);
  }
}

// Gives a model what another one has estimated, apart from the frequencies that are counted.
void TakeEstimates(const Subst_Model& from, Subst_Model& to) {
  const Optim_Settings& optim = to.optim;
  // From their bounds there is no way back: the likelihood is flat there.
  if (optim.opt_alpha) to.alpha = std::min(from.alpha, 5.0);
  // An estimate of 0 becomes 0.02 here, while 0.3 is taken over as it is; likewise an alpha of 80
  // becomes 5 above.
  if (optim.opt_pinvar) to.pinvar = std::max(from.pinvar, 0.02);
  if (optim.opt_kappa) to.kappa = from.kappa;
  if (optim.opt_lambda) to.lambda = from.lambda;
  if (optim.opt_rates) to.gtr_rates_unscaled = from.gtr_rates_unscaled;
  if (optim.opt_freqs) to.freqs_unscaled = from.freqs_unscaled;
  Set_Model_Parameters(to);
}

// Analyses one resampled alignment like the original and counts the edges that both trees have. A
// fit begins where that of the original has ended: it needn't look for the right peak again.
void RunReplicate(Phylo_Tree& tree, const Subst_Model& mainModel, const std::string& userTree,
                  int replicate) {
  Run_Options& options = *tree.options;
  const std::unique_ptr<Compressed_Align> data = ResampleSites(*tree.data);
  (mainModel.alphabet == kNucleotides ? Get_Base_Freqs : Get_AA_Freqs)(*data);
  if (options.random_boot) ShuffleSequences(*data);
  // The next replicate copies mainModel again, so nothing that this one estimates or sets may
  // reach it.
  const std::unique_ptr<Subst_Model> model = Copy_Model(mainModel);
  model->optim.print = false;
  Init_Model(*data, *model);
  // Replicates that search for a topology don't take over the estimates, and neither do those with
  // nothing to fit.
  const bool fits = !model->optim.opt_topo && (model->optim.opt_free_param || model->optim.opt_bl);
  std::unique_ptr<Phylo_Tree> bootTree = MakeStartingTree(userTree, *data, *model, true);
  if (fits) TakeEstimates(mainModel, *model);
  Prepare_Tree_For_Lk(*bootTree, *data, *model, options);
  if (model->optim.topo_search == kSearchBest) model->optim.topo_search = kSearchSPR;
  if (fits) {
    Lk(*bootTree);
    ClimbFromHere(*bootTree);
  } else {
    ImproveTree(*bootTree);
  }
  Compare_Bip(tree, *bootTree);
  if (!options.print_boot_trees) return;
  Sorrel_Fprintf(options.fp_boot_trees.Stream(), "%s\n", Write_Tree(*bootTree).c_str());
  Print_Fp_Out_Lines(options.fp_boot_stats.Stream(), *bootTree, replicate);
}

void Bootstrap(Phylo_Tree& tree, const std::string& userTree) {
  constexpr int kDotsInALine = 20;
  const int replicates = tree.model->n_boot;
  const PausedReports paused(*tree.options);
  tree.print_boot_val = true;
  Sorrel_Printf("\n\n. Non parametric bootstrap analysis \n\n");
  Sorrel_Printf("  [");
  for (int replicate = 1; replicate <= replicates; ++replicate) {
    RunReplicate(tree, *tree.model, userTree, replicate);
    Sorrel_Printf(".");
    // With 50 replicates the loop closes lines at 20 and 40, and the code after it closes the one
    // with the last 10. With 40 the loop closes the last line itself and opens no other.
    if (replicate % kDotsInALine != 0) continue;
    Sorrel_Printf("] %4d/%4d\n  ", replicate, replicates);
    if (replicate < replicates) Sorrel_Printf("[");
  }
  if (replicates % kDotsInALine != 0) Sorrel_Printf("] %4d/%4d\n ", replicates, replicates);
  tree.topo_locked = true;
}

}  // namespace

// Patterns that aren't drawn are left out.
std::unique_ptr<Compressed_Align> ResampleSites(const Compressed_Align& data) {
  // A site is drawn but its pattern is counted, so a pattern of many sites is likelier to come up.
  // If sites 0 to 3 have the patterns 0, 0, 1, 2 and the draws are 0, 1, 1, 3, the weights are 3,
  // 0, 1. The sample then has two patterns, with weights 3 and 1.
  std::vector<int> weights(data.n_patterns);
  for (int site = 0; site < data.init_len; ++site) {
    ++weights[data.site_to_pattern[Rand_Int(0, data.init_len - 1)]];
  }
  std::vector<std::string> names;
  for (const Seq_Record& sequence : data.seqs) names.push_back(sequence.name);
  const int drawn = data.n_patterns - static_cast<int>(std::ranges::count(weights, 0));
  std::unique_ptr<Compressed_Align> sample = Make_Cseq(drawn, data.init_len, names);
  int next = 0;
  for (int pattern = 0; pattern < data.n_patterns; ++pattern) {
    if (weights[pattern] == 0) continue;
    for (int taxon = 0; taxon < data.n_taxa; ++taxon) {
      sample->seqs[taxon].state[next] = data.seqs[taxon].state[pattern];
    }
    sample->invar[next] = data.invar[pattern];
    sample->wght[next] = weights[pattern];
    // Sites come out grouped by pattern, not in the order drawn. The weights add up to init_len,
    // so the new map is as long as the alignment, provided that Make_Cseq leaves it empty.
    sample->site_to_pattern.insert(sample->site_to_pattern.end(), weights[pattern], next);
    ++next;
  }
  return sample;
}

std::string Bootstrap_From_String(const std::string& newick, const std::string& userTree,
                                  Compressed_Align& data, Subst_Model& model,
                                  Run_Options& options) {
  const std::unique_ptr<Phylo_Tree> tree = PreparedTree(newick, data, model, options);
  // A topology that stays has the best lengths already.
  const bool fitted = !userTree.empty() && !model.optim.opt_topo && model.optim.opt_bl;
  // With a fixed user topology and free lengths the replicates start from the fitted text. An
  // empty userTree stays empty, so that each replicate builds a BIONJ tree from its own distances.
  Bootstrap(*tree, fitted ? newick : userTree);
  return Write_Tree(*tree);
}

std::string aLRT_From_String(const std::string& newick, Compressed_Align& data, Subst_Model& model,
                             Run_Options& options) {
  const std::unique_ptr<Phylo_Tree> tree = PreparedTree(newick, data, model, options);
  aLRT(*tree);
  return Write_Tree(*tree);
}

}  // namespace sorrel
