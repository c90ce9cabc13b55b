#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"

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
// are engines. Chains are local chains of this process.
class DivisionEngine {
 public:
  explicit DivisionEngine(std::vector<int> divisions);
  virtual ~DivisionEngine() = default;
  DivisionEngine(const DivisionEngine&) = delete;
  DivisionEngine& operator=(const DivisionEngine&) = delete;

  const std::vector<int>& Divisions() const { return divisions_; }

  // ln likelihood of the chain's current state: the last value, unless a division is touched or the
  // chain has come to another position in its run.
  KesFlt LogLike(int chain);
  void EndTry(int chain, bool isAccepted);
  KesFlt LastLnL(int chain) const { return last_[chain].lnL; }  // of the last state, between tries

  // For LogLike and EndTry, which call them at the right times.
  // ln likelihood of the chain's current state. Computes only what the flags of the divisions and
  // of the tree's nodes ask for: everything for a division that is allTouched, else nodes with
  // updateCl and branches with updateTi. kNoLikelihood when there is no value.
  virtual KesFlt Evaluate(int chain) = 0;
  // The same state under the site weights of another position in the run. Changes nothing.
  virtual KesFlt WithWeights(int chain, int weightRow) = 0;
  // Ends a try: keeps what Evaluate computed, or goes back to what was there before.
  virtual void Accept(int chain) = 0;
  virtual void Undo(int chain) = 0;

  // Columns of a site report, and their values for the chain's current state; none unless the
  // settings of a division ask for it.
  virtual std::vector<std::string> ReportNames(SiteReport report);
  virtual void AddReportValues(SiteReport report, int chain, std::vector<KesFlt>& values);

 private:
  struct LastValue {
    KesFlt lnL = 0.0;
    int weightRow = -1;  // -1 before the first evaluation
  };

  std::vector<int> divisions_;
  std::vector<LastValue> last_;  // [chain]
  LastValue beforeTry_;
  bool isTried_ = NO;  // evaluated since the last try ended
};

// One engine after another in the order of their first divisions. A run makes them and destroys
// them. NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline std::vector<std::unique_ptr<DivisionEngine>> divisionEngines;

}  // namespace kestrel
