/*
 * Reads a bracket text that tells which alignment columns pair, and later merges those columns.
 * The two phases share tr.secondaryStructurePairs: parsing checks the text and fills that table,
 * and adapting uses it to rewrite rows, partitions, weights and the number of sites. Columns count
 * from 1, and an entry of 0 means that the column is unpaired. An empty table means that there is
 * nothing to merge. Parsing has to come first, because it compares the text with the unmerged
 * number of sites.
 */
#include "tarpan/alignment/secondary_structure.hpp"

#include <array>
#include <string_view>

#include "tarpan/alignment/character_file.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/data_type_names.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

constexpr std::array<std::string_view, 4> kBrackets = {"()", "<>", "[]", "{}"};

// White space goes before the checks, so the text may be broken over lines. The reported position
// and length don't count it.
std::string ReadStructure(int sites) {
  const std::string& name = runFiles.secondaryStructureFileName;
  std::string structure = WholeText(name);
  std::erase_if(structure, whitechar);
  const std::size_t other = structure.find_first_not_of("().<>[]{}");
  if (other != std::string::npos) {
    Refuse(
        "Secondary Structure file %s contains character %c at position %zu\n"
        "Allowed Characters are \"( ) < > [ ] { } \" and \".\" \n",
        name.c_str(), structure[other], other + 1);
  }
  if (structure.size() != static_cast<std::size_t>(sites)) {
    Refuse("Error: Alignment length is: %d, secondary structure file has length %zu\n", sites,
           structure.size());
  }
  return structure;
}

// Joins the brackets of one kind. Other kinds may cross them.
void PairBrackets(std::string_view kind, treeInstance& tr) {
  // The stack holds one kind only, which is why "([.).]" is accepted: ( at 1 joins ) at 4, and [
  // at 2 joins ] at 6. A closing bracket takes the latest open one of its kind.
  std::vector<int> open;  // columns whose partner comes later
  int openingCount = 0, closingCount = 0;
  for (int column = 1; column <= tr.rdta.sites; ++column) {
    const char character = tr.structureString[column - 1];
    if (kind.find(character) == std::string_view::npos) continue;
    if (tr.partitionData[tr.columnPartition[column]].dataType != DNA_DATA) {
      Refuse(
          "Secondary Structure only for DNA character positions \n"
          "I am at position %d of the secondary structure file and this is not part of a DNA "
          "partition\n",
          column);
    }
    if (character == kind[0]) {
      ++openingCount;
      open.push_back(column);
      continue;
    }
    ++closingCount;
    // Without this check open.back() would read from an empty vector.
    if (open.empty()) Refuse("at position %d there is a closing bracket too much\n", column);
    tr.secondaryStructurePairs[column] = open.back();
    tr.secondaryStructurePairs[open.back()] = column;
    open.pop_back();
  }
  if (openingCount != closingCount) {
    Refuse("Number of opening brackets %d should be equal to number of closing brackets %d\n",
           openingCount, closingCount);
  }
}

// The pattern range and the number of states are left open here; makeweights fills them in once
// the patterns exist.
partitionInfo PairPartition(int secondaryModel) {
  partitionInfo partition;
  partition.protModels = -1;
  partition.usePredefinedProtFreqs = false;
  const std::string_view model = secondaryModelList[secondaryModel];
  if (model.starts_with("S6")) {
    partition.dataType = SECONDARY_DATA_6;
    partition.partitionName = "SECONDARY STRUCTURE 6 STATE MODEL";
  } else if (model.starts_with("S7")) {
    partition.dataType = SECONDARY_DATA_7;
    partition.partitionName = "SECONDARY STRUCTURE 7 STATE MODEL";
  } else {
    partition.dataType = SECONDARY_DATA;
    partition.partitionName = "SECONDARY STRUCTURE 16 STATE MODEL";
  }
  return partition;
}

using PairStates = std::array<std::uint8_t, 256>;  // by left code x 16 + right code

// The states of a pair that may be ambiguous.
PairStates buildStates(int dataType) {
  constexpr int A = 1, C = 2, G = 4, T = 8;
  constexpr std::array<std::array<int, 2>, 6> kAllowed = {
      {{A, T}, {C, G}, {G, C}, {G, T}, {T, A}, {T, G}}};
  constexpr int kMismatch = 1 << 6;
  PairStates states{};
  // Take A opposite C, left 1 and right 2, which isn't an allowed pair. With six states it becomes
  // 1 | 4 = 5, for AT and GC, which each agree on one side. With seven states it becomes the
  // mismatch bit, 64.
  for (int code = 0; code < 256; ++code) {
    const int left = code >> 4, right = code & 15;
    int either = 0, both = 0, exact = 0;  // sets of allowed pairs
    for (std::size_t pair = 0; pair < kAllowed.size(); ++pair) {
      const auto [first, second] = kAllowed[pair];
      const int bit = 1 << pair;
      if (left == first && right == second) exact = bit;
      if ((left & first) != 0 || (right & second) != 0) either |= bit;
      if ((left & first) != 0 && (right & second) != 0) both |= bit;
    }
    int state = code;
    if (dataType == SECONDARY_DATA_6) state = exact != 0 ? exact : either;
    if (dataType == SECONDARY_DATA_7) {
      // An ambiguous pair that fits some allowed pairs keeps the mismatch bit too: A or G opposite
      // C or T gives 1 | 4 | 8 | 64 = 77. All six fit only if both sides are fully undetermined,
      // and that gives 63.
      state = exact != 0 ? exact : both == kMismatch - 1 ? both : both | kMismatch;
    }
    states[code] = static_cast<std::uint8_t>(state);
  }
  return states;
}

// Moves what is kept of a list by column to its front.
template <class Values>
void KeepColumns(const std::vector<int>& kept, Values& values) {
  // Copying in place needs kept to be ascending: kept[place] is then at least place + 1, so no
  // value is overwritten before it is read. Entry 0 is unused and stays.
  for (std::size_t place = 0; place < kept.size(); ++place) values[place + 1] = values[kept[place]];
  values.resize(kept.size() + 1);
  values.shrink_to_fit();
}

}  // namespace

void parseSecondaryStructure(treeInstance& tr, analysisDef& adef) {
  tr.structureString = ReadStructure(tr.rdta.sites);
  tr.secondaryStructurePairs.assign(tr.rdta.sites + std::size_t{1}, 0);
  for (const std::string_view kind : kBrackets) PairBrackets(kind, tr);
  if (tr.structureString.find_first_not_of('.') == std::string::npos) {
    // The empty table makes adaptRdataToSecondary return at once, so no partition without columns
    // is added.
    tr.secondaryStructurePairs.clear();
  } else {
    adef.useMultipleModel = true;
  }
}

void adaptRdataToSecondary(treeInstance& tr) {
  if (tr.secondaryStructurePairs.empty()) return;
  tr.partitionData.push_back(PairPartition(tr.secondaryModel));
  const PairStates states = buildStates(tr.partitionData.back().dataType);

  std::vector<int> kept;
  for (int column = 1; column <= tr.rdta.sites; ++column) {
    const int partner = tr.secondaryStructurePairs[column];
    // The left column of a pair stands for both and moves to the partition added above. The right
    // one isn't kept. The pair table itself keeps the numbering of the file, which PatternsInFile
    // needs later.
    if (partner > column) tr.columnPartition[column] = tr.NumberOfModels() - 1;
    if (partner == 0 || partner > column) kept.push_back(column);
  }
  for (int taxon = 1; taxon <= tr.mxtips; ++taxon) {
    std::vector<std::uint8_t>& codes = tr.rdta.y[taxon];
    for (const int column : kept) {
      const int partner = tr.secondaryStructurePairs[column];
      // A is 1 and T is 8, so the pair AT has the index 1 << 4 | 8 = 0x18. The partner's code is
      // still the original one, as only left columns are rewritten.
      if (partner != 0) codes[column] = states[codes[column] << 4 | codes[partner]];
    }
    KeepColumns(kept, codes);
  }
  KeepColumns(kept, tr.columnPartition);
  KeepColumns(kept, tr.rdta.columnWeight);
  tr.rdta.sites = static_cast<int>(kept.size());
}

}  // namespace tarpan
