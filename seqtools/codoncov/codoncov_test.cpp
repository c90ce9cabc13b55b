/*
 * Runs the whole program on small tables and compares its exit status, standard output and
 * standard error. The fixture's RunOn writes a table to a file and starts the program with it. The
 * plain tests use good tables or wrong arguments, while the parameterised suite feeds in one
 * damaged table per case.
 */
#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"

namespace codoncov {
namespace {

using testing::HasSubstr;

class CodoncovTest : public common::ProgramTest {
 protected:
  common::Outcome RunOn(const std::string& table) const {
    Write("codons.01", table);
    return Run({"codoncov", "codons.01"});
  }
};

// Both codons have 1 synonymous and 2 non-synonymous sites, so ps is 1/4 and pn 1/8. The residuals
// are 1/4 and -1/4 in both cases; the gap has no part in anything. The last line has no line end.
const std::string kComparison =
    "Codon table\n"
    "This is comparison 1 x 2\n"
    "0 : GGG GGA G G 0.5 0\n"
    "1 : GGC GGC G G 0 0.5\n"
    "2 : --- GGG   G 0 0";

// The synonymous sites add up to 2, so the residuals become 1/8 and -1/8 and their squares add up
// to 1/32 = 0.03125. For ds they are also divided by 1 - 4/3 * 1/4 = 2/3, which gives 0.03125 /
// (4/9) = 0.0703.
TEST_F(CodoncovTest, ReportsAveragesWithTheirVariance) {
  const common::Outcome run = RunOn(kComparison);
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(run.errors, "");
  EXPECT_EQ(run.output,
            "\n"
            "Average ps:         0.250000\n"
            "Variance(ps):       0.031250\n"
            "Std Deviation(ps):  0.176777\n"
            "Average ds:         0.304099\n"
            "Variance(ds):       0.070312\n"
            "Std Deviation(ds):  0.265165\n"
            "\n"
            "Average pn:         0.125000\n"
            "Variance(pn):       0.007812\n"
            "Std Deviation(pn):  0.088388\n"
            "Average dn:         0.136741\n"
            "Variance(dn):       0.011250\n"
            "Std Deviation(dn):  0.106066\n");
}

// The first comparison has 3 codons, as the gap counts as a place, and the second has 1. That is
// reported but is no error, so the status stays 0.
TEST_F(CodoncovTest, NamesPairsOfUnequalLength) {
  // The byte order mark and the carriage returns must be dropped before the lines are parsed.
  const common::Outcome run = RunOn("\xEF\xBB\xBF" + kComparison +
                                    "\r\nThis is comparison 1 x 3\r\n0 : GGG GGA G G 1 0\r\n");
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(run.errors, "Pair 1,2 and Pair 1,3 have unequal number of codons\n");
}

struct DamageCase {
  std::string name, table, message;
};
class CodoncovDamageTest : public CodoncovTest, public testing::WithParamInterface<DamageCase> {};

TEST_P(CodoncovDamageTest, StopsWithAMessage) {
  const common::Outcome run = RunOn(GetParam().table);
  EXPECT_EQ(run.status, 1);
  // ReadComparisons throws before the report begins, so standard output stays empty.
  EXPECT_EQ(run.output, "");
  EXPECT_EQ(run.errors, GetParam().message);
}

// Headers without codons are accepted, so reaching the limit takes nothing else.
std::string ManyComparisons(int count) {
  std::string table;
  for (int i = 0; i < count; ++i) table += "This is comparison 1 x 2\n";
  return table;
}

const std::string kHeader = "This is comparison 1 x 2\n";

// The messages also pin down the order of the checks: index 400 is out of place as well, but its
// size is tested first. 20001 headers are one more than PAIRLISTSIZE. The names become part of the
// test names, so they must be unique and made of letters and digits.
INSTANTIATE_TEST_SUITE_P(
    Tables, CodoncovDamageTest,
    testing::Values(
        DamageCase{"TwoBlanksInAHeader", "This is  comparison 1 x 2\n",
                   "Unparseable line: 'This is  comparison 1 x 2'\n"},
        DamageCase{"CutOff", kHeader + "0 : GGG GG", "Unparseable line: '0 : GGG GG'\n"},
        DamageCase{"NegativeIndex", kHeader + "-1 : GGG GGG G G 0 0\n",
                   "Unparseable line: '-1 : GGG GGG G G 0 0'\n"},
        DamageCase{"DecimalComma", kHeader + "0 : GGG GGG G G 0,5 0\n",
                   "Unparseable line: '0 : GGG GGG G G 0,5 0'\n"},
        DamageCase{"SkippedIndex", kHeader + "1 : GGG GGG G G 0 0\n",
                   "Codon 1 stands where codon 0 is expected: '1 : GGG GGG G G 0 0'\n"},
        DamageCase{"IndexTooLarge", kHeader + "400 : GGG GGG G G 0 0\n",
                   "Increase CODONLISTSIZE=400 at least to 400\n"},
        DamageCase{"LowerCaseCodon", kHeader + "0 : GGG GgG G G 0 0\n", "What is GgG?\n"},
        DamageCase{"NoHeader", "0 : GGG GGG G G 0 0\n", "Possible input file syntax error\n"},
        DamageCase{"TooManyComparisons", ManyComparisons(20001), "Increase PAIRLISTSIZE\n"}),
    [](const auto& test) { return test.param.name; });

TEST_F(CodoncovTest, AsksForOneFile) {
  const common::Outcome usage = Run({"codoncov"});
  EXPECT_EQ(usage.status, 1);
  EXPECT_EQ(usage.output,
            "Usage: codoncov codons.##\n"
            "       Computes covariances of all pairwise comparisons.\n\n"
            "Actually, computes covariances for all _pairs_ of pairwise comparisons!\n\n");
  const common::Outcome missing = Run({"codoncov", "missing"});
  EXPECT_EQ(missing.status, 1);
  EXPECT_EQ(missing.errors, "Cant open codon input file [missing]\n");
  // A directory may open and fail only when it is read, so just the status is checked.
  EXPECT_EQ(Run({"codoncov", "."}).status, 1);
}

}  // namespace
}  // namespace codoncov
