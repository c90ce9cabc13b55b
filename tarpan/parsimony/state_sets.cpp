/*
 * Does the set operations of Fitch parsimony on whole blocks of columns with bitwise logic, with
 * one plane of bits for each state. The public functions hand a kernel to WithStates, which picks
 * the number of states, and the kernel loops over the planes. Nothing is kept between calls.
 */
#include "tarpan/parsimony/state_sets.hpp"

#include <type_traits>

namespace tarpan {
namespace {

using common::simd::Bits;

// Calls kernel(count) with the number of states. The usual ones are constants, so that their loops
// are written out.
template <class Kernel>
SIMD_INLINE auto WithStates(int states, const Kernel& kernel) {
  // The count goes in as a type, so that it's known at compile time. The default passes a plain
  // int to the same kernel.
  switch (states) {
    case 2:
      return kernel(std::integral_constant<int, 2>());
    case 4:
      return kernel(std::integral_constant<int, 4>());
    case 20:
      return kernel(std::integral_constant<int, 20>());
    default:
      return kernel(states);
  }
}

SIMD_INLINE Bits Plane(const std::uint64_t* set, int state) {
  return Bits::Load(set + state * kBlockWords);
}

template <class States>
SIMD_INLINE Bits CommonColumns(States states, const std::uint64_t* a, const std::uint64_t* b) {
  Bits common;
  for (int k = 0; k < states; ++k) common = common | (Plane(a, k) & Plane(b, k));
  return common;
}

template <class States>
SIMD_INLINE bool Join(States states, const std::uint64_t* a, const std::uint64_t* b,
                      const std::uint64_t* before, std::uint64_t* out) {
  // Needs all states before the first plane can be joined: a single shared state rules out the
  // union in that column.
  const Bits common = CommonColumns(states, a, b);
  Bits changed;
  for (int k = 0; k < states; ++k) {
    const Bits both = Plane(a, k) & Plane(b, k);
    const Bits either = Plane(a, k) | Plane(b, k);
    // With a = {0, 1} and b = {1, 2} only state 1 stays; with a = {0} and b = {2} both states do.
    const Bits joined = both | (either & ~common);
    // Compared before the store, which may overwrite `before`.
    changed = changed | (joined ^ Plane(before, k));
    joined.Store(out + k * kBlockWords);
  }
  return changed.Any();
}

// A column costs one change or none: none if c shares a state with what Join would make of a and
// b. With a = {0}, b = {2}, c = {2} it's free. With a = {0, 1}, b = {1}, c = {0} it costs one, as
// the join keeps only state 1.
template <class States>
SIMD_INLINE int CountOfThree(States states, const std::uint64_t* a, const std::uint64_t* b,
                             const std::uint64_t* c) {
  Bits common, inBoth, inEither;
  for (int k = 0; k < states; ++k) {
    const Bits both = Plane(a, k) & Plane(b, k);
    const Bits either = Plane(a, k) | Plane(b, k);
    common = common | both;
    inBoth = inBoth | (both & Plane(c, k));
    inEither = inEither | (either & Plane(c, k));
  }
  return (~(inBoth | (inEither & ~common))).Count();
}

}  // namespace

SIMD_CLONES bool JoinSets(int states, const std::uint64_t* a, const std::uint64_t* b,
                          const std::uint64_t* before, std::uint64_t* out) {
  return WithStates(
      states, [=](auto count)
                  __attribute__((always_inline)) { return Join(count, a, b, before, out); });
}

SIMD_CLONES int CountChanges(int states, const std::uint64_t* a, const std::uint64_t* b) {
  return WithStates(
      states, [=](auto count)
                  __attribute__((always_inline)) { return (~CommonColumns(count, a, b)).Count(); });
}

SIMD_CLONES int CountChanges(int states, const std::uint64_t* a, const std::uint64_t* b,
                             const std::uint64_t* c) {
  return WithStates(
      states, [=](auto count)
                  __attribute__((always_inline)) { return CountOfThree(count, a, b, c); });
}

}  // namespace tarpan
