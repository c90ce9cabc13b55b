#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// The topologies and species trees; the diagnostics look at each.
std::vector<const Param*> TopologyParams();

// For a printed tree's file, which closes with "end;".
std::string TreeFileHeader(const Param& param);  // with its translate table
std::string PrintTree(const Param& param, const ChainState& state, int generation);

// The entries of a translate command that numbers these tips.
std::string TranslateLines(const std::vector<std::string_view>& names);
// The population sizes that the branches of a species tree have, null for any other tree.
const Param* BranchPopSizes(const Param& param);
// Names the values that the branches of a tree carry in comments: it stands before the tree's '='.
// Each comment follows the separator.
std::string BranchValueNames(const Param& param, const char* separator);

}  // namespace kestrel
