/*
 * Creates the settings of a run together with their model, sizes the model's arrays and copies
 * models. Make_Model_Complete reads the numbers of states and classes, so these must be set before
 * it.
 */
#include "sorrel/records/settings.hpp"

namespace sorrel {

std::unique_ptr<Run_Options> Make_Input() {
  auto options = std::make_unique<Run_Options>();
  options->model = std::make_unique<Subst_Model>();
  return options;
}

void Make_Model_Complete(Subst_Model& model) {
  const std::size_t states = model.n_states;
  const std::size_t classes = model.n_rate_classes;
  model.freqs.assign(states, 0.0);
  model.freqs_unscaled.assign(states, 0.0);
  model.gamma_probs.assign(classes, 0.0);
  model.gamma_rates.assign(classes, 0.0);
  model.pair_pmat.assign(states * states * classes, 0.0);
  model.qmat.assign(states * states, 0.0);
  model.eigen = {model.n_states, std::vector<double>(states), std::vector<double>(states),
                 std::vector<double>(states * states), std::vector<double>(states * states)};
  // The decomposition and the rate classes were just zeroed, so the parameters noted for them no
  // longer describe their content.
  model.decomposed.clear();
  model.classified.clear();
  model.br_rate_values.assign(model.n_br_rate_classes, 0.0);
  model.br_rate_probs.assign(model.n_br_rate_classes, 0.0);
}

std::unique_ptr<Subst_Model> Copy_Model(const Subst_Model& model) {
  return std::make_unique<Subst_Model>(model);
}

void Record_Model(const Subst_Model& from, Subst_Model& to) {
  // Saved first because the assignment below replaces the whole record, these two fields included.
  const Optim_Settings optim = to.optim;
  const std::string name = to.model_name;
  to = from;
  to.optim = optim;
  to.model_name = name;
}

}  // namespace sorrel
