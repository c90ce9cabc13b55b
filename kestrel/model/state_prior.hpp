#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/model/chain_state.hpp"
#include "kestrel/records/params.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// ln of the prior density of one parameter, given all others in the state.
KesFlt LnPriorTerm(const Param& param, const ChainState& state);

// The parameters whose terms read the value, or the tree, of this one; it is among them.
std::vector<int> PriorReaders(const Param& param);

// The log prior of a chain's state: a term for each parameter, of which a try renews only those
// that its changes reach.
class StatePrior {
 public:
  explicit StatePrior(const ChainState& state);

  KesFlt LnPrior() const;
  // Of the state under proposal, whose changes the notes tell. Accept makes it the chain's own.
  KesFlt Renew(const ChainState& now, const ChangeNotes& notes);
  void Accept() { terms_ = proposed_; }

 private:
  std::vector<KesFlt> terms_;  // [parameter]
  std::vector<KesFlt> proposed_;
  std::vector<std::vector<int>> readers_;      // [parameter] whose terms read it
  std::vector<std::vector<int>> treeReaders_;  // [tree] whose terms read it
};

KesFlt LogPrior(int chain);  // of the current state, computed from nothing

// Densities of clock trees. Node times are depths divided by the clock rate.
KesFlt LnUniformPriorPr(BinaryTree& tree, KesFlt clockRate);
Status LnBirthDeathPriorPr(BinaryTree& tree, KesFlt& lnPrior, const std::string& sampleStrat,
                           KesFlt clockRate, KesFlt netSpeciation, KesFlt relativeExtinction,
                           KesFlt sampleProb);
Status LnCoalescencePriorPr(BinaryTree& tree, KesFlt& lnPrior, KesFlt clockRate, KesFlt theta,
                            KesFlt growth);

}  // namespace kestrel
