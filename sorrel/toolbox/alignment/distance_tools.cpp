/*
 * Fills, copies and prints distance matrices. Hamming_Dist builds on the JC69 calculation,
 * Init_Mat resets the bookkeeping that BIONJ starts from, and the two printers differ in how they
 * treat names and missing values.
 */
#include "sorrel/toolbox/alignment/distance_tools.hpp"

#include <algorithm>

#include "sorrel/alignment/pairwise_distances.hpp"
#include "sorrel/base/console.hpp"

namespace sorrel {

std::unique_ptr<Dist_Matrix> Hamming_Dist(const Compressed_Align& data, const Subst_Model& model) {
  std::unique_ptr<Dist_Matrix> matrix = JC69_Dist(data, model);
  // P holds the uncorrected shares of differing sites, which here take the place of the JC69
  // distances.
  matrix->dist = matrix->P;
  return matrix;
}

void Init_Mat(Dist_Matrix& matrix, const Compressed_Align& data) {
  matrix.method = true;
  matrix.n = matrix.r = matrix.curr_int = data.n_taxa;
  matrix.on_off.assign(data.n_taxa, 1);
  // Without this, a matrix used before would keep its old names in front of the new ones.
  matrix.names.clear();
  for (const Seq_Record& sequence : data.seqs) matrix.names.push_back(sequence.name);
}

void Copy_Dist(std::vector<std::vector<double>>& to, const std::vector<std::vector<double>>& from,
               int n) {
  // Nothing is resized, so both matrices need at least n rows and n columns.
  for (int i = 0; i < n; ++i) std::copy_n(from[i].begin(), n, to[i].begin());
}

void Print_Dist(const Dist_Matrix& matrix) {
  for (int i = 0; i < matrix.n; ++i) {
    Sorrel_Printf("%s ", matrix.names[i].c_str());
    for (int j = 0; j < matrix.n; ++j) Sorrel_Printf("%9.6f ", matrix.dist[i][j]);
    Sorrel_Printf("\n");
  }
}

void Print_Mat(const Dist_Matrix& matrix) {
  Sorrel_Printf("%d\n", matrix.n);
  for (int i = 0; i < matrix.n; ++i) {
    Sorrel_Printf("%-13.13s", matrix.names[i].c_str());
    for (int j = 0; j < matrix.n; ++j) {
      // Exactly -1.0 marks a missing distance; other negative values are printed as numbers.
      if (matrix.dist[i][j] == -1.0) {
        Sorrel_Printf("   -     ");
      } else {
        Sorrel_Printf("%7.8f  ", matrix.dist[i][j]);
      }
    }
    Sorrel_Printf("\n");
  }
}

}  // namespace sorrel
