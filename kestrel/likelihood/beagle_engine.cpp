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
#include "kestrel/likelihood/site_weights.hpp"
#include "kestrel/likelihood/tip_states.hpp"
#include "kestrel/likelihood/transition_probabilities.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/params.hpp"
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

const BinaryTree& CurrentTree(int division, int chain) {
  return GetTree(*modelSettings[division].brlensParam, chain, chainStates.state[chain]);
}
bool IsTip(const TreeNode& node) { return node.index < localTaxa.numLocalTaxa; }

// Each class of omega, and each rate category of the covarion model, has an eigen system of its own
// that holds its rate. Such a model is computed in parts, each with a single category.
int NumCategories(const ModelInfo& info) { return info.numCijkParts > 1 ? 1 : info.numGammaCats; }

bool IsSingle() { return (beagleSettings.beagleFlags & BEAGLE_FLAG_PRECISION_DOUBLE) == 0; }

// Buffers of the library are numbered. Each of these numbers stands for the first of as many
// buffers as there are parts.
class BeagleEngine : public DivisionEngine {
 public:
  BeagleEngine(int division, KesFlt (*likelihood)(const SiteTask& task), Instance instance);

  KesFlt Evaluate(int chain) override;
  KesFlt WithWeights(int chain, int weightRow) override;
  void Accept(int chain) override;
  void Undo(int chain) override;

 private:
  // How the buffers of a chain were computed.
  struct Filling {
    bool isComplete = NO;
    bool isScaled = NO;
  };

  int NumParts() const { return Info().numCijkParts; }
  const ModelInfo& Info() const { return modelSettings[division_]; }
  FlipPool<int> MakePool(int chains, int nodes, int first) const;
  void SetTip(int taxon);
  Status UpdateSystems(int chain);
  void UpdateMatrices(int chain, bool all);
  void UpdatePartials(int chain, bool all, bool isScaled);
  int Partials(const TreeNode& node, int chain, int part) const;
  bool SumPart(int chain, int part, std::vector<KesFlt>& lnLikes);
  bool SumSites(int chain);
  bool Compute(int chain, bool all, bool isScaled);

  int division_;
  KesFlt (*likelihood_)(const SiteTask& task);
  Instance instance_;
  SitePatterns patterns_;
  SiteLikelihoods sites_;
  FlipPool<int> partials_;  // of interior nodes
  FlipPool<int> scalers_;   // of interior nodes
  FlipPool<int> matrices_;  // of the branch above each node
  FlipPool<int> systems_;
  int cumulative_;                // sums of scalers, renewed for each evaluation
  std::vector<Filling> filling_;  // [chain]
  Filling beforeTry_;
  std::vector<bool> needsScaling_;  // [chain] some site was too small without
  std::vector<int> numScaled_;      // [chain] evaluations since then
  bool hasFailed_ = NO;
};

BeagleEngine::BeagleEngine(int division, KesFlt (*likelihood)(const SiteTask& task),
                           Instance instance)
    : DivisionEngine({division}),
      division_(division),
      likelihood_(likelihood),
      instance_(std::move(instance)),
      patterns_(GetSitePatterns(division)) {
  const int chains = chainStates.numLocalChains;
  const BinaryTree& tree = CurrentTree(division, 0);
  partials_ = MakePool(chains, tree.nIntNodes, localTaxa.numLocalTaxa);
  scalers_ = MakePool(chains, tree.nIntNodes, 0);
  matrices_ = MakePool(chains, tree.nNodes, 0);
  systems_ = MakePool(chains, 1, 0);
  cumulative_ = (chains + 1) * tree.nIntNodes * NumParts();
  filling_.resize(chains);
  needsScaling_.resize(chains, beagleSettings.beagleScalingScheme == BEAGLE_SCALE_ALWAYS);
  numScaled_.resize(chains);
  const std::vector<double> weights(Info().numCompChars, 1.0);
  beagleSetPatternWeights(instance_.Number(), weights.data());
  for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) SetTip(taxon);
}

FlipPool<int> BeagleEngine::MakePool(int chains, int nodes, int first) const {
  return {chains, nodes,
          [=, this](int slot, int node) { return first + (slot * nodes + node) * NumParts(); }};
}

// Sets of several states, and those of hidden classes, need a value for each state.
bool HasOnlyPlainStates(int division, int taxon) {
  const ModelInfo& info = modelSettings[division];
  if (info.numStates != info.numModelStates) return NO;
  for (int i = 0; i < info.numCompChars; ++i) {
    const int count = std::popcount(TipStates(division, taxon, i));
    if (count != 1 && count != info.numStates) return NO;
  }
  return YES;
}

void BeagleEngine::SetTip(int taxon) {
  const ModelInfo& info = Info();
  if (HasOnlyPlainStates(division_, taxon)) {
    std::vector<int> states;
    for (int i = 0; i < info.numCompChars; ++i) {
      const std::uint64_t set = TipStates(division_, taxon, i);
      states.push_back(std::popcount(set) == 1 ? std::countr_zero(set) : info.numStates);
    }
    beagleSetTipStates(instance_.Number(), taxon, states.data());
    return;
  }
  std::vector<double> partials;
  for (int i = 0; i < info.numCompChars; ++i) {
    const std::uint64_t set = TipStates(division_, taxon, i);
    for (int state = 0; state < info.numModelStates; ++state) {
      partials.push_back(set >> state % info.numStates & 1 ? 1.0 : 0.0);
    }
  }
  beagleSetTipPartials(instance_.Number(), taxon, partials.data());
}

Status BeagleEngine::UpdateSystems(int chain) {
  return UpDateCijk(division_, chain, [&](int part, const EigenSystem& system) {
    systems_.Flip(chain, 0);
    beagleSetEigenDecomposition(instance_.Number(), systems_.Current(chain, 0) + part,
                                system.vectors.Elements().data(), system.inverse.Elements().data(),
                                system.real.data());
  });
}

void BeagleEngine::UpdateMatrices(int chain, bool all) {
  const int state = chainStates.state[chain];
  KesFlt rate = GetRate(division_, chain);
  if (Info().pInvar != nullptr) rate /= 1.0 - GetParamVals(*Info().pInvar, chain, state)[0];
  std::vector<double> rates(NumCategories(Info()), rate);
  if (rates.size() > 1) {
    const std::span<const KesFlt> gammaRates = GetParamSubVals(*Info().shape, chain, state);
    for (std::size_t i = 0; i < rates.size(); ++i) rates[i] *= gammaRates[i];
  }
  beagleSetCategoryRates(instance_.Number(), rates.data());

  std::vector<int> matrices;
  std::vector<double> lengths;
  for (const TreeNode* node : CurrentTree(division_, chain).allDownPass) {
    if (node->anc == nullptr || !(all || node->updateTi)) continue;
    matrices_.Flip(chain, node->index);
    matrices.push_back(matrices_.Current(chain, node->index));
    lengths.push_back(BranchLengthFor(*node, division_, chain));
  }
  if (matrices.empty()) return;
  for (int part = 0; part < NumParts(); ++part) {
    beagleUpdateTransitionMatrices(instance_.Number(), systems_.Current(chain, 0) + part,
                                   matrices.data(), nullptr, nullptr, lengths.data(),
                                   static_cast<int>(matrices.size()));
    for (int& matrix : matrices) ++matrix;
  }
}

int BeagleEngine::Partials(const TreeNode& node, int chain, int part) const {
  if (IsTip(node)) return node.index;
  return partials_.Current(chain, node.index - localTaxa.numLocalTaxa) + part;
}

void BeagleEngine::UpdatePartials(int chain, bool all, bool isScaled) {
  std::vector<BeagleOperation> operations;
  for (const TreeNode* node : CurrentTree(division_, chain).intDownPass) {
    if (!all && !node->updateCl) continue;
    const int interior = node->index - localTaxa.numLocalTaxa;
    partials_.Flip(chain, interior);
    scalers_.Flip(chain, interior);
    for (int part = 0; part < NumParts(); ++part) {
      operations.push_back({partials_.Current(chain, interior) + part,
                            isScaled ? scalers_.Current(chain, interior) + part : BEAGLE_OP_NONE,
                            BEAGLE_OP_NONE, Partials(*node->left, chain, part),
                            matrices_.Current(chain, node->left->index) + part,
                            Partials(*node->right, chain, part),
                            matrices_.Current(chain, node->right->index) + part});
    }
  }
  if (operations.empty()) return;
  beagleUpdatePartials(instance_.Number(), operations.data(), static_cast<int>(operations.size()),
                       BEAGLE_OP_NONE);
}

// Ln likelihoods of the sites under one part of the model.
bool BeagleEngine::SumPart(int chain, int part, std::vector<KesFlt>& lnLikes) {
  const int number = instance_.Number();
  const BinaryTree& tree = CurrentTree(division_, chain);
  int cumulative = BEAGLE_OP_NONE;
  if (filling_[chain].isScaled) {
    cumulative = cumulative_;
    std::vector<int> scalers;
    for (const TreeNode* node : tree.intDownPass) {
      scalers.push_back(scalers_.Current(chain, node->index - localTaxa.numLocalTaxa) + part);
    }
    beagleResetScaleFactors(number, cumulative);
    beagleAccumulateScaleFactors(number, scalers.data(), static_cast<int>(scalers.size()),
                                 cumulative);
  }
  const std::vector<KesFlt> freqs = ModelFrequencies(division_, chain);
  const std::vector<KesFlt> shares = CategoryShares(division_, chain);
  const std::vector<double> weights =
      NumParts() > 1 ? std::vector<double>{shares[part]} : std::vector<double>(shares);
  const int buffer = 0;
  beagleSetStateFrequencies(number, buffer, freqs.data());
  beagleSetCategoryWeights(number, buffer, weights.data());

  const TreeNode& basal = *tree.root->left;
  const int partials = Partials(basal, chain, part);
  double sum = 0.0;
  int result = 0;
  if (tree.isRooted) {
    result = beagleCalculateRootLogLikelihoods(number, &partials, &buffer, &buffer, &cumulative, 1,
                                               &sum);
  } else {
    const int rootTip = tree.root->index;
    const int matrix = matrices_.Current(chain, basal.index) + part;
    result =
        beagleCalculateEdgeLogLikelihoods(number, &partials, &rootTip, &matrix, nullptr, nullptr,
                                          &buffer, &buffer, &cumulative, 1, &sum, nullptr, nullptr);
  }
  if (result != BEAGLE_SUCCESS && result != BEAGLE_ERROR_FLOATING_POINT) {
    hasFailed_ = YES;
    return NO;
  }
  lnLikes.resize(Info().numCompChars);
  return beagleGetSiteLogLikelihoods(number, lnLikes.data()) == BEAGLE_SUCCESS;
}

// NO when some site can't be told from 0.
bool BeagleEngine::SumSites(int chain) {
  constexpr KesFlt kLowest = -std::numeric_limits<KesFlt>::infinity();
  std::vector<KesFlt> total(Info().numCompChars, kLowest);
  std::vector<KesFlt> lnLikes;
  const std::size_t padded = BlocksFor(Info().numCompChars) * kBlockSites;
  sites_.likes.assign(padded, 1.0);
  sites_.scalers.assign(padded, 0.0);
  if (CategoryShares(division_, chain)[0] == 0.0) return YES;  // all sites are invariable
  for (int part = 0; part < NumParts(); ++part) {
    if (!SumPart(chain, part, lnLikes)) return NO;
    for (std::size_t i = 0; i < total.size(); ++i) {
      const KesFlt larger = std::max(total[i], lnLikes[i]);
      const KesFlt smaller = std::min(total[i], lnLikes[i]);
      total[i] = smaller == kLowest ? larger : larger + std::log1p(std::exp(smaller - larger));
    }
  }
  // Without scalers, small numbers lose their digits before they become 0.
  const KesFlt leastSafe = filling_[chain].isScaled ? std::numeric_limits<KesFlt>::lowest()
                           : IsSingle()             ? -60.0
                                                    : -600.0;
  for (std::size_t i = 0; i < total.size(); ++i) {
    if (!(total[i] >= leastSafe)) return NO;
    sites_.scalers[i] = std::max(std::floor(-total[i] / kLnScaleStep), 0.0);
    sites_.likes[i] = std::exp(total[i] - LnScale(sites_.scalers[i]));
  }
  return YES;
}

bool BeagleEngine::Compute(int chain, bool all, bool isScaled) {
  filling_[chain] = {YES, isScaled};
  UpdateMatrices(chain, all);
  UpdatePartials(chain, all, isScaled);
  return SumSites(chain);
}

KesFlt BeagleEngine::Evaluate(int chain) {
  beforeTry_ = filling_[chain];
  if ((Info().cijkTouched || Info().allTouched || !filling_[chain].isComplete) &&
      UpdateSystems(chain) != NO_ERROR) {
    return kNoLikelihood;
  }
  // Now and then a chain finds out whether it still needs the scalers.
  const bool isDynamic = beagleSettings.beagleScalingScheme == BEAGLE_SCALE_DYNAMIC;
  if (isDynamic && needsScaling_[chain] &&
      ++numScaled_[chain] >= std::max(beagleSettings.beagleScalingFrequency, 1)) {
    needsScaling_[chain] = NO;
  }
  bool isScaled = needsScaling_[chain];
  const bool all = Info().allTouched || Info().cijkTouched || !filling_[chain].isComplete ||
                   filling_[chain].isScaled != isScaled;
  bool isDone = Compute(chain, all, isScaled);
  if (!isDone && !isScaled && !hasFailed_) {
    needsScaling_[chain] = isScaled = YES;
    numScaled_[chain] = 0;
    isDone = Compute(chain, YES, isScaled);
  }
  if (!isDone) {
    hasFailed_ = NO;
    return HasNoLikelihood(division_,
                           "WARNING: BEAGLE could not compute the likelihood of division %d\n",
                           division_ + 1);
  }
  return likelihood_(
      {division_, chain, {}, &patterns_, patterns_.Weights(WeightRow(chain)), &sites_});
}

KesFlt BeagleEngine::WithWeights(int chain, int weightRow) {
  if (!SumSites(chain)) return kNoLikelihood;
  return likelihood_({division_, chain, {}, &patterns_, patterns_.Weights(weightRow), &sites_});
}

void BeagleEngine::Accept(int /*chain*/) {
  for (FlipPool<int>* pool : {&partials_, &scalers_, &matrices_, &systems_}) pool->Accept();
}

void BeagleEngine::Undo(int chain) {
  for (FlipPool<int>* pool : {&partials_, &scalers_, &matrices_, &systems_}) pool->Undo();
  filling_[chain] = beforeTry_;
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

std::unique_ptr<DivisionEngine> MakeBeagleEngine(int division,
                                                 KesFlt (*likelihood)(const SiteTask& task)) {
  const ModelInfo& info = modelSettings[division];
  const BinaryTree& tree = CurrentTree(division, 0);
  const int parts = info.numCijkParts;
  const int slots = chainStates.numLocalChains + 1;
  int compactTips = 0;
  for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) {
    compactTips += HasOnlyPlainStates(division, taxon) ? 1 : 0;
  }
  const std::vector<int>& resources = beagleSettings.beagleResource;
  int resource =
      resources.empty() ? 0 : resources[beagleSettings.beagleInstanceCount % resources.size()];
  const bool isAlways = beagleSettings.beagleScalingScheme == BEAGLE_SCALE_ALWAYS;
  BeagleInstanceDetails details{};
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
  PrintInstance(division, details);
  ++beagleSettings.beagleInstanceCount;
  return std::make_unique<BeagleEngine>(division, likelihood, std::move(instance));
}

}  // namespace kestrel
