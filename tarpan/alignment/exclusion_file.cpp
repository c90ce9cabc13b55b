/*
 * Reads regions of columns to leave out and writes the input files without them. ReadRegions
 * parses the list, KeepColumns checks each region and collects what is left, and handleExcludeFile
 * writes the results. Refusals of the list come before any file is written. The files are made
 * from the same kept columns, so they stay consistent.
 */
#include "tarpan/alignment/exclusion_file.hpp"

#include <algorithm>
#include <limits>

#include "common/parse_number.hpp"
#include "tarpan/alignment/alignment_writer.hpp"
#include "tarpan/alignment/character_file.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

struct excludeRegion {
  int lower = 0, upper = 0;  // columns from 1, both included
};

// A bound as large as an int at most: any larger one is beyond the last column anyway.
int ReadBound(std::string_view digits) {
  // Allowing digits only also rules out signs, so a bound is never negative.
  if (digits.empty() || digits.find_first_not_of("0123456789") != std::string_view::npos) {
    Refuse("exclude file must have format: number-number [number-number]*\n");
  }
  return common::ParseNumber<int>(digits).value_or(std::numeric_limits<int>::max());
}

std::vector<excludeRegion> ReadRegions() {
  CharacterFile file(runFiles.excludeFileName);
  std::vector<excludeRegion> regions;
  for (file.SkipWhite(); file.Peek() != EOF; file.SkipWhite()) {
    // Bounds the memory for text without white space; the rest of a longer word is read as a
    // further region.
    constexpr std::size_t kLongestRegion = 1000;  // in characters
    const std::string text = file.Word(kLongestRegion);
    // Without a dash this picks the last character, which leaves the upper bound empty and so
    // refuses the text. Plain npos + 1 would wrap to 0, and 3 would pass as 3-3. The word has at
    // least one character, as white space was skipped and the end ruled out.
    const std::size_t dash = std::min(text.find('-'), text.size() - 1);
    regions.push_back(
        {.lower = ReadBound(text.substr(0, dash)), .upper = ReadBound(text.substr(dash + 1))});
  }
  return regions;
}

// A region that passes lies within 1 to sites, which the loop in KeepColumns needs for its index.
void CheckRegion(const excludeRegion& region, int number, int sites) {
  if (region.upper < region.lower) {
    Refuse("Misspecified exclude region %d\nlower bound %d is greater than upper bound %d\n",
           number, region.lower, region.upper);
  }
  if (region.lower == 0) {
    Refuse("Misspecified exclude region %d\nlower bound must be greater than 0\n", number);
  }
  if (region.upper > sites) {
    Refuse("Misspecified exclude region %d\nupper bound %d must be smaller than %d\n", number,
           region.upper, sites + 1);
  }
}

// The columns that no region excludes.
std::vector<int> KeepColumns(const std::vector<excludeRegion>& regions, int sites) {
  struct Exclusion {
    int region = -1, count = 0;
  };
  std::vector<Exclusion> excluded(sites + std::size_t{1});
  for (std::size_t number = 0; number < regions.size(); ++number) {
    const auto [lower, upper] = regions[number];
    CheckRegion(regions[number], static_cast<int>(number), sites);
    for (int column = lower; column <= upper; ++column) {
      Exclusion& earlier = excluded[column];
      // Regions count from 0. With 2-2 3-3 3-3, region 2 meets column 3 and names region 1 as the
      // last one to exclude it.
      if (earlier.count > 0) {
        std::printf(
            "WARNING: Exclude regions %d and %zu overlap at position %d (already excluded %d "
            "times)\n",
            earlier.region, number, column, earlier.count);
      }
      earlier = {static_cast<int>(number), earlier.count + 1};
    }
  }
  std::vector<int> kept;
  for (int column = 1; column <= sites; ++column) {
    if (excluded[column].count == 0) kept.push_back(column);
  }
  return kept;
}

}  // namespace

void handleExcludeFile(const treeInstance& tr, const analysisDef& adef) {
  std::printf("\n\n");
  const int sites = tr.rdta.sites;
  const std::vector<int> kept = KeepColumns(ReadRegions(), sites);
  if (kept.empty()) Refuse("Error: You have excluded all sites\n");
  const int excludedCount = sites - static_cast<int>(kept.size());
  std::printf("You have excluded %d out of %d columns\n", excludedCount, sites);

  // If the exclusion file is sub/out, a.phy gives a.phy.sub/out where the folder a.phy.sub exists,
  // else a.phy.out.
  const auto nameOf = [](const std::string& input) {
    return JoinedName(input + ".", runFiles.excludeFileName);
  };
  // The alignment is written even when nothing is excluded, unlike the structure and partition
  // files.
  if (adef.useSecondaryStructure && excludedCount > 0) {
    const std::string name = nameOf(runFiles.secondaryStructureFileName);
    WriteWhole(name, StructureLine(tr, kept));
    printBothOpen(
        "\nA secondary structure file with analogous structure assignments for non-excluded "
        "columns is printed to file %s\n",
        name.c_str());
  }
  if (!runFiles.modelFileName.empty() && excludedCount > 0) {
    const std::string name = nameOf(runFiles.modelFileName);
    WriteWhole(name, PartitionLines(tr, kept));
    printBothOpen(
        "\nA partition file with analogous model assignments for non-excluded columns is printed "
        "to file %s\n",
        name.c_str());
  }
  const std::string name = nameOf(runFiles.seq_file);
  const AlignmentExtract extract = TakeColumns(tr, kept);
  WriteWhole(name, [&](std::FILE* file) { PrintAlignment(file, tr, extract); });
  printBothOpen("\nAn alignment file with excluded columns is printed to file %s\n\n\n",
                name.c_str());
}

}  // namespace tarpan
