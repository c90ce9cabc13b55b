/*
 * Builds the constant set of group loops for `WideGroup`.
 */
#include "tarpan/kernels/group_loops.hpp"

namespace tarpan {

const GroupLoops wideLoops = MakeGroupLoops<WideGroup>();

}  // namespace tarpan
