#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "common/simd/pack.hpp"
#include "common/simd/transpose.hpp"
#include "tarpan/kernels/site_groups.hpp"

// The loops over the sites of proteins under gamma rates. Nothing here may need more than this
// folder's plainest headers: one of the files that include it is compiled for new processors, and
// what it shares with others might be taken from there.
namespace tarpan {

inline constexpr int kGroupRates = 4;
inline constexpr int kGroupSite = 20 * kGroupRates;
inline constexpr int kGroupMatrix = 20 * 24;  // room for the longest columns

// What lies behind a branch. The values of its sites are at some places, or the products of the
// branch's matrices and them.
struct GroupBranch {
  const double* matrices = nullptr;  // by rate
  bool hasProducts = false;
};

// A site to compute: what it has behind one branch or two, and where its values go.
struct SiteJob {
  const double* first = nullptr;
  const double* second = nullptr;
  double* out = nullptr;
};

struct GroupLoops {
  // Lays out a matrix for the other loops, each column times its factor. `step` leads from one
  // column to the next.
  void (*scale)(const double* columns, int step, const double* factors, double* matrix);
  // Leaves the products of the matrices and the first values, those of a tip at every rate.
  void (*multiply)(const double* matrices, std::span<const SiteJob> jobs, bool isTip);
  // Without `eigenVectors`, the vector remains unfinished. `isSmall` receives for each job whether
  // its last value is below `limit`.
  void (*update)(const GroupBranch& first, const GroupBranch& second, const double* eigenVectors,
                 std::span<const SiteJob> jobs, double limit, std::uint8_t* isSmall);
  void (*finish)(const double* eigenVectors, std::span<const SiteJob> jobs);
  // As `weighSubtree` and `scoreGraft` do it. The latter takes up to kSitesTogether sites, and
  // `subtree` has those of all jobs.
  void (*weigh)(const GroupBranch& first, const double* frequencies, std::span<const SiteJob> jobs);
  void (*graft)(const GroupBranch& first, const GroupBranch& second, const double* subtree,
                std::span<const SiteJob> jobs, double* sums);
};
// For registers of two, four and eight numbers.
extern const GroupLoops plainLoops, avx2Loops, wideLoops;

// The jobs of a group. The last one is repeated when there are no more.
template <class Group>
struct GroupJobs {
  typename Group::Places first, second;
  std::array<double*, Group::kSites> out;

  SIMD_INLINE GroupJobs(std::span<const SiteJob> jobs, std::size_t start) {
    for (int n = 0; n < Group::kSites; ++n) {
      const SiteJob& job = jobs[start + n < jobs.size() ? start + n : jobs.size() - 1];
      first[n] = job.first;
      second[n] = job.second;
      out[n] = job.out;
    }
  }
  // Has the values fetched that the next group will need.
  SIMD_INLINE static void FetchNext(std::span<const SiteJob> jobs, std::size_t start) {
    for (std::size_t i = start + Group::kSites; i < start + 2 * Group::kSites && i < jobs.size();
         ++i) {
      for (int line = 0; line < kGroupSite; line += 8) {
        __builtin_prefetch(jobs[i].first + line);
        __builtin_prefetch(jobs[i].second + line);
      }
    }
  }
  // To the next rate.
  SIMD_INLINE void GoOn(int firstStep = 20) {
    for (int n = 0; n < Group::kSites; ++n) {
      first[n] += firstStep;
      second[n] += 20;
      out[n] += 20;
    }
  }
};

template <class Group, bool HasProducts>
SIMD_INLINE Group GroupBehind(const double* matrices, int rate,
                              const typename Group::Places& values) {
  if constexpr (HasProducts) return Group::Load(values);
  return MultiplyGroup<Group>(matrices + rate * kGroupMatrix, values);
}

template <class Group>
SIMD_INLINE void ScaleColumns(const double* columns, int step, const double* factors,
                              double* matrix) {
  for (int k = 0; k < 20; ++k) {
    Group::ScaleColumn(columns + k * step, factors[k], matrix + k * Group::kColumn);
  }
}

template <class Group>
SIMD_INLINE void MultiplyJobs(const double* matrices, std::span<const SiteJob> jobs, bool isTip) {
  for (std::size_t start = 0; start < jobs.size(); start += Group::kSites) {
    GroupJobs<Group> group(jobs, start);
    if (!isTip) GroupJobs<Group>::FetchNext(jobs, start);
    for (int rate = 0; rate < kGroupRates; ++rate) {
      GroupBehind<Group, false>(matrices, rate, group.first).Store(group.out);
      group.GoOn(isTip ? 0 : 20);
    }
  }
}

template <class Group, bool FirstProducts, bool SecondProducts>
SIMD_INLINE void UpdateJobs(const double* first, const double* second, const double* eigenVectors,
                            std::span<const SiteJob> jobs, double limit, std::uint8_t* isSmall) {
  for (std::size_t start = 0; start < jobs.size(); start += Group::kSites) {
    GroupJobs<Group> group(jobs, start);
    GroupJobs<Group>::FetchNext(jobs, start);
    // Every element is stored below, and zeros would take time.
    // NOLINTNEXTLINE(cppcoreguidelines-pro-type-member-init)
    alignas(64) std::array<double, 20 * Group::kSites> elements;
    typename Group::Places places;
    std::array<double*, Group::kSites> out{};
    for (int n = 0; n < Group::kSites; ++n) places[n] = out[n] = elements.data() + 20 * n;
    for (int rate = 0; rate < kGroupRates; ++rate) {
      Group products = GroupBehind<Group, FirstProducts>(first, rate, group.first);
      products *= GroupBehind<Group, SecondProducts>(second, rate, group.second);
      if (eigenVectors == nullptr) {
        products.Store(group.out);
      } else {
        products.Store(out);
        AddGroupColumns<Group>(eigenVectors, places, 0, 1).Store(group.out);
      }
      group.GoOn();
    }
    for (std::size_t n = 0; n < Group::kSites && start + n < jobs.size(); ++n) {
      const double last = group.out[n][-1];
      isSmall[start + n] = last < limit && last > -limit ? 1 : 0;
    }
  }
}

template <class Group>
SIMD_INLINE void FinishJobs(const double* eigenVectors, std::span<const SiteJob> jobs) {
  for (std::size_t start = 0; start < jobs.size(); start += Group::kSites) {
    GroupJobs<Group> group(jobs, start);
    for (int rate = 0; rate < kGroupRates; ++rate) {
      AddGroupColumns<Group>(eigenVectors, group.first, 0, 1).Store(group.out);
      group.GoOn();
    }
  }
}

template <class Group, bool HasProducts>
SIMD_INLINE void WeighJobs(const double* matrices, const double* frequencies,
                           std::span<const SiteJob> jobs) {
  typename Group::Places weights;
  weights.fill(frequencies);
  for (std::size_t start = 0; start < jobs.size(); start += Group::kSites) {
    GroupJobs<Group> group(jobs, start);
    for (int rate = 0; rate < kGroupRates; ++rate) {
      Group values = GroupBehind<Group, HasProducts>(matrices, rate, group.first);
      (values *= Group::Load(weights)).Store(group.out);
      group.GoOn();
    }
  }
}

// Parts of the likelihoods of a group of sites, without the weight of a rate. `subtree` has those
// of the group.
template <class Group, bool FirstProducts, bool SecondProducts>
SIMD_INLINE auto SumGraftGroup(const double* first, const double* second, GroupJobs<Group> group,
                               typename Group::Places subtree) {
  std::array<Group, 2> sums;  // of even and of odd rates
  for (int rate = 0; rate < kGroupRates; ++rate) {
    Group values = GroupBehind<Group, FirstProducts>(first, rate, group.first);
    values *= GroupBehind<Group, SecondProducts>(second, rate, group.second);
    values *= Group::Load(subtree);
    if (rate < 2) {
      sums[rate] = values;
    } else {
      sums[rate % 2] += values;
    }
    group.GoOn();
    for (const double*& place : subtree) place += 20;
  }
  return (sums[0] += sums[1]).AddFours();
}

template <class Group, bool FirstProducts, bool SecondProducts>
SIMD_INLINE void GraftJobs(const double* first, const double* second, const double* subtree,
                           std::span<const SiteJob> jobs, double* sums) {
  for (std::size_t start = 0; start < jobs.size(); start += 4, sums += 4) {
    std::array<common::simd::Pack<double, 4>, 4> rows;  // a site each
    for (std::size_t row = 0; row < 4; row += Group::kSites) {
      typename Group::Places places;
      for (std::size_t n = 0; n < places.size(); ++n) {
        const std::size_t site = start + row + n;
        places[n] = subtree + (site < jobs.size() ? site : jobs.size() - 1) * kGroupSite;
      }
      const auto parts = SumGraftGroup<Group, FirstProducts, SecondProducts>(
          first, second, GroupJobs<Group>(jobs, start + row), places);
      for (std::size_t n = 0; n < parts.size(); ++n) rows[row + n] = parts[n];
    }
    rows = common::simd::Transpose(rows);
    ((rows[0] + rows[2]) + (rows[1] + rows[3])).Store(sums);
  }
}

// Calls function.operator()<FirstProducts, SecondProducts>().
template <class Function>
void ChooseBranches(const GroupBranch& first, const GroupBranch& second, const Function& function) {
  if (first.hasProducts && second.hasProducts) {
    function.template operator()<true, true>();
  } else if (first.hasProducts) {
    function.template operator()<true, false>();
  } else if (second.hasProducts) {
    function.template operator()<false, true>();
  } else {
    function.template operator()<false, false>();
  }
}

template <class Group>
constexpr GroupLoops MakeGroupLoops() {
  GroupLoops loops = {};
  loops.scale = ScaleColumns<Group>;
  loops.multiply = [](const double* matrices, std::span<const SiteJob> jobs, bool isTip) {
    MultiplyJobs<Group>(matrices, jobs, isTip);
  };
  loops.update = [](const GroupBranch& first, const GroupBranch& second, const double* eigenVectors,
                    std::span<const SiteJob> jobs, double limit, std::uint8_t* isSmall) {
    ChooseBranches(first, second, [&]<bool FirstProducts, bool SecondProducts>() {
      UpdateJobs<Group, FirstProducts, SecondProducts>(first.matrices, second.matrices,
                                                       eigenVectors, jobs, limit, isSmall);
    });
  };
  loops.finish = [](const double* eigenVectors, std::span<const SiteJob> jobs) {
    FinishJobs<Group>(eigenVectors, jobs);
  };
  loops.weigh = [](const GroupBranch& first, const double* frequencies,
                   std::span<const SiteJob> jobs) {
    if (first.hasProducts) {
      WeighJobs<Group, true>(first.matrices, frequencies, jobs);
    } else {
      WeighJobs<Group, false>(first.matrices, frequencies, jobs);
    }
  };
  loops.graft = [](const GroupBranch& first, const GroupBranch& second, const double* subtree,
                   std::span<const SiteJob> jobs, double* sums) {
    ChooseBranches(first, second, [&]<bool FirstProducts, bool SecondProducts>() {
      GraftJobs<Group, FirstProducts, SecondProducts>(first.matrices, second.matrices, subtree,
                                                      jobs, sums);
    });
  };
  return loops;
}

}  // namespace tarpan
