#include "sorrel/base/random.hpp"

#include <cstdint>

namespace sorrel {
namespace {

// Each number is a scrambled value of a counter with a period of 2^64.
struct RandomState {
  std::uint64_t counter = 0;
};
RandomState randomState;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// 31 random bits.
std::uint64_t Next(RandomState& state) {
  std::uint64_t bits = state.counter += 0x9e3779b97f4a7c15;
  bits = (bits ^ (bits >> 30)) * 0xbf58476d1ce4e5b9;
  bits = (bits ^ (bits >> 27)) * 0x94d049bb133111eb;
  return (bits ^ (bits >> 31)) >> 33;
}

int ScaleToIndex(std::uint64_t bits, int count) {
  return static_cast<int>(bits * static_cast<std::uint64_t>(count) >> 31);
}

}  // namespace

void SeedRandom(int seed) { randomState.counter = static_cast<std::uint64_t>(seed) << 32; }

int NextRandom() { return static_cast<int>(Next(randomState)); }

int Rand_Int(int min, int max) {
  const long long range = static_cast<long long>(max) - min + 1;
  return static_cast<int>(min + NextRandom() % range);
}

double Uni() { return NextRandom() / static_cast<double>(kMaxRandom); }

int RandomIndex(int count) { return ScaleToIndex(Next(randomState), count); }

void DrawIndices(int count, std::span<int> indices) {
  RandomState state = randomState;  // in a register while it works
  for (int& index : indices) index = ScaleToIndex(Next(state), count);
  randomState = state;
}

}  // namespace sorrel
