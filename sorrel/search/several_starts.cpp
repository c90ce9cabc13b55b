/*
 * Climbs from the current point, then, if alpha and pinvar are both free, from a start with alpha
 * at its maximum and one with pinvar at its minimum. A restart that ends lower is undone.
 */
#include "sorrel/search/several_starts.hpp"

#include <vector>

#include "sorrel/likelihood/tree_likelihood.hpp"
#include "sorrel/search/single_parameter.hpp"
#include "sorrel/trees/rearrangements.hpp"

namespace sorrel {

void ClimbFromSeveralStarts(Phylo_Tree& tree, const std::function<void()>& climb) {
  Subst_Model& model = *tree.model;
  const Optim_Settings settings = model.optim;
  climb();
  if (!settings.opt_alpha || model.n_rate_classes == 1 || !settings.opt_pinvar) return;
  const auto tryWithout = [&](const auto& simplify) {
    const std::vector<double> lengths = BranchLengths(tree);
    const Subst_Model best = model;
    const double lnL = tree.c_lnL;
    simplify();
    climb();
    // The first climb holds the simplified parameter fixed; this one frees it again.
    model.optim = settings;
    climb();
    if (tree.c_lnL >= lnL) return;
    Restore_Br_Len(lengths, tree);
    Record_Model(best, model);
    // Brings c_lnL back in line with the restored lengths and model.
    Lk(tree);
  };
  tryWithout([&] {
    model.optim.opt_alpha = false;
    model.alpha = kMaxShape;
  });
  tryWithout([&] {
    model.optim.opt_pinvar = false;
    PinvarSetter{tree}(kMinPinvar);
  });
}

}  // namespace sorrel
