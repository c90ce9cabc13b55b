/*
 * Holds the named models for paired columns and copies the classes of the chosen one into each
 * partition of such data. The name comes from secondaryModelList, and its ending decides whether a
 * definition is looked up at all. An unknown name ends the run, but only if there is a paired
 * partition that needs it.
 */
#include "tarpan/models/pair_models.hpp"

#include <numeric>
#include <string>
#include <vector>

#include "tarpan/base/run_end.hpp"
#include "tarpan/records/data_type_names.hpp"

namespace tarpan {
namespace {

// Classes that tie the parameters of a model: entries with the same number from 0 up share one
// value. Both lists must fit the number of states of the partition that gets them, as nothing here
// compares the sizes.
struct PairModel {
  std::string name;
  // One entry for each pair of states i < j, row by row, so n states need n * (n - 1) / 2: 15 for
  // 6 states, 21 for 7 and 120 for 16.
  std::vector<int> symmetryClasses;
  std::vector<int> frequencyClasses;  // empty: each state has its own
};

// clang-format off
const std::vector<PairModel>& PairModels() {
  static const std::vector<int> b6 = {2, 0, 1, 2, 2,
                                      2, 2, 0, 1,
                                      1, 2, 2,
                                      2, 2,
                                      1};
  // Differs from b6 only in pairs (0, 2) and (1, 4), which have -1 in place of class 0.
  static const std::vector<int> d6 = {2, -1, 1, 2, 2,
                                      2, 2, -1, 1,
                                      1, 2, 2,
                                      2, 2,
                                      1};
  // The classes of b6 with one more column: each pair with the seventh state is in class 3.
  static const std::vector<int> d7 = {2, 0, 1, 2, 2, 3,
                                      2, 2, 0, 1, 3,
                                      1, 2, 2, 3,
                                      2, 2, 3,
                                      1, 3,
                                      3};
  // States 0 and 4, 1 and 2, and 3 and 5 have a frequency in common, which leaves three classes.
  static const std::vector<int> partners6 = {0, 2, 2, 1, 0, 1};
  static const std::vector<int> partners7 = {0, 2, 2, 1, 0, 1, 3};
  // Built once, at the first call, from copies of the lists above, which therefore have to come
  // first.
  static const std::vector<PairModel> models = {
      {"S6B", b6, {}},
      {"S6C", b6, partners6},
      {"S6D", d6, partners6},
      {"S6E", d6, {}},
      {"S7B", {0, 1, 2, 3, 4, 5,
               6, 7, 8, 9, 10,
               11, 12, 13, 14,
               15, 16, 17,
               18, 19,
               20}, partners7},
      {"S7C", {-1, -1, 0, -1, -1, 4,
               -1, -1, -1, 3, 5,
               1, -1, -1, 6,
               -1, -1, 7,
               2, 8,
               9}, {}},
      {"S7D", d7, {}},
      {"S7E", {-1, -1, 0, -1, -1, 1,
               -1, -1, -1, 0, 1,
               0, -1, -1, 1,
               -1, -1, 1,
               0, 1,
               1}, {}},
      {"S7F", d7, partners7},
      {"S16A", {4, 4, 3, 4, -1, -1, -1, 4, -1, -1, -1, 3, -1, -1, -1,
                4, 3, -1, 4, -1, -1, -1, 3, -1, -1, -1, 4, -1, -1,
                3, -1, -1, 3, -1, -1, -1, 4, -1, -1, -1, 3, -1,
                -1, -1, 2, 3, -1, 0, -1, 1, 2, -1, 2, 3,
                4, 3, 4, 4, -1, -1, -1, 3, -1, -1, -1,
                3, 4, -1, 3, -1, -1, -1, 4, -1, -1,
                3, -1, 2, 3, 2, 0, -1, 1, -1,
                -1, -1, -1, 3, -1, -1, -1, 4,
                3, 4, 3, 3, -1, -1, -1,
                3, 1, 2, 3, 2, -1,
                3, -1, -1, 3, -1,
                2, -1, 2, 3,
                3, 1, 3,
                3, 4,
                3}, {}},
      {"S16B", {0, 0, 0, 0, -1, -1, -1, 0, -1, -1, -1, 0, -1, -1, -1,
                0, 0, -1, 0, -1, -1, -1, 0, -1, -1, -1, 0, -1, -1,
                0, -1, -1, 0, -1, -1, -1, 0, -1, -1, -1, 0, -1,
                -1, -1, 0, 0, -1, 0, -1, 0, 0, -1, 0, 0,
                0, 0, 0, 0, -1, -1, -1, 0, -1, -1, -1,
                0, 0, -1, 0, -1, -1, -1, 0, -1, -1,
                0, -1, 0, 0, 0, 0, -1, 0, -1,
                -1, -1, -1, 0, -1, -1, -1, 0,
                0, 0, 0, 0, -1, -1, -1,
                0, 0, 0, 0, 0, -1,
                0, -1, -1, 0, -1,
                0, -1, 0, 0,
                0, 0, 0,
                0, 0,
                0}, {}},
  };
  return models;
}
// clang-format on

void TieParameters(partitionInfo& partition, const std::string& modelName) {
  for (const PairModel& model : PairModels()) {
    if (model.name != modelName) continue;
    partition.symmetryClasses = model.symmetryClasses;
    partition.frequencyClasses = model.frequencyClasses;
    // Numbering the states 0, 1, 2 and so on puts each into a class of its own.
    if (model.frequencyClasses.empty()) {
      partition.frequencyClasses.resize(static_cast<std::size_t>(partition.states));
      std::iota(partition.frequencyClasses.begin(), partition.frequencyClasses.end(), 0);
    }
    partition.nonGtrModel = true;
    return;
  }
  Refuse("The secondary structure model %s is not available, please choose another one.\n",
         modelName.c_str());
}

}  // namespace

void setupSecondaryStructureSymmetries(treeInstance& tr) {
  const std::string modelName = secondaryModelList[tr.secondaryModel];
  for (partitionInfo& partition : tr.partitionData) {
    if (!IsSecondary(partition.dataType)) continue;
    // Cleared first, so that a mark from an earlier call doesn't outlast a change to a GTR model.
    // TieParameters sets it again once it has found the name.
    partition.nonGtrModel = false;
    if (!modelName.ends_with(" (GTR)")) TieParameters(partition, modelName);
  }
}

}  // namespace tarpan
