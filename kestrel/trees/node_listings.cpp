/*
 * Formats binary and polytomous trees as text, with node links reduced to index numbers.
 * PrintNodes, PrintPolyNodes and ShowPolyNodes walk the node storage and gather one string before
 * they print it, while ShowNodes follows the links from a given node and prints line by line. The
 * helpers in the unnamed namespace only build strings, and trees are taken as const throughout.
 */
#include "kestrel/trees/node_listings.hpp"

#include <string>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/trees/binary_tree.hpp"

namespace kestrel {
namespace {

using common::Format;

// A missing link becomes -1, which RootLine in turn shows as NULL.
int IndexOf(const PolyNode* node) { return node == nullptr ? -1 : node->index; }

std::string RootLine(int root) { return root < 0 ? "root: NULL\n" : Format("root: %d\n", root); }

std::string LineOf(const TreeNode& node, int indent, bool showDepth) {
  // The width comes from `indent`: after the three fixed blanks, an indent of 4 adds four more,
  // and 0 still adds one.
  std::string text = Format("   %*cN %d (l=%d r=%d a=%d) ", indent, ' ', node.index, Dex(node.left),
                            Dex(node.right), Dex(node.anc));
  const std::string label(node.label);
  // The first case that fits decides. A node without an ancestor must be caught here, because the
  // third test reads node.anc->anc. The root of an unrooted binary tree is a tip with a left link,
  // so its label is shown here and not by the tip case.
  if (node.anc == nullptr) {
    text += showDepth ? "X.XXXXXX " : Format("(%s) ", label.empty() ? "---" : label.c_str());
  } else if (node.left == nullptr) {
    text += Format("%1.15lf (%s) ", node.length, label.c_str());
  } else if (showDepth && node.anc->anc == nullptr) {
    // With depths shown, an interior node right below the root gets a placeholder for its length;
    // a tip in that place was caught before and still shows its own.
    text += "X.XXXXXX ";
  } else {
    text += Format("%1.15lf ", node.length);
  }
  text += Format("scalerNode=%d ", node.scalerNode ? 1 : 0);
  if (node.left == nullptr) text += Format("isDated=%d ", node.isDated ? 1 : 0);
  if (showDepth) text += Format("depth=%1.15lf", node.nodeDepth);
  return text + '\n';
}

std::string EventLines(const EventSet& set) {
  std::string text = Format("Cpp event set '%s'\n", set.name.c_str());
  for (std::size_t i = 0; i < set.events.size(); ++i) {
    const BranchEvents& events = set.events[i];
    if (events.empty()) continue;
    text += Format("\tNode %d -- %d:(", static_cast<int>(i), static_cast<int>(events.size()));
    const char* separator = "";
    for (const CppEvent& event : events) {
      // Events (0.25, 2) and (0.5, 3) at place 4 give "Node 4 -- 2:(0.250000 2.000000, 0.500000
      // 3.000000)".
      text += Format("%s%f %f", separator, event.position, event.rateMult);
      separator = ", ";
    }
    text += ")\n";
  }
  return text;
}

}  // namespace

void PrintNodes(const BinaryTree& tree) {
  std::string text = "Node\tleft\tright\tanc\tlength\n";
  for (const TreeNode& node : tree.nodes) {
    text += Format("%d\t%d\t%d\t%d\t%f\t%f\n", node.index, Dex(node.left), Dex(node.right),
                   Dex(node.anc), node.length, node.nodeDepth);
  }
  text += RootLine(Dex(tree.root)) + "allDownPass:";
  for (const TreeNode* node : tree.allDownPass) text += Format("  %d", node->index);
  text += "\nintDownPass:  ";
  for (const TreeNode* node : tree.intDownPass) text += Format("  %d\t", node->index);
  KestrelPrint("%s\n", text.c_str());
}

void ShowNodes(const TreeNode* node, int indent, bool showDepth) {
  // Ends the recursion at missing children, and makes an empty tree print nothing.
  if (node == nullptr) return;
  KestrelPrintf(stdout, "%s", LineOf(*node, indent, showDepth).c_str());
  ShowNodes(node->left, indent + 2, showDepth);
  ShowNodes(node->right, indent + 2, showDepth);
}

void PrintPolyNodes(const PolyTree& tree) {
  std::string text = "Node\tleft\tsib\tanc\tlength\tlabel\n";
  for (const PolyNode& node : tree.nodes) {
    text += Format("%d\t%d\t%d\t%d\t%f\t%s\n", node.index, IndexOf(node.left), IndexOf(node.sib),
                   IndexOf(node.anc), node.length, node.label.c_str());
  }
  text += RootLine(IndexOf(tree.root));
  for (const BranchLengthSet& set : tree.bSets) {
    text += Format("Effective branch length set '%s'\n", set.name.c_str());
    for (std::size_t i = 0; i < set.effectiveBrLen.size(); ++i) {
      text += Format("%s%d:%f", i == 0 ? "" : ", ", static_cast<int>(i), set.effectiveBrLen[i]);
    }
    text += '\n';
  }
  for (const EventSet& set : tree.eSets) text += EventLines(set);
  // The text is passed as an argument and not as the format, so a percent sign in a label is
  // printed as it stands.
  KestrelPrint("%s", text.c_str());
}

void ShowPolyNodes(const PolyTree& tree) {
  std::string text = Format("   memnodes = %d  nNodes = %d  nIntNodes = %d  root = %d\n",
                            tree.memnodes(), tree.nNodes, tree.nIntNodes, IndexOf(tree.root)) +
                     Format("   isRooted = %d\n", tree.isRooted ? 1 : 0) +
                     "   no. index (left sib anc) -- locked/free -- label (p->x)\n";
  // Either result is four characters wide, which keeps the columns aligned for indices up to 9999.
  const auto link = [](const PolyNode* node) {
    return node == nullptr ? "null" : Format("%4d", node->index);
  };
  for (const PolyNode& node : tree.nodes) {
    // The storage can hold nodes outside the tree. One without any of the three links, such as a
    // pruned tip, is left out.
    if (node.left == nullptr && node.sib == nullptr && node.anc == nullptr) continue;
    text += Format("%4d -- %4d ", node.memIndex, node.index);
    text += '(' + link(node.left) + ' ' + link(node.sib) + ' ' + link(node.anc) + ')';
    text += node.isLocked ? "-- locked -- " : "-- free --";
    text += node.left == nullptr ? Format("  \"%s\" (%d)\n", node.label.c_str(), node.x)
                                 : Format(" \"\" (%d)\n", node.x);
  }
  KestrelPrintf(stdout, "%s", text.c_str());
}

}  // namespace kestrel
