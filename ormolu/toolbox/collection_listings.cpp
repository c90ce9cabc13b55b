/*
 * Looks up, counts and prints the leaf labels of a collection, and draws its trees as text.
 */
#include "ormolu/toolbox/collection_listings.hpp"

#include "ormolu/Burlwood/trees/node_iterator.hpp"
#include "ormolu/toolbox/text_drawing.hpp"

namespace ormolu {

int GetNumLabels(const Profile& trees) { return trees.LeafLabels().Size(); }

// Gives the first match. A result of 0 stands for the first label and also for one that isn't
// there.
int GetIndexOfLabel(const Profile& trees, const std::string& s) {
  for (int i = 0; i < GetNumLabels(trees); ++i) {
    if (trees.LeafLabels()[i] == s) return i;
  }
  return 0;
}

std::string GetLabelFromIndex(const Profile& trees, int i) { return trees.LeafLabels()[i]; }

// Counts leaves, not trees: a label on two leaves of one tree adds 2.
std::map<std::string, int> MakeLabelFreqList(const Profile& trees) {
  std::map<std::string, int> counts;
  for (int i = 0; i < trees.GetNumTrees(); ++i) {
    const Tree tree = trees.GetIthTree(i);
    NodeIterator nodes(tree.GetRoot());
    for (const Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
      if (node->IsLeaf()) ++counts[node->GetLabel()];
    }
  }
  return counts;
}

// The map sorts by label and holds each one once, so the number printed is that of distinct
// labels. Of equal labels the last index stays.
void ShowLabelList(const Profile& trees, std::ostream& f) {
  std::map<std::string, int> indices;
  for (int i = 0; i < GetNumLabels(trees); ++i) indices[GetLabelFromIndex(trees, i)] = i;
  f << "\nNumber of labels = " << indices.size() << '\n';
  for (const auto& [label, index] : indices) f << label << " - " << index << '\n';
  f << '\n';
}

void ShowTrees(const Profile& trees, std::ostream& f) {
  for (int i = 0; i < trees.GetNumTrees(); ++i) Draw(trees.GetIthTree(i), f);
}

}  // namespace ormolu
