#pragma once

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

// Optimises the gamma shape together with the proportion of invariable sites. The two can stand in
// for each other, so after two passes the search goes on along the line on which they moved.
void Optimiz_Alpha_And_Pinv(Phylo_Tree& tree);

}  // namespace sorrel
