/*
 * Checks the default settings and the numbering of parameters on small data sets that go through
 * Execute. Reading a data block fills modelParams and links; a test then changes settings or gives
 * commands, and compares links.activeParams, the list of params or the printed text. All of this
 * is global state, so a test that changes settings directly has to call SetUpLinkTable again
 * before it looks at the numbers.
 */
#include "kestrel/model/link_table.hpp"

#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

class LinkTableTest : public KestrelTest {
 protected:
  void ReadData(const std::string& format) {
    const auto row = [](const char* name) { return std::string(name) + " 000111"; };
    ASSERT_EQ(Execute(DataBlock({row("ape"), row("bat"), row("cat"), row("dog")}, format)),
              NO_ERROR)
        << printed;
  }
};

TEST_F(LinkTableTest, DefaultsFollowTheDataTypes) {
  ReadData("datatype=mixed(standard:1-3,restriction:4-6)");
  EXPECT_EQ(modelParams[0].coding, "Variable");
  // Ten states, though the data hold just 0 and 1: the number goes with the data type, not with
  // what was observed.
  EXPECT_EQ(modelParams[0].nStates, 10);
  EXPECT_EQ(modelParams[1].dataType, RESTRICTION);
  EXPECT_EQ(modelParams[1].coding, "Noabsencesites");
  EXPECT_EQ(modelParams[1].nStates, 2);
}

TEST_F(LinkTableTest, NumbersParametersByTypeAndFirstDivision) {
  ReadData("datatype=mixed(restriction:1-2,restriction:3-4,restriction:5-6)");
  for (ModelParams& model : modelParams) model.ratesModel = "Gamma";
  modelParams[1].shapeExp = 5.0;
  // A prior of its own takes the middle division out of the sharing, while the third still finds
  // the first: 2, 3, 2.
  modelParams[1].shapePr = "Exponential";
  // Equality counts, not the labels: divisions 1 and 2 share one that differs from that of
  // division 0. Rate multipliers follow branch lengths, so both rows split alike, into 4, 5, 5 and
  // 7, 8, 8.
  links.linkTable[PARAM_BRLENS] = {0, 3, 3};
  SetUpLinkTable();
  // Restriction sites have no nucleotide model, so this type uses up no number and the state
  // frequencies start at 1.
  EXPECT_THAT(links.activeParams[PARAM_TRATIO], ElementsAre(-1, -1, -1));
  EXPECT_THAT(links.activeParams[PARAM_STATEFREQ], ElementsAre(1, 1, 1));
  EXPECT_THAT(links.activeParams[PARAM_SHAPE], ElementsAre(2, 3, 2));
  EXPECT_THAT(links.activeParams[PARAM_RATEMULT], ElementsAre(4, 5, 5));
  EXPECT_THAT(links.activeParams[PARAM_TOPOLOGY], ElementsAre(6, 6, 6));
  EXPECT_THAT(links.activeParams[PARAM_BRLENS], ElementsAre(7, 8, 8));
}

TEST_F(LinkTableTest, ContinuousCharactersHaveATreeOnly) {
  ASSERT_EQ(Execute(DataBlock({"ape 1", "bat 2", "cat 3", "dog 4"}, "datatype=continuous")),
            NO_ERROR)
      << printed;
  SetUpLinkTable();
  int numParams = 0;
  for (const std::vector<int>& row : links.activeParams) numParams += row[0] > 0 ? 1 : 0;
  EXPECT_EQ(numParams, 3);  // with branch lengths and their multiplier
}

struct TreeCase {
  std::string name, commands, params;  // those with a population or speciation of their own
};
class OneTreeTest : public LinkTableTest, public testing::WithParamInterface<TreeCase> {};

TEST_P(OneTreeTest, HasOneParameterOfEachKind) {
  ASSERT_EQ(Execute(DataBlock({"ape ACG001", "bat ACT010", "cat AAG011", "dog CCG110"},
                              "datatype=mixed(dna:1-3,standard:4-6)") +
                    GetParam().commands),
            NO_ERROR)
      << printed;
  std::string names;
  for (const Param& param : params) {
    const int type = param.paramType;
    if ((type >= PARAM_SPECRATE && type <= PARAM_POPSIZE) || type == PARAM_GROWTH) {
      names += (names.empty() ? "" : " ") + param.name;
    }
  }
  EXPECT_EQ(names, GetParam().params);
}
// The second case unlinks parameters but leaves one tree, which holds them together. In the third
// each division gets a tree, so the link table decides: speciation splits in two, while
// extinction, which was not unlinked, stays one across both trees. The last has two gene trees,
// yet a single Popsize, because both fold into the species tree.
INSTANTIATE_TEST_SUITE_P(
    Models, OneTreeTest,
    testing::Values(
        TreeCase{"PriorsForAllDataTypes",
                 "prset brlenspr=clock:coalescence popsizepr=gamma(2,1) growthpr=uniform(0,5);\n"
                 "lset ploidy=haploid;",
                 "Popsize{all} R_pop{all}"},
        TreeCase{"UnlinkedOnOneTree",
                 "unlink theta=(all) growthrate=(all);\nprset brlenspr=clock:coalescence;",
                 "Popsize{all} R_pop{all}"},
        TreeCase{"UnlinkedBeforeTheTrees",
                 "prset brlenspr=clock:birthdeath;\nunlink speciationrate=(all);\n"
                 "unlink topology=(all);",
                 "Lambda-mu{1} Lambda-mu{2} Mu/lambda{all}"},
        TreeCase{"GeneTreesInASpeciesTree",
                 "unlink theta=(all) topology=(all);\n"
                 "prset topologypr=speciestree brlenspr=clock:speciestreecoalescence;",
                 "Popsize{all}"}),
    [](const auto& test) { return test.param.name; });

TEST_F(LinkTableTest, SharedRateMultipliersAreReportedInOneWay) {
  ReadData("datatype=mixed(restriction:1-2,restriction:3-4,restriction:5-6)");
  modelParams[1].ratemultFormat = modelParams[2].ratemultFormat = "Ratio";
  // Starts after the data are read, so that the text holds the messages of SetUpLinkTable alone.
  testing::internal::CaptureStdout();
  SetUpLinkTable();
  const std::string text = testing::internal::GetCapturedStdout();
  EXPECT_THAT(text, HasSubstr("   WARNING: Report format for ratemult (parameter 2) varies across "
                              "partitions.\n      Kestrel will use the format for the first "
                              "partition, which is Scaled.\n"));
  // The first and the last occurrence coincide, so there is one warning although two divisions
  // differed.
  EXPECT_EQ(text.find("WARNING"), text.rfind("WARNING"));
  EXPECT_EQ(modelParams[2].ratemultFormat, "Scaled");
}

}  // namespace
}  // namespace kestrel
