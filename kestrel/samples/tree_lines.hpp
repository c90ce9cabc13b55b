#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// The trees that have a .t file of their own, in the order of the parameter table.
std::vector<const Param*> PrintedTrees();
// The topologies and species trees; the diagnostics look at each.
std::vector<const Param*> TopologyParams();

std::string TreeFileHeader(const Param& param);  // with its translate table
std::string PrintTree(const Param& param, int chain, int generation);

}  // namespace kestrel
