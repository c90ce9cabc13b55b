#include "kestrel/mcmc/heat_swaps.hpp"

#include <algorithm>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {

KesFlt Temperature(int chainId) {
  const int position = chainId % chainParams.numChains;
  if (chainParams.userDefinedTemps) return chainParams.userTemps[position];
  return 1.0 / (1.0 + position * chainParams.chainTemp);
}

Status CheckTemperature() {
  if (!chainParams.userDefinedTemps) return NO_ERROR;
  const std::vector<KesFlt>& temps = chainParams.userTemps;
  if (!AreDoublesEqual(temps[0], 1.0, 1e-30)) {
    return Refuse("The first user-defined temperature must be 1.0.\n");
  }
  const int count = static_cast<int>(temps.size());
  if (count < chainParams.numChains) {
    return Refuse("There are %d chains but only %d user-defined temperatures.\n",
                  chainParams.numChains, count);
  }
  if (std::ranges::any_of(temps, [](KesFlt temp) { return temp <= 0.0; })) {
    return Refuse("User-defined temperatures must be greater than 0.\n");
  }
  return NO_ERROR;
}

}  // namespace kestrel
