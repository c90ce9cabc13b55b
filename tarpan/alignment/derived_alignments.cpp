/*
 * Writes new alignments made from the one that was read. splitMultiGene prints the columns of each
 * partition to a file of their own. generateBS checks that resampling can work, then draws
 * patterns for each replicate and puts them on the columns of their partition. The places in the
 * printed extract are columns in the first case and patterns in the second.
 */
#include "tarpan/alignment/derived_alignments.hpp"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "tarpan/alignment/alignment_writer.hpp"
#include "tarpan/alignment/column_draws.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

// Needs a partition for each column. In generateBS CheckResampling has refused the others by then.
std::vector<std::vector<int>> ColumnsOfPartitions(const treeInstance& tr) {
  std::vector<std::vector<int>> columns(tr.partitionData.size());
  for (int column = 1; column <= tr.rdta.sites; ++column) {
    columns[tr.columnPartition[column]].push_back(column);
  }
  return columns;
}

void CheckResampling(const treeInstance& tr, const analysisDef& adef) {
  if (adef.boot == 0) Refuse("Error, bootstrapped alignments need a random seed (-b)\n");
  // Columns are drawn one by one, which would tear pairs apart.
  if (!tr.secondaryStructurePairs.empty()) {
    Refuse("Error, bootstrapped alignments can't be written for paired columns (-S)\n");
  }
  // Each partition draws as many columns as its weights add up to, and has room for its own.
  std::vector<int> room(tr.partitionData.size() + 1);  // the last one: of columns without weight
  for (int column = 1; column <= tr.rdta.sites; ++column) {
    const int model = tr.columnPartition[column];
    // Columns with a negative partition go to the extra last element, which nothing is taken from,
    // so one such column is enough to refuse.
    ++room[model < 0 ? tr.NumberOfModels() : model];
  }
  for (int pattern = 0; pattern < tr.cdta.endsite; ++pattern) {
    // Ends at 0 if the weights fill the columns exactly. Weights 1 and 3 on two columns give 2 - 4
    // = -2, which is refused.
    room[tr.cdta.patternPartition[pattern]] -= tr.cdta.originalWeight[pattern];
  }
  if (std::any_of(room.begin(), room.end(), [](int left) { return left != 0; })) {
    Refuse(
        "Error, the column weights of a partition must add up to its number of columns before "
        "alignments can be bootstrapped\n");
  }
}

// Puts the patterns drawn for a partition where its columns stood, so that the partition file fits
// the new alignment as well.
AlignmentExtract PlacePatterns(const treeInstance& tr, const std::vector<int>& drawn,
                               const std::vector<std::vector<int>>& columns) {
  // Only the taxa are kept from this; places are patterns from 0 here, so the rows must be those
  // of the patterns.
  AlignmentExtract extract = TakeColumns(tr, {});
  extract.rows = tr.cdta.tipPatterns;
  extract.places.resize(static_cast<std::size_t>(tr.rdta.sites));
  extract.dataTypes.resize(extract.places.size());
  for (int model = 0; model < tr.NumberOfModels(); ++model) {
    const partitionInfo& partition = tr.partitionData[model];
    auto column = columns[model].begin();
    for (int pattern = partition.lower; pattern < partition.upper; ++pattern) {
      // With columns 1, 3 and 5, a pattern drawn twice fills 1 and 3 and the next one 5. The draws
      // add up to the weights, and so to the number of columns, which keeps the iterator in range.
      for (int i = 0; i < drawn[pattern]; ++i, ++column) {
        extract.places[*column - 1] = pattern;
        extract.dataTypes[*column - 1] = static_cast<std::uint8_t>(partition.dataType);
      }
    }
  }
  return extract;
}

}  // namespace

void splitMultiGene(const treeInstance& tr) {
  std::vector<std::vector<int>> columns = ColumnsOfPartitions(tr);
  for (std::size_t model = 0; model < columns.size(); ++model) {
    const std::string name = runFiles.seq_file + ".GENE." + std::to_string(model);
    const AlignmentExtract extract = TakeColumns(tr, std::move(columns[model]));
    WriteWhole(name, [&](std::FILE* file) { PrintAlignment(file, tr, extract); });
    std::printf("Wrote individual gene/partition alignment to file %s\n", name.c_str());
  }
  std::printf("Wrote all %d individual gene/partition alignments\nExiting normally\n",
              tr.NumberOfModels());
}

void generateBS(const treeInstance& tr, const analysisDef& adef) {
  CheckResampling(tr, adef);
  const std::vector<std::vector<int>> columns = ColumnsOfPartitions(tr);
  // The seed is handed on by reference, so each replicate goes on from where the last one ended.
  std::int64_t seed = adef.boot;
  for (int replicate = 0; replicate < adef.numberOfRuns; ++replicate) {
    const std::vector<int> drawn =
        DrawColumns(tr.cdta.originalWeight, tr.cdta.patternPartition, seed);
    const std::string name =
        JoinedName(runFiles.workdir, runFiles.seq_file + ".BS" + std::to_string(replicate));
    std::printf("Printing replicate %d to %s\n", replicate, name.c_str());
    const AlignmentExtract extract = PlacePatterns(tr, drawn, columns);
    WriteWhole(name, [&](std::FILE* file) { PrintAlignment(file, tr, extract); });
  }
}

}  // namespace tarpan
