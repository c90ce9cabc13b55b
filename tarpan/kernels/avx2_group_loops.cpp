/*
 * Builds the table of group loops for groups of NarrowGroup<2, 4>.
 */
#include "tarpan/kernels/group_loops.hpp"

namespace tarpan {

const GroupLoops avx2Loops = MakeGroupLoops<NarrowGroup<2, 4>>();

}  // namespace tarpan
