#pragma once

#include "sorrel/records/alignment_records.hpp"
#include "sorrel/records/settings.hpp"

namespace sorrel {

// The log-likelihood of sequences i and j alone at a distance, without invariable sites. A distance
// outside its bounds counts as 0.0001.
double Lk_Given_Two_Seq(const Compressed_Align& data, int i, int j, double distance,
                        Subst_Model& model);

}  // namespace sorrel
