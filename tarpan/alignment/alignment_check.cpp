/*
 * Checks an alignment and offers a reduced one. checkSequences first ends the run on equal taxon
 * names or on sequences without usable data; only then does it look for empty columns and for
 * copies of sequences, which bring warnings and files. Taxa and columns count from 1, so the
 * vectors indexed by them have an entry 0 that the loops pass over. The findings of a search are
 * gathered in one text and printed when it is done. WarnAboutNucleotides stands apart from this
 * sequence and only prints.
 */
#include "tarpan/alignment/alignment_check.hpp"

#include <algorithm>
#include <cstdint>
#include <string_view>
#include <unordered_map>

#include "common/format.hpp"
#include "common/save_file.hpp"
#include "tarpan/alignment/alignment_writer.hpp"
#include "tarpan/alignment/column_types.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

using common::Format;

// Limits how many pairs of equal names are listed; pairs beyond it are still counted.
constexpr std::size_t kListedPairs = 1000;

// A pair of columns has the weight of the first one.
int WeightOf(const treeInstance& tr, int column) {
  const int partner = tr.secondaryStructurePairs.empty() ? 0 : tr.secondaryStructurePairs[column];
  // Partner 0 means that the column is unpaired. If columns 3 and 8 are paired, both get the
  // weight of column 3.
  return tr.rdta.columnWeight[partner == 0 ? column : std::min(column, partner)];
}

void CheckSequenceData(const treeInstance& tr, const std::vector<std::uint8_t>& undetermined) {
  std::string text;
  int count = 0;
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    const std::vector<std::uint8_t>& codes = tr.rdta.y[taxon];
    bool hasData = false, counts = false;
    // One column with data and a weight above 0 settles the sequence, so the search stops there.
    // Otherwise hasData tells a sequence whose data all lie in columns without weight from one
    // that has no data at all.
    for (int column = 1; column <= tr.rdta.sites && !counts; ++column) {
      if (codes[column] == undetermined[column]) continue;
      hasData = true;
      counts = WeightOf(tr, column) > 0;
    }
    if (counts) continue;
    ++count;
    text += Format(hasData ? "ERROR: Sequence %s consists entirely of undetermined values in the "
                             "columns whose weight isn't 0\n"
                           : "ERROR: Sequence %s consists entirely of undetermined values which "
                             "will be treated as missing data\n",
                   tr.taxonNames[taxon].c_str());
  }
  // The run ends only after the loop, so that a single run names every such sequence.
  if (count == 0) return;
  printBothOpen(
      "%sERROR: Found %d sequences that consist entirely of undetermined values, exiting...\n",
      text.c_str(), count);
  errorExit(-1);
}

// The columns in which no taxon has data.
std::vector<int> FindUndeterminedColumns(const treeInstance& tr,
                                         const std::vector<std::uint8_t>& undetermined) {
  // Starts from all columns and strikes out those where a taxon has data, so the search can end as
  // soon as none is left. The list stays ascending, which checkSequences needs when it picks the
  // columns to keep.
  std::vector<int> columns;
  for (int column = 1; column <= tr.rdta.sites; ++column) columns.push_back(column);
  for (int taxon = 1; taxon <= tr.mxtips && !columns.empty(); ++taxon) {
    const std::vector<std::uint8_t>& codes = tr.rdta.y[taxon];
    std::erase_if(columns, [&](int column) { return codes[column] != undetermined[column]; });
  }
  std::string text;
  for (const int column : columns) {
    text += Format(
        "IMPORTANT WARNING: Alignment column %d contains only undetermined values which will be "
        "treated as missing data\n",
        column);
  }
  if (!columns.empty()) printBothOpen("%s", text.c_str());
  return columns;
}

// The taxa whose sequences aren't copies of an earlier one.
std::vector<int> FindDifferentSequences(const treeInstance& tr) {
  std::vector<int> different;
  std::unordered_map<std::string_view, int> firstTaxa;
  std::vector<std::vector<int>> copies(tr.taxonNames.size());
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    const std::vector<std::uint8_t>& codes = tr.rdta.y[taxon];
    // The keys look into the rows of `tr` instead of copying them, so the rows must stay in place
    // while the map lives. Rows are compared code by code: two sequences that differ only in an
    // undetermined place count as different.
    const std::string_view row(reinterpret_cast<const char*>(codes.data()), codes.size());
    // emplace leaves an existing entry alone, so `first` holds the earliest taxon with this row.
    // If rows 1, 3 and 4 are equal, only 1 goes into `different`, and copies[1] gets 3 and 4.
    const auto [first, isNew] = firstTaxa.emplace(row, taxon);
    if (isNew) {
      different.push_back(taxon);
    } else {
      copies[first->second].push_back(taxon);
    }
  }
  std::string text;
  for (const int taxon : different) {
    for (const int copy : copies[taxon]) {
      text += Format("\n\nIMPORTANT WARNING: Sequences %s and %s are exactly identical\n",
                     tr.taxonNames[taxon].c_str(), tr.taxonNames[copy].c_str());
    }
  }
  if (!text.empty()) printBothOpen("%s", text.c_str());
  return different;
}

void WarnAboutCounts(int copyCount, int emptyCount) {
  if (copyCount > 0) {
    printBothOpen(
        "\nIMPORTANT WARNING\nFound %d %s that %s exactly identical to other sequences in the "
        "alignment.\nNormally they should be excluded from the analysis.\n\n",
        copyCount, copyCount == 1 ? "sequence" : "sequences", copyCount == 1 ? "is" : "are");
  }
  if (emptyCount > 0) {
    printBothOpen(
        "\nIMPORTANT WARNING\nFound %d %s that %s only undetermined values which will be treated "
        "as missing data.\nNormally these columns should be excluded from the analysis.\n\n",
        emptyCount, emptyCount == 1 ? "column" : "columns",
        emptyCount == 1 ? "contains" : "contain");
  }
}

// A file that the user may need: says that it is there already, or saves it. The analysis doesn't
// need it, so it goes on without it.
void SaveReduced(const std::string& name, const std::string& isThere, const std::string& isNew,
                 const common::FileWriter& write) {
  if (!filexists(name)) {
    // The notice is printed before the write, so a failure shows as a second message below it.
    printBothOpen("%s", isNew.c_str());
    if (common::SaveFile(name, write)) return;
    printBothOpen("WARNING: The file %s could not be written\n", name.c_str());
  } else if (common::HoldsFile(name, write)) {
    // The comparison gets the same writer that would fill the file, so the result of an earlier
    // run with the same data is told from a file with other content.
    printBothOpen("%s", isThere.c_str());
  } else {
    printBothOpen(
        "\nWARNING: The file %s exists already, but its content differs from that of the\n"
        "present data. It stays as it is: remove or rename it to get the present one\n",
        name.c_str());
  }
}

// What goes with the alignment: its kind of file, and what that assigns to the columns.
void SaveReducedCompanion(const std::string& input, const char* kind, const char* assigned,
                          const std::string& text) {
  const std::string name = input + ".reduced";
  SaveReduced(name,
              Format("\nA %s with model assignments for undetermined\n"
                     "columns removed has already been printed to  file %s\n",
                     kind, name.c_str()),
              Format("\nJust in case you might need it, a %s with \n"
                     "%s assignments for undetermined columns removed is printed to file %s\n",
                     kind, assigned, name.c_str()),
              [&](std::FILE* file) { std::fputs(text.c_str(), file); });
}

void SaveReducedAlignment(const treeInstance& tr, const std::vector<int>& taxa,
                          const std::vector<int>& kept) {
  const bool lessTaxa = taxa.size() < static_cast<std::size_t>(tr.mxtips);
  const bool lessColumns = kept.size() < static_cast<std::size_t>(tr.rdta.sites);
  // Used only if one kind was removed; the caller makes sure that at least one was.
  const char* const one = !lessColumns ? "sequence duplicates" : "undetermined columns";
  const bool isBoth = lessTaxa && lessColumns;
  const std::string name = runFiles.seq_file + ".reduced";
  AlignmentExtract extract = TakeColumns(tr, kept);
  // The extract is taken for the kept columns, and replacing its taxa drops the copies as well.
  extract.taxa = taxa;
  SaveReduced(name,
              Format("An alignment file with %s removed has already\nbeen printed to file %s\n",
                     isBoth ? "undetermined columns and sequence duplicates" : one, name.c_str()),
              Format("Just in case you might need it, an alignment file with \n"
                     "%s removed is printed to file %s\n",
                     isBoth ? "sequence duplicates and undetermined columns" : one, name.c_str()),
              [&](std::FILE* file) { PrintAlignment(file, tr, extract); });
}

}  // namespace

void CheckTaxonNames(const treeInstance& tr) {
  std::unordered_map<std::string_view, std::vector<int>> taxaOfName;
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    // Taxa are added in ascending order, which the upper_bound below needs.
    taxaOfName[tr.taxonNames[taxon]].push_back(taxon);
  }
  std::string text;
  std::size_t pairCount = 0;
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    const std::vector<int>& same = taxaOfName[tr.taxonNames[taxon]];
    // Only later taxa are paired with this one, so each pair counts once: equal names at 2, 5 and
    // 9 give two pairs for 2, one for 5 and none for 9.
    auto other = std::upper_bound(same.begin(), same.end(), taxon);
    // Must be taken before pairCount grows. With 998 pairs so far and 5 new ones, 2 more are
    // listed and the count reaches 1003.
    const std::size_t listed = std::min(pairCount, kListedPairs);
    pairCount += same.end() - other;
    for (std::size_t left = kListedPairs - listed; left > 0 && other != same.end(); --left) {
      text += Format("Sequence names of taxon %d and %d are identical, they are both called %s\n",
                     taxon, *other++, tr.taxonNames[taxon].c_str());
    }
  }
  if (pairCount == 0) return;
  printBothOpen("%sERROR: Found %zu taxa that had equal names in the alignment, exiting...\n",
                text.c_str(), pairCount);
  errorExit(-1);
}

void checkSequences(const treeInstance& tr, const analysisDef& adef) {
  CheckTaxonNames(tr);
  const std::vector<std::uint8_t> undetermined = UndeterminedCodes(tr);
  CheckSequenceData(tr, undetermined);

  const std::vector<int> emptyColumns = FindUndeterminedColumns(tr, undetermined);
  const std::vector<int> taxa = FindDifferentSequences(tr);
  const int copyCount = tr.mxtips - static_cast<int>(taxa.size());
  // With nothing to remove, a reduced file would equal the input, so none is written.
  if (copyCount == 0 && emptyColumns.empty()) return;
  WarnAboutCounts(copyCount, static_cast<int>(emptyColumns.size()));

  std::vector<int> kept;
  // Both lists ascend, so one pass is enough: of 5 columns with 2 and 4 empty, 1, 3 and 5 are
  // kept.
  auto empty = emptyColumns.begin();
  for (int column = 1; column <= tr.rdta.sites; ++column) {
    if (empty != emptyColumns.end() && *empty == column) {
      ++empty;
    } else {
      kept.push_back(column);
    }
  }
  // The companion files assign something to columns, so they change only if columns go; dropping
  // copies of sequences leaves them valid.
  if (!emptyColumns.empty() && adef.useSecondaryStructure) {
    SaveReducedCompanion(runFiles.secondaryStructureFileName, "secondary structure file",
                         "structure", StructureLine(tr, kept));
  }
  if (!emptyColumns.empty() && !runFiles.modelFileName.empty()) {
    SaveReducedCompanion(runFiles.modelFileName, "mixed model file", "model",
                         PartitionLines(tr, kept));
  }
  SaveReducedAlignment(tr, taxa, kept);
}

void WarnAboutNucleotides(const treeInstance& tr) {
  // The set includes the ambiguity codes and the gap. Several of these letters stand for amino
  // acids too, so a match brings only a warning.
  constexpr std::string_view kNucleotides = "ACGTRYKMSWBDHVN-";
  std::vector<bool> isNucleotide(tr.partitionData.size());
  for (std::size_t i = 0; i < isNucleotide.size(); ++i) {
    // Only protein partitions start as candidates, and the first letter outside the set, such as
    // L, rules a partition out for good.
    isNucleotide[i] = tr.partitionData[i].dataType == AA_DATA;
  }
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    for (int column = 1; column <= tr.rdta.sites; ++column) {
      const int partition = tr.columnPartition[column];
      if (!isNucleotide[partition]) continue;
      const char letter = getInverseMeaning(AA_DATA, tr.rdta.y[taxon][column]);
      isNucleotide[partition] = kNucleotides.find(letter) != std::string_view::npos;
    }
  }
  for (std::size_t i = 0; i < isNucleotide.size(); ++i) {
    if (!isNucleotide[i]) continue;
    printBothOpen(
        "\nWARNING: the partition %s is read as protein data, but holds only nucleotide letters\n"
        "If it is DNA, its model in the partition file (-q) must be DNA, or that of -m a GTR model "
        "for DNA\n\n",
        tr.partitionData[i].partitionName.c_str());
  }
}

}  // namespace tarpan
