#pragma once

#include <span>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/model/chain_copies.hpp"
#include "kestrel/model/prior_terms.hpp"

namespace kestrel {

// The log prior of a chain's state: a term for each parameter, of which a try renews only those
// that its changes reach.
class StatePrior {
 public:
  explicit StatePrior(const ChainState& state);

  KesFlt LnPrior() const;
  std::span<const KesFlt> Terms() const { return terms_; }  // [parameter]
  // Of the state under proposal, whose changes the notes list. Accept makes it the chain's own.
  KesFlt Renew(const ChainState& now, const ChangeNotes& notes);
  void Accept() { terms_ = proposed_; }

 private:
  std::vector<KesFlt> terms_;  // [parameter]
  std::vector<KesFlt> proposed_;
  std::vector<BranchDensities> branches_;      // [parameter]
  std::vector<std::vector<int>> readers_;      // [parameter] whose terms read it
  std::vector<std::vector<int>> treeReaders_;  // [tree] whose terms read it
};

KesFlt LogPrior(const ChainState& state);  // computed from nothing

}  // namespace kestrel
