#include "kestrel/model/link_table.hpp"

#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"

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
  EXPECT_EQ(modelParams[0].nStates, 10);
  EXPECT_EQ(modelParams[1].dataType, RESTRICTION);
  EXPECT_EQ(modelParams[1].coding, "Noabsencesites");
  EXPECT_EQ(modelParams[1].nStates, 2);
}

TEST_F(LinkTableTest, NumbersParametersByTypeAndFirstDivision) {
  ReadData("datatype=mixed(restriction:1-2,restriction:3-4,restriction:5-6)");
  for (ModelParams& model : modelParams) model.ratesModel = "Gamma";
  modelParams[1].shapeExp = 5.0;
  modelParams[1].shapePr = "Exponential";
  links.linkTable[PARAM_BRLENS] = {0, 3, 3};
  SetUpLinkTable();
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

TEST_F(LinkTableTest, SharedRateMultipliersAreReportedInOneWay) {
  ReadData("datatype=mixed(restriction:1-2,restriction:3-4,restriction:5-6)");
  modelParams[1].ratemultFormat = modelParams[2].ratemultFormat = "Ratio";
  testing::internal::CaptureStdout();
  SetUpLinkTable();
  const std::string text = testing::internal::GetCapturedStdout();
  EXPECT_THAT(text, HasSubstr("   WARNING: Report format for ratemult (parameter 2) varies across "
                              "partitions.\n      Kestrel will use the format for the first "
                              "partition, which is Scaled.\n"));
  EXPECT_EQ(text.find("WARNING"), text.rfind("WARNING"));
  EXPECT_EQ(modelParams[2].ratemultFormat, "Scaled");
}

}  // namespace
}  // namespace kestrel
