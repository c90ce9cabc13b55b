/*
 * Reads a tree description from left to right in a single pass. Step reads up to the next bracket
 * or comma, lets ReadTip handle the text before it, and then moves current_ down, sideways or up.
 * The tree counts as rooted until a third basal branch turns up, which becomes the root tip.
 * Finish adds a root if there is none and numbers the nodes.
 */
#include "kestrel/trees/newick_reader.hpp"

#include <algorithm>
#include <vector>

#include "common/parse_number.hpp"
#include "kestrel/trees/binary_tree.hpp"

namespace kestrel {
namespace {

class TopologyReader {
 public:
  TopologyReader(BinaryTree& tree, std::string_view text) : tree_(tree), text_(text) {}

  bool Read() {
    // An index of -1 stands for "no tip" until Finish. Since the old links go first, a refused
    // text doesn't leave the former topology in place.
    for (TreeNode& node : tree_.nodes) {
      node.left = node.right = node.anc = nullptr;
      node.index = -1;
    }
    tree_.isRooted = YES;
    current_ = NewNode();
    while (!isComplete_) {
      if (!Step()) return NO;
    }
    return Finish();
  }

 private:
  // Null when all nodes are in use.
  TreeNode* NewNode() { return used_ == tree_.memnodes() ? nullptr : &tree_.nodes[used_++]; }

  bool Step() {
    const std::size_t end = std::min(text_.find_first_of("(,)"), text_.size());
    // Has to come before the text is cut, as ReadTip looks at the delimiter that follows.
    if (!ReadTip(text_.substr(0, end))) return NO;
    // The text ended before the outermost bracket closed. What comes after that bracket, such as a
    // semicolon, isn't read.
    if (end == text_.size()) return NO;
    const char delimiter = text_[end];
    text_.remove_prefix(end + 1);
    if (delimiter == '(') return OpenBracket();
    if (delimiter == ',') return NextChild();
    return CloseBracket();
  }

  // What stands between two delimiters: a tip's number, a length, both or nothing.
  bool ReadTip(std::string_view text) {
    const std::string_view number = text.substr(0, text.find(':'));
    if (current_->left != nullptr && current_ != rootTip_) return YES;  // a label of a clade
    if (number.empty()) return text.empty() && text_.starts_with('(');
    const std::optional<int> tip = common::ParseNumber<int>(number);
    if (!tip || *tip < 1) return NO;
    current_->index = *tip - 1;
    ++numTips_;
    return YES;
  }

  bool OpenBracket() {
    TreeNode* child = NewNode();
    if (child == nullptr || current_->left != nullptr || current_->index >= 0) return NO;
    current_->left = child;
    child->anc = current_;
    current_ = child;
    return YES;
  }

  bool NextChild() {
    TreeNode* parent = current_->anc;
    TreeNode* child = NewNode();
    if (parent == nullptr || child == nullptr) return NO;
    if (parent->right == nullptr) {
      parent->right = child;
      child->anc = parent;
    } else {
      // A third branch is accepted at the basal node alone. It becomes an ancestor of that node
      // instead of a child, so a fourth one finds no parent and is refused.
      if (parent->anc != nullptr) return NO;
      child->left = parent;
      parent->anc = child;
      rootTip_ = child;
      tree_.isRooted = NO;
    }
    current_ = child;
    return YES;
  }

  bool CloseBracket() {
    if (current_ == rootTip_) {
      isComplete_ = YES;
      return YES;
    }
    current_ = current_->anc;
    // A bracket needs two children, so "((1),2,3)" fails here.
    if (current_ == nullptr || current_->right == nullptr) return NO;
    isComplete_ = current_->anc == nullptr;
    return YES;
  }

  // Tips must be numbered without gaps; interior nodes get the numbers after theirs.
  bool Finish() {
    tree_.root = rootTip_;
    if (tree_.isRooted) {
      tree_.root = NewNode();
      if (tree_.root == nullptr) return NO;
      tree_.root->left = current_;
      current_->anc = tree_.root;
    }
    tree_.nNodes = used_;
    // Holds for both kinds of tree: 5 tips unrooted use 8 nodes, 3 of them interior, and 3 tips
    // rooted use 6, with 2 interior besides the root.
    tree_.nIntNodes = used_ / 2 - 1;
    std::vector<bool> seen(numTips_);
    int interior = numTips_;
    for (int i = 0; i < used_; ++i) {
      TreeNode& node = tree_.nodes[i];
      if (node.index < 0) {
        // Goes by the order in which nodes were opened, so the outermost clade comes first and an
        // added root last. Distinct tip indices below numTips_ leave no gap.
        node.index = interior++;
      } else if (node.index < numTips_ && !seen[node.index]) {
        seen[node.index] = true;
      } else {
        return NO;
      }
    }
    GetDownPass(tree_);
    return YES;
  }

  BinaryTree& tree_;
  std::string_view text_;
  TreeNode* current_ = nullptr;
  TreeNode* rootTip_ = nullptr;
  int used_ = 0;
  int numTips_ = 0;
  bool isComplete_ = NO;
};

}  // namespace

Status ResetTopology(BinaryTree& tree, std::string_view newick) {
  return TopologyReader(tree, newick).Read() ? NO_ERROR : ERROR;
}

}  // namespace kestrel
