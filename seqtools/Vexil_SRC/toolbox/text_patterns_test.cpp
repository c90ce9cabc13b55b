/*
 * Checks the text functions, the base measures and GoodOligos on short texts, with standard error
 * captured where a message is part of the result.
 */
#include "seqtools/Vexil_SRC/toolbox/text_patterns.hpp"

#include <cmath>

#include <gtest/gtest.h>

#include "seqtools/Vexil_SRC/toolbox/good_oligos.hpp"
#include "seqtools/Vexil_SRC/toolbox/sequence_measures.hpp"

namespace vexil {
namespace {

TEST(TextPatternsTest, CountsOverlappingOccurrences) {
  EXPECT_EQ(FindPattern("aaaaa", "aa"), 4);
  EXPECT_EQ(FindPattern("aaaaa", "aaaaaa"), 0);
  EXPECT_EQ(FindPattern("", ""), 0);
  EXPECT_EQ(FindPattern2("aaaaa", "aa", 1), 1);
  EXPECT_EQ(FindPatternNC("AcGaCg", "aC"), 2);
}

TEST(TextPatternsTest, FindsAPatternOfDnaOrRna) {
  std::string pattern = "UAc";
  EXPECT_EQ(Find2("ggTAC", pattern), 2);
  EXPECT_EQ(pattern, "tac");
  EXPECT_EQ(Find2("gg", pattern), -1);
  pattern.clear();
  EXPECT_EQ(Find2("gg", pattern), -1);
  EXPECT_EQ(KnownSeq("acgUTn"), 5);
  EXPECT_EQ(KnownSeq("acg"), -1);
}

TEST(TextPatternsTest, CopiesPartOfAText) {
  std::string part;
  EXPECT_EQ(SubStr("abcde", 3, 9, part), 1);
  EXPECT_EQ(part, "de");
  testing::internal::CaptureStderr();
  // 5 is one past the last character; the "de" from the first call must be gone afterwards.
  EXPECT_EQ(SubStr("abcde", 5, 1, part), 0);
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "SubStr(): starting point is beyond the boundary.\n");
  EXPECT_EQ(part, "");
}

TEST(TextPatternsTest, ComplementsDnaAndRna) {
  std::string text = "ACGTUacgtu-n";
  EXPECT_EQ(Complementary(text, 'D'), 1);
  EXPECT_EQ(text, "TGCAAtgcaa-n");
  // Works on the result of the first call, so the original T and U, both A by now, come back as U.
  // '-' and 'n' pass through both calls.
  EXPECT_EQ(Complementary(text, 'r'), 1);
  EXPECT_EQ(text, "ACGUUacguu-n");
  testing::internal::CaptureStderr();
  EXPECT_EQ(Complementary(text, 'x'), 0);
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "Complementary():  type unknown.  Type is D/d/R/r\n");
}

TEST(SequenceMeasuresTest, MeasureBases) {
  EXPECT_EQ(GCcontent("GcA"), 66);
  EXPECT_EQ(GCcontent(""), 0);
  EXPECT_EQ(MST("G-C"), 136.0F);
  // The pairs are gc and cg, whose values differ: (136 + 73) / 2 = 104.5.
  EXPECT_EQ(MST("gcg"), 104.5F);
  EXPECT_EQ(MST("guxac"), 98.0F);
  EXPECT_TRUE(std::isnan(MST("a")));
}

TEST(GoodOligosTest, RejectsWhatWouldNotBind) {
  using Oligos = std::vector<std::string>;
  testing::internal::CaptureStderr();
  // Four stretches of four letters contain the N, but one message is expected, for the first of
  // them.
  EXPECT_EQ(GoodOligos("AAAANCCCC", 2, 4, 4, 0, 99), (Oligos{"aaaa", "cccc"}));
  // Eight equal letters hold several stretches of each length, yet each text is expected once.
  EXPECT_EQ(GoodOligos("AAAAAAAA", 4, 3, 5, 0, 1), (Oligos{"aaa", "aaaa", "aaaaa"}));
  // "ggcc" pairs with itself, but only two of them at a distance form a hairpin.
  EXPECT_EQ(GoodOligos("AGGCCA", 4, 6, 6, 0, 0), (Oligos{"aggcca"}));
  // Here ggcc stands at places 1 and 8, far enough apart for one to fold back onto the other.
  EXPECT_EQ(GoodOligos("AGGCCAAAGGCC", 4, 12, 12, 0, 0), Oligos());
  // The two stretches of 15 bases named in the message are reverse complements of each other.
  EXPECT_EQ(GoodOligos("AAAAAAACCGGTTTTTTT", 9, 18, 18, 0, 0), Oligos());
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "aaan has ambiguous base(s)\n"
            "aggccaaaggcc has 2nd struct ggcc\n"
            "aaaaaaaccggttttttt may hybridize with itself: aaaaaaaccggtttt vs. aaaaccggttttttt.\n");
  // The third argument exceeds the fourth, and the list is empty.
  EXPECT_EQ(GoodOligos("ACGT", 2, 4, 3, 0, 0), Oligos());
}

}  // namespace
}  // namespace vexil
