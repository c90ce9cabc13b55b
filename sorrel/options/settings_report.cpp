/*
 * Prints the current settings as a table on the console, one line a setting, between a banner and
 * a closing row of characters. Print_Settings calls a function for each group of lines, and every
 * setting goes through PrintLine. Lines that don't apply to the chosen model or search are left
 * out, so the table varies in length. The options are not const because taking a base name can
 * trim the stored file name.
 */
#include "sorrel/options/settings_report.hpp"

#include <array>
#include <string>

#include "common/format.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/options/model_choice.hpp"
#include "sorrel/search/branch_supports.hpp"

namespace sorrel {
namespace {

using common::Format;

constexpr const char* kDots =
    "                                 ..........................                                "
    "      \n";

// The label brings its own tabs, which line the values up; a label of another length may need
// another number of them.
void PrintLine(const char* label, const std::string& value) {
  Sorrel_Printf("\n                . %s %s", label, value.c_str());
}

std::string YesOrNo(bool flag) { return flag ? "yes" : "no"; }

// An estimated parameter hides its current value; a fixed one has six decimals, so 0 appears as
// 0.000000.
std::string EstimatedOr(bool estimated, double value) {
  return estimated ? "estimated" : Format("%f", value);
}

void PrintDataLines(Run_Options& options) {
  PrintLine("Sequence filename : \t\t\t\t", Basename(options.seq_file_name));
  PrintLine("Data type :             \t\t\t",
            options.model->alphabet == kAminoAcids ? "aa" : "dna");
  PrintLine("Sequence format : \t\t\t\t", options.interleaved ? "interleaved" : "sequential");
  PrintLine("Number of data sets : \t\t\t", Format("%d", options.n_data_sets));
}

void PrintSupportLines(const Run_Options& options) {
  const int bootstraps = options.model->n_boot;
  PrintLine("Nb of bootstrapped data sets : \t\t", Format("%d", bootstraps));
  // A bootstrap count above 0 selects the row for no test, whatever `alrt_kind` says: 100
  // replicates give "no" even with the default kSHSupport.
  PrintLine("Compute approximate likelihood ratio test : \t",
            kSupportTests[bootstraps > 0 ? kNoSupport : options.alrt_kind].inReport);
}

void PrintFrequencyLine(const Subst_Model& model) {
  // The flag depends on the alphabet: when set, it means counted frequencies for amino acids but
  // maximum likelihood for nucleotides, where counted ones are the unset case.
  const bool optimised = model.optim.opt_freqs;
  if (model.alphabet == kAminoAcids) {
    PrintLine("Amino acid equilibrium frequencies : \t\t", optimised ? "empirical" : "model");
  } else if (model.model_code > kF81) {
    PrintLine("Nucleotide equilibrium frequencies : \t\t", optimised ? "ML" : "empirical");
  }
}

void PrintModelLines(const Subst_Model& model) {
  const Optim_Settings& optim = model.optim;
  PrintLine("Model name : \t\t\t\t\t", model.model_name);
  if (HasKappa(model)) {
    PrintLine("Ts/tv ratio : \t\t\t\t", EstimatedOr(optim.opt_kappa, model.kappa));
  }
  PrintLine("Proportion of invariable sites :\t\t", EstimatedOr(optim.opt_pinvar, model.pinvar));
  PrintLine("Number of subst. rate categs : \t\t", Format("%d", model.n_rate_classes));
  PrintLine("Gamma distribution parameter : \t\t", EstimatedOr(optim.opt_alpha, model.alpha));
  if (model.n_rate_classes > 1) {
    PrintLine("'Middle' of each rate class  : \t\t", model.use_median ? "median" : "mean");
  }
  PrintFrequencyLine(model);
}

std::string StartingTree(Run_Options& options) {
  if (options.start_tree == kStartBioNJ) return "BioNJ";
  if (options.start_tree == kStartParsimony) return "parsimony";
  return "user tree (" + Basename(options.user_tree_file_name) + ")";
}

void PrintTreeLines(Run_Options& options) {
  // Indexed by Search_Kind, so the order must follow its values 0 to 2.
  constexpr std::array<const char*, 3> kSearches = {"NNIs", "SPRs", "Best of NNIs and SPRs"};
  const Optim_Settings& optim = options.model->optim;
  PrintLine("Optimise tree topology : \t\t\t", YesOrNo(optim.opt_topo));
  if (optim.opt_topo) {
    PrintLine("Tree topology search : \t\t\t", kSearches[optim.topo_search]);
    PrintLine("Starting tree : \t\t\t\t", StartingTree(options));
    PrintLine("Add random input tree : \t\t\t", YesOrNo(optim.rand_start));
    if (optim.rand_start) {
      PrintLine("Number of random starting trees : \t\t", Format("%d", optim.n_rand_starts));
    }
  } else if (!optim.rand_start) {
    // StartingTree is quoted whole, so a user tree reads `file "user tree (a.tree)"`. Nothing is
    // printed while `rand_start` is set, but Finish_Settings clears that flag for a fixed tree.
    PrintLine("Evaluted tree : \t\t\t\t", "file \"" + StartingTree(options) + "\"");
  }
}

}  // namespace

void Print_Settings(Run_Options& options) {
  const Optim_Settings& optim = options.model->optim;
  Sorrel_Printf("\n\n\n\n\n%s", kDots);
  Sorrel_Printf(
      " ooooooooooooooooooooooooooooo        CURRENT SETTINGS        "
      "ooooooooooooooooooooooooooooooooooo\n%s",
      kDots);
  PrintDataLines(options);
  PrintSupportLines(options);
  PrintModelLines(*options.model);
  PrintTreeLines(options);
  PrintLine("Optimise branch lengths : \t\t\t", YesOrNo(optim.opt_bl));
  PrintLine("Optimise substitution model parameters : \t", YesOrNo(EstimatesParameters(optim)));
  PrintLine("Run ID : \t\t\t\t\t", options.run_id ? options.run_id_string : "none");
  // The temporary string lives until the call returns, so its pointer stays valid.
  Sorrel_Printf("\n\n %s\n\n\n", std::string(96, 'o').c_str());
}

}  // namespace sorrel
