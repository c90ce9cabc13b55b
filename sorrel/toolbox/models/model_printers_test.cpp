/*
 * Compares the text of the printers with what a reader of the output should see, character by
 * character for short output and by its joints for the long amino-acid listing.
 */
#include "sorrel/toolbox/models/model_printers.hpp"

#include <algorithm>
#include <vector>

#include <gtest/gtest.h>

namespace sorrel {
namespace {

class ModelPrintersTest : public testing::Test {
 protected:
  // The capture begins before the body of a test, so each test must fetch the output itself to end
  // it.
  void SetUp() override { testing::internal::CaptureStdout(); }
};

TEST_F(ModelPrintersTest, WriteAMatrix) {
  Print_Square_Matrix_Generic(2, std::vector<double>{1, 2, 0.3, -0.0004});
  // The last number rounds to zero but keeps its sign.
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "\n1.000 2.000 \n0.300 -0.000 \n\n");
}

TEST_F(ModelPrintersTest, WriteSourceText) {
  std::vector<double> matrix(400);
  matrix[2 * 20 + 1] = 3.5;
  Print_Qmat_AA(matrix, std::vector<double>(20, 0.05));
  const std::string output = testing::internal::GetCapturedStdout();
  // The first line ends after the fourth entry, which is already in row 3.
  EXPECT_EQ(output.find("daa[ 1*20+ 0] =   0.000000;  daa[ 2*20+ 0] =   0.000000;  "
                        "daa[ 2*20+ 1] =   3.500000;  daa[ 3*20+ 0] =   0.000000;  \n"),
            0U);
  EXPECT_NE(output.find("\ndaa[19*20+17] =   0.000000;  daa[19*20+18] =   0.000000;  \n\nfor (i=0"),
            std::string::npos);
  EXPECT_NE(output.find("\n\npi[0] = 0.050000; pi[1]"), std::string::npos);
  // The 190 entries fill 47 lines of four; the rest are the two breaks after the entries, two
  // after the loop text, and one each after the frequencies and the names.
  EXPECT_EQ(std::ranges::count(output, '\n'), 47 + 2 + 2 + 2);
}

TEST_F(ModelPrintersTest, WriteFrequencies) {
  Subst_Model model;
  model.freqs = {0.1, 0.2, 0.3, 0.4};
  Phylo_Tree tree;
  tree.model = &model;
  Print_Freq(tree);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "A : 0.100000\nC : 0.200000\nG : 0.300000\nT : 0.400000\n");
}

}  // namespace
}  // namespace sorrel
