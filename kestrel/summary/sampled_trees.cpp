/*
 * Reads sampled trees one after another, takes from the first what the rest must match, and hands
 * each prepared tree to a callback. ReadSampledTrees runs the loop; Prepare checks the taxa,
 * prunes, renumbers, compares and roots a tree, then sets its splits, depths and ages.
 * SampledTrees is the shared state: while its taxaNames is empty, the next tree counts as the
 * first, so one object can serve several files. ReadingStatus draws a bar meanwhile.
 */
#include "kestrel/summary/sampled_trees.hpp"

#include <algorithm>
#include <array>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/polytomous_edits.hpp"
#include "kestrel/trees/polytomous_tree.hpp"

namespace kestrel {
namespace {

// Stars after the one that PrintRuler puts under 0: ten steps of the ruler with eight characters
// each.
constexpr int kStars = 80;

int NumTips(const PolyTree& tree) { return tree.nNodes - tree.nIntNodes; }

// Finds the taxa that the first tree leaves out.
Status FindAbsentTaxa(const PolyTree& tree, const TranslateTable& table, SampledTrees& trees) {
  // Without isTranslateDiff all taxa start as absent, and the tips found below clear their flags.
  // With it nothing is flagged, and only the number of tips is checked.
  trees.absentTaxa.assign(taxa.numTaxa, !table.isTranslateDiff);
  if (table.isTranslateDiff) {
    if (NumTips(tree) == table.numTranslates()) return NO_ERROR;
    return Refuse("ERROR: Expected %d taxa; found %d taxa\n", table.numTranslates(), NumTips(tree));
  }
  for (const PolyNode* node : tree.allDownPass) {
    if (node->left == nullptr) trees.absentTaxa[node->index] = NO;
  }
  return NO_ERROR;
}

// Finds taxa that the first tree didn't have. Deleted ones pass, since pruning takes them out
// anyway; taxa missing here show up later in Prepare as a wrong number of tips.
Status RefuseAbsentTaxa(const PolyTree& tree, const SampledTrees& trees) {
  for (const PolyNode* node : tree.allDownPass) {
    if (node->left != nullptr) continue;
    if (trees.absentTaxa[node->index] && !taxa.taxaInfo[node->index].isDeleted) {
      return Refuse("Taxon %d should not be in sampled tree\n", node->index + 1);
    }
  }
  return NO_ERROR;
}

// Turns the outgroup's number among all taxa into its tip index after pruning, by counting the
// taxa before it that remain. With outgroup 4, taxon 1 absent and taxon 2 deleted, taxa 0 and 3
// remain and the result is 2.
int FindOutgroup(const SampledTrees& trees, const TranslateTable& table) {
  if (table.isTranslateDiff) return 0;
  const auto isGone = [&](int taxon) {
    return trees.absentTaxa[taxon] || taxa.taxaInfo[taxon].isDeleted;
  };
  if (isGone(taxa.outGroupNum)) return 0;
  int outgroup = 0;
  for (int i = 0; i < taxa.outGroupNum; ++i) outgroup += isGone(i) ? 0 : 1;
  return outgroup;
}

// Must run once per SampledTrees, since the set names are appended and a second call would double
// them.
void Describe(const PolyTree& tree, SampledTrees& trees) {
  trees.brlensDef = tree.hasBrlens;
  trees.isRooted = tree.isRooted;
  trees.isClock = tree.isClock;
  trees.isCalibrated = tree.clockRateGiven;
  trees.isRelaxed = tree.isRelaxed;
  for (const BranchLengthSet& set : tree.bSets) trees.bSetName.push_back(set.name);
  for (const EventSet& set : tree.eSets) trees.eSetName.push_back(set.name);
  trees.popSizeSet = tree.popSizeSet;
  trees.popSizeSetName = tree.popSizeSetName;
}

Status CompareBranches(const PolyTree& tree, const std::string& fileName, SampledTrees& trees) {
  const char* const name = tree.name.c_str();
  const char* const file = fileName.c_str();
  // Here brlensDef can only go from set to unset, so it is final only after the last tree.
  if (trees.mayDifferInBranches) {
    trees.brlensDef = trees.brlensDef && tree.hasBrlens;
    return NO_ERROR;
  }
  if (tree.hasBrlens != trees.brlensDef) {
    return Refuse("Trees with and without branch lengths mixed\n");
  }
  if (tree.isRelaxed != trees.isRelaxed) {
    return Refuse("Expected %srelaxed clock tree but tree '%s' in file '%s' is %srelaxed\n",
                  trees.isRelaxed ? "" : "non", name, file, trees.isRelaxed ? "not " : "");
  }
  if (tree.nBSets() != std::ssize(trees.bSetName) || tree.nESets() != std::ssize(trees.eSetName)) {
    return Refuse("Tree '%s' in file '%s' does not have the expected relaxed clock parameters\n",
                  name, file);
  }
  if (tree.popSizeSet != trees.popSizeSet) {
    return Refuse("Tree '%s' in file '%s' does not have the expected population sizes\n", name,
                  file);
  }
  return NO_ERROR;
}

// Refuses a tree of another kind than the first one.
Status Compare(const PolyTree& tree, const std::string& fileName, SampledTrees& trees) {
  struct Kind {
    bool isExpected;
    bool isFound;
    const char* expected;
    const char* others;
    const char* kind;
  };
  const std::array<Kind, 3> kinds = {{
      {trees.isRooted, tree.isRooted, "rooted", "unrooted", "rooted"},
      {trees.isClock, tree.isClock, "clock", "nonclock", "clock"},
      {trees.isCalibrated, tree.clockRateGiven, "calibrated", "noncalibrated", "calibrated"},
  }};
  for (const auto& [isExpected, isFound, expected, others, kind] : kinds) {
    if (isExpected == isFound) continue;
    return Refuse("Expected %s tree but tree '%s' in file '%s' is %s%s\n",
                  isExpected ? expected : others, tree.name.c_str(), fileName.c_str(),
                  isFound ? "" : "not ", kind);
  }
  return CompareBranches(tree, fileName, trees);
}

// Needs the indices that ResetTipIndices gives, because the list has room for just the tips that
// remain.
void TakeNames(const PolyTree& tree, SampledTrees& trees) {
  trees.taxaNames.resize(NumTips(tree));
  for (const PolyNode* node : tree.allDownPass) {
    if (node->left == nullptr) trees.taxaNames[node->index] = node->label;
  }
}

Status Prepare(PolyTree& tree, const TreeFile& file, SampledTrees& trees) {
  const bool isFirst = trees.taxaNames.empty();
  // Absent taxa are looked up by the data's taxon numbers, so this has to come before
  // ResetTipIndices renumbers the tips.
  const Status found =
      isFirst ? FindAbsentTaxa(tree, file.Translation(), trees) : RefuseAbsentTaxa(tree, trees);
  if (found != NO_ERROR || PrunePolyTree(tree) != NO_ERROR) return ERROR;
  ResetTipIndices(tree);
  if (isFirst) {
    TakeNames(tree, trees);
    trees.localOutGroup = FindOutgroup(trees, file.Translation());
    Describe(tree, trees);
  }
  if (NumTips(tree) != trees.numTaxa()) {
    return Refuse("Expecting %d taxa but tree '%s' in file '%s' has %d taxa\n", trees.numTaxa(),
                  tree.name.c_str(), file.Name().c_str(), NumTips(tree));
  }
  if (!isFirst && Compare(tree, file.Name(), trees) != NO_ERROR) return ERROR;
  // localOutGroup is a tip index after pruning, so the tips must have their new numbers by now.
  if (!tree.isRooted && MovePolyCalculationRoot(tree, trees.localOutGroup) != NO_ERROR) {
    return ERROR;
  }
  // Moving the root changes which tips lie below a node, so splits are set only after it.
  ResetIntNodeIndices(tree);
  AllocatePolyTreePartitions(tree);
  if (tree.isClock) GetPolyDepths(tree);
  if (tree.clockRateGiven) GetPolyAges(tree);
  return NO_ERROR;
}

void PrintNames(const std::vector<std::string>& names, const char* what) {
  if (names.empty()) return;
  const int count = static_cast<int>(names.size());
  if (count == 1) {
    PrintMessage("The following taxon was %s from trees:\n", what);
  } else {
    PrintMessage("The following %d taxa were %s from trees:\n", count, what);
  }
  std::string text;
  std::size_t width = 0;
  for (int i = 0; i < count; ++i) {
    // Two more for the separator. Names of 18 letters count 20 each, so the fourth would pass 60
    // and starts a new line.
    width += names[i].size() + 2;
    if (width > 60) {
      text += std::string("\n") + settings.spacer + "      ";
      width = 0;
    }
    if (count > 1 && i == count - 1) text += "and ";
    text += names[i];
    if (i == count - 1) {
      text += '\n';
    } else {
      text += count == 2 ? " " : ", ";
    }
  }
  PrintMessage("   %s\n", text.c_str());
}

}  // namespace

void ReadingStatus::PrintRuler() const {
  PrintMessage(
      "0      10      20      30      40      50      60      70      80      90     100\n");
  PrintMessage(
      "v-------v-------v-------v-------v-------v-------v-------v-------v-------v-------v\n");
  PrintMessage("*");
}

void ReadingStatus::PrintStars(int upTo) {
  if (upTo <= numStars_) return;
  KestrelPrint("%s", std::string(upTo - numStars_, '*').c_str());
  numStars_ = upTo;
}

void ReadingStatus::Show(int numRead) {
  const bool isShort = numTrees_ < kStars;
  // Fewer than 80 trees get a whole number of stars each: 30 trees give 2 apiece, 60 in the end,
  // and Complete adds the other 20. With 400 trees a star stands for 5. numTrees_ must be at least
  // 1.
  PrintStars(isShort ? numRead * (kStars / numTrees_)
                     : static_cast<int>(numRead / (numTrees_ * 0.0125)));
}

void ReadingStatus::Complete() {
  PrintStars(kStars);
  KestrelPrint("\n\n");
}

Status ReadSampledTrees(TreeFile& file, int burnin, int numReadBefore, SampledTrees& trees,
                        ReadingStatus& status, const std::function<void(const PolyTree&)>& take) {
  // One tree object is filled again for each tree, so `take` must copy whatever it wants to keep.
  const PolyTreePtr tree = AllocatePolyTree(taxa.numTaxa);
  file.Skip(burnin);
  int numRead = numReadBefore + burnin;
  Status read = NO_ERROR;
  while (file.Next(*tree, read)) {
    status.Show(++numRead);
    if (Prepare(*tree, file, trees) != NO_ERROR) return ERROR;
    take(*tree);
  }
  return read;
}

// A tree must have been read before, as absentTaxa gets its size then. A taxon both absent and
// deleted is listed as absent only.
void PrintSumtTaxaInfo(const SampledTrees& trees) {
  std::vector<std::string> absent;
  std::vector<std::string> pruned;
  for (int i = 0; i < taxa.numTaxa; ++i) {
    if (trees.absentTaxa[i]) {
      absent.push_back(taxa.taxaNames[i]);
    } else if (taxa.taxaInfo[i].isDeleted) {
      pruned.push_back(taxa.taxaNames[i]);
    }
  }
  PrintNames(absent, "absent");
  PrintNames(pruned, "pruned");
}

// A fraction is rounded down: 0.25 of 1001 trees is 250. A negative fixed number counts as 0.
int BurninOf(int numTrees) {
  return chainParams.relBurnin ? static_cast<int>(numTrees * chainParams.burninFrac)
                               : std::max(0, chainParams.burnin);
}

void PrintExplanation(const char* line) {
  if (line == nullptr) {
    KestrelPrint("%83s\n", "");
  } else {
    PrintMessage("%-78s\n", line);
  }
}

}  // namespace kestrel
