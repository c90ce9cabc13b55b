#pragma once

#include <cstdio>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// The next tree of a file, as text for Read_Tree; none when no '(' follows.
std::optional<std::string> NextTreeText(std::FILE* stream);

// The tree that a text describes. A root is removed, and nodes with more than three neighbours are
// resolved. The run ends when the text isn't a tree of at least three tips.
std::unique_ptr<Phylo_Tree> Read_Tree(std::string_view text);

// The names that the tree of a text will have, in its order.
std::vector<std::string> TipNamesOfText(std::string_view text);

}  // namespace sorrel
