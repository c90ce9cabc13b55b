#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/node_values.hpp"

namespace kestrel {

// Turns the values of a node, which know what is below it, into final ones, which know the whole
// tree. `matrices` are those of the branch to the ancestor, whose values are final already. They
// aren't weighted by state frequencies.
void CondLikeUp(const CondLikes& below, const CondLikeFlt* matrices,
                const CondLikeFlt* finalOfAncestor, CondLikeFlt* finalValues);

}  // namespace kestrel
