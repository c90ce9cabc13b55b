#pragma once

#include <string>
#include <vector>

#include "kestrel/records/params.hpp"

namespace kestrel {

// Makes `params` from links.activeParams and points the divisions' records at them.
void SetModelParams();

// "{all}" or "{1,3}", and "" with a single division.
std::string FillRelPartsString(const Param& param);
std::string FillRelPartsString(const std::vector<int>& divisions);

}  // namespace kestrel
