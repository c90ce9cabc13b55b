#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

Status CheckExpandedModels();  // numbers doublets and codons; ERROR when the data doesn't hold them
Status CheckModel();           // what must be right before a run

}  // namespace kestrel
