/*
 * Reads an alignment together with its weights, partitions, secondary structure and protein models
 * into the tree instance. ReadHeader comes first because its two numbers size and check what
 * follows, and getdata later goes on in the same open file. The partitions and pairs have to be
 * known before SetBranchSets counts branch sets, and the rows before the undetermined characters
 * are counted. Columns and taxa count from 1 throughout, so tables have an unused slot 0.
 */
#include "tarpan/alignment/phylip_reader.hpp"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <limits>

#include "common/parse_number.hpp"
#include "tarpan/alignment/character_file.hpp"
#include "tarpan/alignment/column_types.hpp"
#include "tarpan/alignment/partition_file.hpp"
#include "tarpan/alignment/secondary_structure.hpp"
#include "tarpan/alignment/sequence_rows.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

constexpr std::size_t kLongestNumber = 20;  // in characters

// Stores the number of taxa, then that of sites, and leaves the file right behind them for
// getdata.
void ReadHeader(CharacterFile& file, treeInstance& tr) {
  for (int* const number : {&tr.rdta.numsp, &tr.rdta.sites}) {
    file.SkipWhite();
    const auto value = common::ParseNumber<int>(file.Word(kLongestNumber));
    if (!value) Refuse("ERROR: Problem reading number of species and sites\n");
    *number = *value;
  }
  if (tr.rdta.numsp <= 3) Refuse("TOO FEW SPECIES\n");
  if (tr.rdta.sites <= 0) Refuse("TOO FEW SITES\n");
  // Every column takes a character of the file. What is sized by columns relies on this.
  if (static_cast<std::uint64_t>(tr.rdta.sites) > file.Size()) {
    Refuse("ERROR: The alignment file %s is too short for %d sites\n", runFiles.seq_file.c_str(),
           tr.rdta.sites);
  }
  tr.mxtips = tr.rdta.numsp;
}

// The weights of the columns, from 1.
std::vector<int> ReadWeights(int sites) {
  CharacterFile file(runFiles.weightFileName);
  // Starts with the unused slot 0, so inside the loop size() is the number of the weight being
  // read. In "2 -1 2" the message names weight 2.
  std::vector<int> weights(1);
  // Two weights of 2000000000 each fit an int, but their sum doesn't.
  std::int64_t sum = 0;
  // White characters are skipped before each Peek, so blanks at the end of the file don't lead to
  // an empty word.
  for (file.SkipWhite(); file.Peek() != EOF; file.SkipWhite()) {
    const auto weight = common::ParseNumber<int>(file.Word(kLongestNumber));
    if (!weight) {
      Refuse("error reading weight file probably encountered a non-integer weight value\n");
    }
    if (*weight < 0) Refuse("weight %zu is negative: %d\n", weights.size(), *weight);
    weights.push_back(*weight);
    sum += *weight;
  }
  if (weights.size() != static_cast<std::size_t>(sites) + 1) {
    Refuse("number %zu of weights not equal to number %d of alignment columns\n",
           weights.size() - 1, sites);
  }
  if (sum == 0) Refuse("all weights are 0, so no alignment column is left\n");
  if (sum > std::numeric_limits<int>::max()) {
    Refuse("the weights add up to more than %d\n", std::numeric_limits<int>::max());
  }
  return weights;
}

// Without a partition file, the model of the options holds for all columns.
partitionInfo DefaultPartition(const analysisDef& adef) {
  partitionInfo partition;
  partition.dataType = KindOfModel(adef).dataType;
  partition.protModels = adef.proteinModel;
  partition.usePredefinedProtFreqs = !adef.empiricalProteinFreqs;
  // A protein file takes precedence over the model and the frequency setting of the options.
  if (partition.dataType == AA_DATA && adef.userProteinFile) {
    partition.protModels = PROT_FILE;
    partition.usePredefinedProtFreqs = true;
    partition.proteinMatrixFile = runFiles.proteinModelFileName;
  }
  return partition;
}

// Whichever way the partitions come about, afterwards each column has one, and those with
// PROT_FILE have their matrix loaded.
void ReadPartitions(const analysisDef& adef, treeInstance& tr) {
  if (adef.useMultipleModel) {
    parsePartitions(tr);
    std::printf("NUM models: %d\n", tr.NumberOfModels());
  } else {
    tr.partitionData = {DefaultPartition(adef)};
    tr.columnPartition.assign(tr.rdta.sites + std::size_t{1}, 0);
  }
  // Handles partitions from the options and from the file alike. parsePartitions has only stored
  // the path.
  for (partitionInfo& partition : tr.partitionData) {
    if (partition.dataType != AA_DATA || partition.protModels != PROT_FILE) continue;
    partition.userProteinMatrix = parseProteinModel(partition.proteinMatrixFile);
  }
}

// How many partitions there will be once paired columns are joined and columns of weight 0 gone.
int CountFinalPartitions(const treeInstance& tr) {
  // The additional last slot stands for all paired columns together, whatever partitions they come
  // from.
  std::vector<std::uint8_t> used(tr.partitionData.size() + 1);
  for (int column = 1; column <= tr.rdta.sites; ++column) {
    if (tr.rdta.columnWeight[column] == 0) continue;
    const bool paired =
        !tr.secondaryStructurePairs.empty() && tr.secondaryStructurePairs[column] != 0;
    // With weights 1 1 0 1 and partitions for columns 1-2, 3 and 4, slots 0 and 2 are set, which
    // makes 2.
    used[paired ? tr.NumberOfModels() : tr.columnPartition[column]] = 1;
  }
  return static_cast<int>(std::count(used.begin(), used.end(), 1));
}

void SetBranchSets(const analysisDef& adef, treeInstance& tr) {
  // The condition covers both flags. Without either of them all partitions share one set of branch
  // lengths.
  tr.numBranches = adef.perGeneBranchLengths || tr.multiGene ? CountFinalPartitions(tr) : 1;
  tr.multiBranch = tr.numBranches > 1;
  if (tr.numBranches <= NUM_BRANCHES) return;
  const char* const paired =
      "Note that the number of partitions has automatically been incremented by one to accomodate "
      "secondary structure models\n";
  Refuse(
      "You are trying to use %d partitioned models for an individual per-gene branch length "
      "estimate.\nCurrently only %d are allowed to improve efficiency.\n%s\n"
      "To use more, raise the constant NUM_BRANCHES from %d to %d\n"
      "in tarpan/records/tree_records.hpp and build the program again\n",
      tr.numBranches, NUM_BRANCHES, tr.secondaryStructurePairs.empty() ? "" : paired, NUM_BRANCHES,
      tr.numBranches);
}

double UndeterminedFraction(const treeInstance& tr) {
  // One code for each column, since what counts as undetermined can depend on the partition of the
  // column.
  const std::vector<std::uint8_t> undetermined = UndeterminedCodes(tr);
  double count = 0.0;
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    const std::uint8_t* const codes = tr.rdta.y[taxon].data();
    int inRow = 0;
    for (int column = 1; column <= tr.rdta.sites; ++column) {
      inRow += codes[column] == undetermined[column] ? 1 : 0;
    }
    count += inRow;
  }
  // Divides twice in double, because the product of taxa and sites could overflow an int.
  return count / tr.mxtips / tr.rdta.sites;
}

void ReadAlignment(analysisDef& adef, treeInstance& tr) {
  // Checked before any file is opened.
  if (adef.useColumnWeights && adef.useSecondaryStructure) {
    Refuse("Error, column weights can't be used together with a secondary structure\n");
  }
  CharacterFile file(runFiles.seq_file);
  ReadHeader(file, tr);
  if (adef.useColumnWeights) {
    tr.rdta.columnWeight = ReadWeights(tr.rdta.sites);
  } else {
    tr.rdta.columnWeight.assign(tr.rdta.sites + std::size_t{1}, 1);
  }
  ReadPartitions(adef, tr);
  // Must come before SetBranchSets, which counts paired columns as one more partition.
  if (adef.useSecondaryStructure) parseSecondaryStructure(tr, adef);
  SetBranchSets(adef, tr);
  getdata(file, tr);
  file.SkipWhite();
  // Text behind the announced sequences only gives a warning, and the run goes on.
  if (file.Peek() != EOF) {
    std::printf(
        "WARNING: The alignment file %s goes on after the %d sequences and %d sites that its first "
        "line announces. The rest is ignored.\n",
        runFiles.seq_file.c_str(), tr.mxtips, tr.rdta.sites);
  }
  // Needs the rows that getdata has filled.
  adef.undeterminedFraction = UndeterminedFraction(tr);
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    tr.taxonNameTable.emplace(tr.taxonNames[taxon], taxon);
  }
}

}  // namespace

void getinput(analysisDef& adef, treeInstance& tr) {
  if (!adef.treeTaxaOnly) ReadAlignment(adef, tr);
  buildNodeRecords(tr);
}

}  // namespace tarpan
