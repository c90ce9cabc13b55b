#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// The topologies and species trees; the diagnostics look at each.
std::vector<const Param*> TopologyParams();

// For a printed tree's file, which closes with "end;".
std::string TreeFileHeader(const Param& param);  // with its translate table
std::string PrintTree(const Param& param, int chain, int generation);

// The part of a translate command that names the tips of the parameter's trees by number.
std::string TranslateLines(const Param& param);
// What stands between a tree's name and its '=': the values that its branches carry in comments.
std::string BranchValueNames(const Param& param);

}  // namespace kestrel
