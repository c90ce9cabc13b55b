/*
 * Prints one small alignment in three ways and compares the captured text exactly. The long name
 * shows where each format cuts or pads.
 */
#include "sorrel/toolbox/alignment/alignment_printers.hpp"

#include <memory>
#include <string>

#include <gtest/gtest.h>

#include "sorrel/alignment/site_patterns.hpp"

namespace sorrel {
namespace {

std::string Blanks(int count) { return std::string(count, ' '); }

TEST(AlignmentPrintersTest, PrintNamesInAField) {
  const std::unique_ptr<Compressed_Align> data =
      Make_Cseq(3, 3, {"ant", "a name that is too long for it"});
  data->seqs[0].state = "ACG";
  data->seqs[1].state = "TTX";
  data->wght = {2, 0, 1};

  testing::internal::CaptureStdout();
  Print_Seq(data->seqs);
  // The field has 20 places, so "ant" gets 17 blanks and the long name loses its end. The weights
  // play no part here.
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "2\t3\nant" + Blanks(17) + "ACG\na name that is too lTTX\n");

  testing::internal::CaptureStdout();
  Print_CSeq(stdout, *data);
  EXPECT_EQ(
      testing::internal::GetCapturedStdout(),
      "2\t3\nant" + Blanks(47) + "AAG\na name that is too long for it" + Blanks(20) + "TTX\n\n");

  testing::internal::CaptureStdout();
  testing::internal::CaptureStderr();
  // Site 1 with step 1 picks the second character of each taxon, although that pattern's weight is
  // 0.
  Print_Site(*data, 1, 2, "; ", 1);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "ant   C; a name that is too long for it   T; ");
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "; ");
}

}  // namespace
}  // namespace sorrel
