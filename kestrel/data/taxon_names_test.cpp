/*
 * Runs taxlabels commands through Execute and compares the taxon records and the printed text with
 * what is expected. ReadLabels opens a taxa block for three taxa and leaves it open, which lets a
 * test follow up with a bare taxlabels command.
 */
#include "kestrel/data/taxon_names.hpp"

#include <cstdio>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;

class TaxonNamesTest : public KestrelTest {
 protected:
  Status ReadLabels(const std::string& labels) {
    return Execute("begin taxa; dimensions ntax=3; taxlabels " + labels + ";");
  }
};

TEST_F(TaxonNamesTest, ComeFromTaxlabels) {
  // Names may start with a digit or be a number; the fourth label has no taxon and is dropped
  // without an error.
  ASSERT_EQ(ReadLabels("ape 2nd\n3 extra"), NO_ERROR) << printed;
  EXPECT_EQ(taxa.taxaNames, (std::vector<std::string>{"ape", "2nd", "3"}));
  EXPECT_EQ(taxa.speciesNameSets[0].names, taxa.taxaNames);
  EXPECT_EQ(taxa.speciespartitionNames, std::vector<std::string>{"Default"});
}

TEST_F(TaxonNamesTest, AreAllThereAndDifferent) {
  // Two names for three taxa: the semicolon comes while a name is still due.
  EXPECT_EQ(ReadLabels("ape bat"), ERROR);
  EXPECT_THAT(printed, HasSubstr("Expecting  <name> or <number>\n"));
  EXPECT_EQ(ReadLabels("ape bat APE"), ERROR);
  EXPECT_THAT(printed, HasSubstr("Taxon label 'APE' is included twice in list of taxon labels\n"));
  EXPECT_EQ(Execute("begin taxa; taxlabels a b;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("The number of taxa must be given before a set of taxon labels "
                                 "can be read\n"));
  EXPECT_EQ(Execute("taxlabels a b;"), ERROR);
}

TEST_F(TaxonNamesTest, AreReplacedWithTheUsersConsent) {
  Write("answers", "no\nyes\n");
  ASSERT_NE(std::freopen("answers", "r", stdin), nullptr);
  ASSERT_EQ(ReadLabels("ape bat cat"), NO_ERROR);
  // The answer no keeps the labels; the single question in the output covers both dog and emu.
  EXPECT_EQ(Execute("taxlabels dog emu;"), NO_ERROR);
  EXPECT_EQ(printed,
            "      A set of taxon labels has already been defined\n"
            "      Do you want to delete the current set of taxon labels? (yes/no): ");
  EXPECT_EQ(taxa.taxaNames[0], "ape");
  EXPECT_EQ(Execute("taxlabels dog;"), NO_ERROR);
  EXPECT_TRUE(taxa.taxaNames.empty());
  EXPECT_FALSE(taxa.isTaxsetDef);
}

}  // namespace
}  // namespace kestrel
