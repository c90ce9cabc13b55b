/*
 * Looks for chain states that can't be: priors that are no number at the start and, later, data or
 * parameters whose probability is still 0. CheckStart takes the parameters one at a time and asks
 * all processes about each. CheckStates has the cold chains of this process leave marks in a
 * Findings, which adds up the marks of all processes before it reports. These sums need every
 * process, so all must come through them in the same order.
 */
#include "kestrel/mcmc/impossible_states.hpp"

#include <algorithm>
#include <limits>
#include <span>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

constexpr KesFlt kInfinite = std::numeric_limits<KesFlt>::infinity();

// What cold chains, on whatever process, find impossible: a row of divisions or parameters for each
// run.
class Findings {
 public:
  explicit Findings(std::size_t columns)
      : columns_(columns), isImpossible_(chainParams.numRuns * columns) {}

  void Add(int chainId, std::size_t column) {
    // Chain ids go through one run after the other. With 2 chains a run and 3 columns, chain 2 is
    // the cold chain of run 1, and its column 2 lands at 2 / 2 * 3 + 2 = 5. The division has to
    // come first, as it drops the place within the run.
    isImpossible_[chainId / chainParams.numChains * columns_ + column] = 1;
  }
  // Calls tell(column, run), both from 0. ERROR when there is something to tell.
  template <class Tell>
  Status Report(Tell tell) {
    SumToAll(isImpossible_);
    Status status = NO_ERROR;
    for (std::size_t i = 0; i < isImpossible_.size(); ++i) {
      if (isImpossible_[i] == 0) continue;
      tell(i % columns_, static_cast<int>(i / columns_));
      status = ERROR;
    }
    return status;
  }

 private:
  std::size_t columns_;
  std::vector<int> isImpossible_;
};

template <class Visit>
void VisitColdChains(Visit visit) {
  for (int slot = 0; slot < chainStates.numLocalChains; ++slot) {
    const int id = chainStates.chainId[slot];
    if (id % chainParams.numChains == 0) visit(slot, id);
  }
}

Status CheckLikelihoods(const ActiveRun& run) {
  // Without the data, any state is possible.
  if (!chainParams.runWithData || run.powerSS == 0.0) return NO_ERROR;
  Findings findings(characters.numCurrentDivisions);
  VisitColdChains([&findings](int slot, int id) {
    for (const auto& engine : divisionEngines) {
      if (engine->LastLnL(slot) != kNoLikelihood) continue;
      for (const int division : engine->Divisions()) findings.Add(id, division);
    }
  });
  return findings.Report([](std::size_t division, int place) {
    PrintMessage("The data of division %zu still have probability 0 in run %d\n", division + 1,
                 place + 1);
  });
}

Status CheckPriors(const ActiveRun& run) {
  Findings findings(params.size());
  VisitColdChains([&](int slot, int id) {
    const std::span<const KesFlt> terms = run.chains[slot].Prior().Terms();
    for (std::size_t i = 0; i < terms.size(); ++i) {
      if (terms[i] == kLnZero || terms[i] == -kInfinite) findings.Add(id, i);
    }
  });
  return findings.Report([](std::size_t param, int place) {
    PrintMessage("Parameter '%s' still has prior probability 0 in run %d\n",
                 params[param].name.c_str(), place + 1);
  });
}

Status Advise(bool isImpossible) {
  if (!isImpossible) return NO_ERROR;
  return Refuse("Change what the model fixes there, or the starting values\n");
}

}  // namespace

Status CheckStart(const ActiveRun& run) {
  bool isUndefined = NO;
  for (const Param& param : params) {
    const bool isKnown = std::ranges::none_of(run.chains, [&param](const RunningChain& chain) {
      // Written as a negation so that NaN counts too, since every comparison with it is false.
      // Minus infinity passes here: that is a prior probability of 0, which CheckPriors looks for
      // later.
      return !(chain.Prior().Terms()[param.index] < kInfinite);
    });
    if (!AnyFailed(!isKnown)) continue;
    isUndefined = YES;
    PrintMessage("The prior probability of parameter '%s' (%s) isn't defined at the start\n",
                 param.name.c_str(), param.paramTypeName);
  }
  return Advise(isUndefined);
}

Status CheckStates(const ActiveRun& run) {
  // Both checks run before their results are joined. Stopping after the first would keep back the
  // messages about the priors.
  const Status likelihoods = CheckLikelihoods(run);
  const Status priors = CheckPriors(run);
  return Advise(likelihoods != NO_ERROR || priors != NO_ERROR);
}

}  // namespace kestrel
