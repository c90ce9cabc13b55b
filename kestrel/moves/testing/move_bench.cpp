/*
 * Runs a Markov chain with chosen proposals on a small model and compares what it visits with
 * results known in advance. A test makes a MoveBench, adds proposals, adds expectations and then
 * calls Run. Run makes the tries, has CheckBooks look at the records after each, passes accepted
 * states to the expectations and lets them judge after the last batch. Mean and Shares compare
 * averages with expected numbers, while Balance needs none and looks at the traffic between
 * classes of states. Model, proposals and settings live in global records, so two benches can't be
 * in use at once.
 */
#include "kestrel/moves/testing/move_bench.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <utility>

#include <gtest/gtest.h>

#include "common/format.hpp"
#include "kestrel/likelihood/parsimony.hpp"
#include "kestrel/likelihood/run_preparation.hpp"
#include "kestrel/model/proposal_instances.hpp"
#include "kestrel/moves/move_choice.hpp"
#include "kestrel/moves/testing/books.hpp"
#include "kestrel/moves/testing/topologies.hpp"
#include "kestrel/moves/testing/tree_integrals.hpp"
#include "kestrel/moves/try.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/clock_trees.hpp"
#include "kestrel/trees/links.hpp"
#include "kestrel/trees/tree_splits.hpp"

namespace kestrel {
namespace {

using common::Format;

// Successive states depend on each other, the means of long batches hardly do: their spread gives
// the standard error.
constexpr int kBatches = 40;
constexpr int kWarmUp = 2;  // batches before those that count
// Wide enough that chance alone hardly ever fails a test, even one that compares many shares.
constexpr KesFlt kSigmas = 6.0;
// The smallest relative errors that must show.
constexpr KesFlt kPrecisionOfMeans = 0.12;
constexpr KesFlt kPrecisionOfShares = 0.2;

// Sums over the tries of each batch, not yet divided by their number; Result does that.
struct Batches {
  std::array<KesFlt, kBatches> sums{};

  KesFlt Mean() const {
    KesFlt sum = 0.0;
    for (const KesFlt batch : sums) sum += batch;
    return sum / kBatches;
  }
  KesFlt StandardError() const {
    const KesFlt mean = Mean();
    KesFlt sum = 0.0;
    for (const KesFlt batch : sums) sum += (batch - mean) * (batch - mean);
    // The first division gives the variance of a single batch, the second that of the mean of all
    // batches.
    return std::sqrt(sum / (kBatches - 1) / kBatches);
  }
};

// An expected mean, the relative error that it may have itself, and what the error of the measured
// mean is compared with, if it is larger than the mean.
struct Known {
  KesFlt mean = 0.0;
  KesFlt tolerance = 1e-9;
  KesFlt scale = 0.0;
};

// One measured mean beside its expected value, both per try. The sums of the batches are divided
// by triesInBatch, and so is their standard error.
struct Result {
  Result(const std::string& name, const Batches& batches, int triesInBatch, const Known& known)
      : expected(known.mean),
        tolerance(known.tolerance),
        scale(std::max(std::abs(known.mean), known.scale)),
        mean(batches.Mean() / triesInBatch),
        error(batches.StandardError() / triesInBatch),
        text(Format("\n%s: mean %g, expected %g, standard error %g", name.c_str(), mean, expected,
                    error)) {}

  // Noise and the error of the expected value add up: with an expected 0.5, a standard error of
  // 0.01 and a tolerance of 0.01, a deviation of up to 0.065 passes.
  bool IsWrong() const {
    return std::abs(mean - expected) > kSigmas * error + tolerance * std::abs(expected);
  }
  // Tells how large a relative error could still hide in the noise. With scale 0 there is nothing
  // to relate it to, so such a result never counts as too vague.
  KesFlt Uncertainty() const { return scale == 0.0 ? 0.0 : kSigmas * error / scale; }

  // The order of these fields matters: they are initialized in it, and text is built from
  // expected, mean and error.
  KesFlt expected;
  KesFlt tolerance;
  KesFlt scale;
  KesFlt mean;
  KesFlt error;
  std::string text;
};

// Wrong results are reported together. Only when there are none does the precision matter, and
// then the vaguest result speaks for the rest; without this a short run would pass because its
// noise hides errors. There must be at least one result.
void Judge(const std::vector<Result>& results, KesFlt precision) {
  std::string wrong;
  for (const Result& result : results) {
    if (result.IsWrong()) wrong += result.text;
  }
  if (!wrong.empty()) {
    ADD_FAILURE() << "Wrong:" << wrong;
    return;
  }
  const Result& worst = *std::ranges::max_element(results, {}, &Result::Uncertainty);
  if (worst.Uncertainty() > precision) {
    ADD_FAILURE() << "Too few tries to tell:" << worst.text;
  }
}

// The classifier holds its own copy of topologies, because it is called during Run, when the
// object of the caller is gone.
MoveBench::Classifier TopologyIn(const Topologies& topologies) {
  return [topologies](const ChainState& state) {
    return topologies.NumberOf(MoveBench::TreeOf(state));
  };
}

// Over the ages of interior nodes in the first tree.
template <class Function>
MoveBench::Quantity SumOverAges(Function function) {
  return [function](const ChainState& state) {
    const KesFlt clockRate = state.Value(modelSettings[0].clockRateParam, 1.0);
    KesFlt sum = 0.0;
    for (const TreeNode* node : MoveBench::TreeOf(state).intDownPass) {
      // The top interior node is the one right below the root of the tree, which has no anc
      // itself.
      const bool isRoot = node->anc->anc == nullptr;
      sum += function(node->nodeDepth / clockRate, isRoot);
    }
    return sum;
  };
}

}  // namespace

// What Run tells an expectation: Start once with the first state, Accept after accepted tries,
// Count after each try once the warm-up is over, and Judge at the end. During the warm-up Accept
// gets a negative batch, which must not be used as an index.
class MoveBench::Expectation {
 public:
  explicit Expectation(std::string name) : name_(std::move(name)) {}
  virtual ~Expectation() = default;
  Expectation(const Expectation&) = delete;
  Expectation& operator=(const Expectation&) = delete;

  virtual void Start(const ChainState& state) = 0;
  virtual void Accept(const ChainState& state, const McmcMove& move, int batch) = 0;
  virtual void Count(int batch) = 0;  // after every try
  virtual void Judge(int triesInBatch) const = 0;

 protected:
  const std::string& Name() const { return name_; }

 private:
  std::string name_;
};

// Keeps the quantity of the current state and adds it once per try. A rejected try counts the old
// value again, as the averages of a Markov chain require: a value accepted once and followed by
// two rejections enters three times.
class MoveBench::Mean : public Expectation {
 public:
  Mean(const std::string& name, Quantity quantity, const Known& expected)
      : Expectation(name), quantity_(std::move(quantity)), expected_(expected) {}

  void Start(const ChainState& state) override { current_ = quantity_(state); }
  void Accept(const ChainState& state, const McmcMove& /*move*/, int /*batch*/) override {
    current_ = quantity_(state);
  }
  void Count(int batch) override { batches_.sums[batch] += current_; }
  void Judge(int triesInBatch) const override {
    // The qualified name is needed, since the member Judge hides the function.
    kestrel::Judge({{Name(), batches_, triesInBatch, expected_}}, kPrecisionOfMeans);
  }

 private:
  Quantity quantity_;
  Known expected_;
  KesFlt current_ = 0.0;
  Batches batches_;
};

// Measures how often the chain is in each class of states. The classifier must return numbers from
// 0 to one less than the count of expected shares; at() throws for others.
class MoveBench::Shares : public Expectation {
 public:
  Shares(const std::string& name, Classifier classify, std::vector<KesFlt> expected,
         KesFlt tolerance)
      : Expectation(name),
        classify_(std::move(classify)),
        expected_(std::move(expected)),
        tolerance_(tolerance),
        batches_(expected_.size()) {}

  void Start(const ChainState& state) override { current_ = classify_(state); }
  void Accept(const ChainState& state, const McmcMove& /*move*/, int /*batch*/) override {
    current_ = classify_(state);
  }
  void Count(int batch) override { ++batches_.at(current_).sums[batch]; }
  void Judge(int triesInBatch) const override {
    // Rare classes are measured against an even share, or they would ask for endless tries. With
    // 15 classes the even share is 0.067, so a class expected at 0.001 with a standard error of
    // 0.001 has an uncertainty of 0.09 and passes.
    const KesFlt evenShare = 1.0 / static_cast<KesFlt>(expected_.size());
    std::vector<Result> results;
    for (std::size_t i = 0; i < expected_.size(); ++i) {
      results.emplace_back(Format("%s %zu", Name().c_str(), i), batches_[i], triesInBatch,
                           Known{expected_[i], tolerance_, evenShare});
    }
    kestrel::Judge(results, kPrecisionOfShares);
  }

 private:
  Classifier classify_;
  std::vector<KesFlt> expected_;
  KesFlt tolerance_;
  int current_ = 0;
  std::vector<Batches> batches_;
};

// Checks that a proposal leads from one class to another as often as back, which holds for a
// reversible chain at equilibrium. Flows are kept by the name of the move, so each proposal must
// be balanced by itself: two that undo only each other would be reported.
class MoveBench::Balance : public Expectation {
 public:
  Balance(const std::string& name, Classifier classify)
      : Expectation(name), classify_(std::move(classify)) {}

  void Start(const ChainState& state) override { current_ = classify_(state); }
  void Accept(const ChainState& state, const McmcMove& move, int batch) override {
    // The class is brought up to date even in the warm-up, so that the first batch that counts
    // starts from the right one.
    const int former = std::exchange(current_, classify_(state));
    if (current_ == former || batch < 0) return;
    // The lower class comes first in the key, so both directions share a flow: a step from 2 to 5
    // adds 1 to the surplus and one from 5 to 2 takes 1 away.
    Flow& flow = flows_[{move.name, std::min(current_, former), std::max(current_, former)}];
    ++flow.count;
    flow.surplus.sums[batch] += current_ > former ? 1.0 : -1.0;
  }
  void Count(int /*batch*/) override {}
  void Judge(int /*triesInBatch*/) const override {
    int count = 0;
    std::string wrong;
    for (const auto& [key, flow] : flows_) {
      const auto& [move, low, high] = key;
      count += flow.count;
      // A last step without a way back is no surplus.
      const KesFlt surplus = flow.surplus.Mean();
      // The surplus is a mean per batch, so a single unreturned step in the whole run makes 1/40,
      // just what the second term allows.
      const KesFlt allowed = kSigmas * flow.surplus.StandardError() + 1.0 / kBatches;
      if (std::abs(surplus) <= allowed) continue;
      wrong += Format("\n%s: %s goes from %d to %d %g times more often than back, of %d times",
                      Name().c_str(), move.c_str(), surplus > 0.0 ? low : high,
                      surplus > 0.0 ? high : low, kBatches * std::abs(surplus), flow.count);
    }
    if (!wrong.empty()) ADD_FAILURE() << "Out of balance:" << wrong;
    // With few changes the flows could look balanced by lack of evidence, so that fails as well.
    if (count < kFewest) ADD_FAILURE() << Name() << ": changes only " << count << " times";
  }

 private:
  static constexpr int kFewest = 1000;
  struct Flow {
    Batches surplus;  // ways up less ways down
    int count = 0;
  };

  Classifier classify_;
  int current_ = 0;
  std::map<std::tuple<std::string, int, int>, Flow> flows_;
};

// For a model that is already in the records: it sets just the fields that a bench depends on and
// leaves the other settings as they are.
MoveBench::MoveBench() {
  moves.clear();
  // A run starts so.
  chainStates.numLocalChains = 1;
  chainStates.chainId = {0};
  chainParams.runWithData = NO;
  chainParams.autotune = NO;
}

// Starts from default settings with one run of one chain. The copy in model_ is kept because
// ExpectTopologies needs its clades later.
MoveBench::MoveBench(const BenchModel& model) : ownsModel_(true), model_(model) {
  chainParams = {};
  chainParams.runWithData = NO;
  chainParams.autotune = NO;
  chainParams.numRuns = chainParams.numChains = 1;
  MakeBenchModel(model);
}

// The moves go while helpers_ still exists, as those made by UseHelper point to a MoveType in it.
// Settings are put back to their defaults, so the next test starts afresh.
MoveBench::~MoveBench() {
  FreeLikelihoods();
  chainParams = {};
  usedMoves.clear();
  moves.clear();
  if (ownsModel_) FreeBenchModel();
}

// The proposal must be in the table with both this function and the id of the parameter; otherwise
// the test fails and nothing is added. Values in tuning replace the first defaults and the rest
// stay, so tuning must not be longer than tuningParam.
void MoveBench::Use(MoveFunction function, int paramType, const std::vector<KesFlt>& tuning) {
  const Param& param = ParamOf(paramType);
  const auto serves = [&](const MoveType& type) {
    return type.moveFunction == function &&
           std::ranges::count(type.applicableIds, param.paramId) > 0;
  };
  const auto type = std::ranges::find_if(moveTypes, serves);
  if (type == moveTypes.end()) {
    ADD_FAILURE() << "The table of proposals has no such proposal for id " << param.paramId;
    return;
  }
  Add(*type, param);
  for (ChainMove& chain : moves.back()->chains) {
    std::ranges::copy(tuning, chain.tuningParam.begin());
  }
}

// For functions that the table lacks. The move keeps the address of its MoveType, so entries of
// helpers_ must stay where they are when more are added.
void MoveBench::UseHelper(MoveFunction function, int paramType) {
  Add(helpers_.emplace_back(MoveType{.abbreviation = "helper", .moveFunction = function}),
      ParamOf(paramType));
}

void MoveBench::UseDefaults() { SetMoves(); }

void MoveBench::Add(const MoveType& type, const Param& param) {
  auto move = std::make_unique<McmcMove>();
  move->name = type.abbreviation;
  move->moveType = &type;
  move->parm = &param;
  ChainMove chain;
  // Equal weights, so added proposals are picked equally often.
  chain.relProposalProb = 1.0;
  for (int i = 0; i < type.numTuning(); ++i) chain.tuningParam[i] = type.tuning[i].defaultValue;
  move->chains.assign(chainStates.numGlobalChains, chain);
  moves.push_back(std::move(move));
}

void MoveBench::ExpectMean(const std::string& name, Quantity quantity, KesFlt mean) {
  expectations_.push_back(std::make_unique<Mean>(name, std::move(quantity), Known{mean}));
}

void MoveBench::ExpectShares(const std::string& name, Classifier classify,
                             std::vector<KesFlt> shares) {
  expectations_.push_back(
      std::make_unique<Shares>(name, std::move(classify), std::move(shares), Known{}.tolerance));
}

void MoveBench::ExpectBalance(const std::string& name, Classifier classify) {
  expectations_.push_back(std::make_unique<Balance>(name, std::move(classify)));
}

// For a prior that gives all permitted unrooted topologies the same probability. Of the 15 with 5
// tips, 3 hold a given pair of tips, so with that pair as the one clade each of these is expected
// at 1/3 and the others at 0.
void MoveBench::ExpectTopologies() {
  const Topologies topologies(NumTips(GetTreeFromIndex(0, 0, 0)), NO);
  const auto weight = [this](const BinaryTree& tree) {
    const auto holds = [&tree](const BenchClade& clade) { return HasClade(tree, clade.tips); };
    return std::ranges::all_of(model_.clades, holds) ? 1.0 : 0.0;
  };
  ExpectShares("topology", TopologyIn(topologies), topologies.Shares(weight));
}

// Branches must be independent with the same prior, which counts as exponential unless it is the
// uniform one. With a rate of 10 and 7 branches the tree length is expected at 0.7 and the sum of
// squares at 7 * 0.02 = 0.14.
void MoveBench::ExpectBranchLengths() {
  const Param& brlens = ParamOf(PARAM_BRLENS);
  const auto& [min, max] = modelParams[0].brlensUni;
  const KesFlt mean = 1.0 / modelParams[0].brlensExp;
  const bool isUniform = brlens.paramId == kBrlensUniform;
  const KesFlt length = isUniform ? (min + max) / 2.0 : mean;
  // The square of the mean would not do: this is the mean of the square, 1/3 for a uniform length
  // between 0 and 1. It shows a wrong spread that leaves the tree length right.
  const KesFlt square = isUniform ? (min * min + min * max + max * max) / 3.0 : 2.0 * mean * mean;
  const int branches = GetTree(brlens, 0, 0).nNodes - 1;
  ExpectMean(
      "tree length", [](const ChainState& state) { return TreeLen(TreeOf(state)); },
      branches * length);
  const auto sumOfSquares = [](const ChainState& state) {
    KesFlt sum = 0.0;
    for (const TreeNode* node : TreeOf(state).allDownPass) sum += node->length * node->length;
    return sum;
  };
  ExpectMean("squared branch lengths", sumOfSquares, branches * square);
}

void MoveBench::ExpectClockTrees() {
  if (kOnlyBooks) return;
  Expect(IntegrateClockTrees([](const BinaryTree& /*tree*/) { return 0.0; }));
}

void MoveBench::ExpectPosterior(const std::vector<std::string>& sequences) {
  // Set before the early return, because Run and CheckBooks need the likelihood even when nothing
  // is judged.
  chainParams.runWithData = YES;
  if (kOnlyBooks) return;
  const auto lnLikelihood = [&sequences](const BinaryTree& tree) {
    return LnJukesCantor(tree, sequences);
  };
  Expect(GetTreeFromIndex(0, 0, 0).isRooted ? IntegrateClockTrees(lnLikelihood)
                                            : IntegrateUnrootedTrees(lnLikelihood));
}

void MoveBench::Expect(const TreeMoments& moments) {
  constexpr KesFlt kTolerance = 0.01;  // of the integration
  const BinaryTree& tree = GetTreeFromIndex(0, 0, 0);
  const Topologies topologies(NumTips(tree), tree.isRooted);
  expectations_.push_back(std::make_unique<Shares>("topology", TopologyIn(topologies),
                                                   moments.topologies, 2.0 * kTolerance));
  const auto expect = [this](const std::string& name, KesFlt mean, Quantity quantity) {
    expectations_.push_back(
        std::make_unique<Mean>(name, std::move(quantity), Known{mean, kTolerance}));
  };
  if (!tree.isRooted) {
    expect("tree length", moments.treeLength,
           [](const ChainState& state) { return TreeLen(TreeOf(state)); });
    return;
  }
  expect("age of the root", moments.rootAge,
         SumOverAges([](KesFlt age, bool isRoot) { return isRoot ? age : 0.0; }));
  expect("ages of the others", moments.sumOfAges,
         SumOverAges([](KesFlt age, bool isRoot) { return isRoot ? 0.0 : age; }));
  // Young nodes weigh most here, while old ones rule the sums of ages: age 0 gives 1, age 9 gives
  // 0.1.
  expect("1 / (1 + age)", moments.sumOfRecencies,
         SumOverAges([](KesFlt age, bool /*isRoot*/) { return 1.0 / (1.0 + age); }));
}

// Proposals and expectations must be in place before this. The likelihoods or parsimony sets are
// made before the chain, and the expectations start from the state that the chain begins with.
void MoveBench::Run(int tries) {
  SetUsedMoves();
  if (chainParams.runWithData) {
    ASSERT_EQ(SetUpLikelihoods(), NO_ERROR);
  } else {
    InitParsSets();
  }
  RunningChain chain(0);
  for (const auto& expectation : expectations_) expectation->Start(chain.Copies().Now());
  // A fixed seed makes a failure come back at the same try.
  Seed seed = 20'000;
  // 100000 tries make 40 batches of 2500, and the warm-up adds 5000 more. A remainder is dropped,
  // and fewer than 40 tries make none at all.
  const int triesInBatch = tries / kBatches;
  const int batches = kOnlyBooks ? 0 : kBatches;
  for (int batch = -kWarmUp; batch < batches; ++batch) {
    for (int i = 0; i < triesInBatch; ++i) {
      McmcMove& move = *usedMoves[PickProposal(seed, 0)];
      const Outcome outcome = chain.Step(move, {}, seed);
      const std::string problem = CheckBooks(chain, outcome);
      if (!problem.empty()) {
        ADD_FAILURE() << move.name << " in try " << (batch + kWarmUp) * triesInBatch + i + 1 << ": "
                      << problem;
        // Stops at the first problem, since later tries would build on a broken state.
        return;
      }
      for (const auto& expectation : expectations_) {
        // Accept comes before Count, so a new state already counts for the try that led to it.
        if (outcome == Outcome::kAccepted) {
          expectation->Accept(chain.Copies().Now(), move, batch);
        }
        if (batch >= 0) expectation->Count(batch);
      }
    }
  }
  if (kOnlyBooks) return;
  for (const auto& expectation : expectations_) expectation->Judge(triesInBatch);
}

// Finds the first parameter of the type; the model must have one, as the result is used without a
// test.
const Param& MoveBench::ParamOf(int type) {
  return *std::ranges::find(params, type, &Param::paramType);
}

// Holds a reference into params, so the parameters must not be rebuilt while the quantity is in
// use.
MoveBench::Quantity MoveBench::ValueOf(int type, int i) {
  return [&param = ParamOf(type), i](const ChainState& state) { return state.Values(param)[i]; };
}

MoveBench::Quantity MoveBench::SubValueOf(int type, int i) {
  return [&param = ParamOf(type), i](const ChainState& state) { return state.SubValues(param)[i]; };
}

const BinaryTree& MoveBench::TreeOf(const ChainState& state, int tree) {
  return GetTreeFromIndex(tree, state.Slot(), state.Copy());
}

// A simple proposal for clock trees that either moves an interior node in time or swaps one of its
// children with its sibling. Both ways back are as likely as the ways there, so no correction for
// the proposal is needed.
void ChangeClockTree(Try& attempt) {
  BinaryTree& tree = attempt.now.Edit(attempt.param);
  // Leaves out the last interior node of the pass, the top one, which has no sibling and no
  // interior parent. The tree needs at least two interior nodes.
  TreeNode& node = *tree.intDownPass[RandomIndex(tree.nIntNodes - 1, attempt.seed)];
  if (RandomNumber(attempt.seed) < 0.5) {
    const KesFlt lowest = std::max(node.left->nodeDepth, node.right->nodeDepth);
    // The limits don't depend on the present depth, which keeps the draw symmetric. With children
    // at 0.1 and 0.3, the parent at 1.0 and a draw of 0.5, the node goes to 0.65.
    node.nodeDepth = lowest + RandomNumber(attempt.seed) * (node.anc->nodeDepth - lowest);
    if (node.isDated) {
      const Calibration& limits = *node.calib;
      attempt.abortMove =
          limits.prior == CALIB_FIXED || node.nodeDepth < limits.min || node.nodeDepth > limits.max;
    }
  } else {
    TreeNode& child = RandomNumber(attempt.seed) < 0.5 ? *node.left : *node.right;
    TreeNode& sibling = Sibling(node);
    // The links from above are swapped while both anc fields still name the old parents.
    std::swap(LinkTo(child), LinkTo(sibling));
    std::swap(child.anc, sibling.anc);
    // The sibling becomes a child of node and so must be younger, and a locked node must keep its
    // clade.
    attempt.abortMove = node.isLocked || sibling.nodeDepth >= node.nodeDepth;
    GetDownPass(tree);
  }
  // Both kinds of change alter depths or parents, so branch lengths are derived again from the
  // depths.
  SetClockBrlens(tree);
}

}  // namespace kestrel
