#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// Numbers the doublets and codons of the divisions that are analysed by them (expandedId). ERROR,
// after a message, when the characters of such a division don't form any.
Status CheckExpandedModels();

}  // namespace kestrel
