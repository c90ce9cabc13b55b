/*
 * Searches step by step for taxa whose loss gives the consensus more splits. Each round restricts
 * the splits of all trees to the taxa that are left, looks for sets of taxa without which pairs of
 * splits become frequent, and drops the set with the greatest net gain. The rounds share one array
 * of flags, by taxon, and end when no set gains anything. Only then is the file read again, to
 * write its trees without the dropped taxa.
 */
#include "tarpan/treesets/rogue_taxa.hpp"

#include <cstdint>
#include <vector>

#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/newick_reader.hpp"
#include "tarpan/trees/newick_writer.hpp"
#include "tarpan/trees/tree_walks.hpp"
#include "tarpan/treesets/dropsets.hpp"
#include "tarpan/treesets/tree_set.hpp"

namespace tarpan {
namespace {

constexpr int kStrictConsensus = 2;

// The first of those with the greatest gain, or null when none has any.
const Dropset* ChooseDropset(const std::vector<Dropset>& dropsets) {
  const Dropset* best = nullptr;
  for (const Dropset& dropset : dropsets) {
    // A later dropset must be strictly better, so the first of equals wins. As the bar starts at
    // 0, 3 pairs for 3 taxa are not enough.
    if (dropset.Impact() <= (best ? best->Impact() : 0)) continue;
    best = &dropset;
    printBothOpen("found better dropset [gained-dropped=impact] %d\t-\t%d\t=%d\n",
                  dropset.pairCount, dropset.taxonCount, dropset.Impact());
  }
  return best;
}

// Adds the best dropset to the dropped taxa. False when there is none.
bool DropTaxa(const treeInstance& tr, const TreeSet& set, int threshold,
              std::vector<std::uint8_t>& dropped) {
  const RestrictedSplits splits(set, dropped);
  int infrequent = 0;
  for (int split = 0; split < splits.Size(); ++split) {
    infrequent += splits.Support(split) <= threshold;
  }
  printBothOpen("================================================================\n");
  printBothOpen("divided bips: %d = %d infreq + %d consensus\n", splits.Size(), infrequent,
                splits.Size() - infrequent);

  const std::vector<Dropset> dropsets = FindDropsets(tr.threads, splits, threshold);
  const Dropset* const best = ChooseDropset(dropsets);
  if (!best) return false;
  std::string names;
  // The list is complete before the first flag is set. That matters because splits still looks at
  // the same array.
  for (const int taxon : ListTaxa(splits, *best, dropped)) {
    dropped[taxon] = true;
    names += tr.taxonNames[taxon] + ",";
  }
  printBothOpen("dropping taxa: %s\n", names.c_str());
  return true;
}

// Takes the tip out together with the inner node it hangs on, by joining that node's two other
// neighbours to each other.
void pruneTaxon(treeInstance& tr, int taxon) {
  const nodeptr q = tr.nodep[taxon]->back;
  const nodeptr neighbour = q->next->back;
  hookupDefault(neighbour, q->next->next->back, tr.numBranches);
  // The tree may have started at the tip that is now cut off, so the start moves to one that is
  // still attached.
  tr.start = findAnyTip(neighbour, tr.mxtips);
}

void WritePrunedTrees(treeInstance& tr, const std::string& treeSetFileName,
                      const std::vector<int>& taxa) {
  const File input = myfopen(treeSetFileName, "r");
  const std::string path = ResultPath("prunedTrees");
  File output = myfopen(path, "wb");
  for (int i = 0; i < tr.treeCount; ++i) {
    // Every tree comes from the file with all its taxa, so the whole list is pruned anew each
    // time.
    ReadTree(input.get(), tr, false, false);
    for (const int taxon : taxa) pruneTaxon(tr, taxon);
    const std::string text = Tree2String(tr, tr.start->back);
    std::fputs(text.c_str(), output.get());
  }
  CloseWritten(std::move(output), path);
  printBothOpen(
      "\nA tree collection, where the taxa from the dropset have been pruned in each tree\n"
      "has been written to file %s\n\n",
      path.c_str());
}

void ReportTaxa(const treeInstance& tr, const std::vector<int>& taxa) {
  std::string list;
  for (const int taxon : taxa) list += std::to_string(taxon) + " " + tr.taxonNames[taxon] + ",";
  printBothOpen("> ALL dropped taxa: %s\n", list.c_str());
  printBothOpen("\nDropping %zu taxa\n", taxa.size());
  printBothOpen("\nTime for dropset calculation: %f seconds\n", gettime() - tr.masterTime);
}

}  // namespace

void computeRogueTaxa(treeInstance& tr, const std::string& treeSetFileName,
                      const analysisDef& adef) {
  const TreeSet set = ReadTreeSet(tr, treeSetFileName, adef);
  if (set.Size() < 2) Refuse("Error: the search for rogue taxa needs several trees, exiting ...\n");
  // A split is frequent if it occurs in more trees than this. Of 10 trees the strict consensus has
  // a threshold of 9 and so needs all 10, the other one has 5 and needs 6.
  const int threshold = tr.consensusType == kStrictConsensus ? set.Size() - 1 : set.Size() / 2;
  const auto words = [](int bits) { return (bits + MASK_LENGTH - 1) / MASK_LENGTH; };
  printBothOpen(
      "tree->consensusType=%d, numberOfTaxa=%d, bitVectorLength=%d, numberOfTrees=%d, "
      "treeVectorLength=%d, frequencyThreshold=%d, profile->entryCount=%d\n\n",
      tr.consensusType, tr.mxtips, words(tr.mxtips), set.Size(), words(set.Size()), threshold,
      set.splits.entryCount());

  std::vector<std::uint8_t> dropped(tr.mxtips + 1);
  // Dropping taxa changes which splits are the same and how often they occur, so each round starts
  // over from the full set with the longer list of dropped taxa.
  while (DropTaxa(tr, set, threshold, dropped)) {
  }
  std::vector<int> taxa;
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    if (dropped[taxon]) taxa.push_back(taxon);
  }
  ReportTaxa(tr, taxa);
  if (!taxa.empty()) WritePrunedTrees(tr, treeSetFileName, taxa);
  printBothOpen("Total execution time: %f\n", gettime() - tr.masterTime);
}

}  // namespace tarpan
