#include "sorrel/base/random.hpp"

#include <random>

namespace sorrel {
namespace {

struct RandomState {
  std::mt19937 generator;
};
RandomState randomState;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

}  // namespace

void SeedRandom(int seed) { randomState.generator.seed(static_cast<unsigned>(seed)); }

int NextRandom() { return static_cast<int>(randomState.generator() >> 1); }

int Rand_Int(int min, int max) {
  const long long range = static_cast<long long>(max) - min + 1;
  return static_cast<int>(min + NextRandom() % range);
}

double Uni() { return NextRandom() / static_cast<double>(kMaxRandom); }

int RandomIndex(int count) {
  return static_cast<int>(NextRandom() / (static_cast<double>(kMaxRandom) + 1.0) * count);
}

}  // namespace sorrel
