#include "sorrel/search/bionj.hpp"

#include <vector>

#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

// While rows are joined, the matrix holds distances below its diagonal, their variances above it
// and the sums of the rows on it.
double& Dist(Dist_Matrix& matrix, int i, int j) {
  return i > j ? matrix.dist[i][j] : matrix.dist[j][i];
}
double& Variance(Dist_Matrix& matrix, int i, int j) {
  return i > j ? matrix.dist[j][i] : matrix.dist[i][j];
}

void Compute_Sx(Dist_Matrix& matrix) {
  for (int i = 0; i < matrix.n; ++i) matrix.dist[i][i] = 0.0;
  for (int i = 0; i < matrix.n; ++i) {
    if (matrix.on_off[i] == 0) continue;
    for (int j = 0; j < i; ++j) {
      if (matrix.on_off[j] == 0) continue;
      matrix.dist[i][i] += matrix.dist[i][j];
      matrix.dist[j][j] += matrix.dist[i][j];
    }
  }
}

struct Join {
  int x, y;
  double lengthX, lengthY;
};

// The first pair that is better than all others by more than rounding can explain.
Join Best_Pair(const Dist_Matrix& matrix) {
  Join best{-1, -1, 0.0, 0.0};
  double lowest = 1e10;
  for (int i = 0; i < matrix.n; ++i) {
    if (matrix.on_off[i] == 0) continue;
    for (int j = 0; j < i; ++j) {
      if (matrix.on_off[j] == 0) continue;
      const double q = (matrix.r - 2) * matrix.dist[i][j] - matrix.dist[i][i] - matrix.dist[j][j];
      if (q >= lowest - 1e-5) continue;
      lowest = q;
      best.x = i;
      best.y = j;
    }
  }
  return best;
}

void SetLengths(Dist_Matrix& matrix, Join& join) {
  const double difference =
      (matrix.dist[join.x][join.x] - matrix.dist[join.y][join.y]) / (matrix.r - 2);
  const double distance = Dist(matrix, join.x, join.y);
  join.lengthX = (distance + difference) / 2.0;
  join.lengthY = (distance - difference) / 2.0;
}

// The weight of row x in the joined row: the one that makes its variances smallest.
double Lamda(Dist_Matrix& matrix, const Join& join) {
  const double variance = Variance(matrix, join.x, join.y);
  if (!matrix.method || variance == 0.0) return 0.5;
  double sum = 0.0;
  for (int i = 0; i < matrix.n; ++i) {
    if (matrix.on_off[i] == 0 || i == join.x || i == join.y) continue;
    sum += Variance(matrix, join.y, i) - Variance(matrix, join.x, i);
  }
  const double weight = 0.5 + sum / (2.0 * (matrix.r - 2) * variance);
  return weight < 0.0 || weight > 1.0 ? 0.5 : weight;
}

// Row x becomes the joined one, row y is done with.
void Update_Mat(Dist_Matrix& matrix, const Join& join) {
  const double weight = Lamda(matrix, join);
  const double variance = Variance(matrix, join.x, join.y);
  for (int i = 0; i < matrix.n; ++i) {
    if (matrix.on_off[i] == 0 || i == join.x || i == join.y) continue;
    Dist(matrix, join.x, i) = weight * (Dist(matrix, join.x, i) - join.lengthX) +
                              (1.0 - weight) * (Dist(matrix, join.y, i) - join.lengthY);
    Variance(matrix, join.x, i) = weight * Variance(matrix, join.x, i) +
                                  (1.0 - weight) * Variance(matrix, join.y, i) -
                                  weight * (1.0 - weight) * variance;
  }
  matrix.on_off[join.y] = 0;
  --matrix.r;
}

// Lays the next edge of the tree between the new node and one that it joins. The length stays as it
// was computed, even when it is negative.
void Attach(Phylo_Node* node, int slot, Phylo_Node* joined, double length, Phylo_Tree& tree) {
  LinkNodes(node, slot, joined, 0);
  Phylo_Edge* const edge = &tree.edges[tree.next_edge_num];
  Connect_One_Edge_To_Two_Nodes(node, joined, edge, tree);
  ++tree.next_edge_num;
  edge->len = length;
  node->nbr_len[slot] = joined->nbr_len[0] = length;
}

void Finish(Dist_Matrix& matrix) {
  std::vector<int> rows;
  for (int i = 0; i < matrix.n; ++i) {
    if (matrix.on_off[i] != 0) rows.push_back(i);
  }
  const double ab = Dist(matrix, rows[0], rows[1]);
  const double ac = Dist(matrix, rows[0], rows[2]);
  const double bc = Dist(matrix, rows[1], rows[2]);
  Phylo_Node* const centre = &matrix.tree->nodes[matrix.curr_int];
  Attach(centre, 0, matrix.row_node[rows[0]], (ac + ab - bc) / 2.0, *matrix.tree);
  Attach(centre, 1, matrix.row_node[rows[1]], (ab + bc - ac) / 2.0, *matrix.tree);
  Attach(centre, 2, matrix.row_node[rows[2]], (bc + ac - ab) / 2.0, *matrix.tree);
}

// Sets the lengths behind `d`, seen from `a`, and returns the row that stands for that subtree.
int Bionj_Br_Length_Post(const Phylo_Node* a, const Phylo_Node* d, Dist_Matrix& matrix) {
  if (d->is_tip) return d->num;
  std::vector<int> rows;
  std::vector<Phylo_Edge*> edges;
  for (int slot = 0; slot < 3; ++slot) {
    if (d->v[slot] == a) continue;
    rows.push_back(Bionj_Br_Length_Post(d, d->v[slot], matrix));
    edges.push_back(d->b[slot]);
  }
  Join join{rows[0], rows[1], 0.0, 0.0};
  Compute_Sx(matrix);
  SetLengths(matrix, join);
  Update_Mat(matrix, join);
  edges[0]->len = join.lengthX;
  edges[1]->len = join.lengthY;
  return join.x;
}

}  // namespace

void Bionj(Dist_Matrix& matrix) {
  Phylo_Tree& tree = *matrix.tree;
  Clean_Tree_Connections(tree);
  tree.next_edge_num = 0;
  for (int i = 0; i < matrix.n; ++i) matrix.row_node[i] = &tree.nodes[i];
  while (matrix.r > 3) {
    Compute_Sx(matrix);
    Join join = Best_Pair(matrix);
    SetLengths(matrix, join);
    Update_Mat(matrix, join);
    Phylo_Node* const node = &tree.nodes[matrix.curr_int++];
    Attach(node, 1, matrix.row_node[join.x], join.lengthX, tree);
    Attach(node, 2, matrix.row_node[join.y], join.lengthY, tree);
    matrix.row_node[join.x] = node;
  }
  Finish(matrix);
}

void Bionj_Br_Length(Dist_Matrix& matrix) {
  const Phylo_Node& tip = matrix.tree->nodes[0];
  const int row = Bionj_Br_Length_Post(&tip, tip.v[0], matrix);
  tip.b[0]->len = Dist(matrix, 0, row);
}

}  // namespace sorrel
