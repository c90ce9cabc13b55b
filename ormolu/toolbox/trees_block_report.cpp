/*
 * Turns a TREES block into text: a list of its trees with their properties, or a single
 * description in which names from the translation table replace the leaf numbers.
 */
#include "ormolu/toolbox/trees_block_report.hpp"

#include <algorithm>

#include "ormolu/Burlwood/trees/number_scanner.hpp"

namespace ormolu {

std::string& blanks_to_underscores(std::string& s) {
  std::ranges::replace(s, ' ', '_');
  return s;
}

std::string GetTranslatedTreeDescription(const TreesBlock& block, int i) {
  const std::string& description = block.GetTreeDescription(i);
  std::string translated(1, description[0]);
  for (std::size_t k = 1; k < description.size();) {
    // Digits are a leaf number only right behind '(' or ','; those in lengths or behind ')' are
    // copied as they are. Since each step looks back one character, the first is copied before the
    // loop.
    const char before = description[k - 1];
    std::size_t end = k;
    if (before == '(' || before == ',') {
      while (end < description.size() && IsDigit(description[end])) ++end;
    }
    if (end == k) {
      translated += description[k++];
      continue;
    }
    // A copy, because blanks_to_underscores changes its argument. A number without an entry comes
    // out as ''.
    std::string name = block.GetTranslatedLabel(description.substr(k, end - k));
    translated += "'" + blanks_to_underscores(name) + "'";
    k = end;
  }
  return translated;
}

void Report(const TreesBlock& block, std::ostream& out) {
  const int count = block.GetNumTrees();
  out << '\n' << block.GetID() << " block contains ";
  if (count == 0) {
    out << "no trees\n";
  } else if (count == 1) {
    out << "one tree\n";
  } else {
    out << count << " trees\n";
  }
  for (int i = 0; i < count; ++i) {
    out << '\t' << i + 1 << '\t' << block.GetTreeName(i) << "\t("
        << (block.IsRootedTree(i) ? "rooted" : "unrooted")
        << ", weight = " << block.GetTreeWeight(i)
        << (block.IsDefaultTree(i) ? ",default tree)\n" : ")\n");
  }
}

}  // namespace ormolu
