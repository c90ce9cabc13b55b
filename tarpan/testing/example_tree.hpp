#pragma once

#include <random>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// What a test wants of its data.
struct ExampleSettings {
  int taxa = 5;
  std::vector<int> dataTypes = {DNA_DATA};  // of the partitions
  int patterns = 20;                        // in each of them
  int rateHetModel = GAMMA;
  bool multiBranch = false;
  double gaps = 0.1;                         // share of undetermined characters
  double minBranch = 0.6, maxBranch = 0.95;  // branch values
  int missingTaxon = 0;                      // this one has no data in the first partition
  bool multiGene = false;  // the records have room for trees of genes, which aren't linked yet
  unsigned seed = 1;
};

// Data that evolved on a random tree, this tree and a model with random parameters for each
// partition: ready for evaluateGenericInitrav. Nothing is fitted.
treeInstance MakeExampleTree(JobRunner& threads, const ExampleSettings& settings);

// Links all taxa to a random tree with random branch values in this range.
void LinkRandomTree(treeInstance& tr, std::mt19937& random, double minBranch = 0.6,
                    double maxBranch = 0.95);

}  // namespace tarpan
