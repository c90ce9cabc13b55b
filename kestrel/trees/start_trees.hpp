#pragma once

#include <span>
#include <string_view>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

void BuildRandomUTopology(BinaryTree& tree, Seed& seed);  // rooted at tip 0
void BuildRandomRTopology(BinaryTree& tree, Seed& seed);

// The interior nodes are the active hard constraints of `tree`.
Status BuildConstraintTree(const BinaryTree& tree, PolyTree& poly,
                           std::span<const std::string_view> names);

enum ResolveResult { kResolved = 0, kResolveFailed = 1, kDeadEnd = 3 };
// Resolves `poly` at random. The partial and negative constraints of `tree`, if given, may lead to
// a dead end: try again with a fresh copy.
[[nodiscard]] ResolveResult RandResolve(const BinaryTree* tree, PolyTree& poly, Seed& seed,
                                        bool isRooted);

Status RandPerturb(BinaryTree& tree, int nPerts, Seed& seed);

// Marks a random rooted subtree with this number of terminals; nEmbedded counts the possible ones.
Status GetRandomEmbeddedSubtree(BinaryTree& tree, int nTerminals, Seed& seed, int& nEmbedded);

}  // namespace kestrel
