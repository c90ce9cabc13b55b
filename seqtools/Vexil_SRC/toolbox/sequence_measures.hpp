#pragma once

#include <string_view>

namespace vexil {

// The percentage of g and c, rounded down; 0 for an empty text.
int GCcontent(std::string_view text);

// The mean nearest-neighbour value of the adjacent bases; gaps are left out. Not a number when the
// text has no pair of bases.
float MST(std::string_view text);

}  // namespace vexil
