/*
 * Builds the distance record with its arrays sized for the taxa.
 */
#include "sorrel/records/alignment_records.hpp"

namespace sorrel {

std::unique_ptr<Dist_Matrix> Make_Mat(int n) {
  auto matrix = std::make_unique<Dist_Matrix>();
  const std::vector<std::vector<double>> zeros(n, std::vector<double>(n));
  matrix->P = zeros;
  matrix->Q = zeros;
  matrix->dist = zeros;
  matrix->on_off.assign(n, 1);
  matrix->names.resize(n);
  matrix->row_node.assign(n, nullptr);
  // Tips have the numbers 0 to n-1, so the first internal node gets n.
  matrix->n = matrix->r = matrix->curr_int = n;
  return matrix;
}

}  // namespace sorrel
