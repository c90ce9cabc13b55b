#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

Status SetModelDefaults();  // default settings for every division, all parameters linked
void SetUpLinkTable();      // links.activeParams from linkTable and settings

// A tree has one population size, growth, speciation and extinction rate: whatever the link table
// says, the division shares the parameter of this type with others on its tree.
bool IsTiedToTree(int paramType, int division);

}  // namespace kestrel
