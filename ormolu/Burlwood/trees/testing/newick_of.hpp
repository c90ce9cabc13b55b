#pragma once

#include <sstream>
#include <string>

#include "ormolu/Burlwood/trees/tree_writer.hpp"

namespace ormolu {

// What a writer makes of the tree: Newick text, if no other is asked for.
template <class Writer = NewickTreeWriter>
std::string NewickOf(const Tree& tree) {
  std::ostringstream text;
  Writer writer(&tree);
  writer.SetStream(&text);
  writer.Write();
  return text.str();
}

}  // namespace ormolu
