/*
 * Fits the model to the tree in hand, then finds a maximum likelihood distance for each pair of
 * taxa and appends it to a file. Each thread has a TaxonPair, a tree of two tips with the same
 * model, which condenses the columns of the pair at hand into patterns and optimises the one
 * branch between them. FindCommonData tells which sets of branch lengths have data in both taxa.
 * The pairs of one taxon with the later ones run in parallel, but are printed and written in order
 * afterwards.
 */
#include "tarpan/analyses/distances.hpp"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "common/format.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/likelihood/newton.hpp"
#include "tarpan/models/invariant_sites.hpp"
#include "tarpan/optimise/model_optimisation.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/branch_lengths.hpp"

namespace tarpan {
namespace {

// The sets of branch lengths whose columns say anything about the distance.
PartitionSet FindCommonData(const treeInstance& tr, int first, int second) {
  const std::vector<std::uint8_t>& codes = tr.cdta.tipPatterns[first];
  const std::vector<std::uint8_t>& others = tr.cdta.tipPatterns[second];
  PartitionSet common;
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const partitionInfo& partition = tr.partitionData[model];
    const int undetermined = getUndetermined(partition.dataType);
    for (int i = partition.lower; i < partition.upper; ++i) {
      if (codes[i] == undetermined || others[i] == undetermined) continue;
      // One column with data in both is enough for a partition. When the partitions share their
      // lengths there is just bit 0, set as soon as one of them has data.
      common.set(tr.multiBranch ? model : 0);
      break;
    }
  }
  return common;
}

// Two taxa by themselves. Columns that look the same in both are one pattern, so there are only a
// few, however long the alignment is.
class TaxonPair {
 public:
  explicit TaxonPair(const treeInstance& all) : all_(all), pair_(thread_, all) {
    static_cast<LengthUnits&>(pair_) = all;
    pair_.mxtips = 2;
    pair_.numBranches = all.numBranches;
    pair_.multiBranch = all.multiBranch;
    pair_.rateHetModel = all.rateHetModel;
    pair_.partitionData = all.partitionData;
    pair_.proteinModelRecords = all.proteinModelRecords;
    pair_.saveMemory = pair_.useGappedImplementation = false;
    pair_.td.assign(1, traversalDescriptor(pair_.mxtips, pair_.numBranches));
  }

  double Distance(int first, int second, const PartitionSet& common) {
    pair_.cdta = {};
    pair_.cdta.tipPatterns.resize(3);
    for (int model = 0; model < pair_.NumberOfModels(); ++model) TakeColumns(model, first, second);
    // What other taxa have says nothing about the sites at which these two can differ.
    if (pair_.rateHetModel == GAMMA_I) genericInvariant(pair_);
    threadFixModelIndices(pair_);
    constexpr int kMostSteps = 1000;
    const std::vector<double> start(pair_.numBranches, defaultz);
    return getBranch(pair_, makenewzGenericDistance(pair_, kMostSteps, start, 1, 2), {common});
  }

 private:
  void TakeColumns(int model, int first, int second);

  const treeInstance& all_;
  OneThread thread_;
  treeInstance pair_;
  std::vector<int> patterns_;       // by what a column looks like: its pattern, counted from 1
  std::vector<std::size_t> looks_;  // of the patterns of the partition at hand
};

void TaxonPair::TakeColumns(int model, int first, int second) {
  const compressedAlignment& from = all_.cdta;
  const partitionInfo& columns = all_.partitionData[model];
  compressedAlignment& to = pair_.cdta;
  const auto codes = static_cast<std::size_t>(columns.maxTipStates);
  const bool haveModels = !from.patternProteinModel.empty();
  // One slot for each look a column can have. The table only grows, and between calls all its
  // slots are 0.
  patterns_.resize(std::max(patterns_.size(), codes * codes * (haveModels ? NUM_PROT_MODELS : 1)));
  pair_.partitionData[model].lower = to.endsite;
  for (int i = columns.lower; i < columns.upper; ++i) {
    const std::uint8_t one = from.tipPatterns[first][i], other = from.tipPatterns[second][i];
    const int proteinModel = haveModels ? from.patternProteinModel[i] : 0;
    // A number in base `codes`: with 16 codes, no protein models, and the codes 1 and 4, it is (0
    // * 16 + 1) * 16 + 4 = 20.
    const std::size_t look = (proteinModel * codes + one) * codes + other;
    // 0 means not seen yet, which is why patterns count from 1 here and 1 is taken off to find the
    // weight. Two columns of one look with weights 2 and 3 give a pattern of weight 5.
    if (patterns_[look] == 0) {
      looks_.push_back(look);
      patterns_[look] = ++to.endsite;
      to.tipPatterns[1].push_back(one);
      to.tipPatterns[2].push_back(other);
      to.patternWeight.push_back(0);
      if (haveModels) to.patternProteinModel.push_back(proteinModel);
    }
    to.patternWeight[patterns_[look] - 1] += from.patternWeight[i];
  }
  pair_.partitionData[model].upper = to.endsite;
  // Clears just the slots in use, as the table can be far larger than the number of looks. The
  // next partition needs them at 0 to get patterns of its own.
  for (const std::size_t look : looks_) patterns_[look] = 0;
  looks_.clear();
}

}  // namespace

void computeDistances(treeInstance& tr, const analysisDef& adef) {
  const std::string path = ResultPath("distances");
  modOpt(tr, adef, true, true, adef.likelihoodEpsilon);
  printBothOpen("\nLog Likelihood Score after parameter optimization: %f\n\n", tr.likelihood);
  printBothOpen("\nComputing pairwise ML-distances ...\n");

  const double startTime = gettime();
  std::vector<std::unique_ptr<TaxonPair>> pairs;  // one for each thread
  // Made after modOpt, since a TaxonPair takes over the models as they are when it is made.
  for (int i = 0; i < tr.threads.Threads(); ++i) pairs.push_back(std::make_unique<TaxonPair>(tr));
  for (int i = 1; i < tr.mxtips; ++i) {
    std::vector<PartitionSet> common(tr.mxtips + 1);
    std::vector<double> distances(tr.mxtips + 1);
    tr.threads.RunItems(tr.mxtips - i, [&](int thread, int item) {
      // With 6 taxa and i = 2 there are 4 items, for taxa 3 to 6. Each writes only to entry j, so
      // the threads don't meet.
      const int j = i + 1 + item;
      common[j] = FindCommonData(tr, i, j);
      distances[j] = pairs[thread]->Distance(i, j, common[j]);
    });
    std::string lines;
    for (int j = i + 1; j <= tr.mxtips; ++j) {
      const char* const first = tr.taxonNames[i].c_str();
      const char* const second = tr.taxonNames[j].c_str();
      // Printed here and not by the threads, so that the warnings keep the order of the pairs. The
      // pair is still listed.
      if (common[j].none()) {
        printBothOpen("Warning: %s and %s have no data in common, their distance means nothing\n",
                      first, second);
      }
      lines += common::Format("%s %s \t %f\n", first, second, distances[j]);
    }
    AppendResult(path, lines);
  }
  printBothOpen("\nTime for pair-wise ML distance computation of %ld distances: %f seconds\n",
                tr.mxtips * (tr.mxtips - 1L) / 2, gettime() - startTime);
  printBothOpen("\nDistances written to file: %s\n", path.c_str());
}

}  // namespace tarpan
