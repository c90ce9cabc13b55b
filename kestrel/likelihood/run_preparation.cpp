/*
 * Takes the divisions through the steps that must precede a run's likelihoods, stopping with ERROR
 * at the first step that reports a failure, and releases the engines and parsimony sets again.
 */
#include "kestrel/likelihood/run_preparation.hpp"

#include "kestrel/base/printing.hpp"
#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/likelihood/kernel_choice.hpp"
#include "kestrel/likelihood/parsimony.hpp"
#include "kestrel/likelihood/site_weights.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {

Status SetUpLikelihoods() {
  if (SetLikeFunctions() != NO_ERROR) return ERROR;
  if (FillNumSitesOfPat() != NO_ERROR) return ERROR;
  if (analysis.chainHasAdgamma) {
    PrintMessage("Initializing autocorrelated discrete gamma model\n");
  }
  InitParsSets();
  ForgetWarnings();
  return InitChainCondLikes();
}

void FreeLikelihoods() {
  divisionEngines.clear();
  FreeParsSets();
}

}  // namespace kestrel
