#include "tarpan/optimise/rate_categories.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstddef>
#include <limits>
#include <map>
#include <numeric>
#include <span>
#include <vector>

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
    // Constant columns must keep some rate to have a say in the lengths of the tree.
    constexpr double kLowestRate = 0.02;
    constexpr double kGain = 1e-5;
    std::vector<SiteRate> best = start;
    std::vector<SiteRate> trials(start.size());
    std::vector<double> rates(start.size());
    std::vector<int> moving = AllSites(start.size());
    for (int step = 1; !moving.empty(); ++step) {
      const auto isLowest = [&](int site) { return best[site].rate <= kLowestRate; };
      if (spacing < 0.0) std::erase_if(moving, isLowest);
      for (const int site : moving) {
        rates[site] = start[site].rate + step * spacing;
        if (spacing < 0.0) rates[site] = std::max(rates[site], kLowestRate);
      }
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

// Sites that are to have one rate.
struct RateGroup {
  double rate;
  double columns;
};

// What it costs to give both groups one rate: about this much likelihood.
double CostOfJoining(const RateGroup& a, const RateGroup& b) {
  const double difference = std::log(b.rate / a.rate);
  return a.columns * b.columns / (a.columns + b.columns) * difference * difference;
}

RateGroup Join(const RateGroup& a, const RateGroup& b) {
  const double columns = a.columns + b.columns;
  const double share = b.columns / columns;
  return {a.rate * std::pow(b.rate / a.rate, share), columns};
}

// Finds at most `maxCategories` rates for all of these sites: joins the two neighbours that differ
// least until there are no more.
std::vector<double> GroupRates(std::span<const SiteRate> sites, std::span<const int> weights,
                               int maxCategories) {
  std::map<double, double> columnsOfRate;
  for (std::size_t i = 0; i < sites.size(); ++i) {
    columnsOfRate[sites[i].rate] += std::max(weights[i], 1);  // a bootstrap leaves some out
  }
  std::vector<RateGroup> groups;
  for (const auto& [rate, columns] : columnsOfRate) {
    if (!groups.empty() && rate < groups.back().rate + kEqualRates) {
      groups.back().columns += columns;
    } else {
      groups.push_back({rate, columns});
    }
  }
  while (groups.size() > static_cast<std::size_t>(maxCategories)) {
    std::size_t cheapest = 0;
    double leastCost = std::numeric_limits<double>::infinity();
    for (std::size_t i = 0; i + 1 < groups.size(); ++i) {
      const double cost = CostOfJoining(groups[i], groups[i + 1]);
      if (cost < leastCost) {
        leastCost = cost;
        cheapest = i;
      }
    }
    groups[cheapest] = Join(groups[cheapest], groups[cheapest + 1]);
    groups.erase(groups.begin() + static_cast<std::ptrdiff_t>(cheapest) + 1);
  }
  std::vector<double> rates;
  for (const RateGroup& group : groups) rates.push_back(group.rate);
  return rates;
}

void MakeCategories(treeInstance& tr, partitionInfo& partition, std::span<const SiteRate> found,
                    int maxCategories) {
  const auto take = [&](auto& all) {
    return std::span(all).subspan(partition.lower, partition.Width());
  };
  const std::span<const SiteRate> sites = take(found);
  partition.perSiteRates = GroupRates(sites, take(tr.cdta.patternWeight), maxCategories);
  partition.numberOfCategories = static_cast<int>(partition.perSiteRates.size());
  const std::span<int> categories = take(tr.cdta.rateCategory);
  for (std::size_t i = 0; i < sites.size(); ++i) {
    const auto nearest = std::ranges::min_element(
        partition.perSiteRates, {}, [&](double rate) { return std::abs(sites[i].rate - rate); });
    categories[i] = static_cast<int>(nearest - partition.perSiteRates.begin());
  }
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
