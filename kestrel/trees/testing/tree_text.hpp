/*
 * Turns bracket text into binary trees and back, so that tests can state trees as strings. Reading
 * first counts commas to size the tree and to tell rooted from unrooted, then descends
 * recursively, one call for each node, and links the nodes on the way back. Writing recurses in
 * the same manner from the node below the root. CladesOf gives a form for comparisons in which the
 * order of children no longer matters.
 */
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "common/format.hpp"
#include "kestrel/trees/binary_tree.hpp"

// Binary trees as text, for tests. Tips are numbers from 1, lengths may be left out.
namespace kestrel {

class TreeTextReader {
 public:
  // Rooted: "((1:0.1,2:0.1):0.2,3:0.3)". Unrooted, the root tip last: "((1,2),3,4)". Interior
  // nodes get their indices in the order of the closing brackets.
  static TreePtr Read(std::string_view text) {
    // One comma at this level means two subtrees and a rooted tree, as in "((1,2),(3,4))";
    // "((1,2),3,4)" has two commas and is unrooted.
    const int depthOne = static_cast<int>(std::ranges::count(TopLevel(text), ','));
    const int numTaxa = static_cast<int>(std::ranges::count(text, ',')) + 1;
    TreePtr tree = AllocateFixedTree(numTaxa, depthOne == 1);
    TreeTextReader reader(*tree, text, numTaxa);
    TreeNode* top = reader.ReadNode();
    if (tree->isRooted) {
      // A rooted tree has an extra node above the topmost one. With n tips at 0 to n - 1 and
      // interior nodes at n to 2n - 2, it gets 2n - 1, which is 3 for two tips.
      tree->root = &tree->nodes[2 * numTaxa - 1];
      tree->root->left = top;
      top->anc = tree->root;
    }
    GetDownPass(*tree);
    return tree;
  }

 private:
  TreeTextReader(BinaryTree& tree, std::string_view text, int nextInterior)
      : tree_(&tree), text_(text), nextInterior_(nextInterior) {}

  // What stands outside of all but the outermost brackets.
  static std::string TopLevel(std::string_view text) {
    std::string top;
    int depth = 0;
    for (const char c : text) {
      if (c == '(') ++depth;
      if (c == ')') --depth;
      if (depth == 1) top += c;
    }
    return top;
  }

  // Moves on only when the character is there, so optional parts such as lengths are simply
  // skipped when they're missing.
  bool Take(char c) {
    if (at_ == text_.size() || text_[at_] != c) return false;
    ++at_;
    return true;
  }

  // std::stod stops at the first character that can't belong to the number: at "0.1,2" it reads
  // 0.1 and at_ moves by 3. It throws when there is no number.
  double ReadNumber() {
    std::size_t length = 0;
    const double number = std::stod(std::string(text_.substr(at_)), &length);
    at_ += length;
    return number;
  }

  TreeNode* ReadNode() {
    TreeNode* node = nullptr;
    if (Take('(')) {
      TreeNode* left = ReadNode();
      Take(',');
      TreeNode* right = ReadNode();
      TreeNode* rootTip = Take(',') ? ReadNode() : nullptr;
      Take(')');
      // Taken after the children are read, which gives the order of the closing brackets.
      node = &tree_->nodes[nextInterior_++];
      node->left = left;
      node->right = right;
      left->anc = right->anc = node;
      if (rootTip != nullptr) {
        rootTip->left = node;
        node->anc = rootTip;
        // The root tip was read as a child with its own length, but now hangs above this node. A
        // branch's length belongs to its lower end, so it moves here: in "(1,2,3:5)" the interior
        // node gets the 5.
        std::swap(node->length, rootTip->length);
        tree_->root = rootTip;
      }
    } else {
      node = &tree_->nodes[static_cast<int>(ReadNumber()) - 1];
    }
    if (Take(':')) node->length = ReadNumber();
    return node;
  }

  BinaryTree* tree_;
  std::string_view text_;
  std::size_t at_ = 0;
  int nextInterior_;
};

inline TreePtr TreeFrom(std::string_view text) { return TreeTextReader::Read(text); }

enum class Lengths { kShown, kHidden };

inline std::string TextOf(const TreeNode& node, Lengths lengths) {
  std::string text = node.right == nullptr ? std::to_string(node.index + 1)
                                           : "(" + TextOf(*node.left, lengths) + "," +
                                                 TextOf(*node.right, lengths) + ")";
  if (lengths == Lengths::kShown) text += common::Format(":%g", node.length);
  return text;
}

// The text that TreeFrom reads, left children first.
inline std::string TextOf(const BinaryTree& tree, Lengths lengths = Lengths::kHidden) {
  const TreeNode& top = *tree.root->left;
  std::string text = "(" + TextOf(*top.left, lengths) + "," + TextOf(*top.right, lengths);
  if (!tree.isRooted) text += "," + std::to_string(tree.root->index + 1);
  // The length of the root tip's branch is stored in the node below it.
  if (!tree.isRooted && lengths == Lengths::kShown) text += common::Format(":%g", top.length);
  return text + ")";
}

// The same for all trees with the same clades: the smallest tip comes first everywhere.
inline std::string CladesOf(const TreeNode& node) {
  // The children's strings are already in order, so the first number in each is its smallest tip:
  // "((1,3),2)" gives 1. Thus "((4,3),1)" becomes "(1,(3,4))".
  if (node.right == nullptr) return std::to_string(node.index + 1);
  const std::string left = CladesOf(*node.left);
  const std::string right = CladesOf(*node.right);
  const auto smallest = [](const std::string& text) {
    return std::stoi(text.substr(text.find_first_not_of('(')));
  };
  return smallest(left) < smallest(right) ? "(" + left + "," + right + ")"
                                          : "(" + right + "," + left + ")";
}
// The root tip of an unrooted tree is left out, so these strings suit trees with the same root
// tip.
inline std::string CladesOf(const BinaryTree& tree) { return CladesOf(*tree.root->left); }

}  // namespace kestrel
