/*
 * Checks the kernels of each data type, rate model and storage against likelihoods computed by
 * plain sums over states. A test first calls MakeSites, then builds a tree with Tip and Join,
 * which keep the kernels' vectors and the plain probabilities side by side in a TestNode. The
 * Expect methods then run a kernel at a branch and compare its result with the one from the
 * probabilities. Sites, models and random numbers are shared by the whole fixture, so a new width
 * needs new nodes.
 */
#include <cmath>
#include <limits>
#include <map>
#include <string>

#include <gtest/gtest.h>

#include "tarpan/kernels/kernel_names.hpp"
#include "tarpan/kernels/testing/random_model.hpp"

namespace tarpan {
namespace {

constexpr int kCatModel = 0, kGammaModel = 1, kGammaInvariantModel = 2;

// The last of the codes is the undetermined one, which Tip uses for gaps. With more than one
// protein model, each site draws its own.
struct KernelCase {
  std::string name;
  int dataType, states, codes, rateModel;
  SiteStorage storage = SiteStorage::kAll;
  int proteinModels = 1;
};

// A node for the kernels, and beside it what a textbook has: the probability of everything behind
// the node for each site, rate and state.
struct TestNode {
  // Only Tip fills the codes, and only Join fills the vector, scaling, gap column and firstEqual.
  // A tip therefore has no scaling counts to add.
  std::vector<std::uint8_t> codes;
  common::AlignedVector<double> vector, gapColumn;
  std::vector<int> scaling, firstEqual;
  std::vector<std::uint32_t> gapBits;
  bool isFinished = true;
  // These are never scaled up, so a test must keep them within the range of a double.
  std::vector<std::vector<std::vector<double>>> probabilities;

  // The result points into this node, which must outlive the kernel call.
  Side AsSide() const {
    return {codes.data(),     vector.data(),     scaling.data(), gapBits.data(),
            gapColumn.data(), firstEqual.data(), isFinished};
  }
};

class KernelTest : public testing::TestWithParam<KernelCase> {
 protected:
  void SetUp() override {
    for (int i = 0; i < GetParam().proteinModels; ++i) {
      models_.emplace_back(GetParam().states, GetParam().codes, random_);
    }
    // This waits until models_ is complete, because a growing vector moves its elements and
    // pointers into them would go stale.
    for (const RandomModel& model : models_) arrays_.push_back(model.Arrays(rates_, kInvariant));
  }

  // Call this before Tip or Join, which take the width and each site's model from here. The sites
  // point into the member vectors, so another call replaces the data of the earlier sites.
  void MakeSites(int width) {
    const auto draw = [&](std::vector<int>& values, int limit) {
      values.resize(width);
      for (int& value : values) value = static_cast<int>(random_() % limit);
      return values.data();
    };
    sites_.width = width;
    // Weights run from 0 to 3, so some sites may count for nothing.
    sites_.weights = draw(weights_, 4);
    sites_.rateCategory = draw(categories_, 4);
    sites_.invariantCodes = draw(invariantCodes_, GetParam().states + 2);
    // The codes now run from -1 to the number of states. For DNA, draws of 0 to 5 become -1 to 4:
    // -1 fits every state, 0 to 3 name one, and 4 means that the site cannot be invariant.
    for (int& code : invariantCodes_) --code;
    sites_.storage = GetParam().storage;
    // With a single model all of these are 0. The textbook side can thus always index by them,
    // while the kernels see them only if there are several models.
    const int* const ownModels = draw(ownModels_, static_cast<int>(models_.size()));
    if (models_.size() > 1) {
      sites_.proteinModel = ownModels;
      sites_.proteinModels = arrays_;
    }
  }

  int Blocks() const { return GetParam().rateModel == kCatModel ? 1 : 4; }
  int Width() const { return sites_.width; }

  // Matrices are kept by model and by rate times length, as many sites share them. A CAT site of
  // category 2 at length 0.4 uses 1.1 x 0.4 = 0.44 and ignores the block. The reference stays
  // valid when more are added, since a std::map does not move its elements.
  const common::Matrix& Transitions(int site, int block, double length) {
    const double rate = rates_[GetParam().rateModel == kCatModel ? categories_[site] : block];
    common::Matrix& matrix = transitions_[{ownModels_[site], rate * length}];
    if (matrix.empty()) {
      matrix = common::TextbookExponential(models_[ownModels_[site]].rateMatrix, rate * length);
    }
    return matrix;
  }

  TestNode Tip(const std::vector<bool>& gaps) {
    TestNode tip;
    tip.codes.reserve(Width() + 1);  // even without sites a tip has codes
    tip.gapBits.resize(Width() / 32 + 1);
    for (int i = 0; i < Width(); ++i) {
      const int undetermined = GetParam().codes - 1;
      const int code = gaps[i] ? undetermined : static_cast<int>(random_() % undetermined);
      // Site 37 sets bit 5 of word 1. The extra word makes room for a last group of fewer than 32
      // sites.
      if (gaps[i]) tip.gapBits[i / 32] |= 1U << i % 32;
      tip.codes.push_back(static_cast<std::uint8_t>(code));
      const std::vector<bool>& allowed = models_[ownModels_[i]].allowedStates[code];
      // A tip starts with 1 for each state that its code allows and 0 for the others, alike in all
      // rate blocks.
      tip.probabilities.emplace_back(Blocks(), std::vector<double>(allowed.begin(), allowed.end()));
    }
    return tip;
  }

  // `shrink` is a power of two for all values, as many more taxa below the node would bring it.
  TestNode Join(const TestNode& first, double firstLength, const TestNode& second,
                double secondLength, int shrink = 0) {
    TestNode node;
    const std::size_t length = SiteLength(GetParam().states, Blocks());
    node.gapBits.resize(Width() / 32 + 1);
    // Packed vectors have no room for the sites counted here: with 37 sites and 12 gaps, 25 are
    // stored. The count must therefore be known before the vector gets its size.
    const int gaps = JoinGapBits(first.gapBits, second.gapBits, Width(), node.gapBits);
    node.vector.resize(length *
                       (GetParam().storage == SiteStorage::kPacked ? Width() - gaps : Width()));
    node.gapColumn.resize(length);
    node.scaling.resize(Width());
    node.firstEqual.resize(Width());
    // Kernels take minus the length as the branch value. With fast scaling they get no place for
    // counts per site, so node.scaling stays zero and only the returned weight tells of scaling.
    UpdateTask task = {first.AsSide(),         second.AsSide(),
                       -firstLength,           -secondLength,
                       node.vector.data(),     fastScaling_ ? nullptr : node.scaling.data(),
                       node.gapBits.data(),    node.gapColumn.data(),
                       node.firstEqual.data(), finish_};
    node.isFinished = finish_;
    scaledWeight_ += kernels_.update(arrays_[0], sites_, task, workspace_);
    // Shrinking comes after the update, so this node's own scaling does not see it. The next
    // kernel that reads the node meets the tiny values.
    for (double& value : node.vector) value = std::ldexp(value, shrink);
    for (double& value : node.gapColumn) value = std::ldexp(value, shrink);

    node.probabilities = Behind(first, firstLength);
    const auto others = Behind(second, secondLength);
    for (int i = 0; i < Width(); ++i) {
      for (int block = 0; block < Blocks(); ++block) {
        for (int state = 0; state < GetParam().states; ++state) {
          // Both subtrees must explain the site, so their probabilities multiply. The shrink is
          // applied once to the product, as it was to the vector.
          node.probabilities[i][block][state] *= std::ldexp(others[i][block][state], shrink);
        }
      }
    }
    return node;
  }

  // The probabilities at the other end of the branch.
  std::vector<std::vector<std::vector<double>>> Behind(const TestNode& node, double length) {
    // The copy only gives the result its shape. Sums read from the node, because values is
    // overwritten state by state. If a row of the matrix is 0.9 and 0.1 and a tip allows just the
    // second state, the sum is 0.1.
    auto values = node.probabilities;
    for (int i = 0; i < Width(); ++i) {
      for (int block = 0; block < Blocks(); ++block) {
        const common::Matrix& matrix = Transitions(i, block, length);
        for (int from = 0; from < GetParam().states; ++from) {
          double sum = 0.0;
          for (int to = 0; to < GetParam().states; ++to) {
            sum += matrix[from][to] * node.probabilities[i][block][to];
          }
          values[i][block][from] = sum;
        }
      }
    }
    return values;
  }

  // The whole branch is laid on the second node's side. Rate blocks count equally, and weights are
  // left out so that single sites can be compared.
  std::vector<double> ExpectedLogs(const TestNode& first, const TestNode& second, double length) {
    const auto behind = Behind(second, length);
    std::vector<double> logs;
    for (int i = 0; i < Width(); ++i) {
      const std::vector<double>& frequencies = models_[ownModels_[i]].frequencies;
      double sum = 0.0;
      for (int block = 0; block < Blocks(); ++block) {
        for (int state = 0; state < GetParam().states; ++state) {
          sum += frequencies[state] * first.probabilities[i][block][state] *
                 behind[i][block][state] / Blocks();
        }
      }
      if (GetParam().rateModel == kGammaInvariantModel) {
        sum *= 1.0 - kInvariant;
        // The invariant share is 0.2, so the sum keeps 0.8 of its value. Code -1 adds 0.2, code 2
        // adds 0.2 times the frequency of state 2, and a code equal to the number of states adds
        // nothing.
        const int code = invariantCodes_[i];
        if (code < GetParam().states) sum += kInvariant * (code < 0 ? 1.0 : frequencies[code]);
      }
      logs.push_back(std::log(sum));
    }
    return logs;
  }

  // Each site must be possible: a weight of 0 times a logarithm of minus infinity would make the
  // sum NaN.
  double ExpectedSum(const TestNode& first, const TestNode& second, double length) {
    const std::vector<double> logs = ExpectedLogs(first, second, length);
    double sum = 0.0;
    for (int i = 0; i < Width(); ++i) sum += weights_[i] * logs[i];
    return sum;
  }

  // Evaluates once without and once with room for site logarithms, since both calls must return
  // the same sum. The tolerance grows with the sum: at -500 it is about 5e-9.
  void ExpectTextbookValues(const TestNode& first, const TestNode& second, double length) {
    std::vector<double> logs(Width());
    EvaluateTask task = {first.AsSide(), second.AsSide(), -length, nullptr};
    const double expectedSum = ExpectedSum(first, second, length);
    EXPECT_NEAR(kernels_.evaluate(arrays_[0], sites_, task, workspace_), expectedSum,
                1e-11 * (1 + std::abs(expectedSum)));
    task.siteLogs = logs.data();
    EXPECT_NEAR(kernels_.evaluate(arrays_[0], sites_, task, workspace_), expectedSum,
                1e-11 * (1 + std::abs(expectedSum)));
    const std::vector<double> expected = ExpectedLogs(first, second, length);
    for (int i = 0; i < Width(); ++i) EXPECT_NEAR(logs[i], expected[i], 1e-10) << "site " << i;
  }

  void ExpectTextbookSlope(const TestNode& first, const TestNode& second, double length) {
    // The table has a place for every site, even if the vectors are packed.
    common::AlignedVector<double> table(Width() * SiteLength(GetParam().states, Blocks()));
    kernels_.sumTable(arrays_[0], sites_, {first.AsSide(), second.AsSide(), table.data()},
                      workspace_);
    const BranchDerivatives derivatives =
        kernels_.derivatives(arrays_[0], sites_, table.data(), -length, workspace_);
    constexpr double kStep = 1e-3;
    // Central differences stand in for the derivatives: a length of 0.4 is evaluated at 0.399, 0.4
    // and 0.401.
    const double below = ExpectedSum(first, second, length - kStep);
    const double here = ExpectedSum(first, second, length);
    const double above = ExpectedSum(first, second, length + kStep);
    // The derivatives are those by the logarithm of the branch value, which is minus the length.
    const double firstExpected = (below - above) / (2 * kStep);
    // The minus sign of the branch value cancels out in the second derivative.
    const double secondExpected = (below - 2 * here + above) / (kStep * kStep);
    EXPECT_NEAR(derivatives.first, firstExpected, 1e-4 * (1 + std::abs(firstExpected)));
    // The tolerance is wider here, as dividing by the squared step multiplies rounding errors by a
    // million.
    EXPECT_NEAR(derivatives.second, secondExpected, 1e-3 * (1 + std::abs(secondExpected)));
  }

  // Puts the subtree into the middle of a branch of length 0.3 between the other two nodes. The
  // subtree's table must be made first, because scoreGraft reads it.
  void ExpectTextbookGraft(const TestNode& first, const TestNode& second, const TestNode& subtree) {
    constexpr double kHalf = 0.15, kLength = 0.3;
    common::AlignedVector<double> table(Width() * SiteLength(GetParam().states, Blocks()));
    kernels_.weighSubtree(arrays_[0], sites_, subtree.AsSide(), -kLength, table.data(), workspace_);
    double sum = kernels_.scoreGraft(
        arrays_[0], sites_, {first.AsSide(), second.AsSide(), -kHalf, table.data()}, workspace_);
    // The score lacks the scaling that the three nodes already carry, so it is added here. A site
    // of weight 3 that was scaled once adds three times the logarithm of the limit.
    for (const TestNode* node : {&first, &second, &subtree}) {
      for (std::size_t i = 0; i < node->scaling.size(); ++i) {
        sum += weights_[i] * node->scaling[i] * std::log(SCALE_LIMIT);
      }
    }
    // The joined node is needed for its plain probabilities only.
    const double expected = ExpectedSum(Join(first, kHalf, second, kHalf), subtree, kLength);
    EXPECT_NEAR(sum, expected, 1e-11 * (1 + std::abs(expected)));
  }

  static constexpr double kInvariant = 0.2;
  const KernelSet& kernels_ = PickKernels(GetParam().dataType, GetParam().rateModel);
  // Each test has its own fixture and so starts from the same seed. Drawing more or fewer numbers
  // changes all data that follow.
  std::mt19937 random_{1};
  // The rates have a mean of 1. There must be four, as categories are drawn from 0 to 3.
  std::vector<double> rates_ = {0.2, 0.6, 1.1, 2.1};
  std::vector<RandomModel> models_;
  std::vector<ModelArrays> arrays_;
  std::vector<int> weights_, categories_, invariantCodes_, ownModels_;
  Sites sites_;
  Workspace workspace_;
  std::map<std::pair<int, double>, common::Matrix> transitions_;
  // Join reads both flags, so a test sets them before the joins that they are meant for.
  bool fastScaling_ = false, finish_ = true;
  int scaledWeight_ = 0;
};

class KernelsTest : public KernelTest {
 protected:
  // A share of 0 gives no gaps, yet still draws a number for each site.
  std::vector<bool> Gaps(double share) {
    std::vector<bool> gaps(Width());
    for (int i = 0; i < Width(); ++i) gaps[i] = random_() % 100 < 100 * share;
    return gaps;
  }

  // ((a b) c), ((d e) f): the two ends of a branch between inner nodes, and one more tip.
  void CheckTree(int shrink) {
    // Both tips of a pair use the same gaps, so that their joined node has gap sites too. With
    // different gaps only about a quarter of the sites would be left as such.
    const std::vector<bool> firstGaps = Gaps(0.5), secondGaps = Gaps(0.5);
    const TestNode tip = Tip(Gaps(0.0));
    const TestNode ab = Join(Tip(firstGaps), 0.1, Tip(firstGaps), 0.4, shrink);
    const TestNode abc = Join(Tip(Gaps(0.5)), 0.3, ab, 0.2);
    const TestNode de = Join(Tip(secondGaps), 0.5, Tip(secondGaps), 0.2, shrink);
    const TestNode all = Join(abc, 0.1, de, 0.3);
    ExpectTextbookValues(tip, all, 0.4);
    ExpectTextbookValues(abc, de, 0.4);
    ExpectTextbookSlope(tip, all, 0.4);
    ExpectTextbookSlope(abc, de, 0.4);
    // Here both ends are tips, which the other calls do not cover.
    ExpectTextbookSlope(tip, Tip(firstGaps), 0.4);
  }
};

TEST_P(KernelsTest, ComputeWhatATextbookDoes) {
  // Small widths leave groups of four unfilled, and 129 = 4 x 32 + 1 needs a fifth word of gap
  // bits for one site.
  for (const int width : {0, 1, 2, 3, 129}) {
    SCOPED_TRACE(width);
    MakeSites(width);
    CheckTree(0);
  }
}

TEST_P(KernelsTest, ScaleTinyValuesUp) {
  MakeSites(37);
  // Two subtrees are shrunk, which brings the products near 2^-500. That still lies above 2^-1022,
  // where doubles begin to lose digits, so the plain probabilities stay exact enough.
  CheckTree(-250);
}

TEST_P(KernelsTest, CanCountTheWeightOfScaledSites) {
  if (GetParam().rateModel == kGammaInvariantModel) return;  // needs the counts of each site
  MakeSites(37);
  fastScaling_ = true;
  const std::vector<bool> gaps = Gaps(0.5);
  const TestNode ab = Join(Tip(gaps), 0.1, Tip(gaps), 0.4, -300);
  const TestNode abc = Join(Tip(Gaps(0.5)), 0.3, ab, 0.2);
  // ab is used twice, but the weight from its own join is counted once. The sum is right as long
  // as that join, made from tips before the shrink, scales nothing.
  const TestNode all = Join(abc, 0.1, ab, 0.3);
  const TestNode tip = Tip(Gaps(0.0));
  const double expected = ExpectedSum(tip, all, 0.2);
  const double sum = kernels_.evaluate(arrays_[0], sites_,
                                       {tip.AsSide(), all.AsSide(), -0.2, nullptr}, workspace_);
  // Without any scaled site the next check would say nothing about the count.
  EXPECT_GT(scaledWeight_, 0);
  EXPECT_NEAR(sum + scaledWeight_ * std::log(SCALE_LIMIT), expected, 1e-11 * std::abs(expected));
}

TEST_P(KernelsTest, ScoreASubtreeInABranchLikeTheTreeThatHasIt) {
  // Kernel sets without a graft kernel have a null pointer here, and such cases pass without a
  // check.
  if (kernels_.scoreGraft == nullptr || models_.size() > 1) return;
  for (const auto& [width, shrink] :
       {std::pair{0, 0}, {1, 0}, {2, 0}, {3, 0}, {129, 0}, {37, -250}}) {
    SCOPED_TRACE(width);
    MakeSites(width);
    const std::vector<bool> gaps = Gaps(0.5);
    const TestNode tip = Tip(gaps);
    const TestNode ab = Join(Tip(gaps), 0.1, Tip(gaps), 0.4, shrink);
    const TestNode abc = Join(Tip(Gaps(0.5)), 0.3, ab, 0.2);
    const TestNode de = Join(Tip(Gaps(0.5)), 0.5, Tip(gaps), 0.2, shrink);
    // The four calls vary which of the three places holds a tip. In this one all are inner nodes,
    // and with the shrink their product comes near 2^-750, which a double still holds.
    ExpectTextbookGraft(abc, de, ab);
    ExpectTextbookGraft(de, ab, tip);
    ExpectTextbookGraft(tip, abc, de);
    ExpectTextbookGraft(abc, tip, Tip(Gaps(0.0)));
  }
}

TEST_P(KernelsTest, CanLeaveVectorsUnfinishedUntilABranchNeedsThem) {
  if (kernels_.finish == nullptr || GetParam().storage != SiteStorage::kAll || models_.size() > 1) {
    return;
  }
  MakeSites(37);
  const std::vector<bool> gaps = Gaps(0.5);
  const TestNode tip = Tip(gaps);
  // Join hands this flag to the update and notes it in the node, so that later kernels know the
  // state of the vector they read.
  finish_ = false;
  TestNode ab = Join(Tip(gaps), 0.1, Tip(gaps), 0.4);
  TestNode cd = Join(Tip(Gaps(0.1)), 0.1, Tip(gaps), 0.4);
  finish_ = true;
  // The unfinished nodes are children of a join here, and neighbours of a graft below. Neither use
  // needs them finished first.
  ExpectTextbookValues(tip, Join(ab, 0.3, cd, 0.2), 0.4);
  ExpectTextbookGraft(ab, cd, Join(Tip(gaps), 0.1, ab, 0.2));
  ExpectTextbookGraft(tip, cd, ab);
  for (TestNode* node : {&ab, &cd}) {
    // Works in place on the vector, with the firstEqual that the update wrote. The flag must
    // change with it, because AsSide passes it on to evaluate.
    kernels_.finish(arrays_[0], sites_, node->firstEqual.data(), node->vector.data(), workspace_);
    node->isFinished = true;
  }
  ExpectTextbookValues(ab, cd, 0.4);
}

// Trials come across sites that a model rules out.
TEST_P(KernelsTest, GiveImpossibleSitesAnInfiniteValue) {
  // The invariant share could keep a site above zero even if the vector is all zeros.
  if (GetParam().rateModel == kGammaInvariantModel) return;
  MakeSites(5);
  const std::vector<bool> noGaps(Width());
  const TestNode tip = Tip(noGaps);
  // Shrinking by 2^-2000 goes far below the smallest double, 2^-1074, and leaves zeros.
  const TestNode none = Join(Tip(noGaps), 0.1, Tip(noGaps), 0.1, -2000);
  std::vector<double> logs(Width());
  // Only the site logarithms are compared. The returned sum may be NaN, since weights can be 0.
  kernels_.evaluate(arrays_[0], sites_, {tip.AsSide(), none.AsSide(), -0.1, logs.data()},
                    workspace_);
  EXPECT_EQ(logs, std::vector<double>(Width(), -std::numeric_limits<double>::infinity()));
}

// The numbers are data type, states, codes and rate model, and the types follow the order in
// PickKernels. gtest builds test names from the first field, so it must be unique and free of
// spaces.
INSTANTIATE_TEST_SUITE_P(
    Types, KernelsTest,
    testing::Values(
        KernelCase{"BinaryCat", 0, 2, 4, 0}, KernelCase{"BinaryGamma", 0, 2, 4, 1},
        KernelCase{"BinaryInvariant", 0, 2, 4, 2}, KernelCase{"DnaCat", 1, 4, 16, 0},
        KernelCase{"DnaGamma", 1, 4, 16, 1}, KernelCase{"DnaInvariant", 1, 4, 16, 2},
        KernelCase{"DnaSlots", 1, 4, 16, 1, SiteStorage::kSlots},
        KernelCase{"DnaPacked", 1, 4, 16, 1, SiteStorage::kPacked},
        KernelCase{"ProteinCat", 2, 20, 23, 0}, KernelCase{"ProteinGamma", 2, 20, 23, 1},
        KernelCase{"ProteinInvariant", 2, 20, 23, 2},
        KernelCase{"ProteinSlots", 2, 20, 23, 1, SiteStorage::kSlots},
        KernelCase{"ProteinPacked", 2, 20, 23, 1, SiteStorage::kPacked},
        KernelCase{"ProteinModels", 2, 20, 23, 1, SiteStorage::kAll, 3},
        KernelCase{"SixteenPairsCat", 3, 16, 256, 0},
        KernelCase{"SixteenPairsGamma", 3, 16, 256, 1},
        KernelCase{"SixteenPairsInvariant", 3, 16, 256, 2}, KernelCase{"SixPairsCat", 4, 6, 64, 0},
        KernelCase{"SixPairsGamma", 4, 6, 64, 1}, KernelCase{"SixPairsInvariant", 4, 6, 64, 2},
        KernelCase{"SevenPairsCat", 5, 7, 128, 0}, KernelCase{"SevenPairsGamma", 5, 7, 128, 1},
        KernelCase{"SevenPairsInvariant", 5, 7, 128, 2}, KernelCase{"TwoStatesCat", 6, 2, 33, 0},
        KernelCase{"TwoStatesGamma", 6, 2, 33, 1}, KernelCase{"NineStatesCat", 6, 9, 33, 0},
        KernelCase{"NineStatesGamma", 6, 9, 33, 1}, KernelCase{"NineStatesInvariant", 6, 9, 33, 2}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan
