/*
 * Captures what the set-up of a small tree prints and compares it with the kernels expected for
 * the division. A case fills in a model first and calls SetUpText afterwards, so requests made in
 * between take part in the choice.
 */
#include "kestrel/likelihood/kernel_choice.hpp"

#include <gmock/gmock.h>

#include "kestrel/likelihood/testing/engine_test.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;
using testing::Not;

class KernelChoiceTest : public EngineTest {
 protected:
  // What is printed while the likelihoods of a small tree are set up.
  std::string SetUpText() {
    testing::internal::CaptureStdout();
    // Five taxa and three sites, which is where the 3 unique patterns of the expected text come
    // from.
    SetUp(5, 3);
    return testing::internal::GetCapturedStdout();
  }
};

TEST_F(KernelChoiceTest, SaysWhatComputesADivision) {
  HkyWithInvariableSites();
  EXPECT_EQ(SetUpText(),
            "   Division 1 has 3 unique site patterns\n"
            "   Initializing conditional likelihoods\n"
            "   Using standard SSE likelihood calculator for division 1 (single-precision)\n"
            "   Initializing invariable-site conditional likelihoods\n");
  AminoAcidsWithGamma();
  EXPECT_THAT(SetUpText(), HasSubstr("Using standard non-SSE likelihood calculator"));
}

TEST_F(KernelChoiceTest, SaysWhatAReportPrevents) {
  const std::string note =
      "   Non-SSE version of conditional liklihood calculator will be used for devision 1 due to "
      "request\n"
      "   of reprting 'ancestaral states', 'site rates', 'pos selection' or 'site omegas'.\n";
  F81();
  // Has to be set before SetUpText, because the choice is made and printed during set-up.
  Info().printAncStates = YES;
  const std::string text = SetUpText();
  EXPECT_THAT(text, HasSubstr(note));
  EXPECT_THAT(text, HasSubstr("Using standard non-SSE likelihood calculator"));
  AminoAcidsWithGamma();
  // Amino acids use the non-SSE calculator without being asked to, so here no report is to blame.
  EXPECT_THAT(SetUpText(), Not(HasSubstr(note)));
}

TEST_F(KernelChoiceTest, RefusesDataWithoutAModel) {
  F81();
  // Unary plus makes plain ints of the constants, since a braced list in a range-for needs one
  // element type.
  for (const int dataType : {0, +MIXED, +CONTINUOUS}) {
    Info().dataType = dataType;
    EXPECT_EQ(SetLikeFunctions(), ERROR) << dataType;
  }
}

}  // namespace
}  // namespace kestrel
