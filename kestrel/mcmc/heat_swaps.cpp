#include "kestrel/mcmc/heat_swaps.hpp"

#include "kestrel/records/run_settings.hpp"

namespace kestrel {

KesFlt Temperature(int chainId) {
  const int position = chainId % chainParams.numChains;
  if (chainParams.userDefinedTemps) return chainParams.userTemps[position];
  return 1.0 / (1.0 + position * chainParams.chainTemp);
}

}  // namespace kestrel
