#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/chain_state.hpp"

namespace kestrel {

// In place of a value that can't be had: a proposal that leads there is rejected.
inline constexpr KesFlt kNoLikelihood = -1.7976931348623157e308;

// Says why the division has no likelihood, once in a run: a chain comes to impossible states again
// and again. Gives kNoLikelihood.
[[gnu::format(printf, 2, 3)]] KesFlt HasNoLikelihood(int division, const char* format, ...);
void ForgetWarnings();  // when a run starts

// Values for each character or site that a sample can hold beside the parameters.
enum class SiteReport { kSiteRates, kPosSel, kSiteOmegas, kAncStates };

// Computes the likelihood of one division for a run, or of several whose sites depend on each
// other. The program's own kernels, the BEAGLE library, parsimony and autocorrelated gamma rates
// are engines. Slots are those of this process.
class DivisionEngine {
 public:
  explicit DivisionEngine(std::vector<int> divisions);
  virtual ~DivisionEngine() = default;
  DivisionEngine(const DivisionEngine&) = delete;
  DivisionEngine& operator=(const DivisionEngine&) = delete;

  const std::vector<int>& Divisions() const { return divisions_; }

  // ln likelihood of the current state in a slot: the last value, unless a division is touched or
  // the site weights are those of another position in the run.
  KesFlt LogLike(const ChainState& state, int weightRow);
  void EndTry(bool isAccepted);
  KesFlt LastLnL(int slot) const { return last_[slot].lnL; }  // of the last state, between tries

  // For LogLike and EndTry, which call them at the right times.
  // ln likelihood of the current state in a slot. Computes only what the flags of the divisions and
  // of the tree's nodes ask for: everything for a division that is allTouched, else nodes with
  // updateCl and branches with updateTi. kNoLikelihood when there is no value.
  virtual KesFlt Evaluate(const ChainState& state, int weightRow) = 0;
  // The state of the last evaluation under other site weights. Changes nothing.
  virtual KesFlt WithWeights(const ChainState& state, int weightRow) = 0;
  // Ends a try: keeps what Evaluate computed, or goes back to what was there before.
  virtual void Accept() = 0;
  virtual void Undo() = 0;

  // Columns of a site report, and their values for the current state in a slot; none unless the
  // settings of a division ask for it.
  virtual std::vector<std::string> ReportNames(SiteReport report);
  virtual void AddReportValues(SiteReport report, const ChainState& state,
                               std::vector<KesFlt>& values);

 private:
  struct LastValue {
    KesFlt lnL = 0.0;
    int weightRow = -1;  // -1 before the first evaluation
  };

  std::vector<int> divisions_;
  std::vector<LastValue> last_;  // [slot]
  LastValue beforeTry_;
  int tried_ = -1;  // the slot whose state was evaluated since the last try ended
};

// One engine after another in the order of their first divisions. A run makes them and destroys
// them. NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline std::vector<std::unique_ptr<DivisionEngine>> divisionEngines;

}  // namespace kestrel
