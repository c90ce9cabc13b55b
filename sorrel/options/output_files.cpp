/*
 * Settles a run's options: settings that contradict each other are refused or adjusted, then every
 * output file that the run wants gets a name and is opened. The checks come first because they can
 * change what is written; clearing `rand_start`, for instance, removes the file of trees. Outputs
 * ties each kind of result to the fields of Run_Options for its name and file, and
 * ChooseOutputFiles fills them through these pointers.
 */
#include "sorrel/options/output_files.hpp"

#include <filesystem>
#include <system_error>
#include <vector>

#include "common/format.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/options/model_choice.hpp"

namespace sorrel {
namespace {

// The pointers lead into the Run_Options that Outputs was given, so an Output must not outlive it.
struct Output {
  const char* kind;
  bool wanted;
  std::string* name;
  OutputFile* file;
  Open_Mode mode = kOpenToWrite;
};

// In the order in which they are tested.
std::vector<Output> Outputs(Run_Options& run) {
  // `print_boot_trees` is on by default, so it is the number of replicates, 0 by default, that
  // keeps these two files away.
  const bool bootstrap = run.print_boot_trees && run.model->n_boot > 0;
  return {
      {"lk", run.print_site_lnl, &run.lk_file_name, &run.fp_lk},
      {"trace", run.print_trace, &run.trace_file_name, &run.fp_trace},
      {"trees", run.model->optim.rand_start, &run.trees_file_name, &run.fp_trees},
      {"boot_trees", bootstrap, &run.boot_trees_file_name, &run.fp_boot_trees},
      {"boot_stats", bootstrap, &run.boot_stats_file_name, &run.fp_boot_stats},
      {"tree", true, &run.tree_file_name, &run.fp_tree, run.tree_open_mode},
      {"stats", true, &run.stats_file_name, &run.fp_stats, run.stats_open_mode},
  };
}

// An old result can be the starting tree of a new run.
void RefuseToOverwriteInput(const Run_Options& options, const Output& output) {
  for (const std::string& input : {options.seq_file_name, options.user_tree_file_name}) {
    std::error_code missing;
    // The comparison is by file, not by spelling, so `./a.phy` matches `a.phy`. With an error code
    // it yields false instead of throwing when a path doesn't exist, as with an output that is
    // new.
    if (output.mode == kOpenToWrite && std::filesystem::equivalent(*output.name, input, missing)) {
      Refuse(
          common::Format("\n. Err: this run would overwrite its input file '%s'. Please copy it "
                         "to another name first.\n",
                         input.c_str()));
    }
  }
}

void ChooseOutputFiles(Run_Options& options) {
  std::vector<Output> outputs = Outputs(options);
  std::erase_if(outputs, [](const Output& output) { return !output.wanted; });
  // With sequence file `a.phy` and run ID `x` the tree goes to `a.phy_sorrel_tree_x.txt`; without
  // an ID, to `a.phy_sorrel_tree.txt`.
  const std::string ending = (options.run_id ? "_" + options.run_id_string : "") + ".txt";
  for (const Output& output : outputs) {
    *output.name = options.seq_file_name + "_sorrel_" + output.kind + ending;
    RefuseToOverwriteInput(options, output);
  }
  // A second loop, so that every name has been compared with the inputs before the first file is
  // opened.
  for (const Output& output : outputs) *output.file = OutputFile(*output.name, output.mode);
}

void RefuseRandomStartsOfNNI(const Optim_Settings& optim) {
  if (optim.rand_start && optim.n_rand_starts != 0 && optim.topo_search == kSearchNNI) {
    Warn_And_Exit(
        "\n. The random starting tree option is only compatible with SPR based search options.\n");
  }
}

// A tree that stays must not give way to a random one.
void DropRandomStartsOfFixedTree(Optim_Settings& optim) {
  if (optim.opt_topo || !optim.rand_start) return;
  Sorrel_Printf(
      "\n. WARNING: random starting trees need a search (option '-o tlr'); they are ignored\n");
  optim.rand_start = false;
}

void RefuseModelOfOtherAlphabet(const Subst_Model& model) {
  if (model.alphabet == AlphabetOf(model.model_code)) return;
  if (model.alphabet == kAminoAcids) {
    Refuse(
        "\n. Err: model incompatible with the data type. Please use LG, Dayhoff, JTT, MtREV, WAG, "
        "DCMut, RtREV, CpREV, VT, Blosum62, MtMam, MtArt, HIVw or HIVb.\n");
  }
  Sorrel_Printf(
      "\n. Err: model incompatible with the data type. Please use JC69, K80, F81, HKY, F84, TN93 "
      "or GTR\n");
  if (WaitForKey()) Warn_And_Exit("\n");
  Exit("\n");
}

}  // namespace

void Finish_Settings(Run_Options& options) {
  Subst_Model& model = *options.model;
  RefuseRandomStartsOfNNI(model.optim);
  DropRandomStartsOfFixedTree(model.optim);
  RefuseModelOfOtherAlphabet(model);
  DropForeignParameters(model);
  // Parsimony only prepares a search.
  if (!model.optim.opt_topo && options.start_tree == kStartParsimony) {
    options.start_tree = kStartBioNJ;
  }
  ChooseOutputFiles(options);
}

}  // namespace sorrel
