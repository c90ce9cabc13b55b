/*
 * Works out the log prior as a sum of terms, one for each parameter. The constructor computes them
 * all and notes which terms read each parameter and tree. Renew uses those notes and leaves the
 * accepted terms alone, so a rejected try needs no undoing.
 */
#include "kestrel/model/state_prior.hpp"

#include <algorithm>
#include <numeric>

namespace kestrel {
namespace {

// Skips duplicates, so that a term reached through both a parameter and its tree is computed once.
void Add(std::vector<int>& set, const std::vector<int>& more) {
  for (const int number : more) {
    if (std::ranges::find(set, number) == set.end()) set.push_back(number);
  }
}

KesFlt SumOf(const std::vector<KesFlt>& terms) {
  return std::accumulate(terms.begin(), terms.end(), KesFlt{0.0});
}

}  // namespace

StatePrior::StatePrior(const ChainState& state)
    : branches_(params.size()), treeReaders_(numTrees()) {
  for (const Param& param : params) {
    terms_.push_back(LnPriorTerm(param, state));
    readers_.push_back(PriorReaders(param));
    if (param.treeIndex >= 0) Add(treeReaders_[param.treeIndex], readers_.back());
  }
  proposed_ = terms_;
}

KesFlt StatePrior::LnPrior() const { return SumOf(terms_); }

KesFlt StatePrior::Renew(const ChainState& now, const ChangeNotes& notes) {
  std::vector<int> renewed;
  for (const int param : notes.params) Add(renewed, readers_[param]);
  for (const int tree : notes.trees) Add(renewed, treeReaders_[tree]);
  // Starts again from the accepted terms, as the last try may have been rejected.
  proposed_ = terms_;
  for (const int param : renewed) {
    proposed_[param] = LnPriorTerm(params[param], now, branches_[param]);
  }
  return SumOf(proposed_);
}

KesFlt LogPrior(const ChainState& state) {
  KesFlt sum = 0.0;
  for (const Param& param : params) sum += LnPriorTerm(param, state);
  return sum;
}

}  // namespace kestrel
