/*
 * Reads tree files into compact trees that share their label lists, and writes them as NEXUS.
 * ReadTrees chooses the parser by the first byte, and both parsers append to trees_, so several
 * files add up. In a NEXUS file the taxa enter the leaf list before any tree does, which gives
 * that list its order. WriteTrees restores one tree at a time, so the full form of the others
 * takes no room.
 */
#include "ormolu/Burlwood/collection/profile.hpp"

#include <array>
#include <cstring>
#include <ctime>

#include "common/byte_order_mark.hpp"
#include "common/format.hpp"
#include "ormolu/Burlwood/collection/nexus_buffer.hpp"
#include "ormolu/Burlwood/collection/nexus_comments.hpp"
#include "ormolu/Burlwood/collection/nexus_reader.hpp"
#include "ormolu/Burlwood/reading/tree_reader.hpp"
#include "ormolu/Burlwood/trees/node_iterator.hpp"
#include "ormolu/Burlwood/trees/tree_writer.hpp"
#include "ormolu/treesblock/trees_block.hpp"

namespace ormolu {
namespace {

void TranslateLabels(const TreesBlock& block, Tree& tree) {
  PreorderIterator nodes(tree.GetRoot());
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
    // Only leaves are looked up: an inner label such as 95 may be a support value that happens to
    // equal a number in the table. A leaf without a translation keeps its label. Original comes
    // last, since the block knows the labels in the form that the buffer passed on.
    std::string label = node->IsLeaf() ? block.GetTranslatedLabel(node->GetLabel()) : "";
    if (label.empty()) label = node->GetLabel();
    node->SetLabel(NexusBuffer::Original(std::move(label)));
  }
}

std::string Now() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  std::array<char, 64> text{};
  asctime_r(&local, text.data());
  // asctime_r ends its text with a line break, which would split the comment in the written file.
  return std::string(text.data(), std::strcspn(text.data(), "\n"));
}

}  // namespace

bool Profile::ReadTrees(std::istream& f) try {
  common::SkipByteOrderMark(f);
  // peek leaves the byte for the parser. An empty file gives the end-of-file value, which matches
  // no case and so returns false.
  const int first = f.peek();
  if (first == '#') return ReadNEXUS(f);
  return (first == '(' || first == '[') && ReadPHYLIP(f);
} catch (const std::exception&) {  // such as a block that claims billions of taxa
  log_("The file is damaged, or needs more memory than there is");
  return false;
}

bool Profile::ReadNEXUS(std::istream& f) {
  TaxaBlock taxa;
  TreesBlock trees(taxa);
  // The trees wait in the block until it is read whole, so a damaged block adds none, not even
  // those before the damage.
  if (!ReadBlocks(f, log_, taxa, trees) || trees.GetNumTrees() == 0) return false;
  for (const std::string& label : taxa.GetAllLabels()) {
    labels_.leaves.Add(NexusBuffer::Original(label));
  }
  return AddTrees(trees);
}

bool Profile::AddTrees(const TreesBlock& block) {
  for (int i = 0; i < block.GetNumTrees(); ++i) {
    Tree tree;
    // Other programs keep further values of a node in comments.
    if (tree.Parse(WithoutComments(block.GetTreeDescription(i)) + ";") != 0) {
      log_(
          common::Format("Error in description of tree %d: %s", i + 1, tree.GetErrorMsg().c_str()));
      return false;
    }
    tree.SetName(NexusBuffer::Original(block.GetTreeName(i)));
    tree.SetRooted(block.IsRootedTree(i));
    tree.SetWeight(block.GetTreeWeight(i));
    // Must come before the tree is packed, or the numbers of the translation table would enter the
    // shared leaf list instead of the names.
    TranslateLabels(block, tree);
    trees_.emplace_back(tree, labels_);
  }
  return true;
}

bool Profile::ReadPHYLIP(std::istream& f) try {
  Tokeniser tokens(f);
  PHYLIPReader reader(tokens);
  while (true) {
    Tree tree;
    if (!reader.Read(&tree)) return !trees_.empty();
    trees_.emplace_back(tree, labels_);
  }
} catch (const XTokeniser& error) {
  log_(common::Format("%s at line %d, column %d", error.msg.c_str(), error.line, error.col));
  return false;
}

bool Profile::WriteTrees(std::ostream& f, int /*format*/, const char* endOfLine) const {
  f << "#nexus" << endOfLine << endOfLine;
  f << "begin trees; [Treefile written " << Now() << "]" << endOfLine;
  for (int i = 0; i < GetNumTrees(); ++i) {
    // The writer gets a pointer to this restored copy, so it needs a name and must outlive the
    // writer.
    const Tree tree = GetIthTree(i);
    f << "\ttree "
      << (tree.GetName().empty() ? "tree_" + std::to_string(i + 1) : NEXUSString(tree.GetName()))
      << " = " << (tree.IsRooted() ? "[&R] " : "[&U] ");
    NewickTreeWriter writer(&tree);
    writer.SetStream(&f);
    writer.Write();
    f << endOfLine;
  }
  f << "end;" << endOfLine;
  return true;
}

}  // namespace ormolu
