/*
 * Computes the likelihood of a division with the BEAGLE library. Evaluate brings eigen systems,
 * transition matrices and partials up to date in this order, sums them to likelihoods of the sites
 * and hands these to the likelihood function it was given. One library instance serves all chains:
 * flip pools tell which numbered buffers belong to a chain's slot and keep what a try computes
 * apart from the accepted values, until Accept or Undo settles it. Scalers cost time and are used
 * only when asked for or needed, and filling_ notes for each slot whether its buffers have them.
 */
#include "kestrel/likelihood/beagle_engine.hpp"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <utility>
#include <vector>

#include <libhmsbeagle/beagle.h>

#include "kestrel/base/printing.hpp"
#include "kestrel/likelihood/beagle_flags.hpp"
#include "kestrel/likelihood/eigen_updates.hpp"
#include "kestrel/likelihood/flip_pool.hpp"
#include "kestrel/likelihood/rate_matrices.hpp"
#include "kestrel/likelihood/tip_states.hpp"
#include "kestrel/likelihood/transition_probabilities.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

// An instance of the library; its number is -1 when there is none.
class Instance {
 public:
  explicit Instance(int number) : number_(number) {}
  ~Instance() {
    if (number_ >= 0) beagleFinalizeInstance(number_);
  }
  Instance(Instance&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
  Instance(const Instance&) = delete;
  Instance& operator=(const Instance&) = delete;
  Instance& operator=(Instance&&) = delete;
  int Number() const { return number_; }

 private:
  int number_;
};

bool IsTip(const TreeNode& node) { return node.index < localTaxa.numLocalTaxa; }

// Each class of omega, and each rate category of the covarion model, has an eigen system of its own
// that holds its rate. Such a model is computed in parts, each with a single category.
int NumCategories(const ModelInfo& info) { return info.numCijkParts > 1 ? 1 : info.numGammaCats; }

bool IsSingle() { return (beagleSettings.beagleFlags & BEAGLE_FLAG_PRECISION_DOUBLE) == 0; }

// Buffers of the library are numbered. Each of these numbers stands for the first of as many
// buffers as there are parts.
class BeagleEngine : public DivisionEngine {
 public:
  BeagleEngine(const ModelInfo& info, KesFlt (*likelihood)(const SiteTask& task),
               Instance instance);

  KesFlt Evaluate(const ChainState& state, int weightRow) override;
  KesFlt WithWeights(const ChainState& state, int weightRow) override;
  void Accept() override;
  void Undo() override;

 private:
  // How the buffers of a slot were computed.
  struct Filling {
    bool isComplete = NO;
    bool isScaled = NO;
  };

  int NumParts() const { return info_.numCijkParts; }
  const BinaryTree& TreeOf(const ChainState& state) const { return state.Tree(*info_.brlensParam); }
  FlipPool<int> MakePool(int slots, int nodes, int first) const;
  void SetTip(int taxon);
  Status UpdateSystems(const ChainState& state);
  void UpdateMatrices(const ChainState& state, bool all);
  void UpdatePartials(const ChainState& state, bool all, bool isScaled);
  int Partials(const TreeNode& node, const ChainState& state, int part) const;
  bool SumPart(const ChainState& state, int part, std::vector<KesFlt>& lnLikes);
  bool SumSites(const ChainState& state);
  bool Compute(const ChainState& state, bool all, bool isScaled);

  const ModelInfo& info_;
  KesFlt (*likelihood_)(const SiteTask& task);
  Instance instance_;
  SitePatterns patterns_;
  SiteLikelihoods sites_;
  FlipPool<int> partials_;  // of interior nodes
  FlipPool<int> scalers_;   // of interior nodes
  FlipPool<int> matrices_;  // of the branch above each node
  FlipPool<int> systems_;
  int cumulative_;                // sums of scalers, renewed for each evaluation
  std::vector<Filling> filling_;  // [slot]
  Filling beforeTry_;
  int updated_ = -1;                // the slot whose try it is
  std::vector<bool> needsScaling_;  // [slot] some site was too small without
  std::vector<int> numScaled_;      // [slot] evaluations since then
  // The library gave an error that scalers can't cure.
  bool hasFailed_ = NO;
};

BeagleEngine::BeagleEngine(const ModelInfo& info, KesFlt (*likelihood)(const SiteTask& task),
                           Instance instance)
    : DivisionEngine({info.division}),
      info_(info),
      likelihood_(likelihood),
      instance_(std::move(instance)),
      patterns_(GetSitePatterns(info)) {
  const int slots = chainStates.numLocalChains;
  const BinaryTree& tree = ChainState(0, 0).Tree(*info.brlensParam);
  // The library numbers the buffers of tips first, so those of interior nodes begin behind them.
  partials_ = MakePool(slots, tree.nIntNodes, localTaxa.numLocalTaxa);
  scalers_ = MakePool(slots, tree.nIntNodes, 0);
  matrices_ = MakePool(slots, tree.nNodes, 0);
  systems_ = MakePool(slots, 1, 0);
  // The first number behind all scalers. With 2 chains, 3 interior nodes and 1 part, a pool has (2
  // + 1) * 3 = 9 buffers, 0 to 8, and this is 9. MakeBeagleEngine asks for the one buffer more.
  cumulative_ = (slots + 1) * tree.nIntNodes * NumParts();
  filling_.resize(slots);
  needsScaling_.resize(slots, beagleSettings.beagleScalingScheme == BEAGLE_SCALE_ALWAYS);
  numScaled_.resize(slots);
  // The weights of the sites are left to likelihood_, which gets them with each task, so the
  // library counts each site once.
  const std::vector<double> weights(info_.numCompChars, 1.0);
  beagleSetPatternWeights(instance_.Number(), weights.data());
  for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) SetTip(taxon);
}

// The parts of a node lie side by side. With first 4, 3 nodes and 2 parts, slot 1 and node 2 give
// 4 + (1 * 3 + 2) * 2 = 14, so parts 0 and 1 are in buffers 14 and 15.
FlipPool<int> BeagleEngine::MakePool(int slots, int nodes, int first) const {
  return {slots, nodes,
          [=, this](int slot, int node) { return first + (slot * nodes + node) * NumParts(); }};
}

// Sets of several states, and those of hidden classes, need a value for each state.
bool HasOnlyPlainStates(const ModelInfo& info, int taxon) {
  if (info.numStates != info.numModelStates) return NO;
  for (int i = 0; i < info.numCompChars; ++i) {
    const int count = std::popcount(TipStates(info, taxon, i));
    // A set of all states says nothing about the site, and the library has a state number for
    // that. A set of another size than one or all can't be given as a state.
    if (count != 1 && count != info.numStates) return NO;
  }
  return YES;
}

void BeagleEngine::SetTip(int taxon) {
  if (HasOnlyPlainStates(info_, taxon)) {
    std::vector<int> states;
    for (int i = 0; i < info_.numCompChars; ++i) {
      const std::uint64_t set = TipStates(info_, taxon, i);
      // A set with only bit 2, which is 4, becomes state 2. The number of states, one beyond the
      // last, means missing data to the library.
      states.push_back(std::popcount(set) == 1 ? std::countr_zero(set) : info_.numStates);
    }
    beagleSetTipStates(instance_.Number(), taxon, states.data());
    return;
  }
  std::vector<double> partials;
  for (int i = 0; i < info_.numCompChars; ++i) {
    const std::uint64_t set = TipStates(info_, taxon, i);
    for (int state = 0; state < info_.numModelStates; ++state) {
      // % binds before >>, and that before &. With 4 states and 8 model states, state 6 looks at
      // bit 2, so both hidden classes get the same values.
      partials.push_back(set >> state % info_.numStates & 1 ? 1.0 : 0.0);
    }
  }
  beagleSetTipPartials(instance_.Number(), taxon, partials.data());
}

Status BeagleEngine::UpdateSystems(const ChainState& state) {
  return UpDateCijk(info_, state, [&](int part, const EigenSystem& system) {
    systems_.Flip(state.Slot(), 0);
    beagleSetEigenDecomposition(instance_.Number(), systems_.Current(state.Slot(), 0) + part,
                                system.vectors.Elements().data(), system.inverse.Elements().data(),
                                system.real.data());
  });
}

void BeagleEngine::UpdateMatrices(const ChainState& state, bool all) {
  KesFlt rate = GetRate(info_, state);
  // Invariable sites have rate 0, so the others must be faster to keep the mean: with rate 1 and a
  // share of 0.2 they get 1 / 0.8 = 1.25.
  if (info_.pInvar != nullptr) rate /= 1.0 - state.Values(*info_.pInvar)[0];
  std::vector<double> rates(NumCategories(info_), rate);
  if (rates.size() > 1) {
    const std::span<const KesFlt> gammaRates = state.SubValues(*info_.shape);
    for (std::size_t i = 0; i < rates.size(); ++i) rates[i] *= gammaRates[i];
  }
  // The rates belong to the instance, which the chains share, so they are set anew before the
  // matrices, whatever the last chain left.
  beagleSetCategoryRates(instance_.Number(), rates.data());

  std::vector<int> matrices;
  std::vector<double> lengths;
  for (const TreeNode* node : TreeOf(state).allDownPass) {
    if (node->anc == nullptr || !(all || node->updateTi)) continue;
    matrices_.Flip(state.Slot(), node->index);
    matrices.push_back(matrices_.Current(state.Slot(), node->index));
    lengths.push_back(BranchLengthFor(*node, info_, state));
  }
  if (matrices.empty()) return;
  for (int part = 0; part < NumParts(); ++part) {
    beagleUpdateTransitionMatrices(instance_.Number(), systems_.Current(state.Slot(), 0) + part,
                                   matrices.data(), nullptr, nullptr, lengths.data(),
                                   static_cast<int>(matrices.size()));
    for (int& matrix : matrices) ++matrix;
  }
}

int BeagleEngine::Partials(const TreeNode& node, const ChainState& state, int part) const {
  if (IsTip(node)) return node.index;
  return partials_.Current(state.Slot(), node.index - localTaxa.numLocalTaxa) + part;
}

void BeagleEngine::UpdatePartials(const ChainState& state, bool all, bool isScaled) {
  std::vector<BeagleOperation> operations;
  // Children come before their ancestor in this pass. So their buffers are flipped already when
  // the ancestor's operation looks them up, and the library, which works through the list in
  // order, has computed them.
  for (const TreeNode* node : TreeOf(state).intDownPass) {
    if (!all && !node->updateCl) continue;
    const int interior = node->index - localTaxa.numLocalTaxa;
    partials_.Flip(state.Slot(), interior);
    scalers_.Flip(state.Slot(), interior);
    for (int part = 0; part < NumParts(); ++part) {
      operations.push_back(
          {partials_.Current(state.Slot(), interior) + part,
           isScaled ? scalers_.Current(state.Slot(), interior) + part : BEAGLE_OP_NONE,
           BEAGLE_OP_NONE, Partials(*node->left, state, part),
           matrices_.Current(state.Slot(), node->left->index) + part,
           Partials(*node->right, state, part),
           matrices_.Current(state.Slot(), node->right->index) + part});
    }
  }
  if (operations.empty()) return;
  // No sum of scalers is made here, as the list may lack nodes that didn't change. SumPart adds up
  // those of all interior nodes.
  beagleUpdatePartials(instance_.Number(), operations.data(), static_cast<int>(operations.size()),
                       BEAGLE_OP_NONE);
}

// Ln likelihoods of the sites under one part of the model.
bool BeagleEngine::SumPart(const ChainState& state, int part, std::vector<KesFlt>& lnLikes) {
  const int number = instance_.Number();
  const BinaryTree& tree = TreeOf(state);
  int cumulative = BEAGLE_OP_NONE;
  if (filling_[state.Slot()].isScaled) {
    cumulative = cumulative_;
    std::vector<int> scalers;
    for (const TreeNode* node : tree.intDownPass) {
      scalers.push_back(scalers_.Current(state.Slot(), node->index - localTaxa.numLocalTaxa) +
                        part);
    }
    // The buffer is shared by all slots and parts and may still hold an earlier sum.
    beagleResetScaleFactors(number, cumulative);
    beagleAccumulateScaleFactors(number, scalers.data(), static_cast<int>(scalers.size()),
                                 cumulative);
  }
  const std::vector<KesFlt> freqs = ModelFrequencies(info_, state);
  const std::vector<KesFlt> shares = CategoryShares(info_, state);
  const std::vector<double> weights =
      NumParts() > 1 ? std::vector<double>{shares[part]} : std::vector<double>(shares);
  const int buffer = 0;
  beagleSetStateFrequencies(number, buffer, freqs.data());
  beagleSetCategoryWeights(number, buffer, weights.data());

  const TreeNode& basal = *tree.root->left;
  const int partials = Partials(basal, state, part);
  double sum = 0.0;
  int result = 0;
  if (tree.isRooted) {
    result = beagleCalculateRootLogLikelihoods(number, &partials, &buffer, &buffer, &cumulative, 1,
                                               &sum);
  } else {
    // An unrooted tree hangs from a tip, so the likelihood is taken across the branch between that
    // tip and the node next to it.
    const int rootTip = tree.root->index;
    const int matrix = matrices_.Current(state.Slot(), basal.index) + part;
    result =
        beagleCalculateEdgeLogLikelihoods(number, &partials, &rootTip, &matrix, nullptr, nullptr,
                                          &buffer, &buffer, &cumulative, 1, &sum, nullptr, nullptr);
  }
  // A floating point error may only mean that some site became 0, which SumSites finds and scalers
  // can cure. Other errors are final.
  if (result != BEAGLE_SUCCESS && result != BEAGLE_ERROR_FLOATING_POINT) {
    hasFailed_ = YES;
    return NO;
  }
  lnLikes.resize(info_.numCompChars);
  // The library gives the sites of its last calculation, so this has to come before the next
  // part's.
  return beagleGetSiteLogLikelihoods(number, lnLikes.data()) == BEAGLE_SUCCESS;
}

// NO when some site can't be told from 0.
bool BeagleEngine::SumSites(const ChainState& state) {
  constexpr KesFlt kLowest = -std::numeric_limits<KesFlt>::infinity();
  std::vector<KesFlt> total(info_.numCompChars, kLowest);
  std::vector<KesFlt> lnLikes;
  const std::size_t padded = BlocksFor(info_.numCompChars) * kBlockSites;
  sites_.likes.assign(padded, 1.0);
  sites_.scalers.assign(padded, 0.0);
  if (CategoryShares(info_, state)[0] == 0.0) return YES;  // all sites are invariable
  for (int part = 0; part < NumParts(); ++part) {
    if (!SumPart(state, part, lnLikes)) return NO;
    for (std::size_t i = 0; i < total.size(); ++i) {
      const KesFlt larger = std::max(total[i], lnLikes[i]);
      const KesFlt smaller = std::min(total[i], lnLikes[i]);
      // Adds likelihoods that are given as logarithms: ln 0.2 = -1.609 and ln 0.1 = -2.303 give
      // -1.609 + ln(1 + 0.5) = -1.204 = ln 0.3. A likelihood of 0 is left out, as the difference
      // of two infinities is no number.
      total[i] = smaller == kLowest ? larger : larger + std::log1p(std::exp(smaller - larger));
    }
  }
  // Without scalers, small numbers lose their digits before they become 0.
  const KesFlt leastSafe = filling_[state.Slot()].isScaled ? std::numeric_limits<KesFlt>::lowest()
                           : IsSingle()                    ? -60.0
                                                           : -600.0;
  for (std::size_t i = 0; i < total.size(); ++i) {
    // Written this way round so that NaN is refused too.
    if (!(total[i] >= leastSafe)) return NO;
    sites_.scalers[i] = std::max(std::floor(-total[i] / kLnScaleStep), 0.0);
    sites_.likes[i] = std::exp(total[i] - LnScale(sites_.scalers[i]));
  }
  return YES;
}

bool BeagleEngine::Compute(const ChainState& state, bool all, bool isScaled) {
  // Comes first, as SumPart looks here whether there are scalers to add.
  filling_[state.Slot()] = {YES, isScaled};
  UpdateMatrices(state, all);
  UpdatePartials(state, all, isScaled);
  return SumSites(state);
}

KesFlt BeagleEngine::Evaluate(const ChainState& state, int weightRow) {
  const int slot = state.Slot();
  // Only the first evaluation of a try may save this; a later one would save what the try itself
  // has done.
  if (updated_ < 0) beforeTry_ = filling_[slot];
  updated_ = slot;
  if ((info_.cijkTouched || info_.allTouched || !filling_[slot].isComplete) &&
      UpdateSystems(state) != NO_ERROR) {
    return kNoLikelihood;
  }
  // Now and then a chain finds out whether it still needs the scalers.
  const bool isDynamic = beagleSettings.beagleScalingScheme == BEAGLE_SCALE_DYNAMIC;
  // With a frequency of 100, the 100th evaluation after scalers became necessary goes without
  // them. If that fails, they are back and the count starts again.
  if (isDynamic && needsScaling_[slot] &&
      ++numScaled_[slot] >= std::max(beagleSettings.beagleScalingFrequency, 1)) {
    needsScaling_[slot] = NO;
  }
  bool isScaled = needsScaling_[slot];
  // When scaling begins or ends, nodes that didn't change need new partials too, since theirs were
  // computed the other way.
  const bool all = info_.allTouched || info_.cijkTouched || !filling_[slot].isComplete ||
                   filling_[slot].isScaled != isScaled;
  bool isDone = Compute(state, all, isScaled);
  if (!isDone && !isScaled && !hasFailed_) {
    // Some site was too small, so everything is computed once more with scalers. Undo leaves
    // needsScaling_ as it is set here.
    needsScaling_[slot] = isScaled = YES;
    numScaled_[slot] = 0;
    isDone = Compute(state, YES, isScaled);
  }
  if (!isDone) {
    hasFailed_ = NO;
    return HasNoLikelihood(info_.division,
                           "WARNING: BEAGLE could not compute the likelihood of division %d\n",
                           info_.division + 1);
  }
  return likelihood_({info_, state, {}, &patterns_, patterns_.Weights(weightRow), &sites_});
}

// Uses the buffers as the last Evaluate of this slot left them. The sites are summed again because
// sites_ may hold those of another slot.
KesFlt BeagleEngine::WithWeights(const ChainState& state, int weightRow) {
  if (!SumSites(state)) return kNoLikelihood;
  return likelihood_({info_, state, {}, &patterns_, patterns_.Weights(weightRow), &sites_});
}

void BeagleEngine::Accept() {
  for (FlipPool<int>* pool : {&partials_, &scalers_, &matrices_, &systems_}) pool->Accept();
  updated_ = -1;
}

void BeagleEngine::Undo() {
  for (FlipPool<int>* pool : {&partials_, &scalers_, &matrices_, &systems_}) pool->Undo();
  // This has to go back with the buffers, or it would describe those of the try.
  if (updated_ >= 0) filling_[updated_] = beforeTry_;
  updated_ = -1;
}

void PrintInstance(int division, const BeagleInstanceDetails& details) {
  KestrelPrint("\n");
  PrintMessage("Using BEAGLE resource %i for division %d: (non-threaded)\n", details.resourceNumber,
               division + 1);
  PrintMessage("   Rsrc Name : %s\n", details.resourceName);
  PrintMessage("   Impl Name : %s\n", details.implName);
  PrintMessage("   Flags:%s\n", BeagleFlagNames(details.flags).c_str());
}

}  // namespace

std::unique_ptr<DivisionEngine> MakeBeagleEngine(const ModelInfo& info,
                                                 KesFlt (*likelihood)(const SiteTask& task)) {
  const BinaryTree& tree = ChainState(0, 0).Tree(*info.brlensParam);
  const int parts = info.numCijkParts;
  // One set more than there are chains, for what a try computes.
  const int slots = chainStates.numLocalChains + 1;
  int compactTips = 0;
  for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) {
    // The same test decides in SetTip, so the kinds of buffers asked for are those that get
    // filled. Each tip that fails it adds one to the buffers for partials.
    compactTips += HasOnlyPlainStates(info, taxon) ? 1 : 0;
  }
  const std::vector<int>& resources = beagleSettings.beagleResource;
  // Instances go round the listed resources: with 2 of them, the third instance has 2 % 2 = 0, the
  // first again. Without a list the library chooses.
  int resource =
      resources.empty() ? 0 : resources[beagleSettings.beagleInstanceCount % resources.size()];
  const bool isAlways = beagleSettings.beagleScalingScheme == BEAGLE_SCALE_ALWAYS;
  BeagleInstanceDetails details{};
  // Scalers as logarithms are a requirement when scaling always, while beagleFlags are mere
  // preferences.
  Instance instance(beagleCreateInstance(
      localTaxa.numLocalTaxa, slots * tree.nIntNodes * parts + localTaxa.numLocalTaxa - compactTips,
      compactTips, info.numModelStates, info.numCompChars, slots * parts,
      slots * tree.nNodes * parts, NumCategories(info), slots * tree.nIntNodes * parts + 1,
      resources.empty() ? nullptr : &resource, resources.empty() ? 0 : 1,
      beagleSettings.beagleFlags, isAlways ? BEAGLE_FLAG_SCALERS_LOG : 0, &details));
  if (instance.Number() < 0) {
    PrintMessage("Failed to start BEAGLE instance\n");
    return nullptr;
  }
  PrintInstance(info.division, details);
  ++beagleSettings.beagleInstanceCount;
  return std::make_unique<BeagleEngine>(info, likelihood, std::move(instance));
}

}  // namespace kestrel
