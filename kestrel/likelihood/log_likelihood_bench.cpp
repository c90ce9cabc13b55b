/*
 * Times the likelihood of simulated data for the whole tree, with the program's kernels and with
 * BEAGLE, and for a single changed branch. SimulatedData fills the global settings, tree and
 * patterns that both kinds of engine read, so it has to be constructed before them. Each benchmark
 * evaluates once before its timed loop. The whole-tree runs also give their ln likelihood as a
 * counter, which lets the results of the two be compared.
 */
#include <algorithm>
#include <random>

#include <benchmark/benchmark.h>
#include <libhmsbeagle/beagle.h>

#include "kestrel/likelihood/eigen_updates.hpp"
#include "kestrel/likelihood/general_kernels.hpp"
#include "kestrel/likelihood/kernel_engine.hpp"
#include "kestrel/likelihood/nucleotide_kernels.hpp"
#include "kestrel/likelihood/pattern_groups.hpp"
#include "kestrel/likelihood/testing/likelihood_test.hpp"
#include "kestrel/model/chain_copies.hpp"
#include "kestrel/records/amino_acid_models.hpp"

// The program's own kernels and the BEAGLE library on the same tree, data and model: 50 taxa, four
// categories of rates, as many states and site patterns as the arguments say.
namespace kestrel {
namespace {

constexpr int kTaxa = 50;
constexpr int kCategories = 4;

class SimulatedData : public LikelihoodTest {
 public:
  SimulatedData(int states, int patterns) {
    ModelInfo& info = modelSettings[0];
    info.dataType = states == 4 ? DNA : PROTEIN;
    info.nst = 6;
    info.aaModelId = AAMODEL_GTR;
    info.numStates = info.numModelStates = modelParams[0].nStates = states;
    info.numCijkParts = 1;
    info.cijkSpaceSize = CijkSize(states);
    info.numGammaCats = kCategories;
    // The four rates add up to 4, so their mean is 1 and branch lengths keep their unit.
    AddParam(PARAM_SHAPE, {0.5}, {0.03, 0.28, 0.92, 2.77});
    AddParam(PARAM_STATEFREQ, {}, Frequencies(states, 1.0 / states));
    // One exchange rate for each unordered pair of states: 4 * 3 / 2 = 6 for nucleotides, 20 * 19
    // / 2 = 190 for amino acids.
    const int rates = states * (states - 1) / 2;
    AddParam(PARAM_REVMAT, Frequencies(rates, 1.0 / rates));
    // The fixed seed gives the same tree and sites whenever the arguments are the same, so timings
    // of different engines refer to equal work.
    std::mt19937 random(1);
    UseTree(RandomTree(kTaxa, YES, random));
    std::vector<SitePattern> sites(patterns, SitePattern(kTaxa));
    for (SitePattern& site : sites) Evolve(*Tree().root->left, random() % states, random, site);
    UseSites(sites);
    TouchAllPartitions();
  }
  using LikelihoodTest::kSlot;
  using LikelihoodTest::State;
  static const BinaryTree& GivenTree() { return Tree(); }

 private:
  // Pure virtual in GoogleTest's base class; without a body the benchmarks couldn't create objects
  // of this class.
  void TestBody() override {}

  // Walks from a node to the tips below it, passing the state down and writing it to the site at
  // each tip.
  static void Evolve(const TreeNode& node, int state, std::mt19937& random, SitePattern& site) {
    if (node.left == nullptr) {
      // A tip shows a set with one bit for each possible state: state 2 becomes 1 << 2 = 4.
      site[node.index] = StateSet{1} << state;
      return;
    }
    for (const TreeNode* child : {node.left, node.right}) {
      // A branch of length 0.25 draws a new state in 250 of 1000 cases, one of length 1 or more in
      // all of them. The new state may equal the old one.
      const bool changes = random() % 1000 < 1000 * child->length;
      Evolve(*child, changes ? random() % modelSettings[0].numStates : state, random, site);
    }
  }
};

// The engine refers to modelSettings[0] and is to be made after SimulatedData has filled it.
KernelEngine MakeKernelEngine() {
  if (modelSettings[0].numStates == 4) {
    return {modelSettings[0],
            {CondLikeDown_NUC4, CondLikeRoot_NUC4, Likelihood_NUC4, TiProbs_Gen, YES}};
  }
  return {modelSettings[0], {CondLikeDown_Gen, CondLikeRoot_Gen, Likelihood_Gen, TiProbs_Gen}};
}

void CountPatterns(benchmark::State& state) {
  // Counts patterns rather than evaluations, so rates can be compared between sizes: 50 iterations
  // over 1000 patterns are 50,000 items.
  state.SetItemsProcessed(state.iterations() * state.range(1));
}

void WholeTree(benchmark::State& state) {
  const SimulatedData data(static_cast<int>(state.range(0)), static_cast<int>(state.range(1)));
  KernelEngine engine = MakeKernelEngine();
  engine.Evaluate(data.State(), 0);
  for (auto _ : state) {
    state.counters["lnL"] = engine.Evaluate(data.State(), 0);
    engine.Accept();
  }
  CountPatterns(state);
}

// What a proposal costs that changes the length of one branch.
void OneBranch(benchmark::State& state) {
  const SimulatedData data(static_cast<int>(state.range(0)), static_cast<int>(state.range(1)));
  KernelEngine engine = MakeKernelEngine();
  engine.Evaluate(data.State(), 0);
  // Makes the first evaluation the state that each Undo in the loop returns to.
  engine.Accept();
  ChainCopies copies(data.kSlot);
  int tip = 0;
  for (auto _ : state) {
    copies.Begin();
    // Takes the tips in turn, since the number of nodes above a tip, and so the work, differs from
    // tip to tip.
    copies.Now().Edit(*modelSettings[0].brlensParam).nodes[tip++ % kTaxa].length = 0.3;
    copies.FlagChanges();
    // Keeps the compiler from dropping a result that nothing else reads.
    benchmark::DoNotOptimize(engine.Evaluate(data.State(), 0));
    // Parameters and node values go back together, so the next round again differs from the
    // accepted state in one branch.
    copies.Reject();
    engine.Undo();
  }
  CountPatterns(state);
}

// The library without rescaling, which this tree doesn't need.
class Beagle {
 public:
  explicit Beagle(long flags) {
    const ModelInfo& info = modelSettings[0];
    const int states = info.numStates;
    BeagleInstanceDetails details;
    // The flags go in as requirements, not preferences: where the library can't meet them it
    // returns a negative number, and the object stays without an instance. There is a matrix for
    // each node index, hence 2 * kTaxa.
    instance_ = beagleCreateInstance(kTaxa, kTaxa, kTaxa, states, info.numCompChars, 1, 2 * kTaxa,
                                     kCategories, 0, nullptr, 0, 0, flags, &details);
    if (instance_ < 0) return;
    const std::vector<int> patterns = GetPatternGroups(info)[0].patterns;
    std::vector<int> tip;
    for (int taxon = 0; taxon < kTaxa; ++taxon) {
      const TipCodes codes = GetTipCodes(info, taxon, patterns);
      tip.clear();
      // Evolve gives a tip exactly one state, so the zeros below its bit are the state's number:
      // set 8 becomes 3.
      for (const int code : codes.codes) tip.push_back(std::countr_zero(codes.sets[code]));
      beagleSetTipStates(instance_, taxon, tip.data());
    }
    const std::vector<double> weights(compressedData.numSitesOfPat.begin() + 1,
                                      compressedData.numSitesOfPat.end());
    beagleSetPatternWeights(instance_, weights.data());
    const std::vector<double> shares(kCategories, 1.0 / kCategories);
    beagleSetCategoryWeights(instance_, 0, shares.data());
    beagleSetCategoryRates(instance_, GetParamSubVals(*info.shape, 1, 1).data());
    beagleSetStateFrequencies(instance_, 0, GetParamSubVals(*info.stateFreq, 1, 1).data());
    (void)UpDateCijk(info, {1, 1}, [this](int /*part*/, const EigenSystem& system) {
      beagleSetEigenDecomposition(instance_, 0, system.vectors.Elements().data(),
                                  system.inverse.Elements().data(), system.real.data());
    });
    ListWork(SimulatedData::GivenTree());
  }
  ~Beagle() {
    if (instance_ >= 0) beagleFinalizeInstance(instance_);
  }
  // Two copies would finalize the same instance.
  Beagle(const Beagle&) = delete;
  Beagle& operator=(const Beagle&) = delete;

  bool IsThere() const { return instance_ >= 0; }

  // Matrices come first, then the partials that use them, then the sum at the top. Nothing is kept
  // from the call before, so each call costs a whole tree.
  double Evaluate() {
    beagleUpdateTransitionMatrices(instance_, 0, branches_.data(), nullptr, nullptr,
                                   lengths_.data(), static_cast<int>(branches_.size()));
    beagleUpdatePartials(instance_, operations_.data(), static_cast<int>(operations_.size()),
                         BEAGLE_OP_NONE);
    // Serves as the index of both the category weights and the frequencies, which were stored in
    // buffer 0.
    const int first = 0;
    const int noScaling = BEAGLE_OP_NONE;
    double lnL = 0.0;
    // Reads the destination of the last operation, which relies on intDownPass ending with the
    // topmost interior node.
    beagleCalculateRootLogLikelihoods(instance_, &operations_.back().destinationPartials, &first,
                                      &first, &noScaling, 1, &lnL);
    return lnL;
  }

 private:
  void ListWork(const BinaryTree& tree) {
    for (const TreeNode* node : tree.allDownPass) {
      // No operation reads a matrix for these two, as nothing is joined above the basal node of
      // this rooted tree.
      if (node == tree.root || node == tree.root->left) continue;
      branches_.push_back(node->index);
      lengths_.push_back(node->length);
    }
    for (const TreeNode* node : tree.intDownPass) {
      const int left = node->left->index;
      const int right = node->right->index;
      // A child's index names both its partials and the matrix of the branch above it, so
      // ListWork's two lists must use the same numbering.
      operations_.push_back(
          {node->index, BEAGLE_OP_NONE, BEAGLE_OP_NONE, left, left, right, right});
    }
  }

  int instance_ = -1;
  std::vector<int> branches_;
  std::vector<double> lengths_;
  std::vector<BeagleOperation> operations_;
};

void WholeTreeByBeagle(benchmark::State& state, long flags) {
  const SimulatedData data(static_cast<int>(state.range(0)), static_cast<int>(state.range(1)));
  Beagle beagle(flags);
  // Reports the size as failed and lets the other benchmarks go on.
  if (!beagle.IsThere()) return state.SkipWithError("no such instance");
  beagle.Evaluate();  // the first touch of the memory takes longer
  for (auto _ : state) state.counters["lnL"] = beagle.Evaluate();
  CountPatterns(state);
}

// Two numbers of states and four of patterns make eight runs for each benchmark.
void Sizes(benchmark::internal::Benchmark* bench) {
  bench->ArgNames({"states", "patterns"})->Unit(benchmark::kMicrosecond);
  for (const int states : {4, 20}) {
    for (const int patterns : {100, 1000, 10'000, 100'000}) bench->Args({states, patterns});
  }
}
BENCHMARK(WholeTree)->Apply(Sizes);
BENCHMARK_CAPTURE(WholeTreeByBeagle, Vectors, BEAGLE_FLAG_VECTOR_SSE | BEAGLE_FLAG_PRECISION_DOUBLE)
    ->Apply(Sizes);
BENCHMARK_CAPTURE(WholeTreeByBeagle, Single, BEAGLE_FLAG_VECTOR_NONE | BEAGLE_FLAG_PRECISION_SINGLE)
    ->Apply(Sizes);
BENCHMARK(OneBranch)->Apply(Sizes);

}  // namespace
}  // namespace kestrel
