#include <cstdlib>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"

namespace {

using common::Outcome;
using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;

class TarpanTest : public common::ProgramTest {
 protected:
  void SetUp() override {
    Write("a.phy",
          "5 40\n"
          "ape  ACGTTGCAACGTCCGATAGGCATTACGANCGTTAACGTCA\n"
          "bat  ACGTTGCAATGTCCGATAGACATTACGARCGTTAACGTTA\n"
          "cat  ACATTGCGACGTCTGATCGGCATCACGACCG--AACATCA\n"
          "dog  ACATCGCGACGTTTGACCGGCGTCACGACCGTCAGCATCA\n"
          "emu  GCATCGTGACCTTTGACCGACGTCTCGATCGTCGGTATCG\n");
    Write("a.tree", "((ape,bat),(cat,dog),emu);\n");
  }
  Outcome Tarpan(std::vector<std::string> command) const {
    command.insert(command.end(), {"-s", "a.phy"});
    return Run(command);
  }
};

double NumberAfter(const std::string& label, const std::string& text) {
  const std::size_t place = text.find(label);
  return place == std::string::npos ? 0.0 : std::strtod(&text[place + label.size()], nullptr);
}
double FinalLikelihood(const std::string& text) {
  return NumberAfter("Final GAMMA  likelihood: ", text);
}
double ScoreOfBestTree(const std::string& text) {
  return NumberAfter("Final GAMMA-based Score of best tree ", text);
}

TEST_F(TarpanTest, FitsTheModelToATree) {
  const Outcome run =
      Tarpan({"tarpanHPC-SSE3", "-f", "e", "-t", "a.tree", "-m", "GTRGAMMA", "-n", "r"});
  ASSERT_EQ(run.status, 0) << run.output;
  EXPECT_THAT(run.output, AllOf(HasSubstr("Alignment has"), HasSubstr("freq pi(T): ")));
  EXPECT_LT(FinalLikelihood(run.output), -100.0);
  EXPECT_EQ(FinalLikelihood(Read("Tarpan_info.r")), FinalLikelihood(run.output));
  EXPECT_THAT(Read("Tarpan_result.r"), AllOf(HasSubstr("dog:0."), EndsWith("):0.0;\n")));
  EXPECT_TRUE(Exists("Tarpan_log.r"));
  EXPECT_TRUE(Exists("Tarpan_binaryModelParameters.r"));

  const Outcome threaded = Tarpan({"tarpanHPC-PTHREADS-SSE3", "-T", "3", "-f", "e", "-t", "a.tree",
                                   "-m", "GTRGAMMA", "-n", "threads"});
  EXPECT_NEAR(FinalLikelihood(threaded.output), FinalLikelihood(run.output), 1e-5);
}

// These data leave most of the tree open. So the last digits decide, and they must be the same.
TEST_F(TarpanTest, FindsTheSameTreeOnAnyNumberOfThreads) {
  Write("open.phy",
        "17 5\n"
        "a TATCC\nb TACCC\nc TACCC\nd TACCC\ne TACCC\nf GATCC\ng TACCC\nh GACCC\ni GATCC\n"
        "j TACCC\nk TACCC\nl TATCC\nm TACCC\nn TACCC\no TACCC\np TACCC\nq TACCC\n");
  const auto search = [&](std::vector<std::string> command, const std::string& name) {
    command.insert(command.end(),
                   {"-s", "open.phy", "-m", "GTRGAMMAI", "-p", "3", "-n", name.c_str()});
    EXPECT_EQ(Run(command).status, 0);
    return Read("Tarpan_result." + name);
  };
  const std::string tree = search({"tarpanHPC-SSE3"}, "one");
  EXPECT_NE(tree, "");
  for (const char* threads : {"2", "3", "8"}) {
    EXPECT_EQ(search({"tarpanHPC-PTHREADS-SSE3", "-T", threads}, threads), tree);
  }
}

struct OrderCase {
  std::string name, tree, size, first, last;
};
class OrderTest : public TarpanTest, public testing::WithParamInterface<OrderCase> {};

// The data speak against the tree, so its branch lengths have several peaks.
TEST_P(OrderTest, OfTaxaChangesNoFit) {
  const OrderCase& data = GetParam();
  Write("one.phy", data.size + "\n" + data.first + data.last);
  Write("two.phy", data.size + "\n" + data.last + data.first);
  Write("wrong.tree", data.tree + "\n");
  const auto fit = [&](const std::string& name) {
    const Outcome run = Run({"tarpanHPC-SSE3", "-f", "e", "-m", "GTRGAMMA", "-t", "wrong.tree",
                             "-s", name + ".phy", "-n", name});
    return FinalLikelihood(run.output);
  };
  const double likelihood = fit("one");
  EXPECT_LT(likelihood, -50.0);
  EXPECT_NEAR(fit("two"), likelihood, 0.1);
}
INSTANTIATE_TEST_SUITE_P(Data, OrderTest,
                         testing::Values(OrderCase{"SimilarSequences",
                                                   "(b,(e,((g,f),h)),((d,a),c));", "8 19",
                                                   "a CTTCGCGGTTATATGATAT\n"
                                                   "b CTTTGCGGTTATATGATAT\n"
                                                   "c CTCCGCGTTTACGTGATAT\n"
                                                   "d CTTCGCAGTCATGTGATAT\n"
                                                   "e CTGTGCAGTCATGTGATAT\n"
                                                   "f CTTTGCGTTTAGATGATAT\n",
                                                   "g CTTCGCAGTCATGTGATAT\n"
                                                   "h CTGCGCAGTTATGTGATAT\n"},
                                         OrderCase{"RandomSequences", "(e,(b,c),(d,a));", "5 9",
                                                   "a GGCCTATTC\n"
                                                   "b GACGATAGA\n"
                                                   "c ACTAATTCG\n",
                                                   "d CCTGGCCCT\n"
                                                   "e TCCGATCAC\n"}),
                         [](const auto& test) { return test.param.name; });

// Sites that choose their rates lead small differences on to other peaks.
TEST_F(TarpanTest, FitsRatesOfSitesTheSameInAnyOrderOfTaxa) {
  const std::string first =
      "a ATTACATAATCCTTACGGGGGTTGTCTCGGGCCACACATACGACTTTCCCTATGGTCAGC\n"
      "b AT-ACATAATCCTTACGCGGGTTATCTCGCGCCACACACACGCCTCCCCCTATGGTCAGC\n"
      "c ------------------------------GGCACACGCATGACTTTCCCTATGTTCAGC\n";
  const std::string last =
      "e ATTACATAATCCTTACCCGGGGTGTCTCTCGG-ACACGCATGACTCTCCCTATGTTCAGC\n"
      "d ATTACATAATCCTTACGCGGGTTGTCTC-CG-CACGCGCACAACTTCCCCTAGGGTCAGC\n";
  Write("one.phy", "5 60\n" + first + last);
  Write("two.phy", "5 60\n" + last + first);
  Write("genes", "DNA, one = 1-30\nDNA, two = 31-60\n");
  Write("tree", "(c,e,(d,(b,a)));\n");
  const auto score = [&](const std::string& name) {
    const Outcome run = Run({"tarpanHPC-SSE3", "-f", "n", "-m", "GTRCAT", "-q", "genes", "-z",
                             "tree", "-s", name + ".phy", "-n", name});
    return NumberAfter("Tree 0 Likelihood ", run.output);
  };
  const double likelihood = score("one");
  EXPECT_LT(likelihood, -100.0);
  EXPECT_NEAR(score("two"), likelihood, 1e-4);
}

struct NestedCase {
  std::string name, alignment, tree;
};
class NestedTest : public TarpanTest, public testing::WithParamInterface<NestedCase> {};

// The likelihood has several peaks. The highest one has hardly any invariable sites.
TEST_P(NestedTest, InvariableSitesFitNoWorseThanNone) {
  Write("peaks.phy", GetParam().alignment);
  Write("peaks.tree", GetParam().tree + "\n");
  const auto fit = [&](const std::string& model) {
    const Outcome run = Run({"tarpanHPC-SSE3", "-f", "e", "-s", "peaks.phy", "-t", "peaks.tree",
                             "-m", model, "-n", model});
    return FinalLikelihood(run.output);
  };
  const double plain = fit("GTRGAMMA");
  EXPECT_LT(plain, -60.0);
  EXPECT_GT(fit("GTRGAMMAI"), plain - 0.1);
}
INSTANTIATE_TEST_SUITE_P(Data, NestedTest,
                         testing::Values(NestedCase{"SimilarSequences",
                                                    "10 20\n"
                                                    "a TTCTCTCCCTTTTGTAAGCA\n"
                                                    "b TTATATCCCCTCGGTAAGTA\n"
                                                    "c TTCTCACCCCCCTGTAAAAA\n"
                                                    "d TTATCTCCCTTCTGTAAGCA\n"
                                                    "e TTATATCCCCTCGGTAACTA\n"
                                                    "f TTCTCACCCCCCTGTAAAAA\n"
                                                    "g TTATACCCCTTCGGTAAGCA\n"
                                                    "h TTATCTCCCTTCTGTAAGCA\n"
                                                    "i TTATATCCCTTCGGTAAGAA\n"
                                                    "j TTATACCCCTTCGGTAAGCA\n",
                                                    "((a,((i,e),c)),((f,j),h),(g,(b,d)));"},
                                         NestedCase{"WrongTree",
                                                    "6 15\n"
                                                    "a AGCACGAGTACTCTT\n"
                                                    "b ACCCTGACTATTCTT\n"
                                                    "c AGCAGGAGTAATCTT\n"
                                                    "d ATCTAGCCTCTTGTT\n"
                                                    "e AGCACGAGTAATCTT\n"
                                                    "f AGCTAGCGTTGTATT\n",
                                                    "(e,(c,a),((d,f),b));"}),
                         [](const auto& test) { return test.param.name; });

// There is a lower peak where most branches are shorter and few sites change.
TEST_F(TarpanTest, FindsTheLongBranchesOfSaturatedData) {
  Write("saturated.phy",
        "20 25\n"
        "a ACGCCTAACTTTTGCCTACACAAAA\nb CACCTTAACTTTTCCTCCCATTCGA\nc ACGTCTAACTTTTGCCTTCACAAAA\n"
        "d CACCTTAACTTTTTCCTTCACGTGA\ne CACATGAGCTTTTGCCCGCACAAGA\nf CTGTCTAACTTTTTCCTGCATATAA\n"
        "g CTCCAAAACTTTTACCACCAGATAA\nh CACAATACCTTTTTCCATCACGTGA\ni ATTCACAACTTTTGCCACCAACTAA\n"
        "j CTGTATAACTTTTACCCTCATAAAA\nk CTGCACAACTTTTTCCCTCAGATAA\nl CAATGTAACTTTTGCCCGCATAAAA\n"
        "m CTCCATATCTTTTCTCTGCAAATAA\nn CTGCCTATCTTTTCTCTGCAAATAA\no CATAACAGCCTTTGCCCGCATTGCA\n"
        "p CTCCTCAACTTTTCCCTGCATATAA\nq ATTCACAACTTTTGCCACCAACTAA\nr CTGTGCAACTTTTTCCTTCAGATAA\n"
        "s CACTTTAACTTTTTCCTGCACGTGA\nt CAGACTAACTTTTTCCCGCACATAA\n");
  Write("saturated.tree",
        "(p,(n,m),((f,((k,r),(g,(i,q)))),((t,((j,(c,a)),(l,(o,e)))),(h,(s,(d,b))))));\n");
  const Outcome run = Run({"tarpanHPC-SSE3", "-s", "saturated.phy", "-f", "e", "-t",
                           "saturated.tree", "-m", "GTRGAMMA", "-n", "r"});
  ASSERT_EQ(run.status, 0) << run.output;
  EXPECT_NEAR(FinalLikelihood(run.output), -299.92, 0.1);
}

// Their likelihood is that of the first one by itself.
TEST_F(TarpanTest, FitsSequencesThatAreAllAlike) {
  const std::string sequence = "ACCATCACTCAACGAGGTAG\n";
  Write("alike.phy", "5 20\na " + sequence + "b " + sequence + "c " + sequence + "d " + sequence +
                         "e " + sequence);
  const Outcome run =
      Run({"tarpanHPC-SSE3", "-s", "alike.phy", "-m", "GTRGAMMAI", "-p", "1", "-n", "r"});
  ASSERT_EQ(run.status, 0) << run.output;
  EXPECT_NEAR(ScoreOfBestTree(run.output), -26.7017, 0.01);
}

// Only A and G, and C and G, replace each other, so the other rates go down to their bound.
TEST_F(TarpanTest, ReportsRatesOfChangesThatNeverHappen) {
  const std::string usual = " GGCCGCTAATAAAGCTGGGC\n";
  Write("few.phy", "6 20\na" + usual + "b AGGCGCTAAKAAAGCTGGGC\nc" + usual + "d" + usual + "e" +
                       usual + "f GGCCRCTAAWAAAGCTGGGC\n");
  Write("few.tree", "((b,(f,c)),(d,e),a);\n");
  const Outcome run = Run({"tarpanHPC-SSE3", "-f", "e", "-m", "GTRGAMMA", "-s", "few.phy", "-t",
                           "few.tree", "-n", "r"});
  ASSERT_EQ(run.status, 0) << run.output;
  const double rate = NumberAfter("rate A <-> G: ", run.output);
  EXPECT_GT(rate, 1e3);
  EXPECT_LT(rate, 1e14);
}

TEST_F(TarpanTest, EndsAFitWhoseBranchLengthsGoBackAndForth) {
  Write("few.phy", "5 4\na 0001\nb 0101\nc -?01\nd 0001\ne ?101\n");
  Write("few.tree", "(c,(b,a),(d,e));\n");
  const Outcome run = Run({"tarpanHPC-SSE3", "-f", "e", "-m", "BINGAMMA", "-e", "0.01", "-s",
                           "few.phy", "-t", "few.tree", "-n", "r"});
  EXPECT_EQ(run.status, 0) << run.output;
}

TEST_F(TarpanTest, ScoresATreeOfASetTheSameFromWhereverItIsWritten) {
  Write("a.phy",
        "9 20\n"
        "a 30200123333-11121233\n"
        "b 31200121032001131213\n"
        "c 20-3212311-311101111\n"
        "d 10202123133331121110\n"
        "e 30232101113131111112\n"
        "f 21-03100003231121212\n"
        "g 10100123333211131233\n"
        "h 00202123133331121110\n"
        "i 00-32121113331121112\n");
  Write("set.tre",
        "((e,(i,c)),(d,h),((g,a),(b,f)));\n"
        "((g,((h,(e,(i,c))),(f,b))),d,a);\n"
        "(b,f,((h,((c,i),e)),(g,(a,d))));\n");
  const Outcome run = Tarpan(
      {"tarpanHPC-SSE3", "-f", "n", "-z", "set.tre", "-m", "MULTIGAMMA", "-K", "MK", "-n", "r"});
  EXPECT_NEAR(NumberAfter("Tree 1 Likelihood ", run.output), -163.45, 0.1) << run.output;
  EXPECT_NEAR(NumberAfter("Tree 2 Likelihood ", run.output), -163.45, 0.1);
}

TEST_F(TarpanTest, SharesExpectedWeightsEquallyWhenATreeIsWrittenTwice) {
  Write("a.phy",
        "7 20\n"
        "a CCCAACCATAAATGGGACTC\n"
        "b CCGCACCACAGAATGGGTTT\n"
        "c CCACACCACAGAGGGTATTG\n"
        "d CCGCACCACAGAGTGGGTTT\n"
        "e CCCAACCACAGATGGCGTTG\n"
        "f CCCGACTATAGACGGGACTA\n"
        "g CCCAACCACAGAAGGGATTG\n");
  Write("set.tre", "((d,g),b,((e,(f,a)),c));\n((((g,d),b),c),e,(f,a));\n");
  const Outcome run = Tarpan({"tarpanHPC-SSE3", "-f", "w", "-z", "set.tre", "-b", "123", "-#", "10",
                              "-m", "GTRGAMMA", "-n", "r"});
  EXPECT_NEAR(NumberAfter("\n0\t\t ", run.output), 0.5, 0.01) << run.output;
}

TEST_F(TarpanTest, FindsTheBestTreeAndItsLikelihood) {
  const std::vector<std::string> command = {
      "tarpanHPC-SSE3", "-m", "GTRGAMMA", "-p", "1", "-#", "2", "-d"};
  const auto search = [&](const std::string& name) {
    std::vector<std::string> words = command;
    words.insert(words.end(), {"-n", name});
    return Tarpan(words);
  };
  const Outcome run = search("r");
  ASSERT_EQ(run.status, 0) << run.output;
  EXPECT_THAT(Read("Tarpan_bestTree.r"), AllOf(HasSubstr("dog:0."), EndsWith("):0.0;\n")));
  EXPECT_TRUE(Exists("Tarpan_result.r.RUN.1"));

  const Outcome fit = Tarpan(
      {"tarpanHPC-SSE3", "-f", "e", "-t", "Tarpan_bestTree.r", "-m", "GTRGAMMA", "-n", "fit"});
  EXPECT_NEAR(ScoreOfBestTree(run.output), FinalLikelihood(fit.output), 0.1);

  search("again");
  EXPECT_EQ(Read("Tarpan_bestTree.again"), Read("Tarpan_bestTree.r"));
}

struct GeneCase {
  std::string name, alignment, genes;
};
class OwnLengthsTest : public TarpanTest, public testing::WithParamInterface<GeneCase> {};

TEST_P(OwnLengthsTest, FindsTheBestTreeFromAnyStart) {
  Write("a.phy", GetParam().alignment);
  Write("genes", GetParam().genes);
  const auto search = [&](const std::string& seed) {
    return ScoreOfBestTree(
        Tarpan({"tarpanHPC-SSE3", "-m", "BINGAMMA", "-q", "genes", "-M", "-p", seed, "-n", seed})
            .output);
  };
  const double score = search("1");
  EXPECT_LT(score, 0.0);
  EXPECT_NEAR(search("2"), score, 0.1);
}
INSTANTIATE_TEST_SUITE_P(
    Genes, OwnLengthsTest,
    testing::Values(
        // The way there changes the lengths of all genes, far away from the subtree that moves.
        GeneCase{"FarFromTheMove",
                 "6 39\n"
                 "a 101100101110001100000111000100001110100\n"
                 "b 101101111110101100001110100110001110100\n"
                 "c 101101111100100101000111100100101110000\n"
                 "d 101101111100111101000110100100101110111\n"
                 "e 101101101110011100011111000101001100100\n"
                 "f 101100101100000001001110000101100111001\n",
                 "BIN, one = 1-11\nBIN, two = 12-21\nBIN, three = 22-30\nBIN, four = 31-39\n"},
        // Two moves away, by way of a tree that is worse.
        GeneCase{"BehindAWorseTree",
                 "6 36\n"
                 "a 111011100111101000010101110101101101\n"
                 "b 011111010100111100001110001111100100\n"
                 "c 011111011111011111111110001111111011\n"
                 "d 001101101010000000001000000011101010\n"
                 "e 100011100011110111010011111001101101\n"
                 "f 100101100011010011010111111001101110\n",
                 "BIN, one = 1-12\nBIN, two = 13-24\nBIN, three = 25-36\n"}),
    [](const auto& test) { return test.param.name; });

struct PeakCase {
  std::string name, model, finalModel, alignment;
  std::vector<std::string> options = {};
};
class PeakTest : public TarpanTest, public testing::WithParamInterface<PeakCase> {};

TEST_P(PeakTest, ScoresTheBestTreeAsAFitToItDoes) {
  Write("a.phy", GetParam().alignment);
  Write("genes", "DNA, one = 1-10\nDNA, two = 11-20\n");
  const auto runTarpan = [&](std::vector<std::string> command) {
    command.insert(command.end(), GetParam().options.begin(), GetParam().options.end());
    return Tarpan(command);
  };
  const Outcome run = runTarpan({"tarpanHPC-SSE3", "-m", GetParam().model, "-p", "1", "-n", "r"});
  ASSERT_EQ(run.status, 0) << run.output;
  const Outcome fit = runTarpan({"tarpanHPC-SSE3", "-f", "e", "-t", "Tarpan_bestTree.r", "-m",
                                 GetParam().finalModel, "-n", "fit"});
  EXPECT_LT(FinalLikelihood(fit.output), 0.0);
  EXPECT_NEAR(ScoreOfBestTree(run.output), FinalLikelihood(fit.output), 0.1);
}

INSTANTIATE_TEST_SUITE_P(
    Data, PeakTest,
    testing::Values(PeakCase{"PeakWithoutInvariableSites", "GTRGAMMAI", "GTRGAMMAI",
                             "5 12\n"
                             "a GCGGCACTTGTG\n"
                             "b GCGGCACACGTG\n"
                             "c GCGGCACTTGTG\n"
                             "d GCGGCACTTGTG\n"
                             "e GGGGCACTTGTG\n"},
                    PeakCase{"TreeChangedInTheLastStep", "BINCAT", "BINGAMMA",
                             "8 12\n"
                             "a 111010010000\n"
                             "b 000010110000\n"
                             "c 100010110000\n"
                             "d 100011110110\n"
                             "e 001001110010\n"
                             "f 001001010100\n"
                             "g 001001010011\n"
                             "h 100010110100\n"},
                    PeakCase{"ModelFittedToAnotherSearch",
                             "BINCAT",
                             "BINGAMMA",
                             "5 12\n"
                             "a 100001011100\n"
                             "b 100001011000\n"
                             "c 000010001100\n"
                             "d 000000001100\n"
                             "e 100110011000\n",
                             {"-#", "3"}},
                    PeakCase{"MovesThatMakeTheTreeWorse", "BINGAMMAI", "BINGAMMAI",
                             "9 8\n"
                             "a 0101-0-1\n"
                             "b -1010001\n"
                             "c 0-0--001\n"
                             "d 010--0-1\n"
                             "e 0--1000-\n"
                             "f -11-000-\n"
                             "g 01010-01\n"
                             "h 0--10--1\n"
                             "i 0101101-\n"},
                    PeakCase{"FastSitesOnLongBranches", "GTRGAMMA", "GTRGAMMA",
                             "6 18\n"
                             "a GCAGCGGTATCCAAAGAG\n"
                             "b CCAGCGGTATCCTAAGAG\n"
                             "c TCAGCGGTCTCCGAAGAG\n"
                             "d GCAGCGGTATCCTAAGAG\n"
                             "e GCAGCGGTATCCAAAGAG\n"
                             "f GCAGCGGTCTCCCAAGAG\n"},
                    PeakCase{"PeaksOfEachPartition",
                             "GTRGAMMA",
                             "GTRGAMMA",
                             "5 20\n"
                             "a CACACC-GATAGC-CAC-GC\n"
                             "b CACAC-AAA-AGC-CACTGC\n"
                             "c CACACCACATA-A-CATTGC\n"
                             "d CACACCAC-TA-CT-ATGGA\n"
                             "e C-CACCACATAGCGCACTGC\n",
                             {"-q", "genes", "-M"}}),
    [](const auto& test) { return test.param.name; });

// The model was fitted to another tree.
TEST_F(TarpanTest, FitsTheBestTreeToAGivenModel) {
  Write("a.phy",
        "5 17\n"
        "a TTGGTGCGCATCCGCGC\n"
        "b GTGTGACGCATGCGCCT\n"
        "c GTGTGACACACCCGTCT\n"
        "d TTGAAACTCAACCGCCT\n"
        "e CTGGTGCGCACCCGGGC\n");
  Write("a.tree", "(b,(c,d),(e,a));\n");
  Tarpan({"tarpanHPC-SSE3", "-f", "e", "-t", "a.tree", "-m", "GTRGAMMA", "-n", "model"});
  const auto runTarpan = [&](std::vector<std::string> command) {
    command.insert(command.end(),
                   {"-R", "Tarpan_binaryModelParameters.model", "-m", "GTRGAMMA", "-p", "1"});
    return Tarpan(command);
  };
  const Outcome run = runTarpan({"tarpanHPC-SSE3", "-n", "r"});
  ASSERT_EQ(run.status, 0) << run.output;
  const Outcome fit =
      runTarpan({"tarpanHPC-SSE3", "-f", "n", "-z", "Tarpan_bestTree.r", "-n", "fit"});
  const double score = NumberAfter("Tree 0 Likelihood ", fit.output);
  EXPECT_LT(score, 0.0);
  EXPECT_NEAR(ScoreOfBestTree(run.output), score, 0.1);
}

TEST_F(TarpanTest, KeepsTheFilesOfAnEarlierRun) {
  Write("Tarpan_info.r", "old\n");
  const Outcome run = Tarpan({"tarpanHPC-SSE3", "-y", "-p", "1", "-m", "GTRGAMMA", "-n", "r"});
  EXPECT_EQ(run.status, 255);
  EXPECT_THAT(run.output, HasSubstr("output files with the run ID <r> already exist"));
  EXPECT_EQ(Read("Tarpan_info.r"), "old\n");
}

TEST_F(TarpanTest, BuildsAStartingTreeOnAnyNumberOfThreads) {
  const Outcome run = Tarpan({"tarpanHPC-SSE3", "-y", "-p", "1", "-m", "GTRGAMMA", "-n", "one"});
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_THAT(Read("Tarpan_parsimonyTree.one"), AllOf(HasSubstr("(dog,emu)"), EndsWith(");\n")));
  Tarpan({"tarpanHPC-PTHREADS-SSE3", "-T", "3", "-y", "-p", "1", "-m", "GTRGAMMA", "-n", "three"});
  EXPECT_EQ(Read("Tarpan_parsimonyTree.three"), Read("Tarpan_parsimonyTree.one"));
}

TEST_F(TarpanTest, MissesAFileBeforeAnyWork) {
  const Outcome run =
      Tarpan({"tarpanHPC-SSE3", "-f", "e", "-t", "b.tree", "-m", "GTRGAMMA", "-n", "r"});
  EXPECT_EQ(run.status, 255);
  EXPECT_EQ(run.output,
            "The file b.tree you want to open for reading does not exist, exiting ...\n");
  EXPECT_FALSE(Exists("Tarpan_info.r"));
}

TEST_F(TarpanTest, FindsABrokenTreeBeforeAnyWork) {
  Write("trees", "((ape,bat),(cat,dog),emu);\n((ape,emu),(cat,bat),dodo);\n");
  const Outcome run =
      Tarpan({"tarpanHPC-SSE3", "-f", "n", "-z", "trees", "-m", "GTRGAMMA", "-n", "r"});
  EXPECT_EQ(run.status, 255);
  EXPECT_THAT(run.output, EndsWith("ERROR: Cannot find tree species: dodo\n"));
  EXPECT_FALSE(Exists("Tarpan_result.r"));
}

// The model file is read when the report has already begun.
TEST_F(TarpanTest, LeavesNoFileWhenItIsRefused) {
  Write("model", "none");
  const Outcome run =
      Tarpan({"tarpanHPC-SSE3", "-m", "GTRGAMMA", "-p", "1", "-R", "model", "-n", "r"});
  EXPECT_EQ(run.status, 255);
  EXPECT_THAT(run.output, HasSubstr("Alignment has"));
  EXPECT_THAT(run.output, HasSubstr("its size doesn't fit"));
  EXPECT_FALSE(Exists("Tarpan_info.r"));
  EXPECT_FALSE(Exists("Tarpan_parsimonyTree.r"));
}

TEST_F(TarpanTest, ReadsPastByteOrderMarks) {
  const std::string mark = "\xEF\xBB\xBF";
  Write("a.phy", mark + Read("a.phy"));
  Write("parts", mark + "DNA, one = 1-20\nDNA, two = 21-40\n");
  std::string weights = mark;
  for (int i = 0; i < 40; ++i) weights += "1 ";
  Write("weights", weights);
  Write("group.tree", mark + "((ape,bat,cat),dog,emu);\n");
  const Outcome run = Tarpan({"tarpanHPC-SSE3", "-q", "parts", "-a", "weights", "-g", "group.tree",
                              "-m", "GTRGAMMA", "-p", "1", "-n", "r"});
  EXPECT_EQ(run.status, 0) << run.output;
}

TEST_F(TarpanTest, ChecksAnAlignment) {
  const Outcome run = Tarpan({"tarpanHPC-SSE3", "-f", "c", "-m", "GTRCAT", "-n", "r"});
  EXPECT_EQ(run.status, 0);
  EXPECT_THAT(run.output, EndsWith("Alignment format can be read by Tarpan \n"));
}

struct AnalysisRow {
  std::string name;
  std::vector<std::string> options;
  std::string output;
  int status = 0;
};
class AnalysisTest : public TarpanTest, public testing::WithParamInterface<AnalysisRow> {};

TEST_P(AnalysisTest, EndsWithItsResult) {
  Write("trees", "((ape,bat),(cat,dog),emu);\n((ape,emu),(cat,bat),dog);\n");
  Write("rooted", "((ape,bat),((cat,dog),emu));\n");
  Write("genes", "DNA, one = 1-20\nDNA, two = 21-40\n");
  std::vector<std::string> command = {"tarpanHPC-SSE3", "-m", "GTRGAMMA", "-n", "r", "-p", "1"};
  command.insert(command.end(), GetParam().options.begin(), GetParam().options.end());
  const Outcome run = Tarpan(command);
  EXPECT_EQ(run.status, GetParam().status);
  EXPECT_THAT(run.output, HasSubstr(GetParam().output));
}

INSTANTIATE_TEST_SUITE_P(
    Modes, AnalysisTest,
    testing::Values(
        AnalysisRow{"TreeLikelihoods", {"-f", "n", "-z", "trees"}, "All evaluated trees"},
        AnalysisRow{"SiteLikelihoods", {"-f", "g", "-z", "trees"}, "Per-site Log Likelihoods"},
        AnalysisRow{"TestAgainstTheBest", {"-f", "h", "-t", "a.tree", "-z", "trees"}, " No (1%)\n"},
        AnalysisRow{"ExpectedWeights",
                    {"-f", "w", "-b", "1", "-#", "5", "-z", "trees"},
                    "Best-Scoring tree is tree 0 "},
        AnalysisRow{"Distances", {"-f", "x"}, "Distances written to file: "},
        AnalysisRow{"SearchUnderCat", {"-m", "GTRCAT", "-D"}, "Best-scoring ML tree written to: "},
        AnalysisRow{"SearchThatStaysUnderCat",
                    {"-m", "GTRCAT", "-F"},
                    "NOT conducting any final model optimizations on all 1 trees"},
        AnalysisRow{"SearchWithLengthsForEachPartition",
                    {"-q", "genes", "-M", "-f", "o"},
                    "Per-Partition branch lengths of best-scoring ML tree written to "},
        AnalysisRow{"VeryFastSearch", {"-f", "E"}, "Tarpan fast tree written to file: "},
        AnalysisRow{
            "FastSearch", {"-f", "F", "-t", "a.tree"}, "Tarpan fast tree written to file: "},
        AnalysisRow{"QuickSupports",
                    {"-f", "J", "-t", "a.tree"},
                    "Same tree with SH-like supports written to file: "},
        AnalysisRow{"MovesOfSubtrees", {"-f", "i", "-d"}, "\nDone -"},
        AnalysisRow{"MovesInTreesOfGenes",
                    {"-f", "I", "-C", "-M", "-q", "genes", "-t", "a.tree"},
                    "terrace moves encountered during SPR: 0\nDone -"},
        AnalysisRow{"AncestralStates",
                    {"-f", "A", "-t", "rooted"},
                    "Ancestral Sequences based on Marginal Ancestral Probabilities"},
        AnalysisRow{"PlacementBias",
                    {"-f", "S", "-t", "a.tree", "-W", "20"},
                    "placement bias statistics written to file "},
        AnalysisRow{"WindowBeyondTheAlignment",
                    {"-f", "S", "-t", "a.tree", "-W", "41"},
                    "window is 41 while the number of sites in the alignment is 40\n",
                    255},
        AnalysisRow{"ColumnWeights",
                    {"-f", "u", "-t", "a.tree", "-#", "2"},
                    "integer weight file written to: "}),
    [](const auto& test) { return test.param.name; });

}  // namespace
