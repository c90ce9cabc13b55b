#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "kestrel/model/chain_copies.hpp"
#include "kestrel/moves/running_chain.hpp"
#include "kestrel/moves/testing/bench_model.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/params.hpp"

// Proves proposals. Without data a chain must sample the prior, so a wrong proposal ratio shows in
// the mean of what it changes:
//
//   TEST(SwitchRates, SliderSamplesThePrior) {
//     MoveBench bench({.params = {{PARAM_SWITCHRATES, kSwitchExponential, {1.0, 1.0}}}});
//     modelParams[0].covSwitchExp = 2.0;
//     bench.Use(Move_SwitchRate, PARAM_SWITCHRATES);
//     bench.ExpectMean("rate", bench.ValueOf(PARAM_SWITCHRATES), 0.5);
//     bench.Run();
//   }
//
// After every try the bench also checks the books: the kept prior and likelihood are those of the
// state computed from nothing, trees are whole and consistent, and only what the proposal took
// through Change and Edit differs from before.
namespace kestrel {

struct TreeMoments;

class MoveBench {
 public:
#ifdef __SANITIZE_ADDRESS__
  static constexpr bool kOnlyBooks = true;  // memory errors show in the first tries
#else
  static constexpr bool kOnlyBooks = false;
#endif

  using Quantity = std::function<KesFlt(const ChainState&)>;
  using Classifier = std::function<int(const ChainState&)>;

  explicit MoveBench(const BenchModel& model);
  // Works on the analysis that stands, such as commands have made it, and drops its proposals.
  MoveBench();
  ~MoveBench();
  MoveBench(const MoveBench&) = delete;
  MoveBench& operator=(const MoveBench&) = delete;

  // The proposal takes part, with the default tuning of the table of proposals or with this one.
  // Several are tried equally often.
  void Use(MoveFunction function, int paramType, const std::vector<KesFlt>& tuning = {});
  // Those of a run with default settings, with their probabilities.
  static void UseDefaults();
  // A simple proposal of the test's own, for what the others leave alone.
  void UseHelper(MoveFunction function, int paramType);

  void ExpectMean(const std::string& name, Quantity quantity, KesFlt mean);
  // How often the state belongs to each class.
  void ExpectShares(const std::string& name, Classifier classify, std::vector<KesFlt> shares);
  // Every proposal goes from one class to another as often as back. This holds whatever the shares
  // are, so it also serves trees too large to count all topologies. In a mix all others push back
  // against a wrong one.
  void ExpectBalance(const std::string& name, Classifier classify);

  // What the prior says about the first tree, as the settings and the start values stand at the
  // moment.
  void ExpectTopologies();     // of an unrooted tree
  void ExpectBranchLengths();  // of an unrooted tree
  void ExpectClockTrees();  // topologies and ages, with constraints, calibrations, relaxed clocks

  // The same with data: the sequences of an analysis that commands made, under equal rates. The run
  // then computes likelihoods, and the books compare each with that of all nodes from nothing.
  void ExpectPosterior(const std::vector<std::string>& sequences);

  // Fails the test where something isn't as expected, or where the tries are too few to tell.
  void Run(int tries = 200'000);

  static const Param& ParamOf(int type);         // the first of this type
  static Quantity ValueOf(int type, int i = 0);  // its value i
  static Quantity SubValueOf(int type, int i);   // its sub-value i
  static const BinaryTree& TreeOf(const ChainState& state, int tree = 0);

  static KesFlt RootDepth(const ChainState& state) { return TreeOf(state).root->left->nodeDepth; }

 private:
  class Expectation;
  class Mean;
  class Shares;
  class Balance;

  void Add(const MoveType& type, const Param& param);
  void Expect(const TreeMoments& moments);

  bool ownsModel_ = false;
  BenchModel model_;
  std::deque<MoveType> helpers_;
  std::vector<std::unique_ptr<Expectation>> expectations_;
};

// A helper for strict clocks: moves a node other than the root between its ancestor and its older
// child, or exchanges subtrees where the depths allow it.
void ChangeClockTree(Try& attempt);

}  // namespace kestrel
