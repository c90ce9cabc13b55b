/*
 * Runs the whole program on six short sequences and judges the bootstrap by the files it writes.
 * The fixture lays out an alignment, a partition file and a constraint in the test's folder, and
 * Tarpan() adds the options that the runs share. The tests compare runs with different numbers of
 * threads, count supports on the best tree, and check that bootstrap trees obey a constraint.
 */
#include <algorithm>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"

namespace {

using common::Outcome;
using testing::HasSubstr;

class BootstrapTest : public common::ProgramTest {
 protected:
  void SetUp() override {
    Write("a.phy",
          "6 40\n"
          "ape  ACGTTGCAACGTCCGATAGGCATTACGANCGTTAACGTCA\n"
          "bat  ACGTTGCAATGTCCGATAGACATTACGARCGTTAACGTTA\n"
          "cat  ACATTGCGACGTCTGATCGGCATCACGACCG--AACATCA\n"
          "dog  ACATCGCGACGTTTGACCGGCGTCACGACCGTCAGCATCA\n"
          "emu  GCATCGTGACCTTTGACCGACGTCTCGATCGTCGGTATCG\n"
          "fox  GCATCGTGACCTTTGGCCGACATCTCGATCGTCGGTACCG\n");
    Write("genes", "DNA, one = 1-20\nDNA, two = 21-40\n");
    // The data speak against it.
    Write("constraint", "((ape:1,emu:1):1,(bat:1,dog:1):1,(cat:1,fox:1):1);\n");
  }
  Outcome Tarpan(std::vector<std::string> command, const std::string& name) const {
    // The fixed -p seed makes runs comparable, and the name keeps their output files apart.
    command.insert(command.end(), {"-s", "a.phy", "-p", "1", "-n", name});
    return Run(command);
  }
  int CountTrees(const std::string& file) const {
    // A Newick tree ends with one semicolon, so semicolons count trees.
    return static_cast<int>(std::ranges::count(Read(file), ';'));
  }
};

struct BootstrapCase {
  std::string name;
  std::vector<std::string> options;
  int trees;
  std::string output;
};
class BootstrapKindTest : public BootstrapTest,
                          public testing::WithParamInterface<BootstrapCase> {};

// So a tree doesn't depend on which thread made it and when.
TEST_P(BootstrapKindTest, WritesTheSameTreesOnAnyNumberOfThreads) {
  std::vector<std::string> command = {"tarpanHPC-SSE3"};
  command.insert(command.end(), GetParam().options.begin(), GetParam().options.end());
  const Outcome run = Tarpan(command, "one");
  ASSERT_EQ(run.status, 0) << run.output;
  EXPECT_THAT(run.output, HasSubstr(GetParam().output));
  EXPECT_EQ(CountTrees("Tarpan_bootstrap.one"), GetParam().trees);
  // Just the program, the threads and the run name change. The files must then match byte for
  // byte, in the order of their trees too.
  command[0] = "tarpanHPC-PTHREADS-SSE3";
  command.insert(command.end(), {"-T", "3"});
  ASSERT_EQ(Tarpan(command, "three").status, 0);
  EXPECT_EQ(Read("Tarpan_bootstrap.three"), Read("Tarpan_bootstrap.one"));
}

// The kinds are standard bootstrap with lengths, rapid bootstrap with lengths per partition, and a
// rapid one that picks its own number of replicates and goes on to a search.
INSTANTIATE_TEST_SUITE_P(
    Kinds, BootstrapKindTest,
    testing::Values(BootstrapCase{"Standard",
                                  {"-m", "GTRCAT", "-b", "1", "-#", "7", "-k"},
                                  7,
                                  "All 7 bootstrapped trees written to: "},
                    BootstrapCase{"Rapid",
                                  {"-m", "GTRCAT", "-x", "1", "-#", "23", "-q", "genes", "-M"},
                                  23,
                                  "All 23 bootstrapped trees written to: "},
                    BootstrapCase{
                        "UntilTheSupportsAreStable",
                        {"-m", "GTRGAMMA", "-x", "1", "-#", "autoFC", "-f", "a"},
                        50,
                        "Stopped Rapid BS search after 50 replicates with FC Bootstopping"}),
    [](const auto& test) { return test.param.name; });

// How often this text occurs in the file.
int Count(const std::string& content, const std::string& text) {
  int count = 0;
  // Goes on one character after each hit, so overlapping hits count as well: "aa" occurs twice in
  // "aaa".
  for (std::size_t at = content.find(text); at != std::string::npos;
       at = content.find(text, at + 1)) {
    ++count;
  }
  return count;
}

TEST_F(BootstrapTest, DrawsSupportsOnTheBestTree) {
  const Outcome run = Tarpan({"tarpanHPC-SSE3", "-m", "GTRCAT", "-f", "a", "-x", "1", "-#", "20",
                              "-k", "-q", "genes", "-M"},
                             "r");
  ASSERT_EQ(run.status, 0) << run.output;
  // An unrooted binary tree of 6 taxa has 6 - 3 = 3 inner branches. Each must carry support 100,
  // followed by a length below 1.
  EXPECT_EQ(Count(Read("Tarpan_bipartitions.r"), ")100:0."), 3);
  // A length behind "fox" in all 20 trees shows that -k wrote branch lengths.
  EXPECT_EQ(Count(Read("Tarpan_bootstrap.r"), "fox:0."), 20);
  // With -M each partition has its own lengths, so the first one gets a file with all 20 trees.
  EXPECT_EQ(CountTrees("Tarpan_bootstrap.r.PARTITION.1"), 20);
}

TEST_F(BootstrapTest, KeepsToTheConstraint) {
  for (const std::string kind : {"-x", "-b"}) {
    ASSERT_EQ(
        Tarpan({"tarpanHPC-SSE3", "-m", "GTRGAMMA", kind, "1", "-#", "11", "-r", "constraint"},
               kind)
            .status,
        0);
    // A second run draws the bootstrap trees as supports onto the constraint itself. Run() is
    // called directly, as this needs neither the alignment nor a seed.
    Run({"tarpanHPC-SSE3", "-m", "GTRGAMMA", "-f", "b", "-t", "constraint", "-z",
         "Tarpan_bootstrap." + kind, "-n", "supports" + kind});
    // The length 1 comes from the constraint file. Support 100 on all three branches means that
    // none of the 11 trees broke a pair, though the data favour others.
    EXPECT_EQ(Count(Read("Tarpan_bipartitions.supports" + kind), ")100:1."), 3) << kind;
  }
}

}  // namespace
