/*
 * Feeds short texts to Read_Qmat through a temporary file and checks where the numbers end up and
 * which inputs end the run.
 */
#include "sorrel/models/protein_rate_file.hpp"

#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "sorrel/base/console.hpp"
#include "sorrel/base/files.hpp"

namespace sorrel {
namespace {

class ProteinRateFileTest : public testing::Test {
 protected:
  void ReadText(const std::string& text) {
    const FileStream file(std::tmpfile());
    std::fputs(text.c_str(), file.get());
    // Without this, reading would start behind the text just written.
    std::rewind(file.get());
    Read_Qmat(matrix, freqs, file.get());
  }
  static std::string Repeat(const std::string& word, int count) {
    std::string text;
    for (int i = 0; i < count; ++i) text += word;
    return text;
  }
  std::vector<double> matrix = std::vector<double>(400);
  std::vector<double> freqs = std::vector<double>(20);
};

TEST_F(ProteinRateFileTest, TakesTheTriangleRowByRowAndScalesPercentages) {
  // 1 + 2 + 187 rates make 190. The 20 fives add up to 100, so each becomes 0.05, and the words
  // after them are never read.
  ReadText("7\n2e1 3.5" + Repeat("\t1 \n", 187) + Repeat("5 ", 20) + "and a remark");
  EXPECT_EQ(matrix[20], 7.0);
  EXPECT_EQ(matrix[2], 20.0);
  EXPECT_EQ(matrix[1 * 20 + 2], 3.5);
  EXPECT_EQ(matrix[0], 0.0);
  EXPECT_DOUBLE_EQ(freqs[19], 0.05);
}

TEST_F(ProteinRateFileTest, RefusesWhatIsNoModel) {
  // One number short, then a negative one, a word, and rates that are all 0.
  EXPECT_THROW(ReadText(Repeat("1 ", 209)), RunEnd);
  EXPECT_THROW(ReadText("-1 " + Repeat("1 ", 209)), RunEnd);
  EXPECT_THROW(ReadText("x " + Repeat("1 ", 209)), RunEnd);
  EXPECT_THROW(ReadText(Repeat("0 ", 190) + Repeat("1 ", 20)), RunEnd);
}

}  // namespace
}  // namespace sorrel
