/*
 * Checks the report command through whole command lines: what is printed, which divisions change
 * and which values are refused. The tests compare printed and modelParams with literal text, so a
 * new wording in the option table has to be repeated here.
 */
#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

class ReportTest : public KestrelTest {
 protected:
  // Gives a single division, so messages name no partition.
  void ReadDna() { Run(DataBlock({"ape ACGTA", "bat ACGTC", "cat ACGTG", "dog ACGTT"})); }
};

TEST_F(ReportTest, SetsDivisionsWhoseDataItSuits) {
  Run(DataBlock({"ape ACARNA", "bat ACCRNC", "cat AGGRDA", "dog TTTRDG"},
                "datatype=mixed(dna:1-2,protein:3-5,dna:6)"));
  // Options act from left to right. tratio comes before applyto and reaches both DNA divisions, 1
  // and 3. From revmat on, the targets are 2 and 3, and the protein in 2 leaves revmat only 3.
  Run("report tratio=d applyto=(2-3) revmat=ratio ratemult=ratio tree=t ancstates=y siterates=no;");
  EXPECT_THAT(
      printed,
      StartsWith("   Setting transition/transversion rate ratio (tratio) format to Dirichlet for "
                 "partition 1\n"
                 "   Setting transition/transversion rate ratio (tratio) format to Dirichlet for "
                 "partition 3\n"
                 "   Setting reversible rate matrix (revmat) format to Ratio for partition 3\n"
                 "   Setting rate multiplier (ratemult) format to Ratio for partition 2\n"
                 "   Setting rate multiplier (ratemult) format to Ratio for partition 3\n"
                 "   Setting tree report format to Topology for partition 2\n"
                 "   Setting tree report format to Topology for partition 3\n"
                 "   Reporting ancestral states for partition 2 (if applicable)\n"
                 "   Reporting ancestral states for partition 3 (if applicable)\n"
                 "   Not reporting site rates for partition 2\n"
                 "   Not reporting site rates for partition 3\n"));
  EXPECT_EQ(modelParams[0].tratioFormat, "Dirichlet");
  // Partition 1 is index 0 and outside applyto by the time tree is read, so it keeps Brlens.
  EXPECT_EQ(modelParams[0].treeFormat, "Brlens");
  EXPECT_EQ(modelParams[2].treeFormat, "Topology");
  EXPECT_EQ(modelParams[2].reportAncStates, "Yes");
}

TEST_F(ReportTest, ReportsTheOnlyDivision) {
  ReadDna();
  Run("report possel=yes siteomega=yes;");
  EXPECT_EQ(printed,
            "   Reporting positive selection (if applicable)\n"
            "   Reporting site omega values (if applicable)\n");
  Run("report ratemult=ratio;");
  // Nothing is printed or stored for a valid value here; printed no longer holds the output of the
  // Run before.
  EXPECT_THAT(printed, IsEmpty());
  EXPECT_EQ(modelParams[0].ratemultFormat, "Scaled");
}

TEST_F(ReportTest, RefusesWrongValues) {
  // Has to come before ReadDna, as the refusal depends on there being no matrix.
  EXPECT_EQ(Execute("report tree=topology;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("   A matrix must be specified before the report settings can be "
                                 "altered\n"));
  ReadDna();
  // ratemult=x shows that a single division still gets its keyword checked.
  for (const auto& [option, message] : std::vector<std::pair<std::string, std::string>>{
           {"possel=maybe", "Invalid possel option"},
           {"tree=x", "Invalid tree report format "},
           {"ratemult=x", "Invalid rate multiplier (ratemult) format "}}) {
    EXPECT_EQ(Execute("report " + option + ";"), ERROR) << option;
    EXPECT_THAT(printed, HasSubstr("\n   " + message + "\n"));
  }
}

}  // namespace
}  // namespace kestrel
