/*
 * Decides whether a node's vector can stay, by comparing what a step would compute it from with a
 * record of what it was last computed from: the numbers of the two children, the two branch
 * lengths and the number of the model. The constructor settles the model's number, then Find
 * compares a step and renews the record on a mismatch. That gives the node a new number, so a
 * parent's record no longer matches either; children have to be asked before parents. The records
 * are in PartitionSites and outlast a VectorReuse.
 */
#include "tarpan/likelihood/vector_reuse.hpp"

#include <algorithm>
#include <array>
#include <span>

#include "tarpan/records/node_links.hpp"

namespace tarpan {
namespace {

// Gives the model another number when it isn't the one of the last updates.
void NoticeModel(const PartitionView& view, VectorOrigins& origins) {
  const ModelArrays& model = view.model;
  const auto states = static_cast<std::size_t>(model.states);
  // All else in the model follows from these.
  const std::array<std::span<const double>, 3> parts = {
      std::span(model.eigenVectors, states * states), std::span(model.eigenValues, states - 1),
      model.rates};
  const std::array<std::size_t, 2> layout = {view.siteLength, view.countsEverySite ? 1U : 0U};
  bool same = origins.layout == layout;
  std::size_t start = 0;
  for (const std::span<const double> values : parts) {
    // The size comes first, as std::equal would read past the end of the kept values when the new
    // model has more of them.
    same = same && start + values.size() <= origins.modelValues.size() &&
           std::equal(values.begin(), values.end(), origins.modelValues.begin() + start);
    start += values.size();
  }
  // Kept values behind the compared ones mean another model too.
  if (same && start == origins.modelValues.size()) return;
  ++origins.model;
  origins.layout = layout;
  origins.modelValues.clear();
  for (const std::span<const double> values : parts) {
    origins.modelValues.insert(origins.modelValues.end(), values.begin(), values.end());
  }
}

}  // namespace

VectorReuse::VectorReuse(const PartitionView& view, PartitionSites& own, int mxtips)
    : own_(own),
      mxtips_(mxtips),
      // Gap sites have more than a vector, and models of sites aren't compared.
      isPossible_(view.sites.storage == SiteStorage::kAll && view.sites.proteinModel == nullptr) {
  if (isPossible_) NoticeModel(view, own.origins);
}

std::uint64_t VectorReuse::Number(int node) const {
  return isTip(node, mxtips_) ? static_cast<std::uint64_t>(node)
                              : own_.origins.numbers[node - mxtips_ - 1];
}

bool VectorReuse::Find(const traversalEntry& step, double firstBranch, double secondBranch) {
  const int inner = step.pNumber - mxtips_ - 1;
  VectorOrigin origin;
  if (isPossible_) {
    origin = {{Number(step.qNumber), Number(step.rNumber)},
              {firstBranch, secondBranch},
              own_.origins.model};
    if (origin == own_.origins.ofVector[inner]) return true;
  }
  // The record changes before the vector does, so leaving out the computation after a false result
  // would make the next call find a vector that isn't there.
  own_.origins.ofVector[inner] = origin;
  own_.origins.numbers[inner] = ++own_.origins.lastNumber;
  return false;
}

}  // namespace tarpan
