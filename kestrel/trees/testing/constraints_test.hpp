/*
 * Fills the global tables of taxa and constraints for tests and empties them again in the
 * destructor, so that nothing leaks into the next test. DefineTaxa comes first, since Define sizes
 * its bit sets by the number of taxa. Constrain comes after the last Define, since it gives the
 * tree one flag for each constraint known by then.
 */
#pragma once

#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "kestrel/records/taxa.hpp"

namespace kestrel {

// Taxa "1", "2" and so on, and constraints on them that are called "c0", "c1" and so on.
class ConstraintsTest : public testing::Test {
 protected:
  ~ConstraintsTest() override {
    taxa = {};
    localTaxa = {};
    constraints = {};
  }

  // All of them are included.
  static void DefineTaxa(int numTaxa) {
    taxa.numTaxa = localTaxa.numLocalTaxa = numTaxa;
    taxa.taxaInfo.resize(numTaxa);
    for (int i = 1; i <= numTaxa; ++i) taxa.taxaNames.push_back(std::to_string(i));
    localTaxa.localTaxonNames.assign(taxa.taxaNames.begin(), taxa.taxaNames.end());
  }

  static int Define(ConstraintType type, const std::vector<int>& one,
                    const std::vector<int>& two = {}) {
    const int number = constraints.numDefinedConstraints();
    constraints.constraintNames.push_back("c" + std::to_string(number));
    constraints.definedConstraintsType.push_back(type);
    constraints.definedConstraintPruned.push_back(Set(one));
    BitSet others = Set(two);
    // Only a partial constraint keeps its second set as given. For the other types all remaining
    // taxa are added: {1,2,3} of seven taxa gets {4,5,6,7}.
    if (type != PARTIAL_CONSTRAINT) {
      for (int i = 0; i < taxa.numTaxa; ++i) {
        if (!IsBitSet(i, constraints.definedConstraintPruned.back())) SetBit(i, others);
      }
    }
    constraints.definedConstraintTwoPruned.push_back(others);
    // The tables are parallel, so even a constraint without a date needs an entry here.
    constraints.nodeCalibration.emplace_back();
    return number;
  }

  static BitSet Set(const std::vector<int>& members) {
    BitSet set(WordsInBitSet(taxa.numTaxa));
    // Taxa are numbered from 1, bits from 0.
    for (const int taxon : members) SetBit(taxon - 1, set);
    return set;
  }

  // Makes all constraints apply.
  static void Constrain(BinaryTree& tree) {
    tree.hasConstraints = YES;
    tree.nActiveConstraints = constraints.numDefinedConstraints();
    tree.constraintFlags.assign(constraints.numDefinedConstraints(), YES);
  }
};

}  // namespace kestrel
