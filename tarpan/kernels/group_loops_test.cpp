/*
 * Runs one chain of loops with the plain, the AVX2 and the wide-register code and compares all
 * that they write. RunLoops lets scale make the matrices, hands them to the other loops and
 * gathers the results in one vector, so a single comparison covers the chain. A fixed seed gives
 * each run equal inputs, and the AVX2 and wide loops run only on processors that have them.
 */
#include "tarpan/kernels/group_loops.hpp"

#include <random>
#include <vector>

#include <gtest/gtest.h>

namespace tarpan {
namespace {

// What the loops make of some sites. They begin with the same numbers.
std::vector<double> RunLoops(const GroupLoops& loops, bool firstProducts, bool secondProducts) {
  // Seven is no multiple of two or four, so loops that take sites in such groups have a rest to
  // handle.
  constexpr int kSites = 7;
  std::mt19937 random(1);
  const auto draw = [&](int count) {
    std::vector<double> values(count);
    for (double& value : values) value = std::uniform_real_distribution<double>(-1, 1)(random);
    return values;
  };
  const std::vector<double> columns = draw(400), factors = draw(20);
  const std::vector<double> first = draw(kSites * kGroupSite), second = draw(kSites * kGroupSite);
  std::vector<double> matrices(kGroupRates * kGroupMatrix), out(6 * first.size());
  for (int rate = 0; rate < kGroupRates; ++rate) {
    // Columns and factors stay the same, so all rates get equal matrices.
    loops.scale(columns.data(), 20, factors.data(), &matrices[rate * kGroupMatrix]);
  }
  std::vector<SiteJob> jobs;
  double* next = out.data();
  // The position in out moves on with each call and is not reset. The five calls fill five of its
  // six parts, and graft writes from the start of the sixth.
  const auto listJobs = [&] {
    jobs.clear();
    for (int site = 0; site < kSites; ++site, next += kGroupSite) {
      jobs.push_back({&first[site * kGroupSite], &second[site * kGroupSite], next});
    }
  };
  const GroupBranch left = {matrices.data(), firstProducts};
  const GroupBranch right = {matrices.data(), secondProducts};
  listJobs();
  loops.multiply(matrices.data(), jobs, firstProducts);
  listJobs();
  std::vector<std::uint8_t> isSmall(kSites);
  loops.update(left, right, matrices.data(), jobs, 10.0, isSmall.data());
  listJobs();
  loops.update(left, right, nullptr, jobs, 10.0, isSmall.data());
  listJobs();
  loops.finish(matrices.data(), jobs);
  listJobs();
  loops.weigh(left, factors.data(), jobs);
  loops.graft(left, right, first.data(), jobs, next);
  out.insert(out.end(), isSmall.begin(), isSmall.end());
  return out;
}

TEST(GroupLoopsTest, GiveTheSameDigitsOnEveryProcessor) {
  for (const bool firstProducts : {false, true}) {
    for (const bool secondProducts : {false, true}) {
      const std::vector<double> plain = RunLoops(plainLoops, firstProducts, secondProducts);
      if (common::simd::HasAvx2()) {
        // There is no tolerance: a sum added in another order may round otherwise and fail.
        EXPECT_EQ(RunLoops(avx2Loops, firstProducts, secondProducts), plain);
      }
      if (common::simd::HasWideRegisters()) {
        EXPECT_EQ(RunLoops(wideLoops, firstProducts, secondProducts), plain);
      }
    }
  }
}

}  // namespace
}  // namespace tarpan
