/*
 * Tests which characters the doublet and triplet models accept, and the messages for those they
 * refuse. Each case reads a small alignment, alters the character records directly, sets one model
 * for all divisions and looks at what the check prints. A separate test follows the numbers across
 * two divisions and then breaks their contiguity.
 */
#include "kestrel/model/expanded_models.hpp"

#include <functional>

#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

struct ExpandedCase {
  std::string name;
  const char* nucModel;
  std::vector<std::string> rows;
  // Runs on the characters once they are read, to exclude, pair or break them without commands.
  std::function<void(std::vector<CharInfo>&)> change;
  std::string message;  // empty when the data fits the model
};

class ExpandedModelsTest : public KestrelTest, public testing::WithParamInterface<ExpandedCase> {
 protected:
  // Sets the model in every division and returns only what the check itself prints. It also
  // expects that an error comes with a message and that success is silent, so callers that ignore
  // the text still test the status.
  std::string Check(const char* nucModel) {
    for (ModelParams& model : modelParams) model.nucModel = nucModel;
    testing::internal::CaptureStdout();
    const Status status = CheckExpandedModels();
    std::string text = testing::internal::GetCapturedStdout();
    EXPECT_EQ(status == NO_ERROR, text.empty()) << text;
    return text;
  }
};

TEST_P(ExpandedModelsTest, ChecksTheCharacters) {
  ASSERT_EQ(Execute(DataBlock(GetParam().rows)), NO_ERROR) << printed;
  // Has to follow Execute, which reads the characters that are altered here.
  GetParam().change(characters.charInfo);
  const std::string text = Check(GetParam().nucModel);
  // An empty message needs its own branch, because every text contains the empty string.
  if (GetParam().message.empty()) {
    EXPECT_THAT(text, IsEmpty());
  } else {
    EXPECT_THAT(text, HasSubstr(GetParam().message));
  }
}

// ACG is a sense codon in the universal code, so these rows fail only through what a case changes.
const std::vector<std::string> kTwoCodons = {"ape ACGACG", "bat ACGACG", "cat ACGACG"};

// In the stop codon case TRA can only be TAA or TGA, both stops, so ape is reported. TAN of cat
// could also be TAC or TAT and passes.
INSTANTIATE_TEST_SUITE_P(
    Divisions, ExpandedModelsTest,
    testing::Values(ExpandedCase{"SevenSites",
                                 "Codon",
                                 {"ape ACGACGA", "bat ACGACGA", "cat ACGACGA"},
                                 [](auto& /*chars*/) {},
                                 "   The number of characters is not divisible by three.\n"
                                 "   You specified a Codon model which requires triplets\n"
                                 "   However, you only have 7 characters.\n"},
                    ExpandedCase{"SevenSitesWithoutTheLast",
                                 "Codon",
                                 {"ape ACGACGA", "bat ACGACGA", "cat ACGACGA"},
                                 [](auto& chars) { chars[6].isExcluded = YES; },
                                 ""},
                    ExpandedCase{"ExclusionsFromThreeCodons",
                                 "Protein",
                                 {"ape ACGACGACG", "bat ACGACGACG", "cat ACGACGACG"},
                                 [](auto& chars) {
                                   // One site from each of three codons leaves six, which passes
                                   // the check of the length; only the comparison within each
                                   // codon finds the fault.
                                   for (const int c : {0, 4, 8}) chars[c].isExcluded = YES;
                                 },
                                 "   In excluding characters, you failed to remove all of the\n"},
                    ExpandedCase{"BreakAfterACodon", "Codon", kTwoCodons,
                                 [](auto& chars) { chars[2].breakAfter = YES; }, ""},
                    ExpandedCase{"BreakInACodon", "Codon", kTwoCodons,
                                 [](auto& chars) { chars[4].breakAfter = YES; },
                                 "   You specified a databreak inside of a coding triplet.\n"},
                    ExpandedCase{"StopCodon",
                                 "Codon",
                                 {"ape ACGTRA", "bat ACGACG", "cat ACGTAN"},
                                 [](auto& /*chars*/) {},
                                 "   Stop codon: taxon ape, sites 4 to 6 (TRA, Universal code)\n"
                                 "   At least one stop codon was found. Stop codons are not\n"
                                 "   allowed under the codon models.  \n"},
                    ExpandedCase{"StopInAnExcludedCodon",
                                 "Codon",
                                 {"ape ACGTAA", "bat ACG---", "cat ACGNNN"},
                                 [](auto& chars) {
                                   // Takes out the whole second codon, so the TAA of ape is never
                                   // looked at.
                                   for (const int c : {3, 4, 5}) chars[c].isExcluded = YES;
                                 },
                                 ""},
                    ExpandedCase{"Paired", "Doublet", kTwoCodons,
                                 [](auto& chars) {
                                   // Neighbours are paired: the numbers are 1, 1, 2, 2, 3, 3.
                                   for (int c = 0; c < 6; ++c) chars[c].pairNumber = c / 2 + 1;
                                 },
                                 ""},
                    ExpandedCase{"Unpaired", "Doublet", kTwoCodons, [](auto& /*chars*/) {},
                                 "   Found unpaired nucleotide sites. The doublet model\n"
                                 "   requires that all sites are paired. \n"},
                    ExpandedCase{"PairWithOneExcluded", "Doublet", kTwoCodons,
                                 [](auto& chars) {
                                   for (int c = 0; c < 6; ++c) chars[c].pairNumber = c / 2 + 1;
                                   // Character 2 keeps pair number 2 without its partner, so that
                                   // pair stays open to the end.
                                   chars[3].isExcluded = YES;
                                 },
                                 "   Found unpaired nucleotide sites."},
                    ExpandedCase{"UnpairedSitesExcluded", "Doublet", kTwoCodons,
                                 [](auto& chars) {
                                   // Partners needn't be neighbours. The four sites between them
                                   // have no pair, which is accepted only because they are
                                   // excluded.
                                   chars[0].pairNumber = chars[5].pairNumber = 1;
                                   for (const int c : {1, 2, 3, 4}) chars[c].isExcluded = YES;
                                 },
                                 ""}),
    [](const auto& test) { return test.param.name; });

// The second division goes on with 2 instead of starting again at 1, so a number names one codon
// in the whole data set.
TEST_F(ExpandedModelsTest, NumbersCodonsOverAllDivisions) {
  ASSERT_EQ(Execute(DataBlock(kTwoCodons, "datatype=mixed(dna:1-3,dna:4-6)")), NO_ERROR) << printed;
  Check("Codon");
  std::vector<int> units;
  for (const CharInfo& info : characters.charInfo) units.push_back(info.expandedId);
  EXPECT_THAT(units, ElementsAre(1, 1, 1, 2, 2, 2));

  // The first division now has characters 0, 1 and 3 and the second 2, 4 and 5. Both still have
  // three, so the length passes and the contiguity is what fails.
  std::swap(characters.partitionId[2], characters.partitionId[3]);
  EXPECT_THAT(Check("Codon"), HasSubstr("   Partition 1 is not contiguous. You specified that\n"));
}

}  // namespace
}  // namespace kestrel
