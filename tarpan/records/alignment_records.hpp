#pragma once

#include <cstdint>
#include <vector>

namespace tarpan {

// The alignment as read. Taxa and columns count from 1.
struct rawAlignment {
  int numsp = 0;
  int sites = 0;
  std::vector<std::vector<std::uint8_t>> y;  // state codes of taxon t, column c at [t][c]
  std::vector<int> columnWeight;             // sites + 1
};

// The alignment as patterns: equal columns of a partition are one. Patterns count from 0.
struct compressedAlignment {
  int endsite = 0;                  // number of patterns
  std::vector<int> patternColumn;   // a column that looks like it
  std::vector<int> patternWeight;   // number of columns; bootstraps draw it anew
  std::vector<int> originalWeight;  // as the data give it
  std::vector<int> rateCategory;    // CAT category
  std::vector<double> patternRate;  // CAT rate
  std::vector<double> storedPatternRate;
  // Its one state, -1 when it has no data, or the number of states when it varies.
  std::vector<int> patternInvariant;
  std::vector<int> patternPartition;
  std::vector<int> patternProteinModel;  // the table of each pattern (-X), once they are chosen
  std::vector<std::vector<std::uint8_t>> tipPatterns;  // state codes of tip t, pattern p at [t][p]

  // Of every column in sorted order: its pattern and its number. Only for results that are listed
  // column by column.
  std::vector<int> columnPattern;
  std::vector<int> sortedColumn;
};

}  // namespace tarpan
