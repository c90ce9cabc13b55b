#pragma once

#include <span>

namespace sorrel {

// The one random generator of the program. Its numbers run from 0 to kMaxRandom, and a seed gives
// the same numbers on every machine.
inline constexpr int kMaxRandom = 2147483647;
void SeedRandom(int seed);
int NextRandom();

// A whole number from `min` to `max`, both of which can occur.
int Rand_Int(int min, int max);

// A real number from 0 to 1, both of which can occur.
double Uni();

// An index below `count`; every one is equally likely.
int RandomIndex(int count);

// Many of them at once.
void DrawIndices(int count, std::span<int> indices);

}  // namespace sorrel
