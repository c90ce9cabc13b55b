/*
 * Fits the free parameters of the model, alone or in turn with the lengths. RunRounds repeats both
 * until a round gains less than min_diff_lk_global, and serves the search for a topology, where
 * Round_Optimize hands it to ClimbFromSeveralStarts. With a fixed topology Round_Optimize leaves
 * the fit to FitFromContainedModels and afterwards prints the results. FreeParameters makes one
 * pass over the parameters, in a fixed order, each starting from where the ones before it left the
 * model.
 */
#include "sorrel/search/parameter_optimisation.hpp"

#include <algorithm>

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/alpha_pinvar.hpp"
#include "sorrel/search/edge_lengths.hpp"
#include "sorrel/search/joint_fit.hpp"
#include "sorrel/search/nested_fits.hpp"
#include "sorrel/search/several_starts.hpp"
#include "sorrel/search/single_parameter.hpp"
#include "sorrel/trees/progress.hpp"

namespace sorrel {
namespace {

// Which parameters are free is read from the settings of the model. The reports stand apart from
// the fits so that ReportAll can print values that were fitted elsewhere.
class FreeParameters {
 public:
  FreeParameters(Phylo_Tree& tree, bool verbose)
      : tree_(tree), model_(*tree.model), optim_(tree.model->optim), verbose_(verbose) {}

  void OptimiseAll() {
    if (HasSeveralRates()) FitRates(tree_);
    ReportRates();
    if (optim_.opt_kappa) Optimise(model_.kappa, 0.1, 100.0);
    if (optim_.opt_lambda) Optimise(model_.lambda, 0.001, 100.0);
    ReportRatios();
    OptimiseRatesAmongSites();
    ReportRatesAmongSites();
    if (EstimatesFrequencies()) {
      for (double& weight : model_.freqs_unscaled) Optimise(weight, 1e-3, 1e5);
    }
    ReportFrequencies();
  }

  void ReportAll() {
    ReportRates();
    ReportRatios();
    ReportRatesAmongSites();
    ReportFrequencies();
  }

 private:
  bool HasSeveralRates() const { return optim_.opt_rates && model_.n_diff_rates > 1; }
  bool EstimatesFrequencies() const { return optim_.opt_freqs && model_.alphabet == kNucleotides; }

  void Optimise(double& parameter, double lower, double upper) {
    Optimize_Single_Param_Generic(tree_, parameter, lower, upper, optim_.min_diff_lk_global);
  }

  // Both alpha and pinvar account for slow sites, so they are fitted jointly where both are free.
  // With a single rate class alpha has no effect and is left alone. A lone alpha of 0.5 is
  // searched between 0.25 and 1; later passes can move it on from there.
  void OptimiseRatesAmongSites() {
    const bool hasClasses = model_.n_rate_classes > 1;
    if (optim_.opt_pinvar && optim_.opt_alpha && hasClasses) {
      Optimiz_Alpha_And_Pinv(tree_);
    } else if (optim_.opt_pinvar) {
      OptimisePinvar(tree_);
    } else if (optim_.opt_alpha && hasClasses) {
      // Far away there may be another peak, which is none once the lengths have followed.
      Optimise(model_.alpha, std::max(model_.alpha / 2.0, 0.01),
               std::min(model_.alpha * 2.0, kMaxShape));
    }
  }

  void ReportRates() {
    if (HasSeveralRates()) Report("[GTR parameters     ]");
  }
  void ReportRatios() {
    if (optim_.opt_kappa) Report("[Ts/ts ratio        ]", model_.kappa);
    if (optim_.opt_lambda) Report("[Lambda             ]", model_.lambda);
  }
  void ReportRatesAmongSites() {
    if (optim_.opt_alpha) Report("[Alpha              ]", model_.alpha);
    if (optim_.opt_pinvar) Report("[P-inv              ]", model_.pinvar);
  }
  void ReportFrequencies() {
    if (EstimatesFrequencies()) Report("[Nucleotide freqs.  ]");
  }

  void Report(const char* label) {
    if (verbose_) Print_Lk(tree_, label);
  }
  void Report(const char* label, double value) {
    if (!verbose_) return;
    Print_Lk(tree_, label);
    Sorrel_Printf("[%10f]", value);
  }

  Phylo_Tree& tree_;
  Subst_Model& model_;
  const Optim_Settings& optim_;
  bool verbose_;
};

// Alternates lengths and parameters until the log-likelihood settles.
void RunRounds(Phylo_Tree& tree, int n_round_max) {
  const Optim_Settings& optim = tree.model->optim;
  const bool verbose = optim.print && !tree.options->quiet;
  double before = kUnsetLnL;
  for (int round = 0; round < n_round_max; ++round) {
    if (optim.opt_bl) OptimiseAllLengths(tree, round % 2 == 0 ? 0 : tree.n_taxa - 1);
    Lk(tree);
    if (verbose) Print_Lk(tree, "[Branch lengths     ]");
    Optimiz_All_Free_Param(tree, verbose);
    Lk(tree);
    if (tree.c_lnL < before - optim.min_diff_lk_global) {
      Exit("\n. Optimisation failed ! (Round_Optimize)\n");
    }
    // Parameters fitted one at a time can stall where two must move together, so a small gain
    // first leads to FitTogether. With a threshold of 0.1, going from -500 to -499.95 calls it,
    // and reaching -499.8 then starts another round.
    if (tree.c_lnL - before < optim.min_diff_lk_global) {
      FitTogether(tree);
      if (tree.c_lnL - before < optim.min_diff_lk_global) break;
    }
    before = tree.c_lnL;
  }
}

}  // namespace

void Optimiz_All_Free_Param(Phylo_Tree& tree, bool verbose) {
  FreeParameters(tree, verbose).OptimiseAll();
}

void Round_Optimize(Phylo_Tree& tree, int n_round_max, const std::vector<double>& given) {
  const Optim_Settings& optim = tree.model->optim;
  // `given` is used with a fixed topology, n_round_max during a search for one.
  if (optim.opt_topo) {
    ClimbFromSeveralStarts(tree, [&] { RunRounds(tree, n_round_max); });
    return;
  }
  FitFromContainedModels(tree, given);
  FreeParameters(tree, optim.print && !tree.options->quiet).ReportAll();
}

}  // namespace sorrel
