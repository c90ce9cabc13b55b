/*
 * Works on the qualities of finished calls in three separate passes: damping outliers, mapping to
 * the instrument's scale, and lowering calls beside a doubtful gap. The last pass reads a quality
 * as -10 times the logarithm of an error probability, so the calibration has to come before it.
 */
#include "marram/calling/quality_scores.hpp"

#include <algorithm>
#include <cmath>

namespace marram {
namespace {

// The mean quality of about twenty calls, taken in turn from the right and from the left.
float MeasureNeighbours(const std::vector<float>& quality, int index) {
  // There must be at least two calls, or the count stays 0. In lists of more than thirty calls,
  // where it is used, it finds twenty; near an end the other side supplies the rest.
  constexpr int kEnough = 20;
  const int size = static_cast<int>(quality.size());
  float sum = 0;
  int count = 0;
  for (int step = 1; count < kEnough && step < size; ++step) {
    for (const int other : {index + step, index - step}) {
      if (other < 0 || other >= size) continue;
      sum += quality[other];
      ++count;
    }
  }
  return sum / static_cast<float>(count);
}

float SmoothPeak(const std::vector<float>& quality, std::size_t i) {
  if (quality.size() == 1) return quality[i];
  // The ends are averaged with their one neighbour whether they stand out or not, so a low end is
  // raised: 10 next to 20 becomes 15.
  if (i == 0) return (quality[0] + quality[1]) / 2;
  if (i + 1 == quality.size()) return (quality[i] + quality[i - 1]) / 2;
  const bool standsOut = quality[i] > quality[i - 1] && quality[i] > quality[i + 1];
  return standsOut ? (quality[i - 1] + quality[i] + quality[i + 1]) / 3 : quality[i];
}

double CalibrateQuality(double quality, bool is3700, bool is377) {
  if (is3700) return (quality + 4 + 0.64) / 2.23;
  if (is377) return (quality + 8.5) / 2.154;
  // A parabola with its lowest point at a quality of 0.5, so this branch never gives less than 4.
  // For 50 it is (22.79 * 22.79 + 130) / 26 - 1, about 23.98.
  const double scaled = (quality - 0.5) / 2.172;
  return (scaled * scaled + 130) / 26 - 1;
}

double CalibrateGapQuality(double quality, bool is3700) {
  if (is3700) return ((quality - 0.489) / 1.377 + 15.2) / 1.823;
  return ((quality + 26.8) / 1.71 + 4) / 1.2 - 4;
}

double ErrorOf(float quality) { return std::pow(10, -quality / 10.0); }

// The score of a call that is right with this probability. Beyond the highest score differences are
// nothing but rounding.
float ScoreOf(double certainty) {
  // Caps the score at 70 and keeps the logarithm away from 0.
  constexpr double kLeastError = 1e-7;
  return static_cast<float>(-10 * std::log10(std::max(kLeastError, 1 - certainty)));
}

}  // namespace

void smoothMRMQscores(std::vector<MrmCall>& calls) {
  constexpr std::size_t kFewCalls = 30;
  std::vector<float> quality;
  // The copy keeps a call from being compared with neighbours that are already smoothed.
  for (const MrmCall& call : calls) quality.push_back(call.quality);
  for (std::size_t i = 0; i < calls.size(); ++i) {
    calls[i].quality = SmoothPeak(quality, i);
    if (calls.size() <= kFewCalls) continue;
    const float neighbours = MeasureNeighbours(quality, static_cast<int>(i));
    if (quality[i] > 1.1F * neighbours) calls[i].quality = (quality[i] + neighbours) / 2;
  }
}

void CalibrateScores(std::vector<MrmCall>& calls, const Chromatogram& instrument,
                     bool is3700Sequencer) {
  for (MrmCall& call : calls) {
    double quality = CalibrateQuality(call.quality, is3700Sequencer, instrument.is377Sequencer);
    double gapQuality = CalibrateGapQuality(call.gapQuality, is3700Sequencer);
    if (instrument.is312) {
      quality = (quality - 1.16) / 0.784;
      gapQuality = (gapQuality + 0.87) / 0.867;
    }
    if (instrument.is164) {
      quality = (quality - 0.165) / 1.1;
      gapQuality = (gapQuality - 7.92) / 0.795;
    }
    call.quality = static_cast<float>(quality);
    call.gapQuality = static_cast<float>(gapQuality);
  }
}

void combineWithGapScore(std::vector<MrmCall>& calls) {
  std::vector<float> quality;
  for (MrmCall& call : calls) {
    // A negative score would mean an error above 1, and the root below would be taken of a
    // negative number.
    call.gapQuality = std::max(0.0F, call.gapQuality);
    call.quality = std::max(0.0F, call.quality);
    quality.push_back(call.quality);
  }
  for (std::size_t i = 1; i + 1 < calls.size(); ++i) {
    const float gapQuality = calls[i - 1].gapQuality;
    if (gapQuality >= quality[i - 1]) continue;
    // The root shares the doubt equally between both calls. Qualities of 30 with a gap quality of
    // 10 give 0.999 * sqrt(0.9) = 0.9477, a score of 12.8.
    const double noGap = std::sqrt(1 - ErrorOf(gapQuality));
    calls[i - 1].quality = ScoreOf((1 - ErrorOf(quality[i - 1])) * noGap);
    calls[i].quality = ScoreOf((1 - ErrorOf(quality[i])) * noGap);
  }
}

}  // namespace marram
