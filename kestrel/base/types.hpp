#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>

namespace kestrel {

using KesFlt = double;  // parameter values, likelihoods of sites and larger units
using CondLikeFlt =
    float;  // conditional likelihoods, scalers, transition probabilities, site weights
using BitsLong = std::uint32_t;  // a word of a bit set

inline constexpr int nBitsInALong = 32;
inline constexpr BitsLong safeLongWithAllBitsSet = 0xFFFFFFFF;

inline constexpr bool YES = true;
inline constexpr bool NO = false;

// What a command, a handler or any function that can fail answers.
enum [[nodiscard]] Status{
    NO_ERROR = 0, ERROR = 1,
    QUIT_REQUESTED = 2,  // the quit command was run: every enclosing command loop ends
};

inline constexpr KesFlt kLnZero = -1000000.0;  // stands for the logarithm of 0
inline constexpr KesFlt kInfinity = 1e25F;     // stands for infinity, also as an upper bound
inline constexpr KesFlt kZero = 1e-30;         // magnitudes up to this one count as 0

struct CloseFile {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, CloseFile>;

}  // namespace kestrel
