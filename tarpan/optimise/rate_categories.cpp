#include "tarpan/optimise/rate_categories.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstddef>
#include <numeric>
#include <span>
#include <vector>

#include "common/numerics/exact_sum.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/rate_trials.hpp"
#include "tarpan/likelihood/traversal.hpp"
#include "tarpan/models/site_rates.hpp"

namespace tarpan {
namespace {

constexpr double kEqualRates = 0.001;

// A rate of a site, and its weighted log likelihood there.
struct SiteRate {
  double rate;
  double likelihood;
};

// The sites of one partition that one thread has.
class SiteRateSearch {
 public:
  SiteRateSearch(const treeInstance& tr, const SiteShare& share, int model)
      : tr_(tr), share_(share), model_(model) {}

  // The best rates on a grid around these.
  std::vector<SiteRate> Run(const std::vector<double>& rates, double stepDown,
                            double stepUp) const {
    std::vector<SiteRate> start(rates.size());
    Try(AllSites(rates.size()), rates, start);
    std::vector<SiteRate> best = Walk(start, -stepDown);
    const std::vector<SiteRate> above = Walk(start, stepUp);
    for (std::size_t i = 0; i < best.size(); ++i) {
      if (above[i].likelihood > best[i].likelihood) best[i] = above[i];
    }
    return best;
  }

 private:
  static std::vector<int> AllSites(std::size_t count) {
    std::vector<int> sites(count);
    std::iota(sites.begin(), sites.end(), 0);
    return sites;
  }

  // Goes from each site's start in steps of `spacing` for as long as that makes the site better.
  std::vector<SiteRate> Walk(const std::vector<SiteRate>& start, double spacing) const {
    constexpr double kLowestRate = 0.0001;
    constexpr double kGain = 1e-5;
    std::vector<SiteRate> best = start;
    std::vector<SiteRate> trials(start.size());
    std::vector<double> rates(start.size());
    std::vector<int> moving = AllSites(start.size());
    for (int step = 1; !moving.empty(); ++step) {
      for (const int site : moving) rates[site] = start[site].rate + step * spacing;
      std::erase_if(moving, [&](int site) { return rates[site] <= kLowestRate; });
      Try(moving, rates, trials);
      std::erase_if(moving, [&](int site) {
        return !(trials[site].likelihood > best[site].likelihood + kGain);
      });
      for (const int site : moving) best[site] = trials[site];
    }
    return best;
  }

  // Evaluates these sites. Equal rates go together, so that they share their matrices.
  void Try(std::vector<int> sites, const std::vector<double>& rateOfSite,
           std::vector<SiteRate>& results) const {
    std::ranges::stable_sort(sites, {}, [&](int site) { return rateOfSite[site]; });
    std::vector<double> rates;
    for (const int site : sites) rates.push_back(rateOfSite[site]);
    const std::vector<double> likelihoods =
        evaluatePartialGeneric(tr_, share_, sites, rates, model_);
    for (std::size_t i = 0; i < sites.size(); ++i) results[sites[i]] = {rates[i], likelihoods[i]};
  }

  const treeInstance& tr_;
  const SiteShare& share_;
  int model_;
};

// Finds a better rate for every pattern. The grid becomes finer from one call to the next.
std::vector<SiteRate> OptimiseSiteRates(treeInstance& tr) {
  determineFullTraversal(tr.start, tr);
  const int round = tr.optimizeRateCategoryInvocations++;
  const double stepDown = round == 1 ? 0.5 : std::max(0.001, 0.05 / round);
  const double stepUp = round == 1 ? 1.0 : std::max(0.001, 0.1 / round);
  const int threads = tr.threads.Threads();
  std::vector<SiteRate> found(tr.cdta.endsite);
  masterBarrier(tr, [&](SiteShare& share) {
    for (int model = 0; model < tr.NumberOfModels(); ++model) {
      const PartitionSites& sites = share.partitions[model];
      const auto pattern = [&](int site) { return sites.firstPattern + site * threads; };
      std::vector<double> rates;
      for (int i = 0; i < sites.width; ++i) {
        rates.push_back(tr.cdta.storedPatternRate[pattern(i)]);
      }
      const std::vector<SiteRate> best =
          SiteRateSearch(tr, share, model).Run(rates, stepDown, stepUp);
      for (int i = 0; i < sites.width; ++i) found[pattern(i)] = best[i];
    }
  });
  return found;
}

// Joins sites of nearly the same rate. The likelihoods add up. The order of the sites doesn't
// matter: it changes when bases are renamed.
std::vector<SiteRate> PoolRates(std::span<const SiteRate> sites) {
  std::vector<SiteRate> sorted(sites.begin(), sites.end());
  std::ranges::sort(sorted, {}, &SiteRate::rate);
  std::vector<SiteRate> pools;
  common::ExactSum likelihood;  // of the last one
  for (const SiteRate& site : sorted) {
    if (pools.empty() || site.rate >= pools.back().rate + kEqualRates) {
      pools.push_back({site.rate, 0.0});
      likelihood = {};
    }
    likelihood.Add(site.likelihood);
    pools.back().likelihood = likelihood;
  }
  return pools;
}

// Sorts the sites of a partition into the category that has their rate, or the nearest one.
void categorizePartition(std::span<const SiteRate> sites, std::span<const double> categories,
                         std::span<int> rateCategory) {
  for (std::size_t i = 0; i < sites.size(); ++i) {
    const auto distance = [&](double rate) { return std::abs(sites[i].rate - rate); };
    auto chosen =
        std::ranges::find_if(categories, [&](double rate) { return distance(rate) < kEqualRates; });
    if (chosen == categories.end()) chosen = std::ranges::min_element(categories, {}, distance);
    rateCategory[i] = static_cast<int>(chosen - categories.begin());
  }
}

void MakeCategories(treeInstance& tr, partitionInfo& partition, std::span<const SiteRate> found,
                    int maxCategories) {
  const auto sites = found.subspan(partition.lower, partition.Width());
  std::vector<SiteRate> pools = PoolRates(sites);
  // Those that explain most of the data come first.
  std::ranges::stable_sort(pools, {}, &SiteRate::likelihood);
  if (pools.size() > static_cast<std::size_t>(maxCategories)) pools.resize(maxCategories);
  partition.perSiteRates.clear();
  for (const SiteRate& pool : pools) partition.perSiteRates.push_back(pool.rate);
  partition.numberOfCategories = static_cast<int>(pools.size());
  categorizePartition(sites, partition.perSiteRates,
                      std::span(tr.cdta.rateCategory).subspan(partition.lower, partition.Width()));
}

// Scales the rates to a mean of 1 and the branch lengths the other way. So the likelihood stays,
// and the next search begins where this one has ended.
void ScaleRates(treeInstance& tr) {
  const std::vector<double> means = MeanSiteRates(tr);
  for (std::size_t model = 0; model < tr.partitionData.size(); ++model) {
    const partitionInfo& partition = tr.partitionData[model];
    const auto rates =
        std::span(tr.cdta.storedPatternRate).subspan(partition.lower, partition.Width());
    for (double& rate : rates) rate /= means[model % means.size()];
  }
  for (std::size_t i = 0; i < tr.storage.z.size(); ++i) {
    double& z = tr.storage.z[i];
    z = std::clamp(std::pow(z, means[i % means.size()]), zmin, zmax);
  }
  updatePerSiteRates(tr, true);
}

// The categories of all sites and the branch lengths, to go back to.
struct SavedCategories {
  explicit SavedCategories(const treeInstance& tr)
      : rateCategory(tr.cdta.rateCategory),
        storedPatternRate(tr.cdta.storedPatternRate),
        z(tr.storage.z) {
    for (const partitionInfo& partition : tr.partitionData) rates.push_back(partition.perSiteRates);
  }
  void Restore(treeInstance& tr) const {
    tr.cdta.rateCategory = rateCategory;
    tr.cdta.storedPatternRate = storedPatternRate;
    tr.storage.z = z;
    for (std::size_t i = 0; i < rates.size(); ++i) {
      tr.partitionData[i].perSiteRates = rates[i];
      tr.partitionData[i].numberOfCategories = static_cast<int>(rates[i].size());
    }
  }

  std::vector<int> rateCategory;
  std::vector<double> storedPatternRate;
  std::vector<double> z;
  std::vector<std::vector<double>> rates;
};

}  // namespace

void optimizeRateCategories(treeInstance& tr, int maxCategories) {
  assert(maxCategories > 0);
  if (maxCategories == 1) return;
  const double before = tr.likelihood;
  const SavedCategories saved(tr);
  const std::vector<SiteRate> found = OptimiseSiteRates(tr);
  for (std::size_t i = 0; i < found.size(); ++i) tr.cdta.storedPatternRate[i] = found[i].rate;
  for (partitionInfo& partition : tr.partitionData) {
    MakeCategories(tr, partition, found, maxCategories);
  }
  ScaleRates(tr);
  evaluateGenericInitrav(tr, tr.start);
  if (tr.likelihood >= before) return;
  saved.Restore(tr);
  updatePerSiteRates(tr, false);
  evaluateGenericInitrav(tr, tr.start);
}

}  // namespace tarpan
