/*
 * Makes small data sets for tests by evolving characters along a random tree. MakeExampleTree sets
 * up empty data of the wanted size, links the tree, then draws a model and fills the columns,
 * partition by partition. All draws come from one generator, so the seed fixes everything, and one
 * more draw anywhere changes all that follows it. The columns are evolved by a simple rule of
 * their own, not with the model that DrawModel makes.
 */
#include "tarpan/testing/example_tree.hpp"

#include <algorithm>
#include <cmath>

#include "tarpan/models/reversible_model.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/records/testing/small_data.hpp"

namespace tarpan {
namespace {

using Uniform = std::uniform_real_distribution<double>;

// The states of one column, by node number: a state stays along a branch or is drawn anew.
void EvolveColumn(const treeInstance& tr, const partitionInfo& partition, nodeptr p, int state,
                  double rate, std::mt19937& random, std::vector<int>& states) {
  // The branch value to the power of the rate is the chance to keep the state. With 0.9 and rate 2
  // that is 0.81; of the other 0.19, a quarter draws the same one of four states again, so about
  // 0.86 stay the same.
  if (Uniform(0.0, 1.0)(random) > std::pow(p->z[0], rate)) {
    state = std::uniform_int_distribution<int>(0, partition.states - 1)(random);
  }
  states[p->number] = state;
  if (isTip(p->number, tr.mxtips)) return;
  EvolveColumn(tr, partition, p->next->back, state, rate, random, states);
  EvolveColumn(tr, partition, p->next->next->back, state, rate, random, states);
}

// Turns a state into its character code, the index of the set that holds this state alone: state 2
// is looked up as the bit pattern 4.
int CodeOfState(int dataType, int state) {
  const std::span<const std::uint32_t> sets = getBitVector(dataType);
  return static_cast<int>(std::find(sets.begin(), sets.end(), 1U << state) - sets.begin());
}

void FillColumns(treeInstance& tr, const partitionInfo& partition, double gaps,
                 std::mt19937& random) {
  std::vector<int> states(tr.nodep.size());
  for (int pattern = partition.lower; pattern < partition.upper; ++pattern) {
    // Rates average 1, so the branch values keep their meaning over many columns, while single
    // columns are slow or fast.
    const double rate = Uniform(0.0, 2.0)(random);
    EvolveColumn(tr, partition, tr.start->back, 0, rate, random, states);
    // The walk starts behind this tip and never reaches it, so it copies its neighbour.
    states[tr.start->number] = states[tr.start->back->number];
    for (int tip = 1; tip <= tr.mxtips; ++tip) {
      // Drawn even if `gaps` is 0, when it is never true; the later draws thus don't depend on the
      // share of gaps.
      const bool isGap = Uniform(0.0, 1.0)(random) < gaps;
      tr.cdta.tipPatterns[tip][pattern] =
          static_cast<std::uint8_t>(isGap ? getUndetermined(partition.dataType)
                                          : CodeOfState(partition.dataType, states[tip]));
    }
    tr.cdta.patternWeight[pattern] = std::uniform_int_distribution<int>(1, 4)(random);
    // Categories 0 to 2 are indices into the three perSiteRates of DrawModel, so the two must
    // change together.
    tr.cdta.rateCategory[pattern] = std::uniform_int_distribution<int>(0, 2)(random);
    // Any state will do for the arithmetic, whether the column is constant or not.
    tr.cdta.patternInvariant[pattern] =
        std::uniform_int_distribution<int>(0, partition.states)(random);
  }
}

void DrawModel(partitionInfo& partition, std::mt19937& random) {
  const auto states = static_cast<std::size_t>(partition.states);
  partition.frequencies.resize(states);
  double sum = 0.0;
  // Stores the draw and adds it to the sum in one go; the next loop scales the frequencies to a
  // sum of 1.
  for (double& frequency : partition.frequencies) sum += frequency = Uniform(0.5, 1.5)(random);
  for (double& frequency : partition.frequencies) frequency /= sum;
  // One rate for each unordered pair of states: 4 states give 6.
  partition.substitutionRates.resize(states * (states - 1) / 2);
  for (double& rate : partition.substitutionRates) rate = Uniform(0.5, 3.0)(random);
  // Any order will do.
  for (std::size_t i = states; i > 0; --i) partition.stateOrder.push_back(i - 1);
  const auto codes = static_cast<std::size_t>(getUndetermined(partition.dataType)) + 1;
  initGeneric(partition, getBitVector(partition.dataType).first(codes));

  // Four rates with a mean of 1: 0.1 + 0.4 + 1.0 + 2.5 = 4.
  partition.gammaRates = {0.1, 0.4, 1.0, 2.5};
  partition.invariantProportion = 0.2;
  partition.perSiteRates = {0.3, 1.0, 2.2};
  partition.numberOfCategories = 3;
}

}  // namespace

// Starts with three tips around one inner node, then puts each further tip, with an inner node of
// its own, into a branch drawn at random.
void LinkRandomTree(treeInstance& tr, std::mt19937& random, double minBranch, double maxBranch) {
  std::vector<double> z(static_cast<std::size_t>(tr.numBranches));
  const auto join = [&](nodeptr p, nodeptr q) {
    for (double& value : z) value = Uniform(minBranch, maxBranch)(random);
    hookup(p, q, z);
  };
  const nodeptr first = tr.nodep[tr.mxtips + 1];
  join(first, tr.nodep[1]);
  join(first->next, tr.nodep[2]);
  join(first->next->next, tr.nodep[3]);
  for (int tip = 4; tip <= tr.mxtips; ++tip) {
    // Every branch so far lies above a tip or above an inner node but the first, on the side of its
    // first record.
    const nodeptr inner = tr.nodep[tr.mxtips + tip - 2];
    // Before this tip there are tip - 1 others and 2 * tip - 5 branches. For tip 5, ends 1 to 4
    // are the branches of those tips, and end 5 is the one above inner node mxtips + 2.
    const int end = std::uniform_int_distribution<int>(1, 2 * tip - 5)(random);
    const nodeptr p = end < tip ? tr.nodep[end] : tr.nodep[tr.mxtips + end - tip + 2];
    // Kept before the joins, since they overwrite p->back. Joining the first record of `inner` to
    // q keeps the rule above true for the next tip.
    const nodeptr q = p->back;
    join(inner, q);
    join(inner->next, p);
    join(inner->next->next, tr.nodep[tip]);
  }
  tr.start = tr.nodep[1];
  tr.ntips = tr.mxtips;
  // The inner nodes end at 2 * mxtips - 2, so this is the first number not in use.
  tr.nextnode = 2 * tr.mxtips - 1;
}

treeInstance MakeExampleTree(JobRunner& threads, const ExampleSettings& settings) {
  std::mt19937 random(settings.seed);
  std::vector<SmallPartition> partitions;
  for (const int dataType : settings.dataTypes) {
    SmallPartition& partition = partitions.emplace_back();
    partition.dataType = dataType;
    partition.states = dataType == GENERIC_32 ? 5 : getStates(dataType);
    // Placeholders that give the data their size; FillColumns replaces them.
    partition.rows.assign(settings.taxa, std::string(settings.patterns, '-'));
  }
  treeInstance tr = MakeSmallData(threads, partitions, settings.multiBranch);
  tr.rateHetModel = settings.rateHetModel;
  tr.discreteRateCategories = settings.rateHetModel == CAT ? 1 : kGammaCategories;
  tr.cdta.rateCategory.resize(tr.cdta.patternWeight.size());
  tr.cdta.patternInvariant.resize(tr.cdta.patternWeight.size());
  if (settings.multiGene) {
    tr.multiGene = true;
    // Builds the node records, so it must come before LinkRandomTree sets links in them.
    buildNodeRecords(tr);
  }
  LinkRandomTree(tr, random, settings.minBranch, settings.maxBranch);
  for (partitionInfo& partition : tr.partitionData) {
    DrawModel(partition, random);
    FillColumns(tr, partition, settings.gaps, random);
  }
  tr.cdta.originalWeight = tr.cdta.patternWeight;
  if (settings.missingTaxon > 0) {
    const partitionInfo& first = tr.partitionData.front();
    // `upper` is exclusive and the first partition begins at column 0, so `upper` is also its
    // number of columns.
    std::fill_n(tr.cdta.tipPatterns[settings.missingTaxon].begin(), first.upper,
                static_cast<std::uint8_t>(getUndetermined(first.dataType)));
  }
  threadFixModelIndices(tr);
  return tr;
}

}  // namespace tarpan
