#pragma once

#include <bitset>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "tarpan/records/alignment_records.hpp"
#include "tarpan/records/partition_records.hpp"
#include "tarpan/records/settings.hpp"
#include "tarpan/records/site_shares.hpp"
#include "tarpan/threads/job_runner.hpp"

namespace tarpan {

inline constexpr int NUM_BRANCHES = 128;  // the most sets of branch lengths
// Partitions that have a set of branch lengths of their own.
using PartitionSet = std::bitset<NUM_BRANCHES>;
inline constexpr int MASK_LENGTH = 32;  // bits in a word of a bit vector

// Rate heterogeneity.
inline constexpr int CAT = 0;      // a rate for each site, from a few categories
inline constexpr int GAMMA = 1;    // four rates at each site
inline constexpr int GAMMA_I = 2;  // the same, and sites that never change

// Branch values: z = exp(-length / fracchange).
inline constexpr double zmin = 1e-15;
inline constexpr double zmax = 0.999999;
inline constexpr double defaultz = 0.9;
inline constexpr double unlikely = -1e300;  // the score of no tree at all

struct treeNode;
using nodeptr = treeNode*;

// What a branch carries beside its length. Both its ends point to it.
struct placementBranchData;
struct branchInfo {
  placementBranchData* epa = nullptr;  // sequences that were placed here
  int support = 0;                     // percent
  nodeptr oP = nullptr, oQ = nullptr;  // the ends
};

// One end of a branch. A tip is one record. An inner node is a ring of three, one for each branch,
// and the vector of the node is that of the subtree seen from the record that holds `x`.
struct treeNode {
  nodeptr next = nullptr;  // in the ring; a tip's own address
  nodeptr back = nullptr;  // the other end of the branch
  double* z = nullptr;     // numBranches values, the same at both ends
  int number = 0;          // tips 1 to mxtips, then the inner nodes; shared by a ring
  int support = 0;
  std::int32_t tipHash = 0;
  bool x = false;
  branchInfo* bInf = nullptr;

  // Trees of single genes (-C): the neighbour and the flag in the tree of each partition, and which
  // of them have the node. None of them exists otherwise.
  nodeptr* backs = nullptr;
  std::uint8_t* xs = nullptr;
  std::uint32_t* isPresent = nullptr;
};

// A list of updates: each computes the vector of p from those of its children q and r, which come
// earlier in the list. Entry 0 is the branch at which the tree is then looked at: between p and q.
inline constexpr int TIP_TIP = 0, TIP_INNER = 1, INNER_INNER = 2;
struct traversalEntry {
  int tipCase = TIP_TIP;  // TIP_INNER: q is the tip
  int pNumber = 0, qNumber = 0, rNumber = 0;
};
class traversalDescriptor {
 public:
  traversalDescriptor() = default;
  traversalDescriptor(int tipCount, int branchSets)
      : entries(static_cast<std::size_t>(tipCount)),
        sets_(branchSets),
        values_(2 * entries.size() * static_cast<std::size_t>(branchSets)) {}

  // Values of the branches from p to q and from p to r, one for each set of branch lengths: their
  // logarithms, but for entry 0, which holds the branch value itself.
  std::span<double> Qz(int entry) { return Values(2 * entry); }
  std::span<double> Rz(int entry) { return Values(2 * entry + 1); }
  std::span<const double> Qz(int entry) const { return Values(2 * entry); }
  std::span<const double> Rz(int entry) const { return Values(2 * entry + 1); }

  std::vector<traversalEntry> entries;
  int count = 0;  // entries in use, entry 0 included

 private:
  std::span<double> Values(int row) {
    return std::span(values_).subspan(static_cast<std::size_t>(row) * sets_, sets_);
  }
  std::span<const double> Values(int row) const {
    return std::span(values_).subspan(static_cast<std::size_t>(row) * sets_, sets_);
  }

  std::size_t sets_ = 0;
  std::vector<double> values_;
};

// What the model has at each site when every site has its own protein table (-X).
struct proteinModelRecord : EigenModel {
  double fracchange = 0.0;
};

// What turns branch values into lengths.
struct LengthUnits {
  double fracchange = -1.0;         // expected changes for a length of 1, over all partitions
  std::vector<double> fracchanges;  // of each partition
  std::vector<double> partitionContributions;   // share of each in the columns
  std::vector<PartitionSet> coveredPartitions;  // by tip: where it has data; only with multiBranch
};

// The tree, its data and its model.
struct treeData : treeOptions, LengthUnits {
  explicit treeData(const treeOptions& options) : treeOptions(options) {}

  // Taxa and tree.
  int mxtips = 0;  // number of taxa
  int ntips = 0;   // of them in the tree
  int nextnode = 0;
  std::vector<std::string> taxonNames;  // by tip number, from 1
  std::unordered_map<std::string, int> taxonNameTable;
  std::vector<int> outgroupNumbers;  // the tips that outgroupNames means
  std::vector<nodeptr> nodep;        // by node number: the tip, or the last record of the ring
  nodeptr start = nullptr;
  bool rooted = false, inputWasRooted = false;
  nodeptr leftRootNode = nullptr, rightRootNode = nullptr;
  int treeCount = -1;  // in the file of several trees; -1 until counted

  // Branch lengths: one set for all partitions, or (multiBranch, -M) one for each.
  int numBranches = 1;
  bool multiBranch = false;

  // Constraints. No run reads the first two: groupSplits says what moves must keep.
  bool constrained = false;                       // by a binary backbone (-r)
  bool grouped = false;                           // by a tree of groups (-g)
  std::vector<int> constraintGroup;               // by node number
  std::unordered_set<std::uint64_t> groupSplits;  // the taxa on either side of each group: hashes

  // Data and model.
  rawAlignment rdta;
  compressedAlignment cdta;
  std::vector<partitionInfo> partitionData;
  int NumberOfModels() const { return static_cast<int>(partitionData.size()); }
  std::vector<std::uint8_t> executeModel;  // the partitions that the next jobs compute
  std::int64_t parsimonySeed = 0;  // for the next random number: begins as that of the settings
  int rateHetModel = CAT;
  int discreteRateCategories = kGammaCategories;  // no run reads it
  int maxCategories = 25;
  int invariantPatternCount = 0, invariantPatternWeight = 0;
  int fullSites = 0;  // number of columns: the sum of the weights
  std::vector<proteinModelRecord> proteinModelRecords;
  int optimizeRateCategoryInvocations = 1;

  // Columns as they were read, from 1. Those that pair (-S) become one column, of a partition that
  // is added for them, when the data become patterns.
  std::vector<int> columnPartition;
  std::string structureString;               // a character for each column, from 0
  std::vector<int> secondaryStructurePairs;  // the partner of a column, or 0; empty without pairs

  // Likelihood.
  std::vector<traversalDescriptor> td;  // one, or (-C) one for each partition
  double likelihood = unlikely;
  std::vector<double> perPartitionLH;
  std::vector<double> perSiteLL;                // by pattern, not weighted
  std::vector<std::uint8_t> partitionSmoothed;  // by set of branch lengths
  std::vector<std::uint8_t> partitionConverged;
  std::vector<double> coreBranchValues;  // where the derivatives are taken: logarithms
  int innerVectorCount = 0;

  // Trees of single genes (-C).
  std::vector<nodeptr> startVector;
  std::vector<int> mxtipsVector;

  // Where the run stands.
  double masterTime = 0.0;             // when it began, in seconds
  std::string invocation;              // the command line, each word followed by a blank
  int currentRun = 0;                  // the search or replicate at hand
  int checkpointNumber = 0;            // the next one of that search
  std::vector<double> runLikelihoods;  // the final score of each search

  // Storage behind the pointers of the nodes.
  struct NodeStorage {
    std::vector<treeNode> nodes;
    std::vector<double> z;
    std::vector<nodeptr> backs;
    std::vector<std::uint8_t> xs;
    std::vector<std::uint32_t> isPresent;
  };
  NodeStorage storage;
};

// A node number for a vector beside those of the inner nodes, of which there are as many again. It
// has no records.
inline int SpareNode(const treeData& tr, int i) { return tr.mxtips + 1 + tr.innerVectorCount + i; }

// All this with the threads that compute it. There is one for all of them: the main thread changes
// it between jobs, and during a job everyone reads it.
struct treeInstance : treeData {
  explicit treeInstance(JobRunner& threadsToUse, const treeOptions& options = {})
      : treeData(options), threads(threadsToUse) {}

  JobRunner& threads;
  std::vector<SiteShare> shares;  // one for each thread
};

// Makes the node records of a tree of `mxtips` taxa, unlinked, and everything that is sized by
// them. `mxtips`, `numBranches` and `multiGene` are set before.
void buildNodeRecords(treeInstance& tr);

// Puts the inner nodes in `nodep` back into their first order, which searches change. New trees
// take their nodes from there, so those of a replicate don't depend on what was searched before.
void ListInnerNodes(treeInstance& tr);

// The same tree with the same data and model, for other threads. threadFixModelIndices has to deal
// the data out to them. Not with trees of single genes (-C).
treeInstance CopyTree(const treeInstance& from, JobRunner& threads);

// Runs the job on every thread, each with its own sites.
template <class Job>
void masterBarrier(treeInstance& tr, const Job& job) {
  tr.threads.Run([&](int thread) { job(tr.shares[static_cast<std::size_t>(thread)]); });
}

}  // namespace tarpan
