#include "ormolu/Burlwood/collection/profile.hpp"

#include <array>
#include <cstring>
#include <ctime>
#include <iostream>

#include <ncl/nxsassumptionsblock.h>
#include <ncl/nxscharactersblock.h>
#include <ncl/nxsdatablock.h>
#include <ncl/nxstaxablock.h>

#include "common/format.hpp"
#include "ormolu/Burlwood/collection/nexus_reader.hpp"
#include "ormolu/Burlwood/reading/tree_reader.hpp"
#include "ormolu/Burlwood/trees/node_iterator.hpp"
#include "ormolu/Burlwood/trees/tree_writer.hpp"
#include "ormolu/treesblock/trees_block.hpp"

namespace ormolu {
namespace {

// Programs keep further values of a node in comments. Brackets in quotes belong to a name.
std::string WithoutComments(const std::string& description) {
  std::string text;
  int depth = 0;
  bool quoted = false;
  for (const char c : description) {
    if (c == '\'' && depth == 0) quoted = !quoted;
    if (c == '[' && !quoted) ++depth;
    if (depth == 0) text += c;
    if (c == ']' && !quoted && depth > 0) --depth;
  }
  return text;
}

void TranslateLeaves(const TreesBlock& block, Tree& tree) {
  PreorderIterator nodes(tree.GetRoot());
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
    if (!node->IsLeaf()) continue;
    std::string label = block.GetTranslatedLabel(node->GetLabel());
    if (!label.empty()) node->SetLabel(std::move(label));
  }
}

std::string Now() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  std::array<char, 64> text{};
  asctime_r(&local, text.data());
  return std::string(text.data(), std::strcspn(text.data(), "\n"));
}

}  // namespace

bool Profile::ReadTrees(std::istream& f) {
  const int first = f.peek();
  if (first == '#') return ReadNEXUS(f);
  return (first == '(' || first == '[') && ReadPHYLIP(f);
}

bool Profile::ReadNEXUS(std::istream& f) {
  TaxaBlock taxa;
  AssumptionsBlock assumptions(&taxa);
  DataBlock data(&taxa, &assumptions);
  CharactersBlock characters(&taxa, &assumptions);
  TreesBlock trees(taxa);
  MyNexus nexus(log_);
  for (NexusBlock* block : std::initializer_list<NexusBlock*>{&taxa, &data, &characters, &trees}) {
    nexus.Add(block);
  }
  NexusToken token(f);
  try {
    nexus.Execute(token, true);
  } catch (const XNexus& error) {
    std::cout << error.msg << " (line " << error.line << ", column " << error.col << ")\n"
              << std::flush;
  }
  if (!nexus.GetIsOK() || trees.GetNumTrees() == 0) return false;
  for (const std::string& label : taxa.GetAllLabels()) labels_.leaves.Add(label);
  return AddTrees(trees);
}

bool Profile::AddTrees(const TreesBlock& block) {
  for (int i = 0; i < block.GetNumTrees(); ++i) {
    Tree tree;
    if (tree.Parse(WithoutComments(block.GetTreeDescription(i)) + ";") != 0) {
      log_(
          common::Format("Error in description of tree %d: %s", i + 1, tree.GetErrorMsg().c_str()));
      return false;
    }
    tree.SetName(block.GetTreeName(i));
    tree.SetRooted(block.IsRootedTree(i));
    tree.SetWeight(block.GetTreeWeight(i));
    if (block.HasTranslationTable()) TranslateLeaves(block, tree);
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
