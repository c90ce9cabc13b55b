/*
 * Builds the kernel tables for data whose number of states is known only at run time. Each lambda
 * of kAnyStates reads model.states, lets KernelsFor choose the compiled set for the padded number
 * and forwards its arguments unchanged. Nothing is remembered between calls, so calls that share
 * vectors or a table must come with the same number of states to reach the same set.
 */
#include "tarpan/kernels/derivatives.hpp"
#include "tarpan/kernels/evaluate.hpp"
#include "tarpan/kernels/kernel_tables.hpp"
#include "tarpan/kernels/update.hpp"

namespace tarpan {
namespace {

// Such data are small: they do without kernels for each processor, which take long to compile.
template <int Padded, class UpdateRates, class Rates>
constexpr KernelSet kMultiState = {
    Update<MultiState<Padded>, UpdateRates>, Evaluate<MultiState<Padded>, Rates>,
    SumTable<MultiState<Padded>, Rates>, Derivatives<MultiState<Padded>, Rates>};

template <class UpdateRates, class Rates>
const KernelSet& KernelsFor(int states) {
  // The switch turns a run-time number into a template argument, which has to be a constant.
  switch (PaddedStates(states)) {
    case 2:
      return kMultiState<2, UpdateRates, Rates>;
    case 4:
      return kMultiState<4, UpdateRates, Rates>;
    case 8:
      return kMultiState<8, UpdateRates, Rates>;
    case 16:
      return kMultiState<16, UpdateRates, Rates>;
    case 20:
      return kMultiState<20, UpdateRates, Rates>;
    // Whatever PaddedStates returns beyond the cases above ends here, so a new padded size needs
    // its own case.
    default:
      return kMultiState<32, UpdateRates, Rates>;
  }
}

template <class UpdateRates, class Rates>
constexpr KernelSet kAnyStates = {
    [](const ModelArrays& model, const Sites& sites, const UpdateTask& task, Workspace& workspace) {
      return KernelsFor<UpdateRates, Rates>(model.states).update(model, sites, task, workspace);
    },
    [](const ModelArrays& model, const Sites& sites, const EvaluateTask& task,
       Workspace& workspace) {
      return KernelsFor<UpdateRates, Rates>(model.states).evaluate(model, sites, task, workspace);
    },
    [](const ModelArrays& model, const Sites& sites, const SumTableTask& task,
       Workspace& workspace) {
      KernelsFor<UpdateRates, Rates>(model.states).sumTable(model, sites, task, workspace);
    },
    [](const ModelArrays& model, const Sites& sites, const double* table, double branch,
       Workspace& workspace) {
      return KernelsFor<UpdateRates, Rates>(model.states)
          .derivatives(model, sites, table, branch, workspace);
    }};

}  // namespace

// The last entry updates with GammaRates and uses InvariantRates for the rest, which is why the
// templates take two rate types.
const RateModelKernels multiStateKernels = {kAnyStates<CatRates, CatRates>,
                                            kAnyStates<GammaRates, GammaRates>,
                                            kAnyStates<GammaRates, InvariantRates>};

}  // namespace tarpan
