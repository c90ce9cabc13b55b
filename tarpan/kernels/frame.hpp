#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "common/aligned_vector.hpp"
#include "common/numerics/exact_sum.hpp"

// What the kernels know of the world: sites in plain arrays. They can be a thread's sites of a
// partition, all its sites, or a few that are tried at other rates.
namespace tarpan {

using common::ExactSum;  // the sums of all threads must not depend on their number

// Values that came below SCALE_LIMIT were multiplied by SCALE_FACTOR. This is counted.
inline constexpr double SCALE_LIMIT = 0x1p-256;
inline constexpr double SCALE_FACTOR = 0x1p+256;

inline constexpr int kGammaBlocks = 4;  // rates at each site under GAMMA and GAMMA_I

// How many numbers a vector holds for the states of a site at one rate: they fill whole registers,
// and there are kernels only for these sizes. The additional numbers are 0.
constexpr int PaddedStates(int states) {
  for (const int size : {2, 4, 8, 16, 20}) {
    if (states <= size) return size;
  }
  return 32;
}
// How many a site takes in a vector, a gap column and a sum table. `blocks` is 1 under CAT, else 4.
constexpr std::size_t SiteLength(int states, int blocks) {
  return static_cast<std::size_t>(PaddedStates(states)) * blocks;
}

// A reversible model, as the model's records hold it.
struct ModelArrays {
  int states = 0;
  std::span<const double> rates;        // of the CAT categories, or the four of GAMMA
  const double* eigenValues = nullptr;  // states - 1, positive
  const double* eigenVectors = nullptr;
  const double* inverseEigenVectors = nullptr;  // rows of states - 1
  const double* tipVectors = nullptr;           // a row of `states` for each code
  const double* frequencies = nullptr;          // read under GAMMA_I
  double invariantProportion = 0.0;             // read under GAMMA_I
};

// Where a vector keeps site i.
enum class SiteStorage {
  kAll,     // at place i
  kSlots,   // at place i, but gap sites are neither written nor read
  kPacked,  // behind the sites before it that are no gap sites
};

// Values of each site. A kernel reads only what its rate model needs.
struct Sites {
  int width = 0;
  const int* weights = nullptr;
  const int* rateCategory = nullptr;  // CAT: index into the rates
  // GAMMA_I: the one state, -1 when every state fits, or `states` when none does.
  const int* invariantCodes = nullptr;

  // Only protein and DNA under GAMMA have gap sites: other kernels store all.
  SiteStorage storage = SiteStorage::kAll;

  // A protein model for each site (GAMMA only): index into the models, or null.
  const int* proteinModel = nullptr;
  std::span<const ModelArrays> proteinModels;
};

// One end of a branch: the codes of a tip, or the vector of an inner node.
struct Side {
  const std::uint8_t* codes = nullptr;  // null for an inner node
  const double* vector = nullptr;
  const int* scaling = nullptr;  // scaling events at each site, or null when they aren't needed

  // Sites that are undetermined in everything behind this end, as bits, and the values that they
  // all have. Needed when the storage isn't kAll; a tip has no column.
  const std::uint32_t* gapBits = nullptr;
  const double* gapColumn = nullptr;

  // Of an inner node: for each site the first one that is known to have the same values, all
  // counted from where it begins. Or null.
  const int* firstEqual = nullptr;
  bool isFinished = true;  // see UpdateTask
};

// Computes the vector of a node from its two children. With two tips, or one, or none. A kernel
// that looks for equal sites can leave the vector unfinished: another update, a graft and its
// subtree can use it as it is, but it can't be the end of a branch.
struct UpdateTask {
  Side first, second;
  double firstBranch = 0.0, secondBranch = 0.0;  // logarithms of the branch values

  double* vector = nullptr;
  int* scaling = nullptr;                  // counts of each site, or null: only their total is kept
  const std::uint32_t* gapBits = nullptr;  // as JoinGapBits makes them
  double* gapColumn = nullptr;

  int* firstEqual = nullptr;  // receives as many. Null where the kernel looks for no equal sites.
  bool finish = true;
};

// Sets the bits that both children have, and returns their number among the `width` first ones.
int JoinGapBits(std::span<const std::uint32_t> first, std::span<const std::uint32_t> second,
                int width, std::span<std::uint32_t> joined);

// Evaluates the tree at one branch. At most one end is a tip.
struct EvaluateTask {
  Side first, second;
  double branch = 0.0;         // logarithm of the branch value
  double* siteLogs = nullptr;  // receives the log likelihood of each site, not weighted
};

// Prepares the derivatives at one branch, at any length of it.
struct SumTableTask {
  Side first, second;
  double* table = nullptr;  // SiteLength for each site, whatever the storage
};

// Evaluates the tree with a subtree in the middle of a branch, without a vector for the new node.
struct GraftTask {
  Side first, second;               // the ends of the branch, at most one of them a tip
  double branch = 0.0;              // logarithm of the value of either half
  const double* subtree = nullptr;  // as weighSubtree made it
};

// Derivatives of the log likelihood by the logarithm of the branch value.
struct BranchDerivatives {
  ExactSum first, second;
};

// Room for matrices and tables. It grows to what a kernel needs and can serve every call of a
// thread.
using Workspace = common::AlignedVector<double>;

// The kernels of a data type under a rate model.
struct KernelSet {
  // Returns the summed weights of the sites that were scaled, or 0 when they are counted one by
  // one.
  int (*update)(const ModelArrays&, const Sites&, const UpdateTask&, Workspace&) = nullptr;
  // Returns the weighted sum of the sites' log likelihoods, with the scaling that the ends count.
  ExactSum (*evaluate)(const ModelArrays&, const Sites&, const EvaluateTask&, Workspace&) = nullptr;
  void (*sumTable)(const ModelArrays&, const Sites&, const SumTableTask&, Workspace&) = nullptr;
  BranchDerivatives (*derivatives)(const ModelArrays&, const Sites&, const double* table,
                                   double branch, Workspace&) = nullptr;

  // These two are null where there are none. They don't serve sites with models of their own.
  // Prepares the subtree at the other end of its branch: SiteLength for each site.
  void (*weighSubtree)(const ModelArrays&, const Sites&, const Side& subtree, double branch,
                       double* table, Workspace&) = nullptr;
  // Returns the weighted sum of the sites' log likelihoods, without any scaling: three sides that
  // are just not scaled have a product that a number can still hold.
  ExactSum (*scoreGraft)(const ModelArrays&, const Sites&, const GraftTask&, Workspace&) = nullptr;

  // Finishes the vector of an inner node. Null where updates leave none unfinished.
  void (*finish)(const ModelArrays&, const Sites&, const int* firstEqual, double* vector,
                 Workspace&) = nullptr;
};

}  // namespace tarpan
