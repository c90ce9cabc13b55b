/*
 * Moves a model between its plain states and those of its covarion extension, and resets its
 * parameters. Both switches set the flag, resize through one helper and then fill in the
 * frequencies, and they need the extension to be present.
 */
#include "sorrel/toolbox/models/model_switches.hpp"

#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

// The state count and the dimension of the decomposition must stay equal, so they are set
// together.
void SetStates(int states, Subst_Model& model) {
  model.n_states = model.eigen.dim = states;
  model.freqs.resize(states);
  model.decomposed.clear();  // the old matrix no longer holds
}

}  // namespace

void Switch_From_Mod_To_M4mod(Subst_Model& model) {
  const Covarion_Ext& covarion = *model.m4mod;
  model.covarion_on = true;
  SetStates(covarion.n_hidden_classes * covarion.n_obs_states, model);
  for (int state = 0; state < model.n_states; ++state) {
    // States run through the observable ones within a hidden class: with 4 observable states,
    // state 5 is observable state 1 in class 1.
    model.freqs[state] = covarion.obs_state_freqs[state % covarion.n_obs_states] *
                         covarion.hidden_class_freqs[state / covarion.n_obs_states];
  }
}

void Switch_From_M4mod_To_Mod(Subst_Model& model) {
  model.covarion_on = false;
  SetStates(model.m4mod->n_obs_states, model);
  model.freqs = model.m4mod->obs_state_freqs;
}

void Reset_Model_Parameters(Subst_Model& model) {
  Sorrel_Printf("\n. Resetting model parameters... \n");
  model.kappa = 4.0;
  model.pinvar = 0.0;
  model.alpha = 1.0;
  model.lambda = 1.0;
  model.gtr_rates.fill(1.0);
  model.gtr_rates_unscaled.fill(1.0);
}

}  // namespace sorrel
