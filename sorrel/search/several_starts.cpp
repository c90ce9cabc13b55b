#include "sorrel/search/several_starts.hpp"

#include <vector>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/single_parameter.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {
namespace {

// Where lengths and parameters stand.
class Position {
 public:
  explicit Position(const Phylo_Tree& tree)
      : lengths_(BranchLengths(tree)), model_(*tree.model), lnL_(tree.c_lnL) {}

  const Subst_Model& Model() const { return model_; }
  double LnL() const { return lnL_; }
  void RestoreTo(Phylo_Tree& tree) const {
    Restore_Br_Len(lengths_, tree);
    Record_Model(model_, *tree.model);
    Lk(tree);
  }

 private:
  std::vector<double> lengths_;
  Subst_Model model_;
  double lnL_;
};

class SeveralStarts {
 public:
  SeveralStarts(Phylo_Tree& tree, const std::function<void()>& climb)
      : tree_(tree), model_(*tree.model), climb_(climb), settings_(model_.optim), start_(tree) {}

  void Run() {
    climb_();
    const bool gamma = settings_.opt_alpha && model_.n_rate_classes > 1;
    const bool invariable = settings_.opt_pinvar;
    // A search for the topology comes here often. It only looks for the two peaks that are usual
    // where both slow and invariable sites can explain the same.
    const bool thorough = !settings_.opt_topo;
    if (thorough) {
      TryFromSimplest();
      if (settings_.opt_kappa || settings_.opt_rates) TryFromEqualExchangeabilities();
      if (settings_.opt_freqs && model_.alphabet == kNucleotides) TryFromCountedFrequencies();
      if (model_.model_code == kGTR) TryFromTwoRatios();
    }
    if (gamma && (thorough || invariable)) TryFromEqualRates();
    if (invariable && (thorough || gamma)) TryWithoutInvariableSites();
  }

 private:
  // Goes on from the best fit of the model that `simplify` makes. `complete` makes the full model
  // of it again, with the same likelihood.
  template <class Simplify, class Complete>
  void TryFrom(const Simplify& simplify, const Complete& complete) {
    const Position best(tree_);
    simplify();
    climb_();
    complete();
    model_.optim = settings_;
    climb_();
    if (tree_.c_lnL < best.LnL()) best.RestoreTo(tree_);
  }
  template <class Simplify>
  void TryFrom(const Simplify& simplify) {
    TryFrom(simplify, [] {});
  }

  void TryFromSimplest() {
    TryFrom([this] {
      start_.RestoreTo(tree_);
      LeaveOutEstimates(tree_);
      Optim_Settings& optim = model_.optim;
      optim.opt_kappa = optim.opt_lambda = optim.opt_rates = false;
      optim.opt_alpha = optim.opt_pinvar = optim.opt_freqs = false;
    });
  }

  void TryFromEqualExchangeabilities() {
    TryFrom([this] {
      model_.optim.opt_kappa = model_.optim.opt_lambda = model_.optim.opt_rates = false;
      model_.kappa = model_.lambda = 1.0;
      model_.gtr_rates_unscaled.fill(1.0);
    });
  }

  void TryFromCountedFrequencies() {
    TryFrom([this] {
      model_.optim.opt_freqs = false;
      model_.freqs = start_.Model().freqs;
      model_.freqs_unscaled = start_.Model().freqs_unscaled;
    });
  }

  void TryFromTwoRatios() {
    const auto simplify = [this] {
      model_.model_code = kTN93;
      model_.optim.opt_rates = false;
      model_.optim.opt_kappa = model_.optim.opt_lambda = true;
    };
    TryFrom(simplify, [this] {
      const double pyrimidines = 2.0 * model_.kappa / (model_.lambda + 1.0);
      const double purines = model_.lambda * pyrimidines;
      model_.gtr_rates_unscaled = {1.0, purines, 1.0, 1.0, pyrimidines, 1.0};
      model_.kappa = model_.lambda = 1.0;
      model_.model_code = kGTR;
    });
  }

  void TryFromEqualRates() {
    TryFrom([this] {
      model_.optim.opt_alpha = false;
      model_.alpha = kMaxShape;
    });
  }

  void TryWithoutInvariableSites() {
    TryFrom([this] {
      model_.optim.opt_pinvar = false;
      PinvarSetter{tree_}(kMinPinvar);
    });
  }

  Phylo_Tree& tree_;
  Subst_Model& model_;
  const std::function<void()>& climb_;
  const Optim_Settings settings_;
  const Position start_;
};

}  // namespace

void LeaveOutEstimates(Phylo_Tree& tree) {
  Subst_Model& model = *tree.model;
  const Optim_Settings& optim = model.optim;
  if (optim.opt_kappa) model.kappa = 1.0;
  if (optim.opt_lambda) model.lambda = 1.0;
  if (optim.opt_rates) model.gtr_rates_unscaled.fill(1.0);
  if (optim.opt_alpha) model.alpha = kMaxShape;
  if (!optim.opt_pinvar) return;
  Br_Len_Involving_Invar(tree);
  model.pinvar = kMinPinvar;
  Br_Len_Not_Involving_Invar(tree);
}

void ClimbFromSeveralStarts(Phylo_Tree& tree, const std::function<void()>& climb) {
  SeveralStarts(tree, climb).Run();
}

}  // namespace sorrel
