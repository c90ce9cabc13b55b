/*
 * Computes the distances between all pairs of taxa from their site patterns, and estimates those
 * that are missing. Both distance functions weigh a pattern with its number of sites, skip it for
 * a pair when either character is ambiguous, and turn the shares of differing sites into a
 * distance. Jukes-Cantor gives each pair a value, but Kimura leaves -1 where its formula has none.
 * Fill_Missing_Dist replaces these marks in place, with the help of the other distances.
 */
#include "sorrel/alignment/pairwise_distances.hpp"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "sorrel/alignment/character_states.hpp"

namespace sorrel {
namespace {

constexpr double kMaxDistance = 2.0;

std::unique_ptr<Dist_Matrix> MakeMatrixFor(const Compressed_Align& data) {
  std::unique_ptr<Dist_Matrix> matrix = Make_Mat(data.n_taxa);
  for (int taxon = 0; taxon < data.n_taxa; ++taxon) matrix->names[taxon] = data.seqs[taxon].name;
  return matrix;
}

void SetBoth(std::vector<std::vector<double>>& matrix, int i, int j, double value) {
  matrix[i][j] = matrix[j][i] = value;
}

// With 4 states and a share of 0.15, e is 0.8 and the distance 0.75 * 0.223 = 0.167. From a share
// of 0.75 on, e isn't positive and has no logarithm, so the pair gets the maximum.
double JukesCantor(double share, double states) {
  const double e = 1.0 - states / (states - 1.0) * share;
  if (e <= 0.0) return kMaxDistance;
  return std::min(-(states - 1.0) / states * std::log(e), kMaxDistance);
}

// Shares of 0.1 and 0.05 give a = 0.75 and b = 0.9. When a or b isn't positive the formula has no
// value, and the result is -1, the mark that Fill_Missing_Dist looks for.
double Kimura(double transitions, double transversions, double shape) {
  const double a = 1.0 - 2.0 * transitions - transversions;
  const double b = 1.0 - 2.0 * transversions;
  if (a <= 0.0 || b <= 0.0) return -1.0;
  const double power = -1.0 / shape;
  return std::min(shape / 2.0 * (std::pow(a, power) + 0.5 * std::pow(b, power) - 1.5),
                  kMaxDistance);
}

// A distance of 0 counts as unknown too, not just a negative one.
bool AllKnown(const std::vector<std::vector<double>>& dist, int x, int y, int k, int m) {
  return dist[k][x] > 0.0 && dist[k][y] > 0.0 && dist[m][x] > 0.0 && dist[m][y] > 0.0;
}

}  // namespace

std::unique_ptr<Dist_Matrix> JC69_Dist(const Compressed_Align& data, const Subst_Model& model) {
  std::unique_ptr<Dist_Matrix> matrix = MakeMatrixFor(data);
  for (int i = 0; i < data.n_taxa; ++i) {
    for (int j = i + 1; j < data.n_taxa; ++j) {
      const std::string& first = data.seqs[i].state;
      const std::string& second = data.seqs[j].state;
      int compared = 0;
      int different = 0;
      for (int pattern = 0; pattern < data.n_patterns; ++pattern) {
        if (Is_Ambigu(first[pattern], model.alphabet) ||
            Is_Ambigu(second[pattern], model.alphabet)) {
          continue;
        }
        compared += data.wght[pattern];
        if (first[pattern] != second[pattern]) different += data.wght[pattern];
      }
      // Without a common known site the share is 1, which JukesCantor maps to the maximum.
      const double share = compared > 0 ? static_cast<double>(different) / compared : 1.0;
      SetBoth(matrix->P, i, j, share);
      SetBoth(matrix->dist, i, j, JukesCantor(share, model.n_states));
    }
  }
  return matrix;
}

std::unique_ptr<Dist_Matrix> K80_dist(const Compressed_Align& data, double shape) {
  std::unique_ptr<Dist_Matrix> matrix = MakeMatrixFor(data);
  std::vector<std::vector<int>> states(data.n_taxa);
  for (int taxon = 0; taxon < data.n_taxa; ++taxon) {
    for (const char character : data.seqs[taxon].state) {
      states[taxon].push_back(Assign_State(character, kNucleotides));
    }
  }
  for (int i = 0; i < data.n_taxa; ++i) {
    for (int j = i + 1; j < data.n_taxa; ++j) {
      int compared = 0;
      int transitions = 0;
      int transversions = 0;
      for (int pattern = 0; pattern < data.n_patterns; ++pattern) {
        const int a = states[i][pattern];
        const int b = states[j][pattern];
        if (a < 0 || b < 0) continue;
        const int weight = data.wght[pattern];
        compared += weight;
        // Equal parity means a transition or no change: A and G are 0 and 2, C and T are 1 and 3.
        if (a % 2 != b % 2) {  // purines are 0 and 2
          transversions += weight;
        } else if (a != b) {
          transitions += weight;
        }
      }
      // Two shares of 0.5 make a = -0.5 in Kimura, so a pair without a common known site comes out
      // as -1.
      SetBoth(matrix->P, i, j, compared > 0 ? static_cast<double>(transitions) / compared : 0.5);
      SetBoth(matrix->Q, i, j, compared > 0 ? static_cast<double>(transversions) / compared : 0.5);
      SetBoth(matrix->dist, i, j, Kimura(matrix->P[i][j], matrix->Q[i][j], shape));
    }
  }
  return matrix;
}

double Least_Square_Missing_Dist_XY(int x, int y, double value, const Dist_Matrix& matrix) {
  const std::vector<std::vector<double>>& dist = matrix.dist;
  double sum = 0.0;
  for (int i = 0; i < matrix.n; ++i) {
    if (i == x || i == y) continue;
    for (int j = 0; j < matrix.n; ++j) {
      if (j == i || j == x || j == y || !AllKnown(dist, x, y, i, j)) continue;
      const double a = dist[i][x] + dist[j][y] - dist[i][j];
      const double b = dist[i][y] + dist[j][x] - dist[i][j];
      // In a tree the two largest of the three sums are equal; here dist[i][j] is taken off each.
      // With a = 2 and b = 6, a value of 6 leaves no gap and 8 leaves 2. A value below 2 leaves a
      // and b as the largest, 4 apart.
      const double gap = value >= std::min(a, b) ? value - std::max(a, b) : a - b;
      sum += gap * gap;
    }
  }
  return sum;
}

// Each pair of other taxa says between which two values the distance makes two of the three sums of
// the quartet equal. Means over these intervals are the candidates.
void Fill_Missing_Dist_XY(int x, int y, Dist_Matrix& matrix) {
  const std::vector<std::vector<double>>& dist = matrix.dist;
  std::vector<std::pair<double, double>> intervals;
  for (int k = 0; k < matrix.n; ++k) {
    if (k == x || k == y) continue;
    for (int m = 0; m < matrix.n; ++m) {
      if (m == k || m == x || m == y || !AllKnown(dist, x, y, k, m)) continue;
      const double u = dist[k][x] + dist[m][y] - dist[k][m];
      const double v = dist[k][y] + dist[m][x] - dist[k][m];
      intervals.emplace_back(std::min(u, v), std::max(u, v));
    }
  }
  std::ranges::stable_sort(
      intervals, [](const auto& first, const auto& second) { return first.first < second.first; });

  // The fallback when no mean is accepted: the upper end of the interval that starts lowest, or 0
  // when there is no interval.
  double chosen = intervals.empty() ? 0.0 : intervals[0].second;
  double best = -1.0;  // the criterion is never negative
  double mean = 0.0;
  for (std::size_t k = 0; k + 1 < intervals.size(); ++k) {
    const double count = static_cast<double>(k);
    mean = (count * mean + intervals[k].second) / (count + 1.0);
    // The mean of the first k + 1 upper ends counts only if it lies above the starts of these
    // intervals and below the next start.
    if (mean <= intervals[k].first || mean >= intervals[k + 1].first) continue;
    const double criterion = Least_Square_Missing_Dist_XY(x, y, mean, matrix);
    if (best >= 0.0 && criterion >= best) continue;
    best = criterion;
    chosen = mean;
  }
  SetBoth(matrix.dist, x, y, std::max(chosen, 0.0));
}

void Fill_Missing_Dist(Dist_Matrix& matrix) {
  for (int i = 0; i < matrix.n; ++i) {
    for (int j = i + 1; j < matrix.n; ++j) {
      // A filled distance above 0 helps to estimate the later ones, so the order of the pairs can
      // affect the result.
      if (matrix.dist[i][j] < 0.0) Fill_Missing_Dist_XY(i, j, matrix);
    }
  }
}

}  // namespace sorrel
