#include <string>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"

namespace {

using common::Outcome;
using testing::AllOf;
using testing::ContainsRegex;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

class PlacementRunTest : public common::ProgramTest {
 protected:
  void SetUp() override {
    Write("a.phy",
          "7 40\n"
          "ape  ACGTTGCAACGTCCGATAGGCATTACGANCGTTAACGTCA\n"
          "bat  ACGTTGCAATGTCCGATAGACATTACGARCGTTAACGTTA\n"
          "cat  ACATTGCGACGTCTGATCGGCATCACGACCG--AACATCA\n"
          "dog  ACATCGCGACGTTTGACCGGCGTCACGACCGTCAGCATCA\n"
          "emu  GCATCGTGACCTTTGACCGACGTCTCGATCGTCGGTATCG\n"
          "\"e\\2  GCATCGTGACCTTTGACCGACGTCTCGATCGTCGGTATCG\n"
          "bat2 ----TGCAATGTCCGATAGACAT-----------------\n");
    Write("a.tree", "((ape:1,bat:1):1,(cat:1,dog:1):1,emu:1);\n");
  }
  Outcome Place(const std::string& program, const std::string& mode, const std::string& run) const {
    std::vector<std::string> command = {program,  "-f", mode,       "-s", "a.phy", "-t",
                                        "a.tree", "-m", "GTRGAMMA", "-n", run};
    if (program != "tarpanHPC-SSE3") command.insert(command.end(), {"-T", "3"});
    return Run(command);
  }
};

TEST_F(PlacementRunTest, PutsSequencesBesideTheirLikes) {
  const Outcome run = Place("tarpanHPC-SSE3", "v", "one");
  ASSERT_EQ(run.status, 0) << run.output;
  EXPECT_THAT(run.output, HasSubstr("Tarpan will place 2 Query Sequences into the 7 branches"));
  const std::string tree = Read("Tarpan_labelledTree.one");
  EXPECT_THAT(tree, ContainsRegex("\\(QUERY___\"e.2:[0-9.]*,emu:"));
  EXPECT_THAT(tree, ContainsRegex("\\(QUERY___bat2:[0-9.]*,bat:"));
  EXPECT_THAT(Read("Tarpan_portableTree.one.jplace"), HasSubstr("], \"n\":[\"\\\"e\\\\2\"]},\n"));

  Place("tarpanHPC-PTHREADS-SSE3", "v", "three");
  EXPECT_EQ(Read("Tarpan_entropy.three"), Read("Tarpan_entropy.one"));
}

// The query is so different that it fits nowhere.
TEST_F(PlacementRunTest, ScoresBranchesWithoutLengthLikeOthers) {
  Write("a.phy",
        "6 24\n"
        "ape TGGCCGTCCCCTGAATTGCTGATC\n"
        "bat TGGCCTTCCCCTGAATTGCTGATC\n"
        "cat TGGCCTTCCCCTGAATTCCTGAGC\n"
        "dog TGGCCGTCCCCTGAATTGCTGAGC\n"
        "emu TGGCCGTCCCCTGAATTGCTGATC\n"
        "fox TGGCCGCCCTCTGAATTGCTAGTC\n");
  Write("a.tree", "((emu,(bat,cat)),ape,dog);\n");
  const Outcome run = Place("tarpanHPC-SSE3", "v", "one");
  ASSERT_EQ(run.status, 0) << run.output;
  const std::string placements = Read("Tarpan_portableTree.one.jplace");
  for (const std::string branch : {"0", "1", "2", "3", "4", "5", "6"}) {
    EXPECT_THAT(placements, HasSubstr("[" + branch + ", -76.4"));
  }
}

TEST_F(PlacementRunTest, PutsSequencesWhereTheyCostNoChange) {
  const Outcome run = Place("tarpanHPC-SSE3", "y", "one");
  ASSERT_EQ(run.status, 0) << run.output;
  const std::string label = "parsimony score of reference tree: ";
  const std::size_t start = run.output.find(label) + label.size();
  const std::string score = run.output.substr(start, run.output.find('\n', start) - start);
  EXPECT_THAT(Read("Tarpan_equallyParsimoniousPlacements.one"),
              AllOf(StartsWith("\"e\\2 I3 " + score + "\nbat2 I"), EndsWith(" " + score + "\n")));
  EXPECT_THAT(Read("Tarpan_labelledTree.one"),
              ContainsRegex("\\(QUERY___\"e.2,emu:[0-9.]*\\[I3\\]\\)"));
}

}  // namespace
