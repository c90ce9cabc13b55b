#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// The showmatrix, charstat and taxastat commands.
Status DoShowMatrix();
Status DoCharStat();
Status DoTaxaStat();

}  // namespace kestrel
