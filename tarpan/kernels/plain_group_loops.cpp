/*
 * Instantiates the group loops for processors without AVX2 or wide registers.
 */
#include "tarpan/kernels/group_loops.hpp"

namespace tarpan {

const GroupLoops plainLoops = MakeGroupLoops<NarrowGroup<1, 2>>();

}  // namespace tarpan
