#pragma once

#include <functional>
#include <istream>
#include <ostream>
#include <string>
#include <vector>

#include "ormolu/Burlwood/collection/compact_tree.hpp"
#include "ormolu/Burlwood/trees/tree.hpp"

namespace ormolu {

class TreesBlock;

// All trees of a file. They are kept small, and made anew whenever one is asked for.
class Profile {
 public:
  using ErrorLog = std::function<void(const std::string&)>;

  // `log` gets a line for what is wrong with a file.
  explicit Profile(ErrorLog log = [](const std::string&) {}) : log_(std::move(log)) {}

  // Adds the trees of a NEXUS, Newick or PHYLIP file. False when the file is damaged, whose trees
  // before the damage may stay, or has no trees.
  bool ReadTrees(std::istream& f);
  // Writes a NEXUS file, whatever the `format`. The caller looks at the state of the stream.
  bool WriteTrees(std::ostream& f, int format, const char* endOfLine) const;

  // Trees count from 0.
  int GetNumTrees() const { return static_cast<int>(trees_.size()); }
  Tree GetIthTree(int i) const { return At(i).Restore(labels_); }
  std::string GetIthTreeName(int i) const { return At(i).Name(); }
  bool IthTreeHasEdgeLengths(int i) const { return At(i).HasEdgeLengths(); }
  bool IthTreeHasInternalLabels(int i) const { return At(i).HasInternalLabels(); }

  // The leaf labels of all trees: taxa in the order of their block, others as they appear.
  const LabelList& LeafLabels() const { return labels_.leaves; }

 private:
  const CompactTree& At(int i) const { return trees_[static_cast<std::size_t>(i)]; }
  bool ReadNEXUS(std::istream& f);
  bool AddTrees(const TreesBlock& block);
  bool ReadPHYLIP(std::istream& f);

  ErrorLog log_;
  std::vector<CompactTree> trees_;
  TreeLabels labels_;
};

}  // namespace ormolu
