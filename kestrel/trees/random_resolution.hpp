#pragma once

#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

enum ResolveResult { kResolved = 0, kResolveFailed = 1, kDeadEnd = 3 };

// Resolves `poly` at random. The partial and negative constraints of `tree`, if given, may lead to
// a dead end: try again with a fresh copy. A failure is reported.
[[nodiscard]] ResolveResult RandResolve(const BinaryTree* tree, PolyTree& poly, Seed& seed,
                                        bool isRooted);

}  // namespace kestrel
