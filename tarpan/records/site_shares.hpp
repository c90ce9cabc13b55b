#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "common/aligned_vector.hpp"
#include "common/numerics/exact_sum.hpp"
#include "tarpan/records/vector_origins.hpp"

namespace tarpan {

struct treeInstance;

// The sites of one partition that one thread computes, in increasing order of their pattern.
struct PartitionSites {
  int width = 0;
  int firstPattern = 0;  // pattern of site i: firstPattern + i * threads

  std::vector<int> weights;
  std::vector<int> invariantCodes;
  std::vector<int> rateCategory;
  std::vector<int> perSiteAAModel;  // protein model of each site (-X)

  std::vector<std::uint8_t> tipCodes;  // tip after tip
  const std::uint8_t* TipSequence(int tip) const {
    return tipCodes.data() + (tip - 1) * static_cast<std::size_t>(width);
  }

  // By inner node number - mxtips - 1, then spare ones. They come into being when they are first
  // computed.
  std::vector<common::AlignedVector<double>> partialVectors;
  std::vector<std::vector<int>> siteScaling;  // scaling events at each site below the node
  std::vector<std::uint64_t> globalScaler;    // by node number: their weighted total
  std::vector<std::vector<int>> firstEqual;   // for each site the first one with the same values
  std::vector<std::uint8_t> isFinished;       // whether the vector can be the end of a branch
  VectorOrigins origins;

  // Sites that are undetermined in everything below a node, and the values they all have.
  int gapVectorWords = 0;
  std::vector<std::uint32_t> gapBits;        // a row for each node number
  common::AlignedVector<double> gapColumns;  // by inner node
  const std::uint32_t* GapBits(int node) const {
    return gapBits.data() + static_cast<std::size_t>(node) * gapVectorWords;
  }

  common::AlignedVector<double> sumBuffer;      // for the derivatives at one branch
  common::AlignedVector<double> subtreeBuffer;  // a subtree that is tried in many branches
  std::vector<double> perSiteLL;
};

// What one thread owns. Nobody else writes it during a job.
struct SiteShare {
  std::vector<PartitionSites> partitions;
  common::AlignedVector<double> workspace;  // matrices and tables of the kernel at hand

  // Results of a job.
  std::vector<common::ExactSum> likelihoods;                          // by partition
  std::vector<std::uint64_t> scalings;                                // not yet counted in them
  std::vector<common::ExactSum> firstDerivatives, secondDerivatives;  // by set of branch lengths
};

// Deals out the patterns of all partitions: pattern i belongs to thread i mod the number of
// threads. Vectors are dropped, so a full traversal comes next.
void DealOutPatterns(treeInstance& tr);

// The same after a change of the data, for all threads that are free. Also sizes what the jobs
// leave in the tree's record, and makes them compute all partitions.
void threadFixModelIndices(treeInstance& tr);

// Gives the threads new values of what changes without a new alignment: weights, invariant codes,
// CAT categories and the protein models of sites.
void CopySiteValues(treeInstance& tr);

// Makes the next updates compute all vectors, also those that wouldn't change.
void ForgetVectors(treeInstance& tr);

}  // namespace tarpan
