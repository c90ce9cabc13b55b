/*
 * Compares each built-in amino-acid model with a few known values and with properties of the whole
 * table. The first six exchangeabilities and the first frequency reveal a mixed-up code, while the
 * number of zeros, the symmetry and the sum of the frequencies cover the rest more coarsely.
 */
#include "sorrel/models/protein_tables.hpp"

#include <algorithm>
#include <numeric>
#include <string>
#include <vector>

#include <gtest/gtest.h>

namespace sorrel {
namespace {

struct TableCase {
  std::string name;
  Model_Code code;
  std::vector<double> first;  // R-A, N-A, N-R, D-A, D-R, D-N
  double frequencyOfA;
  // Pairs of different amino acids with a rate of 0, each pair counted once.
  int zeros;
};
class ProteinTableTest : public testing::TestWithParam<TableCase> {};

TEST_P(ProteinTableTest, HoldsThePublishedModel) {
  // Starts out as zeros, which the diagonal keeps because Init_Qmat doesn't write it.
  std::vector<double> matrix(400);
  std::vector<double> pi(20);
  Init_Qmat(GetParam().code, matrix, pi);
  // Rows 1 to 3 of the lower triangle: 20 is row 1, column 0, and 62 is row 3, column 2. The
  // values must match exactly, as nothing is computed from them.
  EXPECT_EQ(
      (std::vector<double>{matrix[20], matrix[40], matrix[41], matrix[60], matrix[61], matrix[62]}),
      GetParam().first);
  EXPECT_EQ(pi[0], GetParam().frequencyOfA);
  // Wide enough for tables with rounded frequencies, such as the sum of 1.000002 for MtArt.
  EXPECT_NEAR(std::accumulate(pi.begin(), pi.end(), 0.0), 1.0, 2.5e-6);
  // The diagonal gives 20 zeros and each pair two, one in either half: 20 + 2 * 34 = 88 for
  // Dayhoff.
  EXPECT_EQ(std::ranges::count(matrix, 0.0), 20 + 2 * GetParam().zeros);
  for (int i = 0; i < 20; ++i) {
    for (int j = 0; j < i; ++j) EXPECT_EQ(matrix[i * 20 + j], matrix[j * 20 + i]);
  }
}
// The names become part of the test names, so they have to be unique and free of spaces and
// punctuation.
INSTANTIATE_TEST_SUITE_P(
    Models, ProteinTableTest,
    testing::Values(
        TableCase{
            "WAG", kWAG, {55.1571, 50.9848, 63.5346, 73.8998, 14.7304, 542.942}, 0.0866279, 0},
        TableCase{"Dayhoff", kDayhoff, {27, 98, 32, 120, 0, 905}, 0.087127, 34},
        TableCase{"JTT", kJTT, {58, 54, 45, 81, 16, 528}, 0.076748, 0},
        TableCase{"Blosum62",
                  kBlosum62,
                  {0.735790389698, 0.485391055466, 1.297446705134, 0.543161820899, 0.500964408555,
                   3.180100048216},
                  0.074,
                  0},
        TableCase{"MtREV", kMtREV, {23.18, 26.95, 13.24, 17.67, 1.9, 794.38}, 0.072, 0},
        TableCase{"RtREV", kRtREV, {34, 51, 35, 10, 30, 384}, 0.0646, 0},
        TableCase{"CpREV", kCpREV, {105, 227, 357, 175, 43, 4435}, 0.076, 0},
        TableCase{
            "DCMut", kDCMut, {26.7828, 98.4474, 32.7059, 119.9805, 0, 893.1515}, 0.087127, 36},
        TableCase{
            "VT", kVT, {0.233108, 0.199097, 0.210797, 0.265145, 0.105191, 0.883422}, 0.078837, 0},
        TableCase{"MtMam", kMtMam, {32, 2, 4, 11, 0, 864}, 0.0692, 74},
        TableCase{"MtArt", kMtArt, {0.2, 0.2, 0.2, 0.6, 4.3, 500.2}, 0.054116, 0},
        TableCase{"HIVw",
                  kHIVw,
                  {0.0744808, 0.617509, 0.16024, 4.43521, 0.0674539, 29.4087},
                  0.0377494,
                  0},
        TableCase{
            "HIVb", kHIVb, {0.307507, 0.005, 0.295543, 1.45504, 0.005, 17.6612}, 0.0604902, 0},
        TableCase{
            "LG", kLG, {0.425093, 0.276818, 0.751878, 0.395144, 0.123954, 5.076149}, 0.079066, 0}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace sorrel
