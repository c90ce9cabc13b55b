/*
 * Compares a few numbers of each fixed protein table with expected values written out here.
 * GetProteinTable is called with the code of each case, and its unscaled numbers are checked as
 * they are, before initProtMat would bring them to a largest rate of 10. The picked entries also
 * pin down the order of the triangle, since pairs from its start, its middle and its end must be
 * at their places.
 */
#include "tarpan/models/protein_tables.hpp"

#include <algorithm>
#include <numeric>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "tarpan/records/partition_records.hpp"

namespace tarpan {
namespace {

using testing::DoubleNear;
using testing::Pointwise;

// One model with its expected numbers. They are on the table's own scale, which differs widely:
// the largest rate is 1153 for DAYHOFF but about 14.87 for VT.
struct ProteinTableCase {
  std::string name;
  int code;
  std::vector<double> telling;      // A-R, A-N, N-D, the largest, Y-V
  std::vector<double> frequencies;  // A, R, N, D
};
class ProteinTableTest : public testing::TestWithParam<ProteinTableCase> {};

TEST_P(ProteinTableTest, HoldsThePublishedModel) {
  // The binding goes by position, so it relies on the table having exactly these two members in
  // this order.
  const auto& [exchangeabilities, frequencies] = GetProteinTable(GetParam().code);
  // Pair (i, j) with i < j is at j * (j - 1) / 2 + i. With A, R, N, D as 0 to 3, A-R is at 0, A-N
  // at 1 and N-D at 3 + 2 = 5, while Y-V, as 18 and 19, is at 171 + 18 = 189. The largest is
  // searched for, so its place isn't checked.
  const std::vector<double> telling = {
      exchangeabilities[0], exchangeabilities[1], exchangeabilities[5],
      *std::ranges::max_element(exchangeabilities), exchangeabilities[189]};
  // The tolerance is absolute, the same for a rate of 4797 as for one of 0.005.
  EXPECT_THAT(telling, Pointwise(DoubleNear(6e-9), GetParam().telling));
  EXPECT_THAT(std::vector(frequencies.begin(), frequencies.begin() + 4),
              Pointwise(DoubleNear(1e-11), GetParam().frequencies));
  // The sum takes in the sixteen frequencies that the cases don't list.
  EXPECT_NEAR(std::accumulate(frequencies.begin(), frequencies.end(), 0.0), 1.0, 1e-9);
}
// The function at the end names each test after its model. GoogleTest wants these names to be
// unique and made of letters and digits, so a new case must keep to that.
INSTANTIATE_TEST_SUITE_P(
    Models, ProteinTableTest,
    testing::Values(
        ProteinTableCase{"DAYHOFF", DAYHOFF, {27, 98, 905, 1153, 28}, {0.087, 0.041, 0.04, 0.047}},
        ProteinTableCase{"DCMUT",
                         DCMUT,
                         {26.7828, 98.4474, 893.1515, 1138.8659, 27.9379},
                         {0.087, 0.041, 0.04, 0.047}},
        ProteinTableCase{"JTT", JTT, {58, 54, 528, 961, 16}, {0.077, 0.052, 0.042, 0.051}},
        ProteinTableCase{
            "MTREV", MTREV, {23.18, 26.95, 794.38, 1222.94, 1.9}, {0.072, 0.019, 0.039, 0.019}},
        ProteinTableCase{
            "WAG", WAG, {55.1571, 50.9848, 542.942, 782.13, 31.473}, {0.087, 0.044, 0.039, 0.057}},
        ProteinTableCase{"RTREV", RTREV, {34, 51, 384, 1048, 59}, {0.0646, 0.0453, 0.0376, 0.0422}},
        ProteinTableCase{"CPREV", CPREV, {105, 227, 4435, 4797, 119}, {0.076, 0.062, 0.041, 0.037}},
        ProteinTableCase{"VT",
                         VT,
                         {1.241269107, 1.218423795, 7.858421915, 14.87293346, 1},
                         {0.07707646201, 0.05008193708, 0.0462377396, 0.05379298608}},
        ProteinTableCase{"BLOSUM62",
                         BLOSUM62,
                         {0.7357903897, 0.4853910555, 3.180100048, 8.311839405, 1},
                         {0.074, 0.052, 0.045, 0.054}},
        ProteinTableCase{"MTMAM", MTMAM, {32, 2, 864, 2220, 0}, {0.0692, 0.0184, 0.04, 0.0186}},
        ProteinTableCase{"LG",
                         LG,
                         {0.425093, 0.276818, 5.076149, 10.649107, 0.249313},
                         {0.07906, 0.05594, 0.04198, 0.05305}},
        ProteinTableCase{
            "MTART", MTART, {0.2, 0.2, 500, 1855, 2}, {0.054116, 0.018227, 0.039903, 0.02016}},
        ProteinTableCase{"MTZOA", MTZOA, {3.3, 1.7, 617, 1710.6, 15.6}, {0.069, 0.021, 0.03, 0.02}},
        ProteinTableCase{"PMB",
                         PMB,
                         {0.674995699, 0.589645178, 3.573373315, 8.002789424, 0.716795463},
                         {0.076, 0.054, 0.038, 0.045}},
        ProteinTableCase{"HIVB",
                         HIVB,
                         {0.307507, 0.005, 17.6612, 20.45, 0.0410593},
                         {0.06, 0.066, 0.044, 0.042}},
        ProteinTableCase{"HIVW",
                         HIVW,
                         {0.0744808, 0.617509, 29.4087, 47.4889, 1.35482},
                         {0.038, 0.057, 0.089, 0.034}},
        ProteinTableCase{"JTTDCMUT",
                         JTTDCMUT,
                         {0.531678, 0.557967, 5.54953, 9.533943, 0.165473},
                         {0.077, 0.051, 0.043, 0.051}},
        ProteinTableCase{"FLU",
                         FLU,
                         {0.138658765, 0.053366579, 7.737392871, 15.30009662, 0.167581647},
                         {0.0471, 0.0509, 0.0742, 0.0479}}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan
