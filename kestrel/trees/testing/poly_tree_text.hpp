#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "common/format.hpp"
#include "kestrel/trees/polytomous_tree.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

// Polytomous trees as text, for tests. Tips are numbers from 1, which are their labels too.
namespace kestrel {

// "((1:0.1,2:0.1):0.2,3,4)": a tree is rooted when its root has two children. Interior nodes get
// their indices in the order of the closing brackets.
inline PolyTreePtr PolyTreeFrom(std::string_view text) {
  const int numTaxa = static_cast<int>(std::ranges::count(text, ',')) + 1;
  PolyTreePtr tree = AllocatePolyTree(numTaxa);
  int next = numTaxa;
  PolyNode* last = &tree->nodes[0];  // the node read last
  std::vector<std::vector<PolyNode*>> children(1);
  for (std::size_t at = 0; at < text.size();) {
    const char c = text[at];
    if (c == '(') {
      children.emplace_back();
      ++at;
    } else if (c == ',') {
      ++at;
    } else if (c == ')') {
      last = &tree->nodes[next++];
      PolyNode** link = &last->left;
      for (PolyNode* child : children.back()) {
        child->anc = last;
        *link = child;
        link = &child->sib;
      }
      children.pop_back();
      children.back().push_back(last);
      ++at;
    } else {
      const bool isLength = c == ':';
      if (isLength) ++at;
      std::size_t length = 0;
      const double number = std::stod(std::string(text.substr(at)), &length);
      if (isLength) {
        last->length = number;
        tree->hasBrlens = YES;
      } else {
        last = &tree->nodes[static_cast<int>(number) - 1];
        last->label = text.substr(at, length);
        children.back().push_back(last);
      }
      at += length;
    }
  }
  tree->root = last;
  GetPolyDownPass(*tree);
  tree->nNodes = static_cast<int>(tree->allDownPass.size());
  tree->nIntNodes = static_cast<int>(tree->intDownPass.size());
  tree->isRooted = tree->root->left->sib->sib == nullptr;
  return tree;
}

inline std::string TextOf(const PolyNode& node, Lengths lengths) {
  std::string text;
  for (const PolyNode* child = node.left; child != nullptr; child = child->sib) {
    text += (text.empty() ? "(" : ",") + TextOf(*child, lengths);
  }
  text = text.empty() ? node.label : text + ")";
  if (lengths == Lengths::kShown && node.anc != nullptr) {
    text += common::Format(":%g", node.length);
  }
  return text;
}

// The text that PolyTreeFrom reads.
inline std::string TextOf(const PolyTree& tree, Lengths lengths = Lengths::kHidden) {
  return TextOf(*tree.root, lengths);
}

}  // namespace kestrel
