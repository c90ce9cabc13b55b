#pragma once

#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "kestrel/base/bit_sets.hpp"
#include "kestrel/base/types.hpp"
#include "kestrel/records/calibration.hpp"

namespace kestrel {

struct TaxaInfo {
  bool isDeleted = NO;  // left out of the analysis
  int charCount = 0;    // matrix entries read so far
};

struct NameSet {
  std::vector<std::string> names;
};

// The taxa of the data, deleted ones included, and what is defined on them.
struct Taxa {
  int numTaxa = 0;
  bool defTaxa = NO;      // the number of taxa is given
  int numNamedTaxa = 0;   // labels read by taxlabels
  bool isTaxsetDef = NO;  // all names are known
  int outGroupNum = 0;    // taxon, from 0

  std::vector<std::string> taxaNames;
  std::vector<TaxaInfo> taxaInfo;
  std::vector<Calibration> tipCalibration;  // never grows while trees exist: they point into it

  std::vector<std::string> taxaSetNames;
  std::vector<BitSet> taxaSet;

  // Species partitions. Species are counted from 1; partition 0 gives every taxon its own.
  std::vector<std::string> speciespartitionNames;
  std::vector<NameSet> speciesNameSets;              // species names of each partition
  std::vector<std::vector<int>> speciespartitionId;  // [taxon][partition]
  int speciespartitionNum = 0;                       // the current one
  int numSpecies = 0;                                // in the current one

  int numTaxaSets() const { return static_cast<int>(taxaSetNames.size()); }
  int numDefinedSpeciespartitions() const { return static_cast<int>(speciespartitionNames.size()); }
  int SpeciesOf(int taxon) const { return speciespartitionId[taxon][speciespartitionNum] - 1; }
};
inline Taxa taxa;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

enum ConstraintType { PARTIAL_CONSTRAINT = 0, NEGATIVE_CONSTRAINT = 1, HARD_CONSTRAINT = 2 };

// Constraints on topologies, one entry of each list for each constraint.
struct Constraints {
  std::vector<std::string> constraintNames;
  std::vector<int> definedConstraintsType;
  std::vector<BitSet> definedConstraint;     // over all taxa
  std::vector<BitSet> definedConstraintTwo;  // second set of a partial constraint, else empty
  // The same over the included taxa. The second set of a negative or hard constraint holds the
  // included taxa outside the constraint.
  std::vector<BitSet> definedConstraintPruned;
  std::vector<BitSet> definedConstraintTwoPruned;
  std::deque<Calibration> nodeCalibration;  // a deque: trees point at its entries while it grows

  int numDefinedConstraints() const { return static_cast<int>(constraintNames.size()); }
};
inline Constraints constraints;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// Makes room for taxa.numTaxa taxa. ERROR after a message.
Status AllocTaxa();
// Releases the taxa with all that is defined on them, and the characters.
void FreeTaxa();
void ResetTaxaFlags();

// Partition s becomes the current species partition.
void SetSpeciespartition(int s);

// The taxa that aren't deleted: the tips of the trees. Made by SetLocalTaxa.
struct LocalTaxa {
  int numLocalTaxa = 0;
  std::vector<std::string_view> localTaxonNames;  // of taxa.taxaNames
  std::vector<const Calibration*> localTaxonCalibration;
  int localOutGroup = 0;  // position of the outgroup among them, 0 when it is deleted
};
inline LocalTaxa localTaxa;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

}  // namespace kestrel
