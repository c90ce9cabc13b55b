/*
 * Splits and resamples an alignment whose odd columns are DNA and whose even ones are protein,
 * then reads the results back. For resampling, makeweights has to come before generateBS, which
 * draws from the patterns it makes.
 */
#include "tarpan/alignment/derived_alignments.hpp"

#include <gmock/gmock.h>

#include "tarpan/alignment/site_patterns.hpp"
#include "tarpan/alignment/testing/alignment_test.hpp"

namespace tarpan {
namespace {

using testing::HasSubstr;

// Read as DNA, u is T and n is undetermined, so columns 1, 3 and 5 of a come out as AT-.
constexpr const char* kTwoTypes = "4 6\na aRuRnR\nb C-CACC\nc GWGWGW\nd TVTVTV\n";

TEST_F(AlignmentTest, SplitsByPartition) {
  GivePartitions("DNA, a = 1-6\\2\nWAG, b = 2-6\\2");
  ReadAlignment(kTwoTypes);
  EXPECT_THAT(OutputOf([&] { splitMultiGene(tr_); }),
              HasSubstr("Wrote all 2 individual gene/partition alignments\nExiting normally\n"));
  EXPECT_EQ(Read("a.phy.GENE.0"), "4 3\na AT-\nb CCC\nc GGG\nd TTT\n");
  EXPECT_EQ(Read("a.phy.GENE.1"), "4 3\na RRR\nb -AC\nc WWW\nd VVV\n");
}

class BootstrapAlignmentTest : public AlignmentTest {
 protected:
  std::string Resample() {
    runFiles.workdir = Folder().string() + "/";
    return OutputOf([&] {
      makeweights(adef_, tr_);
      generateBS(tr_, adef_);
    });
  }
};

TEST_F(BootstrapAlignmentTest, FitTheSamePartitions) {
  adef_.boot = 7;
  adef_.numberOfRuns = 3;
  GivePartitions("DNA, a = 1-6\\2\nWAG, b = 2-6\\2");
  ReadAlignment(kTwoTypes);
  // The folder <workdir>/<folder of the alignment> doesn't exist.
  EXPECT_THAT(Resample(), HasSubstr("Printing replicate 2 to " + Path("a.phy.BS2") + "\n"));
  ASSERT_TRUE(Exists("a.phy.BS2"));
  EXPECT_NE(Read("a.phy.BS0"), Read("a.phy.BS1"));
  for (const char* name : {"a.phy.BS0", "a.phy.BS1", "a.phy.BS2"}) {
    const std::string text = Read(name);
    // The partitions given above still apply, so this shows that the new alignment fits them.
    ReadAlignment(text);
    ASSERT_EQ(status_, 0) << text;
    EXPECT_EQ(tr_.rdta.sites, 6);
    // Taxon d has T in each DNA column and V in each protein column, so no draw can change it.
    EXPECT_EQ(Characters(4), "TVTVTV");
    for (int column = 1; column <= 6; ++column) {  // all columns come from the same partition
      // The characters of taxa a and b in the three columns of a partition, as pairs: AC, TC and
      // -C for the odd ones. A wrong pair is found at an odd offset or not at all, and npos is odd
      // too.
      const std::string original = column % 2 == 0 ? "R-RARC" : "ACTC-C";
      const std::string drawn = {Characters(1)[column - 1], Characters(2)[column - 1]};
      EXPECT_EQ(original.find(drawn) % 2, 0U) << text;
    }
  }
}

TEST_F(BootstrapAlignmentTest, NeedASeed) {
  ReadAlignment("4 1\na A\nb C\nc G\nd T\n");
  EXPECT_THAT(Resample(), HasSubstr("need a random seed"));
  EXPECT_EQ(status_, -1);
}

TEST_F(BootstrapAlignmentTest, NeedRoomForWeightedColumns) {
  adef_.boot = 7;
  GiveWeights("1 3");
  ReadAlignment("4 2\na AA\nb CC\nc GG\nd TT\n");
  EXPECT_THAT(Resample(), HasSubstr("must add up to its number of columns"));
  EXPECT_EQ(status_, -1);
}

}  // namespace
}  // namespace tarpan
