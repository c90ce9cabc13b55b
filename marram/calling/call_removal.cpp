/*
 * Weighs the calls by height, quality and spacing and takes out those that don't hold their place.
 * A search object links the calls in a chain, goes through them from the weakest to the strongest
 * in two rounds, and unlinks a rejected call at once, so that later verdicts see the new
 * neighbours. Indices stay valid throughout, because the vector is packed only at the end.
 * Qualities, local spacings, the largest quality and the mean spacing are read from the state and
 * have to be set beforehand.
 */
#include "marram/calling/call_removal.hpp"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>

namespace marram {
namespace {

constexpr int kNone = -1;

// The calls that are left, linked in order of location, so that one can be taken out in passing.
struct CallChain {
  std::vector<int> previous, next;

  explicit CallChain(int count) : previous(count), next(count) {
    std::iota(previous.begin(), previous.end(), -1);
    std::iota(next.begin(), next.end(), 1);
    // The sequence gives the last call the successor `count`, which is no index. With no calls
    // there is no last entry to replace.
    if (count > 0) next.back() = kNone;
  }
  // The removed call keeps its own old links, so a second removal would write them back into its
  // neighbours.
  void Remove(int index) {
    if (previous[index] != kNone) next[previous[index]] = next[index];
    if (next[index] != kNone) previous[next[index]] = previous[index];
  }
};

// The heights of peaks of the same base around a call.
struct PeerHeights {
  float mean = 0;
  float least = 0;
  int count = 0;
};

class SpuriousCallSearch {
 public:
  explicit SpuriousCallSearch(CallingState& state)
      : state_(state),
        calls_(state.calls),
        chain_(static_cast<int>(state.calls.size())),
        isLeft_(state.calls.size(), true) {
    for (int i = 0; i < static_cast<int>(calls_.size()); ++i) {
      goodPairCount_ += CountGoodPair(i, chain_.next[i]);
    }
  }

  void Run() {
    std::vector<int> weakestFirst;
    for (int i = 0; i < static_cast<int>(calls_.size()); ++i) {
      if (isLeft_[i]) weakestFirst.push_back(i);
    }
    // The order is fixed for the round. A call can be removed as another one's neighbour before
    // its turn comes, so isLeft_ is tested again below.
    std::ranges::stable_sort(weakestFirst, {},
                             [this](int index) { return calls_[index].quality * Height(index); });
    for (const int index : weakestFirst) {
      // The first and the last call have no span to judge and aren't examined. IsSplitPeak also
      // refuses a pair that ends the chain, so both ends are kept.
      const bool hasNeighbours = chain_.previous[index] != kNone && chain_.next[index] != kNone;
      if (isLeft_[index] && hasNeighbours) Examine(index);
    }
  }

  // Packs the calls in place and keeps their order. Afterwards the chain and isLeft_ no longer fit
  // the vector, so this has to be the last step.
  void DropRemovedCalls() {
    std::size_t kept = 0;
    for (std::size_t i = 0; i < calls_.size(); ++i) {
      if (isLeft_[i]) calls_[kept++] = calls_[i];
    }
    calls_.resize(kept);
  }

 private:
  float Height(int index) const { return state_.Height(calls_[index]); }
  float Location(int index) const { return static_cast<float>(calls_[index].location); }
  bool IsGood(int index) const { return calls_[index].quality > state_.largestQuality / 2; }
  int CountGoodPair(int first, int second) const {
    return first != kNone && second != kNone && IsGood(first) && IsGood(second) ? 1 : 0;
  }
  int FirstLeft() const {
    return static_cast<int>(std::ranges::find(isLeft_, true) - isLeft_.begin());
  }

  void Examine(int index);
  void Remove(int index);
  float ExpectSpacing(int index) const;
  PeerHeights MeasurePeers(int index) const;
  bool IsSpurious(int index, float expected, const PeerHeights& peers) const;
  bool IsSplitPeak(int index, float expected);

  CallingState& state_;
  std::vector<MrmCall>& calls_;
  CallChain chain_;
  std::vector<bool> isLeft_;
  int goodPairCount_ = 0;  // neighbours that are both good
};

void SpuriousCallSearch::Examine(int index) {
  const PeerHeights peers = MeasurePeers(index);
  if (peers.count == 0) return;
  const float expected = ExpectSpacing(index);
  const int next = chain_.next[index];
  const float span = Location(next) - Location(chain_.previous[index]);
  const bool isInsertedLow =
      calls_[index].uncertain && Height(index) < 0.8F * peers.mean && span < 1.5F * expected;
  // IsSplitPeak may move the next call as a side effect, so it is asked only when the call isn't
  // already rejected as inserted and low.
  const bool isSplit =
      !isInsertedLow && calls_[next].base == calls_[index].base && IsSplitPeak(index, expected);
  if (isSplit && calls_[index].quality > calls_[next].quality) {
    Remove(next);
  } else if (isSplit || isInsertedLow || IsSpurious(index, expected, peers)) {
    Remove(index);
  }
}

void SpuriousCallSearch::Remove(int index) {
  const int previous = chain_.previous[index], next = chain_.next[index];
  // A removal breaks the pairs with both neighbours and may join these two into a new one. Three
  // good calls in a row have two pairs and keep one: 1 - 1 - 1 = -1.
  goodPairCount_ +=
      CountGoodPair(previous, next) - CountGoodPair(previous, index) - CountGoodPair(index, next);
  const float best = state_.largestQuality;
  const float relative = best > 0 ? calls_[index].quality / best : 0;
  // The better the removed call, the less certain it is that no base is missing here: the divisor
  // is 2 for a quality of 0 and 10 for one equal to the largest.
  if (previous != kNone) calls_[previous].gapQuality /= relative * 8 + 2;
  chain_.Remove(index);
  isLeft_[index] = false;
}

// The mean distance of good calls around this one.
float SpuriousCallSearch::ExpectSpacing(int index) const {
  constexpr int kEnough = 41;
  float sum = 0;
  int count = 0;
  const auto collect = [&](int first, int second) {
    if (CountGoodPair(first, second) == 0) return;
    sum += Location(second) - Location(first);
    ++count;
  };
  int left = index, right = index;
  // Goes outward one step on each side per turn. It starts only if the whole chain holds enough
  // good pairs, and then it is certain to find them. A turn can add two pairs, so the count may
  // end at 42.
  while (goodPairCount_ >= kEnough && count < kEnough && (left != kNone || right != kNone)) {
    if (right != kNone) {
      collect(right, chain_.next[right]);
      right = chain_.next[right];
    }
    if (left != kNone) {
      collect(chain_.previous[left], left);
      left = chain_.previous[left];
    }
  }
  if (count >= kEnough) return sum / static_cast<float>(count);
  // Among few good calls, the distances around a call may be those of the noise.
  constexpr float kLeastShare = 0.6F;
  const float local = calls_[index].localSpacing;
  const bool isKnown = calls_[FirstLeft()].localSpacing > 1e-4F;
  const bool isPlausible = local >= kLeastShare * state_.spacing.mean;
  return isKnown && isPlausible ? local : state_.spacing.mean;
}

// Up to three peaks to the right, then up to six in all to both sides. Saturated ones don't count.
PeerHeights SpuriousCallSearch::MeasurePeers(int index) const {
  constexpr int kToTheRight = 3, kInAll = 6;
  const char base = calls_[index].base;
  const auto highest = static_cast<float>(state_.chromatogram.maxPeakGlobal);
  PeerHeights peers;
  const auto collect = [&](int other) {
    const float height = Height(other);
    if ((base != 'N' && calls_[other].base != base) || height >= highest) return;
    peers.least = peers.count == 0 ? height : std::min(peers.least, height);
    peers.mean += height;
    ++peers.count;
  };
  int right = chain_.next[index], left = chain_.previous[index];
  // The second loop goes on to the right from where this one stops, so no peak is counted twice.
  // If one side runs out, the other fills the six.
  for (; right != kNone && peers.count < kToTheRight; right = chain_.next[right]) collect(right);
  while (peers.count < kInAll && (left != kNone || right != kNone)) {
    if (right != kNone) {
      collect(right);
      right = chain_.next[right];
    }
    if (left != kNone && peers.count < kInAll) {
      collect(left);
      left = chain_.previous[left];
    }
  }
  if (peers.count > 0) peers.mean /= static_cast<float>(peers.count);
  return peers;
}

bool SpuriousCallSearch::IsSpurious(int index, float expected, const PeerHeights& peers) const {
  const int previous = chain_.previous[index], next = chain_.next[index];
  const float height = Height(index), quality = calls_[index].quality;
  const float best = state_.largestQuality;
  // A real call's neighbours are two expected distances apart, those of a spurious one only one.
  const float span = Location(next) - Location(previous);
  // 0 at one expected distance, 3 at two. With an expected distance of 12 and neighbours 100 high,
  // the first test below rejects heights under 125 at a span of 12 and under 62.5 at a span of 16;
  // from a span of 20 on it rejects nothing.
  const float surplus = (span - expected) / (expected / 3);
  const float nearest =
      std::min(Location(index) - Location(previous), Location(next) - Location(index));
  const float neighbours = (Height(previous) + Height(next)) / 2;
  const float relativeQuality = best > 0 ? quality / best : 0;

  // One test that holds is enough. The limit in the last one is 5% of the peers' mean, unless the
  // span falls below about 0.69 expected distances; at half a distance it is about 9%.
  return height < 1.25F * std::min(neighbours, neighbours - 0.5F * neighbours * surplus) ||
         (quality < std::min(best / 7.5F, best / 10 - best / 15 * surplus) &&
          peers.mean / (relativeQuality + 1) > height) ||
         (peers.least > height &&
          std::abs(span - expected) < std::abs(std::trunc(1.25F * nearest) - expected)) ||
         (expected + 1 > span && quality < best / 5 && height < 0.75F * peers.mean) ||
         (expected + 1 > span && height < 0.66F * peers.mean) ||
         (height < 0.33F * peers.mean && span < expected + 1.25F * expected / 3) ||
         std::max(0.05F, std::exp(-2.88F * span / expected - 1)) * peers.mean > height;
}

// Whether this call and the next one, of the same base, fit the spacing better as a single peak.
bool SpuriousCallSearch::IsSplitPeak(int index, float expected) {
  const int previous = chain_.previous[index], next = chain_.next[index];
  const int afterNext = chain_.next[next];
  if (afterNext == kNone) return false;
  const int from = calls_[index].location, to = calls_[next].location;
  const float asCalled = std::abs(static_cast<float>(to - from) - expected);
  // Calls at 90, 100, 106 and 115 with an expected distance of 12: as called, the pair is off by
  // 6, as one peak by 12.5 - 12 = 0.5. That settles it for an uncertain pair. A certain one of
  // ordinary height also needs a high valley between its peaks.
  const float asOne = std::abs((Location(afterNext) - Location(previous)) / 2 - expected);
  if (calls_[index].uncertain || calls_[next].uncertain) return asCalled > asOne;
  if (FindLargestValue(state_.chromatogram.trace, from) > state_.chromatogram.maxPeakGlobal) {
    if (asOne >= 0.5F * asCalled) return false;
    calls_[next].location = (from + to) / 2;
    return true;
  }
  const auto& sum = state_.chromatogram.trace_of_sum;
  const float valley = *std::min_element(sum.begin() + from, sum.begin() + to + 1);
  return 0.25F * asCalled > asOne && valley > 0.2F * std::min(Height(index), Height(next));
}

}  // namespace

void RemoveSpuriousCalls(CallingState& state) {
  constexpr int kRounds = 2;
  SpuriousCallSearch search(state);
  for (int round = 0; round < kRounds; ++round) search.Run();
  search.DropRemovedCalls();
}

}  // namespace marram
