/*
 * Counts the changes that characters need on a tree by Fitch's method, 64 characters at a time. A
 * block has one word for each state, whose bits say which characters may have that state, so sets
 * are intersected and united with & and |. The constructor makes the tips' sets and the weights;
 * Join works from the tips down, Finish goes back over the sets that Join left, and the counting
 * methods compare sets. All sets used with one object must have its number of blocks and states.
 */
#include "kestrel/likelihood/fitch_characters.hpp"

#include <algorithm>
#include <bit>

#include "common/simd/pack.hpp"
#include "kestrel/likelihood/site_weights.hpp"
#include "kestrel/likelihood/tip_states.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using Word = std::uint64_t;
constexpr int kWordBits = 64;

KesFlt SumOfBits(Word bits, const KesFlt* weights) {
  KesFlt sum = 0.0;
  // bits & (bits - 1) clears the lowest set bit, so the loop runs once for each set bit: 0b1010
  // adds weights[1] and weights[3].
  for (; bits != 0; bits &= bits - 1) sum += weights[std::countr_zero(bits)];
  return sum;
}

// Lets the compiler write out the loops over four states.
template <class Function>
auto ForStates(std::size_t states, Function function) {
  return states == 4 ? function(std::integral_constant<std::size_t, 4>()) : function(states);
}

struct Joint {
  std::size_t blocks;
  std::size_t states;
  const Word* subtree;
  const Word* upper;
  const Word* lower;
};

template <class States>
SIMD_INLINE std::int64_t CountChanges(const Joint& joint, States states,
                                      const BinaryWeights& weights) {
  std::int64_t sum = 0;
  for (std::size_t block = 0; block < joint.blocks; ++block) {
    Word agree = 0;
    for (std::size_t i = block * states; i < (block + 1) * states; ++i) {
      agree |= joint.subtree[i] & (joint.upper[i] | joint.lower[i]);
    }
    for (std::size_t digit = 0; digit < weights.NumDigits(); ++digit) {
      // A change at a character of weight 5, binary 101, is counted in digits 0 and 2 and so adds
      // 1 + 4.
      sum += std::int64_t{__builtin_popcountll(~agree & weights.Digits(block)[digit])} << digit;
    }
  }
  return sum;
}

SIMD_CLONES std::int64_t CountChanges(const Joint& joint, const BinaryWeights& weights) {
  return joint.states == 4 ? CountChanges(joint, std::integral_constant<std::size_t, 4>(), weights)
                           : CountChanges(joint, joint.states, weights);
}

}  // namespace

BinaryWeights::BinaryWeights(const std::vector<int>& weights) {
  unsigned all = 0;
  for (const int weight : weights) all |= weight;
  // Enough digits for the largest weight: 1 and 6 give 7 when or-ed, thus 3 digits. The weights
  // must be filled up to a multiple of 64, since the division below rounds down: 70 of them would
  // get words for just 64.
  digits_ = std::bit_width(all);
  words_.resize(weights.size() / kWordBits * digits_);
  for (std::size_t i = 0; i < weights.size(); ++i) {
    for (std::size_t digit = 0; digit < digits_; ++digit) {
      const Word bit = weights[i] >> digit & 1;
      words_[i / kWordBits * digits_ + digit] |= bit << i % kWordBits;
    }
  }
}

FitchCharacters::FitchCharacters(const ModelInfo& info) {
  const int numTaxa = localTaxa.numLocalTaxa;
  std::vector<std::vector<Word>> sets;  // by character, then taxon
  for (int pattern = 0; pattern < info.numCompChars; ++pattern) {
    std::vector<Word>& ofTaxa = sets.emplace_back();
    Word common = ~Word{0};
    for (int taxon = 0; taxon < numTaxa; ++taxon) {
      ofTaxa.push_back(TipStates(info, taxon, pattern));
      common &= ofTaxa.back();
      states_ = std::max<std::size_t>(states_, std::bit_width(ofTaxa.back()));
    }
    // No state is shared by all tips, so at least one change is needed. Tips {0, 1} and {1} share
    // state 1 and their pattern is dropped, though states_ has already taken it into account.
    if (common == 0) {
      patterns_.push_back(pattern);
    } else {
      sets.pop_back();
    }
  }
  blocks_ = (sets.size() + kWordBits - 1) / kWordBits;
  // Where there is no character, all agree.
  tips_.assign(numTaxa, StateSets(blocks_ * states_, ~Word{0}));
  for (int taxon = 0; taxon < numTaxa; ++taxon) {
    for (std::size_t i = 0; i < sets.size(); ++i) {
      for (std::size_t state = 0; state < states_; ++state) {
        const Word isExcluded = ~sets[i][taxon] >> state & 1;
        tips_[taxon][i / kWordBits * states_ + state] &= ~(isExcluded << i % kWordBits);
      }
    }
  }
  AddWeights(info);
}

void FitchCharacters::AddWeights(const ModelInfo& info) {
  weights_.resize(IsReweighted() ? chainParams.numChains : 1);
  for (std::size_t row = 0; row < weights_.size(); ++row) {
    weights_[row].resize(blocks_ * kWordBits);
    // patterns_ counts from the division's first pattern, while numSitesOfPat is indexed in rows
    // of numCompressedChars.
    const std::size_t first = row * compressedData.numCompressedChars + info.firstCompChar;
    std::ranges::transform(patterns_, weights_[row].begin(), [first](int pattern) {
      return compressedData.numSitesOfPat[first + pattern];
    });
  }
}

void FitchCharacters::Join(const StateSets& left, const StateSets& right, StateSets& node) const {
  ForStates(states_, [&](auto states) {
    for (std::size_t first = 0; first < node.size(); first += states) {
      Word agree = 0;
      for (std::size_t i = first; i < first + states; ++i) agree |= left[i] & right[i];
      for (std::size_t i = first; i < first + states; ++i) {
        // Where the children share a state the node gets the shared ones, elsewhere all of both:
        // {0, 1} and {1} give {1}, but {0} and {1} give {0, 1}.
        node[i] = (left[i] & right[i]) | (~agree & (left[i] | right[i]));
      }
    }
  });
}

void FitchCharacters::Finish(const StateSets& above, const StateSets& left, const StateSets& right,
                             StateSets& node) const {
  ForStates(states_, [&](auto states) {
    for (std::size_t first = 0; first < node.size(); first += states) {
      Word childrenAgree = 0;
      Word onlyAbove = 0;  // some state above isn't among the node's own
      // Needs the whole block as Join left it, so it must end before the next loop overwrites
      // `node`.
      for (std::size_t i = first; i < first + states; ++i) {
        childrenAgree |= left[i] & right[i];
        onlyAbove |= above[i] & ~node[i];
      }
      for (std::size_t i = first; i < first + states; ++i) {
        const Word more = above[i] & (~childrenAgree | left[i] | right[i]);
        // If the node has all the states from above, it keeps just those. Otherwise it keeps its
        // own and adds states from above: any of them where the children disagree, else only those
        // that a child has. Children {0, 1} and {1, 2} left {1}; with {0} above, it becomes {0,
        // 1}.
        node[i] = (~onlyAbove & above[i]) | (onlyAbove & (node[i] | more));
      }
    }
  });
}

KesFlt FitchCharacters::Changes(const StateSets& a, const StateSets& b,
                                std::span<const KesFlt> weights) const {
  return ChangesToJoin(a, b, b, weights);
}

KesFlt FitchCharacters::ChangesToJoin(const StateSets& subtree, const StateSets& upper,
                                      const StateSets& lower,
                                      std::span<const KesFlt> weights) const {
  return ForStates(states_, [&](auto states) {
    KesFlt sum = 0.0;
    for (std::size_t block = 0; block < blocks_; ++block) {
      Word agree = 0;
      for (std::size_t i = block * states; i < (block + 1) * states; ++i) {
        // The branch offers the states of both its ends, so a change is due only where the subtree
        // shares none with either.
        agree |= subtree[i] & (upper[i] | lower[i]);
      }
      sum += SumOfBits(~agree, &weights[block * kWordBits]);
    }
    return sum;
  });
}

std::int64_t FitchCharacters::ChangesToJoin(const StateSets& subtree, const StateSets& upper,
                                            const StateSets& lower,
                                            const BinaryWeights& weights) const {
  return CountChanges({blocks_, states_, subtree.data(), upper.data(), lower.data()}, weights);
}

}  // namespace kestrel
