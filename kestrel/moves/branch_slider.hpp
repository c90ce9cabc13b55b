#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// One branch of an unrooted tree, together with the place of its subtree.
void Move_UnrootedSlider(Try& attempt);

}  // namespace kestrel
