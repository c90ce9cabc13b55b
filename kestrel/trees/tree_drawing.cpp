/*
 * Draws a tree as lines of text with its tips at the right edge. A first pass gives the nodes a
 * row and a level, a second writes the branches into a grid of characters, and Text adds the
 * margin and the names. The second pass needs all places from the first, since a branch starts at
 * the column of its ancestor. Both go from the tips to the root, and later characters replace
 * earlier ones.
 */
#include "kestrel/trees/tree_drawing.hpp"

#include <algorithm>
#include <string>
#include <vector>

#include "kestrel/base/printing.hpp"

namespace kestrel {
namespace {

constexpr int kColumns = 59;

class Drawing {
 public:
  explicit Drawing(const BinaryTree& tree) : tree_(tree), places_(tree.nodes.size()) {
    int rows = 0;
    for (const TreeNode* node : tree.allDownPass) {
      Place& place = places_[node->memIndex];
      if (node->right == nullptr) {
        place.row = rows;
        // Roots have no right child but a left one, so they use up no row. Tips stand two rows
        // apart, which leaves a row for the node between them.
        if (node->left == nullptr) rows += 2;
        continue;
      }
      const Place& left = At(node->left);
      const Place& right = At(node->right);
      // Children come earlier in the pass and have their places by now. Tips at rows 0 and 2 put
      // their node at row 1 and level 1.
      place = {(left.row + right.row) / 2, 1 + std::max(left.level, right.level)};
    }
    // Three tips at rows 0, 2 and 4 leave `rows` at 6, and 5 lines hold them.
    lines_.assign(rows - 1, std::string(kColumns, ' '));
    for (const TreeNode* node : tree.allDownPass) {
      if (node == tree.root) continue;
      if (node->anc == tree.root) {
        DrawTop(*node);
      } else {
        DrawNode(*node);
      }
    }
  }

  std::string Text() const {
    std::string text;
    std::vector<std::string_view> names(lines_.size());
    for (const TreeNode* node : tree_.allDownPass) {
      if (node->left == nullptr) names[At(node).row] = node->label;
    }
    for (std::size_t row = 0; row < lines_.size(); ++row) {
      text += "   " + lines_[row] + ' ' + std::string(names[row]) + '\n';
    }
    if (tree_.isRooted) return text;
    // The root tip has no row in the grid. It gets two lines below it, and its name is cut to 19
    // characters.
    text += "   |\n   \\" + std::string(kColumns - 1, '-') + ' ';
    return text + std::string(tree_.root->label.substr(0, 19)) + '\n';
  }

 private:
  struct Place {
    int row = 0;
    int level = 0;  // above the tips
  };

  const Place& At(const TreeNode* node) const { return places_[node->memIndex]; }

  int Column(const TreeNode* node) const {
    const int levels = At(tree_.root->left).level;
    // With two levels a step is 30 columns: the top node stands at 0 and a node of level 1 at 30.
    return (levels - At(node).level) * ((kColumns + 1) / levels);
  }

  void Put(int row, int column, char c) {
    // With 60 levels a step is 1, and a node of level 1 falls on column 59, just past the end.
    if (column < kColumns) lines_[row][column] = c;
  }

  void DrawFork(const TreeNode& node) {
    // Leaves out the rows of the children, where DrawNode puts the corners.
    for (int row = At(node.left).row + 1; row < At(node.right).row; ++row) {
      Put(row, Column(&node), '|');
    }
  }

  // An unrooted tree's root hangs at the lower end of the line.
  void DrawTop(const TreeNode& node) {
    DrawFork(node);
    if (tree_.isRooted) {
      Put(At(&node).row, 0, '+');
      return;
    }
    for (int row = At(&node).row; row < static_cast<int>(lines_.size()); ++row) Put(row, 0, '|');
    // The right child has already drawn its corner here; the line goes on down to the root, so a
    // '+' replaces it.
    Put(At(node.right).row, 0, '+');
  }

  void DrawNode(const TreeNode& node) {
    const int row = At(&node).row;
    const int start = Column(node.anc);
    const int end = node.left == nullptr ? kColumns : Column(&node);
    for (int column = start; column < end; ++column) Put(row, column, '-');
    Put(row, start, node.anc->left == &node ? '/' : '\\');
    if (node.left == nullptr) return;
    DrawFork(node);
    // Follows the fork, whose line runs through this row too.
    Put(row, Column(&node), '+');
  }

  const BinaryTree& tree_;
  std::vector<Place> places_;
  std::vector<std::string> lines_;
};

}  // namespace

void ShowTree(const BinaryTree& tree) { KestrelPrint("%s", Drawing(tree).Text().c_str()); }

}  // namespace kestrel
