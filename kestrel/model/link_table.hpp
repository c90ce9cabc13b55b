#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

Status SetModelDefaults();  // default settings for every division, all parameters linked
void SetUpLinkTable();      // links.activeParams from linkTable and settings

}  // namespace kestrel
