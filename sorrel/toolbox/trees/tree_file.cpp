/*
 * Cuts the next tree's text out of the stream and builds it, one tree a call.
 */
#include "sorrel/toolbox/trees/tree_file.hpp"

#include "sorrel/trees/newick_reader.hpp"

namespace sorrel {

std::unique_ptr<Phylo_Tree> Read_Tree_File(std::FILE* stream) {
  const std::optional<std::string> text = NextTreeText(stream);
  return text ? Read_Tree(*text) : nullptr;
}

}  // namespace sorrel
