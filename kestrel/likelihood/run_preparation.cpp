#include "kestrel/likelihood/run_preparation.hpp"

#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/likelihood/kernel_choice.hpp"
#include "kestrel/likelihood/parsimony.hpp"
#include "kestrel/likelihood/site_weights.hpp"

namespace kestrel {

Status SetUpLikelihoods() {
  if (SetLikeFunctions() != NO_ERROR) return ERROR;
  if (FillNumSitesOfPat() != NO_ERROR) return ERROR;
  InitParsSets();
  return InitChainCondLikes();
}

void FreeLikelihoods() {
  divisionEngines.clear();
  FreeParsSets();
}

}  // namespace kestrel
