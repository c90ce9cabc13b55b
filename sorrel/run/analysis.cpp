/*
 * Takes the alignments of the sequence file one by one, searches for the most likely tree of each
 * and writes trees, likelihoods and statistics. Control goes from Run through AnalyseDataSet and
 * RunPass, which works on one starting text, to RunStart, which searches from one starting tree,
 * and FinishStart, which reports the result. The starts compete for best_, which lasts over the
 * passes of a data set; at the end of a pass AddSupports and WriteBestTree use it. The starts
 * share one model, so the best tree keeps a copy of its own.
 */
#include "sorrel/run/analysis.hpp"

#include <algorithm>
#include <ctime>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "sorrel/alignment/phylip_reader.hpp"
#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/base/random.hpp"
#include "sorrel/likelihood/parsimony.hpp"
#include "sorrel/likelihood/site_report.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/models/model_setup.hpp"
#include "sorrel/run/bootstrap.hpp"
#include "sorrel/run/starting_tree.hpp"
#include "sorrel/run/statistics_file.hpp"
#include "sorrel/run/tree_search.hpp"
#include "sorrel/search/spr_search.hpp"
#include "sorrel/search/tree_preparation.hpp"
#include "sorrel/trees/newick_reader.hpp"
#include "sorrel/trees/newick_writer.hpp"
#include "sorrel/trees/progress.hpp"
#include "sorrel/trees/random_topology.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

class AnalysisRun {
 public:
  // model_ and optim_ refer to parts of the options, so the options must outlive this object, and
  // a change such as that of n_rand_starts is seen by whatever else holds them.
  explicit AnalysisRun(Run_Options& options)
      : options_(options), model_(*options.model), optim_(options.model->optim) {}

  void Run() {
    SeedRandom(options_.r_seed >= 0 ? options_.r_seed : static_cast<int>(std::time(nullptr)));
    Make_Model_Complete(model_);
    CountUserTrees();
    for (int set = 0; set < options_.n_data_sets; ++set) {
      if (!AnalyseDataSet(set)) {
        ReportMissingDataSets(set);
        break;
      }
    }
    if (optim_.n_rand_starts > 1) {
      Sorrel_Printf("\n\n. Best log likelihood : %f\n", best_->lnL);
    }
    CloseFiles();
    Print_Time_Info(startTime_, std::time(nullptr));
  }

 private:
  // The most likely tree of a data set, with the model that it was found with.
  struct BestTree {
    std::string text;
    double lnL;
    std::unique_ptr<Subst_Model> model;
    bool hasSupports = false;
  };

  void CountUserTrees() {
    if (options_.start_tree != kStartUserTree) return;
    // Drops the empty text that stands for a start from distances, or the first tree of the user
    // would be counted as the second.
    userTrees_.clear();
    while (std::optional<std::string> text = NextTreeText(options_.fp_user_tree.get())) {
      userTrees_.push_back(std::move(*text));
    }
    options_.n_trees = static_cast<int>(userTrees_.size());
    if (options_.n_trees == 0) Exit("\n. Input tree not found...\n");
    if (model_.n_boot >= 2 && options_.n_trees >= 2) {
      Warn_And_Exit("\n. Bootstrap option is not allowed with multiple input trees !\n");
    }
    // Data sets and trees are paired, so the surplus of either is left out: 5 data sets and 3
    // trees give 3 analyses. A single tree isn't paired but serves all data sets.
    if (options_.n_data_sets > 1 && options_.n_trees > 1) {
      options_.n_data_sets = options_.n_trees = std::min(options_.n_data_sets, options_.n_trees);
    }
  }

  void ReportMissingDataSets(int found) const {
    if (found == 0) Warn_And_Exit("\n. Err: the sequence file holds no alignment\n");
    Sorrel_Printf("\n. WARNING: the sequence file holds only %d of %d data sets\n", found,
                  options_.n_data_sets);
  }

  // False when the file has no further data set.
  bool AnalyseDataSet(int set) {
    const std::optional<std::vector<Seq_Record>> sequences = Get_Seq(options_);
    if (!sequences) return false;
    if (set + 1 == options_.n_data_sets) WarnOfMoreText(options_.fp_seq.get());
    if (options_.n_data_sets > 1) Sorrel_Printf("\n. Data set [#%d]\n", set + 1);
    if (!options_.quiet) Sorrel_Printf("\n. Compressing sequences...\n");
    data_ = Compact_Seq(*sequences, options_);
    Check_Ambiguities(*data_, model_.alphabet);
    // Comes after the return for a missing data set, so that Run can still print the best
    // likelihood of the one before.
    best_.reset();

    // Several data sets have one user tree each; one data set is analysed with all of them.
    const bool oneTree = options_.n_data_sets > 1 || options_.n_trees == 1;
    // With 3 data sets and 3 trees, the second data set has first and last at 1; one data set with
    // 4 trees runs from 0 to 3. Without user trees userTrees_ holds one empty text, so n_trees has
    // to be 1.
    const int first = oneTree && options_.n_trees > 1 ? set : 0;
    const int last = oneTree ? first : options_.n_trees - 1;
    for (int tree = first; tree <= last && !userTrees_[tree].empty(); ++tree) {
      // Refuses a tree of other taxa before any search.
      Order_Tree_CSeq(TipNamesOfText(userTrees_[tree]), *data_);
    }
    for (int tree = first; tree <= last; ++tree) RunPass(set, tree);
    return true;
  }

  void RunPass(int set, int userTree) {
    // Forgets the line of the pass before, so that WriteBestTree adds a line to a file of several
    // passes and doesn't replace that one.
    written_.clear();
    if (!optim_.rand_start) optim_.n_rand_starts = 1;
    const int starts = optim_.n_rand_starts;
    if (optim_.rand_start) {
      for (int start = 0; start < starts; ++start) {
        if (optim_.topo_search != kSearchNNI && !options_.quiet) {
          Sorrel_Printf("\n. [Random start %3d/%3d]\n", start + 1, starts);
        }
        RunStart(set, userTree, start);
      }
      optim_.rand_start = false;  // one more start, from the tree itself
    }
    // By now rand_start is false, so the number only decides about the banner, which Print_Fp_Out
    // writes for 0. After 5 random starts it is 4, and no second banner appears.
    RunStart(set, userTree, starts > 1 ? starts - 1 : userTree);
    AddSupports(userTrees_[userTree]);
    if (!options_.quiet) {
      Sorrel_Printf("\n. Printing the most likely tree in file '%s'...\n",
                    Basename(options_.tree_file_name).c_str());
    }
    WriteBestTree();
  }

  // `number` is what the statistics file counts the start as.
  void RunStart(int set, int userTree, int number) {
    Init_Model(*data_, model_);
    std::unique_ptr<Phylo_Tree> tree =
        MakeStartingTree(userTrees_[userTree], *data_, model_, options_.quiet);
    startTime_ = tree->t_beg = std::time(nullptr);
    if (optim_.rand_start) Random_Tree(*tree);
    Prepare_Tree_For_Lk(*tree, *data_, model_, options_);
    // exchange returns the old flag and sets it, so the check is made once in a run, for the first
    // tree that is prepared.
    if (!std::exchange(memoryChecked_, true)) Check_Memory_Amount(*tree);
    std::vector<double> given;
    if (tree->has_branch_lengths && optim_.opt_bl && !optim_.rand_start) {
      // Noted first, since TryDistanceLengths may replace the lengths. ImproveTree is handed this
      // list beside the tree; it stays empty when the lengths are fixed or the start is random.
      for (const Phylo_Edge& edge : tree->edges) given.push_back(LengthOverAllSites(edge, *tree));
      TryDistanceLengths(*tree);
    }
    if (options_.start_tree == kStartParsimony) Spr_Pars(*tree);
    Sorrel_Printf("\n. %s", Write_Tree(*tree).c_str());
    if (optim_.opt_topo) {
      SearchThoroughly(*tree, !userTrees_[userTree].empty());
    } else {
      ImproveTree(*tree, given);
    }
    FinishStart(*tree, set, userTree, number);
  }

  void FinishStart(Phylo_Tree& tree, int set, int userTree, int number) {
    Lk(tree);
    Pars(tree);
    Sorrel_Printf("\n. Log likelihood of the current tree: %f.\n", tree.c_lnL);
    // On a tie the earlier tree stays. A new best tree has hasSupports false, so AddSupports works
    // on it even if an earlier pass had finished with its own.
    if (!best_ || tree.c_lnL > best_->lnL) {
      best_ = BestTree{Write_Tree(tree), tree.c_lnL, Copy_Model(model_)};
      WriteBestTree();  // supports can take days, and a report of all sites can fill the disk
    }
    if (options_.print_site_lnl) Print_Site_Lk(tree, options_.fp_lk.Stream());
    Get_Tree_Size(tree);
    if (optim_.n_rand_starts > 1) Print_Tree(options_.fp_trees.Stream(), tree);
    Print_Fp_Out(options_.fp_stats.Stream(), tree.t_beg, std::time(nullptr), tree, set + 1, number,
                 userTree);
  }

  void AddSupports(const std::string& userTree) {
    if (best_->hasSupports) return;  // an earlier pass found the same tree
    const auto report = [this](const char* message) {
      if (!options_.quiet) Sorrel_Printf("%s", message);
    };
    if (model_.n_boot > 0) {
      report("\n. Launch bootstrap analysis on the most likely tree...\n");
      std::string supported =
          Bootstrap_From_String(best_->text, userTree, *data_, *best_->model, options_);
      // If the topology is fixed to the user's tree, the replicates all have the same groups and
      // their counts would tell nothing. Without a user tree, even an unsearched replicate has a
      // BIONJ tree of its own, so its groups can differ.
      if (optim_.opt_topo || userTree.empty()) {
        best_->text = std::move(supported);
      } else {
        Sorrel_Printf(
            "\n. The replicates have the groups of the input tree, which stays as it is. So the "
            "tree is written\n  without supports: these need a search (option '-o tlr').\n");
      }
    } else if (options_.alrt_kind != kNoSupport) {
      report("\n. Compute aLRT branch supports on the most likely tree...\n");
      best_->text = aLRT_From_String(best_->text, *data_, *best_->model, options_);
    }
    best_->hasSupports = true;
  }

  // With one data set the file holds the best tree so far and nothing else, unless it is appended
  // to. Then each pass has a line.
  void WriteBestTree() {
    const std::string line = best_->text + "\n";
    if (line == written_) return;
    if (options_.n_data_sets == 1 && options_.tree_open_mode != kOpenToAppend) {
      options_.fp_tree.ReplaceText(line);
    } else {
      options_.fp_tree.ReplaceLast(written_, line);
    }
    written_ = line;
  }

  void CloseFiles() {
    for (OutputFile* const file :
         {&options_.fp_lk, &options_.fp_tree, &options_.fp_trees, &options_.fp_stats,
          &options_.fp_trace, &options_.fp_boot_trees, &options_.fp_boot_stats}) {
      file->Close();
    }
  }

  Run_Options& options_;
  Subst_Model& model_;
  Optim_Settings& optim_;
  std::vector<std::string> userTrees_{""};  // one for each pass; empty: it starts from distances
  std::unique_ptr<Compressed_Align> data_;
  // Empty until the first start of a data set has finished. AddSupports and WriteBestTree use it
  // unchecked, so they must come after FinishStart.
  std::optional<BestTree> best_;
  std::string written_;  // by this pass, into the tree file
  std::time_t startTime_ = std::time(nullptr);
  bool memoryChecked_ = false;
};

}  // namespace

void AnalyseDataSets(Run_Options& options) { AnalysisRun(options).Run(); }

}  // namespace sorrel
