#pragma once

#include <functional>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/samples/tree_files.hpp"

namespace kestrel {

// What the first of some sampled trees says, and all others must agree with.
struct SampledTrees {
  // Comparetree also takes trees that differ in what their branches carry; branches have lengths
  // only where those of all trees do.
  bool mayDifferInBranches = NO;

  std::vector<bool> absentTaxa;        // taxa of the data that aren't in the trees
  std::vector<std::string> taxaNames;  // by tip index
  int localOutGroup = 0;               // tip index, 0 when the outgroup isn't in the trees
  bool brlensDef = NO;
  bool isRooted = NO;
  bool isClock = NO;
  bool isCalibrated = NO;
  bool isRelaxed = NO;
  std::vector<std::string> bSetName;  // effective branch lengths
  std::vector<std::string> eSetName;  // rate changes
  bool popSizeSet = NO;
  std::string popSizeSetName;

  int numTaxa() const { return static_cast<int>(taxaNames.size()); }
  int orderLen() const { return numTaxa() + (isRooted ? 1 : 0) - 3; }  // of a packed topology
};

// The bar that grows while trees are read.
class ReadingStatus {
 public:
  explicit ReadingStatus(int numTrees) : numTrees_(numTrees) {}  // burn-in included

  void PrintRuler() const;
  void Show(int numRead);
  void Complete();

 private:
  void PrintStars(int upTo);

  int numTrees_;
  int numStars_ = 0;
};

// Hands over the trees that follow the burn-in. They have lost their deleted taxa, and their tips
// are numbered in order of the taxa; unrooted ones are rooted at the outgroup. Splits, depths and
// ages are set. `numReadBefore` trees of other files count in the status. ERROR after a message.
Status ReadSampledTrees(TreeFile& file, int burnin, int numReadBefore, SampledTrees& trees,
                        ReadingStatus& status, const std::function<void(const PolyTree&)>& take);

// A line of a text on how to read the tables; null for an empty one.
void PrintExplanation(const char* line);

// Lists taxa of the data that the trees don't have, and deleted ones.
void PrintSumtTaxaInfo(const SampledTrees& trees);

// How many of a file's trees are left out, as chainParams says.
int BurninOf(int numTrees);

}  // namespace kestrel
