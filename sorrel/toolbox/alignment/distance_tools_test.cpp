/*
 * Checks the distance tools on three short sequences whose pattern weights add up to 15 sites, and
 * on small matrices filled by hand. Printed matrices are compared character by character.
 */
#include "sorrel/toolbox/alignment/distance_tools.hpp"

#include <gtest/gtest.h>

#include "sorrel/alignment/site_patterns.hpp"

namespace sorrel {
namespace {

class DistanceToolsTest : public testing::Test {
 protected:
  void SetUp() override {
    data->seqs[0].state = "AACR";
    data->seqs[1].state = "ACCA";
    data->seqs[2].state = "XXXA";
    data->wght = {6, 2, 2, 5};
  }
  std::unique_ptr<Compressed_Align> data = Make_Cseq(4, 15, {"ant", "bee", "c"});
};

TEST_F(DistanceToolsTest, CountTheSitesThatDiffer) {
  const auto matrix = Hamming_Dist(*data, Subst_Model());
  // Between "ant" and "bee" the R is ambiguous, so 6 + 2 + 2 = 10 sites count and 2 of them
  // differ: 0.2. "ant" and "c" share no known site, which gives 1.
  EXPECT_EQ(matrix->dist, (std::vector<std::vector<double>>{{0, 0.2, 1}, {0.2, 0, 0}, {1, 0, 0}}));
}

TEST_F(DistanceToolsTest, PrepareAMatrixForBionj) {
  Dist_Matrix matrix = *Make_Mat(5);
  // These values are all wrong for three taxa, so the test fails if Init_Mat leaves one as it was.
  matrix.on_off.assign(5, 0);
  matrix.r = 2;
  matrix.curr_int = 8;
  matrix.method = false;
  Init_Mat(matrix, *data);
  EXPECT_EQ(matrix.names, (std::vector<std::string>{"ant", "bee", "c"}));
  EXPECT_EQ(matrix.on_off, (std::vector<std::uint8_t>{1, 1, 1}));
  EXPECT_EQ(matrix.n + matrix.r + matrix.curr_int, 9);
  EXPECT_TRUE(matrix.method);
}

TEST_F(DistanceToolsTest, PrintAMatrix) {
  const auto matrix = Make_Mat(2);
  matrix->names = {"ant", "a very long name"};
  // The nines lie in a third column, which a copy of size 2 must not touch.
  Copy_Dist(matrix->dist, {{0, 0.25, 9}, {-1, 0, 9}}, 2);
  testing::internal::CaptureStdout();
  Print_Dist(*matrix);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "ant  0.000000  0.250000 \n"
            "a very long name -1.000000  0.000000 \n");
  testing::internal::CaptureStdout();
  Print_Mat(*matrix);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "2\n"
            "ant          0.00000000  0.25000000  \n"
            "a very long n   -     0.00000000  \n");
}

}  // namespace
}  // namespace sorrel
