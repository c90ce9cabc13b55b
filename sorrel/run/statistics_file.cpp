/*
 * Formats two kinds of report: a full block for each finished start, and a table with an entry for
 * each bootstrap replicate. The helpers return pieces of text, empty where a piece doesn't apply
 * to the model, and the two public functions join them and write the result in one call. In the
 * table, the header and the entries choose their gamma, ratio and matrix columns by the same
 * properties of the model, so a column has to be changed in both places.
 */
#include "sorrel/run/statistics_file.hpp"

#include <string>

#include "common/format.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/models/model_setup.hpp"
#include "sorrel/search/branch_supports.hpp"
#include "sorrel/trees/progress.hpp"

namespace sorrel {
namespace {

using common::Format;

// The letters stand ten characters apart, which is the width of a value printed with two spaces
// after it.
constexpr const char* kMatrixColumns = "[A---------C---------G---------T------]";

// TN93 has a ratio for each kind of transition.
double RatioOfPurines(const Subst_Model& model) {
  // kappa is the mean of the two ratios and lambda is the purine ratio divided by the other. With
  // kappa 4 and lambda 3 this gives 2 * 4 * 3 / 4 = 6, and RatioOfPyrimidines gives 2 * 4 / 4 = 2.
  // With lambda 1 both are kappa.
  return 2.0 * model.kappa * model.lambda / (model.lambda + 1.0);
}
double RatioOfPyrimidines(const Subst_Model& model) {
  return 2.0 * model.kappa / (model.lambda + 1.0);
}

std::string InitialTree(const Run_Options& options, bool randomStart) {
  // Comes before the test for a random start, so the user's file is named even then; the random
  // start has a line of its own in SettingLines.
  if (options.start_tree == kStartUserTree)
    return "user tree (" + options.user_tree_file_name + ")";
  if (randomStart) return "random tree";
  return options.start_tree == kStartParsimony ? "parsimony" : "BioNJ";
}

// dataSet is counted from 1 already, while start and userTree are counted from 0 and get their 1
// here.
std::string SettingLines(const Run_Options& options, int dataSet, int start, int userTree) {
  const Optim_Settings& optim = options.model->optim;
  std::string name = options.seq_file_name;
  std::string text = Format("\n\n. Sequence filename: \t\t\t%s", Basename(name).c_str());
  text += Format("\n\n. Data set: \t\t\t\t#%d", dataSet);
  if (optim.rand_start) {
    text += Format("\n\n. Random init tree: \t\t\t#%d", start + 1);
  } else if (options.n_trees > 1) {
    text += Format("\n\n. Starting tree number: \t\t\t#%d", userTree + 1);
  }
  if (!optim.opt_topo) {
    text += "\n\n. Tree topology: \t\t\tfixed";
  } else {
    text += Format("\n\n. Tree topology search : \t\t%s", optim.topo_search == kSearchNNI ? "NNIs"
                                                          : optim.topo_search == kSearchSPR
                                                              ? "SPRs"
                                                              : "Best of NNIs and SPRs");
  }
  return text +
         Format("\n\n. Initial tree: \t\t\t%s", InitialTree(options, optim.rand_start).c_str());
}

// Prints what the tree holds and computes nothing, so the likelihoods, the parsimony score and the
// tree size must be up to date before the call.
std::string ResultLines(const Phylo_Tree& tree) {
  const Subst_Model& model = *tree.model;
  std::string text = Format("\n\n. Model of %s substitution: \t%s",
                            model.alphabet == kNucleotides ? "nucleotides" : "amino acids",
                            model.model_name.c_str());
  text += Format("\n\n. Number of taxa: \t\t\t%d", tree.n_taxa);
  text += Format("\n\n. Log-likelihood: \t\t\t%.5f", tree.c_lnL);
  text += Format("\n\n. Unconstrained likelihood: \t\t%.5f", tree.unconstrained_lnL);
  text += Format("\n\n. Parsimony: \t\t\t\t%d", tree.c_pars);
  text += Format("\n\n. Tree size: \t\t\t\t%.5f", tree.tree_size);
  text += Format("\n\n. Discrete gamma model: \t\t%s", model.n_rate_classes > 1 ? "Yes" : "No");
  if (model.n_rate_classes > 1) {
    text += Format("\n  - Number of categories: \t\t%d", model.n_rate_classes);
    text += Format("\n  - Gamma shape parameter: \t\t%.3f", model.alpha);
  }
  if (model.invar) text += Format("\n\n. Proportion of invariant: \t\t%.3f", model.pinvar);
  return text;
}

std::string RatioLines(const Subst_Model& model) {
  switch (model.model_code) {
    case kK80:
    case kHKY85:
    case kF84:
      return Format("\n\n. Transition/transversion ratio: \t%.3f", model.kappa);
    case kTN93:
      return Format("\n\n. Transition/transversion ratio for purines: \t\t\t%.3f",
                    RatioOfPurines(model)) +
             Format("\n\n. Transition/transversion ratio for pyrimidines: \t\t\t%.3f",
                    RatioOfPyrimidines(model));
    default:
      return "";
  }
}

std::string FrequencyLines(const Subst_Model& model) {
  if (model.alphabet != kNucleotides) return "";
  std::string text = "\n\n. Nucleotides frequencies:\n";
  for (int state = 0; state < 4; ++state) {
    text += Format("\n  - f(%c)=%8.5f", "ACGT"[state], model.freqs[state]);
  }
  return text;
}

// The model isn't const because the scaled rates and the matrix are worked out again from the
// unscaled rates and the frequencies, so that the printed figures belong together.
std::string RateMatrixLines(Subst_Model& model) {
  if (!HasFreeRates(model)) return "";
  Update_Qmat_GTR(model.gtr_rates, model.gtr_rates_unscaled, model.rate_map, model.freqs,
                  model.qmat);
  std::string text = "\n\n. GTR relative rate parameters : \n\n";
  int rate = 0;
  for (int i = 0; i < 4; ++i) {
    for (int j = i + 1; j < 4; ++j) {
      // The rates are stored in the order of these loops: AC, AG, AT, CG, CT, GT. So CT is number
      // 4.
      text += Format("  %c <-> %c   %8.5f\n", "ACGT"[i], "ACGT"[j], model.gtr_rates[rate++]);
    }
  }
  text += Format("\n\n. Instantaneous rate matrix : \n\n  %s\n", kMatrixColumns);
  for (int i = 0; i < 4; ++i) {
    text += "  ";
    for (int j = 0; j < 4; ++j) text += Format("%8.5f  ", model.qmat[i * 4 + j]);
    text += "\n";
  }
  return text + "\n";
}

std::string ClosingLines(Support_Test_Kind kind, int seconds) {
  std::string text = kSupportTests[kind].inStatistics;
  // For example, 3725 seconds give 1h2m5s: 3725 / 3600 is 1, 62 % 60 is 2 and 3725 % 60 is 5.
  text += Format("\n\n. Time used %dh%dm%ds\n", seconds / 3600, seconds / 60 % 60, seconds % 60);
  text += Format("\n\n. %d seconds\n", seconds);
  const std::string rule = " " + std::string(96, 'o') + "\n";
  return text + "\n" + rule +
         " Suggested citation:\n"
         " The makers of the Quillon workbench.\n"
         " \"Sorrel v3.0: maximum-likelihood phylogenies of DNA and protein sequences.\"\n"
         " Part of the Quillon workbench.\n" +
         rule;
}

std::string ReplicateHeader(const Run_Options& options, const Subst_Model& model) {
  const bool gamma = model.n_rate_classes > 1;
  std::string name = options.seq_file_name;
  std::string text = Format(". Sequence file : [%s]\n\n", Basename(name).c_str());
  text += Format(". Model of %s substitution : %s\n\n",
                 model.alphabet == kNucleotides ? "nucleotides" : "amino acids",
                 model.model_name.c_str());
  text += Format(". Initial tree : [%s]\n\n\n", InitialTree(options, false).c_str());

  text += ". Data\tNb of \tLikelihood\tDiscrete   \t";
  if (gamma) text += "Number of \tGamma shape\t";
  text += "Proportion of\t";
  // Relies on the order of the model codes: those up to kTN93 have a ratio column, later ones have
  // none.
  if (model.model_code <= kTN93) text += "Transition/ \t";
  text += "Nucleotides frequencies               \t";
  if (HasFreeRates(model)) text += "Instantaneous rate matrix              \t";

  text += "\n  set\ttaxa\tloglk     \tgamma model\t";
  if (gamma) text += "categories\tparameter  \t";
  text += "invariant    \t";
  if (model.model_code <= kTN93) text += "transversion\t";
  text += "f(A)      f(C)      f(G)      f(T)    \t";
  if (HasFreeRates(model)) text += Format("%s\t", kMatrixColumns);
  text += "\n";

  // A third line names the two ratios that share the column. The empty fields before them have to
  // match the columns above, the two for gamma included.
  if (model.model_code == kTN93) {
    text += Format("%4s\t%6s\t%10s\t%11s\t", "", "", "", "");
    if (gamma) text += Format("%9s\t%9s\t", "", "");
    text += Format("%13s\tpurines pyrimid.\t\n", "");
  }
  return text + "\n";
}

std::string ReplicateMatrix(const Subst_Model& model) {
  // The first matrix row ends the line of the replicate, and the other three need lines of their
  // own. The tabs skip the columns before the matrix; 38 is the width of four frequencies, 4 * 8 +
  // 3 * 2. There is no field for a ratio, so a model with free rates must come after kTN93.
  std::string continuation = Format("\n%6s\t%5s\t%10s\t%11s\t", "", "", "", "");
  if (model.n_rate_classes > 1) continuation += Format("%10s\t%11s\t", "", "");
  continuation += Format("%13s\t%38s\t", "", "");
  std::string text;
  for (int i = 0; i < 4; ++i) {
    if (i > 0) text += continuation;
    for (int j = 0; j < 4; ++j) text += Format("%8.5f  ", model.qmat[i * 4 + j]);
  }
  return text;
}

}  // namespace

void Print_Fp_Out(std::FILE* stream, std::time_t t_beg, std::time_t t_end, Phylo_Tree& tree,
                  int data_set, int start, int user_tree) {
  const Run_Options& options = *tree.options;
  // The starts of a run write to the same stream, and the banner belongs above the first of them.
  if (start == 0) Print_Banner_Small(stream);
  // Has to run before ResultLines, which prints the unconstrained likelihood from the tree.
  Unconstraint_Lk(tree);
  // C++ doesn't fix the order in which the operands of + are evaluated, so no piece may depend on
  // what another one changes.
  const std::string text = SettingLines(options, data_set, start, user_tree) + ResultLines(tree) +
                           RatioLines(*tree.model) + FrequencyLines(*tree.model) +
                           RateMatrixLines(*tree.model) +
                           ClosingLines(options.alrt_kind, static_cast<int>(t_end - t_beg));
  // The text goes in as an argument, since a percent sign in a file name would be read as a
  // conversion if it were the format.
  Sorrel_Fprintf(stream, "%s", text.c_str());
}

void Print_Fp_Out_Lines(std::FILE* stream, const Phylo_Tree& tree, int replicate) {
  const Subst_Model& model = *tree.model;
  // Replicates are counted from 1, and the first one brings the header with it.
  std::string text = replicate == 1 ? ReplicateHeader(*tree.options, model) : "";
  text += Format("  #%d\t%d   \t%.5f\t%s        \t", replicate, tree.n_taxa, tree.c_lnL,
                 model.n_rate_classes > 1 ? "Yes" : "No ");
  if (model.n_rate_classes > 1) {
    text += Format("%d        \t%.3f    \t", model.n_rate_classes, model.alpha);
  }
  text += Format("%.3f    \t", model.pinvar);
  // Codes below kTN93 fill the ratio column with one value and kTN93 with two; later codes write
  // no field, just as the header has no column for them.
  if (model.model_code < kTN93) {
    text += Format("%.3f     \t", model.kappa);
  } else if (model.model_code == kTN93) {
    text += Format("%.3f   %.3f\t", RatioOfPurines(model), RatioOfPyrimidines(model));
  }
  if (model.alphabet == kNucleotides) {
    text += Format("%8.5f  %8.5f  %8.5f  %8.5f\t", model.freqs[0], model.freqs[1], model.freqs[2],
                   model.freqs[3]);
  }
  if (HasFreeRates(model)) text += ReplicateMatrix(model);
  Sorrel_Fprintf(stream, "%s\n\n", text.c_str());
}

}  // namespace sorrel
