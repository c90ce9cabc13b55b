/*
 * Checks the file reader with small rate files written to a test folder, and the rate matrix with
 * four states whose entries can be worked out by hand. Exchangeabilities that count up from 1 show
 * by their value where in the file they came from.
 */
#include "sorrel/toolbox/models/rate_matrices.hpp"

#include <vector>

#include <gtest/gtest.h>

#include "common/testing/program_test.hpp"
#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

class GetDaaTest : public common::ProgramTest {
 protected:
  void Load(const std::string& frequencies) {
    std::string text;
    // Lines break after every seventh number, away from the ends of the triangle's rows, to show
    // that the layout does not matter.
    for (int i = 1; i <= 190; ++i) text += std::to_string(i) + (i % 7 == 0 ? "\n" : " ");
    Write("rates.txt", text + frequencies);
    std::string name = (Folder() / "rates.txt").string();
    GetDaa(exchangeabilities, pi, name);
  }
  static std::string Twenty(const std::string& number) {
    std::string text;
    for (int i = 0; i < 20; ++i) text += number + "\n";
    return text;
  }
  std::vector<double> exchangeabilities = std::vector<double>(400);
  std::vector<double> pi = std::vector<double>(20);
};

TEST_F(GetDaaTest, ReadsTheLowerTriangle) {
  Load(Twenty("0.05") + "a comment");
  EXPECT_EQ(exchangeabilities[1 * 20 + 0], 1);
  // Rows 1 and 2 take numbers 1 to 3, so row 3 begins with 4 and its column 1 holds 5.
  EXPECT_EQ(exchangeabilities[3 * 20 + 1], 5);
  EXPECT_EQ(exchangeabilities[1 * 20 + 3], 5);
  EXPECT_EQ(exchangeabilities[19 * 20 + 18], 190);
  EXPECT_EQ(pi[19], 0.05);
}

TEST_F(GetDaaTest, RefusesOtherFiles) {
  testing::internal::CaptureStdout();
  // The text runs out at the third frequency.
  EXPECT_THROW(Load("0.5 0.5"), RunEnd);
  EXPECT_THROW(Load(Twenty("x")), RunEnd);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
  testing::internal::CaptureStdout();
  // Twenty times 0.049975 is 0.9995, off by 5e-4 where 1e-4 is allowed.
  EXPECT_THROW(Load(Twenty("0.049975")), RunEnd);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "\nSum of freq. = 0.999500 != 1 in aaRateFile\n");
}

TEST(UpdateQmatGenericTest, ReadsTheUpperTriangle) {
  std::vector<double> rates{2, 4, 6, 8, 10, 2};
  const std::vector<double> pi{0.1, 0.2, 0.3, 0.4};
  // The old content of 7 must not show in the result.
  std::vector<double> qmat(16, 7.0);
  Update_Qmat_Generic(rates, pi, 4, qmat);
  // The last rate is 2, so the rates are halved, and the caller's vector shows it.
  EXPECT_EQ(rates, (std::vector<double>{1, 2, 3, 4, 5, 1}));
  // The pairs run (0,1), (0,2), (0,3), (1,2) and on, which gives (0,3) the rate 3 and (1,2) the
  // rate 4.
  EXPECT_DOUBLE_EQ(qmat[0 * 4 + 3], 3 * 0.4);
  EXPECT_DOUBLE_EQ(qmat[3 * 4 + 0], 3 * 0.1);
  EXPECT_DOUBLE_EQ(qmat[1 * 4 + 2], 4 * 0.3);
  for (int i = 0; i < 4; ++i) {
    EXPECT_NEAR(qmat[i * 4] + qmat[i * 4 + 1] + qmat[i * 4 + 2] + qmat[i * 4 + 3], 0.0, 1e-15);
  }
  rates[5] = 0.0;
  EXPECT_THROW(Update_Qmat_Generic(rates, pi, 4, qmat), RunEnd);
}

}  // namespace
}  // namespace sorrel
