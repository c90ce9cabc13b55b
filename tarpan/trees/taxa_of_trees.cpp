/*
 * Reads tree files without building trees, to count the trees or taxa in them or to take the names
 * from the first tree. ScanTree does the reading for all of these and hands over each name as it
 * comes; the callers differ in what they do with it and in whether they stop after one tree. A
 * file without a tree ends the run, and so does a tree that is cut off.
 */
#include "tarpan/trees/taxa_of_trees.hpp"

#include <functional>

#include "tarpan/base/console.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/newick_tokens.hpp"

namespace tarpan {
namespace {

// Reads past the next tree and hands each of its taxa to `take`. False at the end of the file.
bool ScanTree(std::FILE* file, const std::string& path,
              const std::function<void(const std::string& name)>& take) {
  if (!treeFindStart(file)) return false;
  if (!treeScanTaxa(file, take)) {
    Refuse("The last tree in file %s doesn't end with ';', exiting ...\n", path.c_str());
  }
  return true;
}

[[noreturn]] void RefuseWithoutTree(const std::string& path) {
  Refuse("There is no tree in file %s, exiting ...\n", path.c_str());
}

}  // namespace

void extractTaxaFromTopology(treeInstance& tr) {
  const std::string& path = runFiles.bootStrapFile;
  const File file = myfopen(path, "rb");
  // Place 0 holds an empty name, so that the first taxon gets number 1 and a number is also the
  // place of its name.
  tr.taxonNames.assign(1, {});
  tr.taxonNameTable.clear();
  const bool isTree = ScanTree(file.get(), path, [&](const std::string& name) {
    if (!tr.taxonNameTable.emplace(name, static_cast<int>(tr.taxonNames.size())).second) {
      Refuse(
          "A taxon labelled by %s appears twice in the first tree of tree collection %s, exiting "
          "...\n",
          name.c_str(), path.c_str());
    }
    tr.taxonNames.push_back(name);
  });
  if (!isTree) RefuseWithoutTree(path);
  tr.mxtips = tr.rdta.numsp = static_cast<int>(tr.taxonNameTable.size());
  std::printf("Found a total of %d taxa in first tree of tree collection %s\n", tr.rdta.numsp,
              path.c_str());
  std::printf("Expecting all remaining trees in collection to have the same taxon set\n");
  if (tr.rdta.numsp < 4) {
    Refuse("TOO FEW SPECIES, tree contains only %d species\n", tr.rdta.numsp);
  }
}

int countTaxaInTopology() {
  const std::string& path = runFiles.tree_file;
  const File file = myfopen(path, "rb");
  int count = 0;
  // The count runs on over all trees of the file: two trees with four taxa each give 8.
  while (ScanTree(file.get(), path, [&](const std::string& /*name*/) { ++count; })) {
  }
  if (count == 0) RefuseWithoutTree(path);
  printBothOpen("Found a total of %d taxa in tree file %s\n", count, path.c_str());
  return count;
}

int CountTrees(const std::string& path) {
  const File file = myfopen(path, "r");
  int count = 0;
  while (ScanTree(file.get(), path, [](const std::string& /*name*/) {})) ++count;
  if (count == 0) RefuseWithoutTree(path);
  return count;
}

File getNumberOfTrees(treeInstance& tr, const std::string& path, const analysisDef& adef) {
  tr.treeCount = CountTrees(path);
  if (!adef.searchAfterRapidBootstrap) {
    printBothOpen("\n\nFound %d trees in File %s\n\n", tr.treeCount, path.c_str());
  }
  // CountTrees has read its own handle to the end, so the file is opened again to stand at the
  // first tree.
  return myfopen(path, "r");
}

}  // namespace tarpan
