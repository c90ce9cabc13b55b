/*
 * Computes the ln likelihood of divisions whose gamma rates are correlated along the matrix.
 * FindSites lists the sites with their distances once, when the engine is built. Evaluate then
 * brings the node values of each division up to date, Likelihood_Adgamma sums them into a
 * likelihood per pattern and category, MarkovTi makes the matrices that lead from the category of
 * one site to that of a later one, and CalcLike_Adgamma walks the sites in order with both. Accept
 * and Undo hand the end of a try to the divisions, whose buffers can go back.
 */
#include "kestrel/likelihood/correlated_gamma.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "kestrel/likelihood/division_likelihoods.hpp"
#include "kestrel/likelihood/kernel_choice.hpp"
#include "kestrel/likelihood/site_reports.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/numerics/matrices.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

// Sites further apart know nothing of each other's rate.
constexpr int kIndependent = 100;

// `info` stands first because the other two members are built from it. It refers to an entry of
// modelSettings, which must stay in place as long as the engine lives.
struct ModelDivision {
  explicit ModelDivision(const ModelInfo& division)
      : info(division), nodes(info, ChooseKernels(info)), patterns(GetSitePatterns(info)) {}

  const ModelInfo& info;
  DivisionLikelihoods nodes;
  SitePatterns patterns;
};

// A site of the model in the order of the matrix.
struct Site {
  int place = 0;  // of its division in the model
  int pattern = 0;
  int distance = 0;  // in characters, to the one before it in the model
};

// The likelihood of each pattern of a division under each category, over the number of categories.
struct PatternLikes {
  common::AlignedVector<KesFlt> likes;  // [category][pattern]
  // Counts the padding up to a whole block, so it is the step from one category to the next and
  // can exceed the number of real patterns.
  std::size_t patterns = 0;
  const CondLikeFlt* scalers = nullptr;
};

// The characters of a codon are one site.
std::vector<Site> FindSites(const std::vector<int>& divisions) {
  std::vector<Site> sites;
  std::vector<bool> isUnitDone(characters.numChar + 1);
  int last = -1;        // excluded characters count for distances
  bool isBroken = YES;  // since the last site, whatever characters lie between
  for (int c = 0; c < characters.numChar; ++c) {
    // isBroken starts out true, so the entry in front of the first character isn't read.
    isBroken = isBroken || characters.charInfo[c - 1].breakAfter;
    const auto found = std::ranges::find(divisions, characters.DivisionOf(c));
    if (found == divisions.end()) continue;
    // Moves on for excluded characters and the rest of a codon too: codons at 1-3 and 4-6 are 1
    // apart, not 3.
    const int before = std::exchange(last, c);
    const CharInfo& character = characters.charInfo[c];
    if (character.isExcluded) continue;
    const ModelInfo& info = modelSettings[*found];
    if (info.colsPerChar > 1) {
      if (isUnitDone[character.expandedId]) continue;
      isUnitDone[character.expandedId] = true;
    }
    // Characters 10 and 14 give 4, while 10 and 300 give 100 and so count as independent.
    const int distance = isBroken ? kIndependent : std::min(c - before, kIndependent);
    sites.push_back({static_cast<int>(found - divisions.begin()),
                     compressedData.compCharPos[c] - info.firstCompChar, distance});
    // Cleared only once a site is added, so a break in front of an excluded character still
    // separates the sites around it.
    isBroken = NO;
  }
  return sites;
}

class AdgammaEngine : public DivisionEngine {
 public:
  // Needs at least one division. All must share the number of categories and the correlation of
  // the first, since these are used for every site.
  explicit AdgammaEngine(const std::vector<int>& divisions)
      : DivisionEngine(divisions),
        numCats_(modelSettings[divisions[0]].numGammaCats),
        sites_(FindSites(divisions)) {
    model_.reserve(divisions.size());
    for (const int division : divisions) model_.emplace_back(modelSettings[division]);
    // Independent sites need no matrix, so they don't add to those that MarkovTi makes.
    for (const Site& site : sites_) {
      if (site.distance < kIndependent) furthest_ = std::max(furthest_, site.distance);
    }
  }

  KesFlt Evaluate(const ChainState& state, int /*weightRow*/) override {
    for (ModelDivision& division : model_) {
      if (division.nodes.Update(state) != NO_ERROR) return kNoLikelihood;
    }
    return CalcLike_Adgamma(state);
  }
  // Every site counts once.
  KesFlt WithWeights(const ChainState& state, int /*weightRow*/) override {
    return CalcLike_Adgamma(state);
  }
  void Accept() override {
    for (ModelDivision& division : model_) division.nodes.Accept();
  }
  void Undo() override {
    for (ModelDivision& division : model_) division.nodes.Undo();
  }

  std::vector<std::string> ReportNames(SiteReport report) override {
    std::vector<std::string> names;
    for (const ModelDivision& division : model_) {
      const std::vector<std::string> more = GetReportNames(report, division.info);
      names.insert(names.end(), more.begin(), more.end());
    }
    return names;
  }
  void AddReportValues(SiteReport report, const ChainState& state,
                       std::vector<KesFlt>& values) override {
    for (ModelDivision& division : model_) {
      AddDivisionReport(report, division.info, state, division.patterns, division.nodes, values);
    }
  }

 private:
  std::vector<PatternLikes> Likelihood_Adgamma(const ChainState& state) const;
  std::vector<DoubleMatrix> MarkovTi(const ChainState& state) const;
  KesFlt CalcLike_Adgamma(const ChainState& state) const;

  int numCats_;
  std::vector<Site> sites_;
  int furthest_ = 1;  // distance between sites that depend on each other
  std::vector<ModelDivision> model_;
};

std::vector<PatternLikes> AdgammaEngine::Likelihood_Adgamma(const ChainState& state) const {
  std::vector<PatternLikes> likes;
  for (const ModelDivision& division : model_) {
    // Reads the first pattern group only. The scalers stay in the buffers of the division, so the
    // result must be used before its next update.
    const CondLikes basal = division.nodes.BasalValues(state)[0];
    likes.push_back({SumCategories(basal, StateWeights(*basal.group, division.info, state)),
                     basal.blocks * kBlockSites, basal.scalers});
  }
  return likes;
}

// How likely each category is followed by each other one: [distance].
std::vector<DoubleMatrix> AdgammaEngine::MarkovTi(const ChainState& state) const {
  const Param& correlation = *model_[0].info.correlation;
  std::vector<DoubleMatrix> markovTi(furthest_ + 1, DoubleMatrix(numCats_));
  SetToIdentity(markovTi[0]);
  std::span<const KesFlt> matrix = state.SubValues(correlation);
  // The matrices for different numbers of categories lie one after another: with counts of 2 and
  // 5, the one for 5 starts after 2 * 2 = 4 values. numCats_ must be among the counts.
  for (const int count : CategoryCounts(correlation)) {
    if (count == numCats_) break;
    matrix = matrix.subspan(count * count);
  }
  std::ranges::copy(matrix.first(numCats_ * numCats_), markovTi[1].Elements().begin());
  for (int distance = 2; distance <= furthest_; ++distance) {
    MultiplyMatrices(markovTi[distance - 1], markovTi[1], markovTi[distance]);
  }
  return markovTi;
}

// The forward algorithm: `forward` holds the likelihood of all sites so far for each category of
// the last one, `lnL` the logarithm of what it was divided by.
KesFlt AdgammaEngine::CalcLike_Adgamma(const ChainState& state) const {
  constexpr KesFlt kSmall = 1e-100;
  const std::vector<PatternLikes> likes = Likelihood_Adgamma(state);
  const std::vector<DoubleMatrix> markovTi = MarkovTi(state);
  // The first site counts as independent, so ones make its `before` 1. With 2 categories and
  // stored likelihoods of 0.1 and 0.3, `forward` becomes 0.2 and 0.6, and their mean 0.4 is the
  // likelihood of that site.
  std::vector<KesFlt> forward(numCats_, 1.0);
  std::vector<KesFlt> next(numCats_);
  KesFlt lnL = 0.0;
  KesFlt scalers = 0.0;
  for (const Site& site : sites_) {
    const PatternLikes& own = likes[site.place];
    KesFlt largest = 0.0;
    const KesFlt mean = std::accumulate(forward.begin(), forward.end(), 0.0) / numCats_;
    for (int category = 0; category < numCats_; ++category) {
      // Takes the row of the new category as weights of the old ones, which relies on matrices
      // that are the same in both directions.
      const KesFlt before =
          site.distance == kIndependent
              ? mean
              : std::inner_product(forward.begin(), forward.end(),
                                   markovTi[site.distance][category], KesFlt{0.0});
      next[category] = before * numCats_ * own.likes[category * own.patterns + site.pattern];
      largest = std::max(largest, next[category]);
    }
    std::swap(forward, next);
    // A pattern has one scaler for all categories, so it can stay out of the sums and be added up
    // apart.
    scalers += own.scalers[site.pattern];
    if (largest >= kSmall) continue;
    if (!(largest >= kLikeEpsilon)) return kNoLikelihood;
    // A largest value of 1e-120 adds about -276.3 to lnL and becomes 1, which keeps the product
    // over many sites from underflowing.
    lnL += std::log(largest);
    for (KesFlt& value : forward) value /= largest;
  }
  const KesFlt mean = std::accumulate(forward.begin(), forward.end(), 0.0) / numCats_;
  return lnL + std::log(mean) + LnScale(scalers);
}

}  // namespace

std::unique_ptr<DivisionEngine> MakeAdgammaEngine(const std::vector<int>& divisions) {
  return std::make_unique<AdgammaEngine>(divisions);
}

}  // namespace kestrel
