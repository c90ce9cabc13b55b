/*
 * Runs the four commands on a small matrix and reads the flags back as strings of '+' and '-', one
 * sign per character or taxon. Two tables of cases cover commands that work and commands that are
 * refused; the other tests look at the messages, at the mark that asks for a new set-up and at
 * commands given without a matrix. After each Execute, `printed` holds the output of that call
 * alone.
 */
#include "kestrel/data/exclusion_commands.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

// Six characters, of which 2 and 5 are ambiguous somewhere; taxa Allium, bat, cat, dog.
class ExclusionTest : public KestrelTest {
 protected:
  // The set odds holds 1, 3 and 5, as '.' is the last character and \2 takes every second one;
  // pets holds taxa 2 to 4.
  void SetUp() override {
    ASSERT_EQ(Execute(DataBlock({"Allium ACGTAC", "bat ANGTAC", "cat ACGTRC", "dog ACGTAC"}) +
                      "charset odds = 1-.\\2; taxset pets = 2-.;"),
              NO_ERROR)
        << printed;
  }
  // '-' for what is left out.
  static std::string Characters() {
    std::string text;
    for (const CharInfo& info : characters.charInfo) text += info.isExcluded ? '-' : '+';
    return text;
  }
  static std::string Taxa() {
    std::string text;
    for (const TaxaInfo& info : taxa.taxaInfo) text += info.isDeleted ? '-' : '+';
    return text;
  }
};

struct ExclusionCase {
  std::string name, commands, characters, taxa;
};
class SoundExclusionTest : public ExclusionTest,
                           public testing::WithParamInterface<ExclusionCase> {};

TEST_P(SoundExclusionTest, SetsTheFlags) {
  ASSERT_EQ(Execute(GetParam().commands), NO_ERROR) << printed;
  EXPECT_EQ(Characters(), GetParam().characters);
  EXPECT_EQ(Taxa(), GetParam().taxa);
}
// In "exclude 3 ODDS 6;" the 3 is also in odds and does no harm: the set brings 1, 3 and 5, and 6
// follows, which gives "-+-+--". Names of sets are found whatever their case.
INSTANTIATE_TEST_SUITE_P(
    Commands, SoundExclusionTest,
    testing::Values(
        ExclusionCase{"AllCharacters", "exclude all;", "------", "++++"},
        ExclusionCase{"Ambiguous", "exclude missambig;", "+-++-+", "++++"},
        ExclusionCase{"NameAfterNumber", "exclude 3 ODDS 6;", "-+-+--", "++++"},
        ExclusionCase{"Include", "exclude all; include 1-.\\2 6;", "+-+-++", "++++"},
        ExclusionCase{"IncludeAll", "exclude 2-5; include all;", "++++++", "++++"},
        ExclusionCase{"AllTaxaAfterNumber", "delete 3 all;", "++++++", "----"},
        // Names that begin with a keyword, or a keyword that begins with them, mean themselves.
        ExclusionCase{"TaxonLikeAll", "delete allium;", "++++++", "-+++"},
        ExclusionCase{"SetsLikeKeywords", "charset a = 6; taxset al = 2; exclude A; delete AL;",
                      "+++++-", "+-++"},
        ExclusionCase{"Restore", "delete all; restore 1-2 dog;", "++++++", "++-+"},
        ExclusionCase{"RestoreSet", "delete all; restore pets;", "++++++", "-+++"}),
    [](const auto& test) { return test.param.name; });

struct RefusedExclusion {
  std::string name, command, message;
};
class RefusedExclusionTest : public ExclusionTest,
                             public testing::WithParamInterface<RefusedExclusion> {};

TEST_P(RefusedExclusionTest, ChangesNothing) {
  // One character and one taxon are left out first, so that a refused include or restore that
  // still took effect would show as well.
  ASSERT_EQ(Execute("exclude 1; delete 1;"), NO_ERROR) << printed;
  EXPECT_EQ(Execute(GetParam().command), ERROR);
  EXPECT_THAT(printed, HasSubstr("   " + GetParam().message + "\n"));
  EXPECT_EQ(Characters(), "-+++++");
  EXPECT_EQ(Taxa(), "-+++");
}
// "exclude 3 all;" and "restore 3 all;" fail where "delete 3 all;" works, because only delete adds
// the waiting number before it marks all. The step in "1-4\2" is refused by the parser, as a
// backslash is not among the tokens expected for taxa.
INSTANTIATE_TEST_SUITE_P(
    Commands, RefusedExclusionTest,
    testing::Values(
        RefusedExclusion{"NumberBeforeAll", "exclude 3 all;", "Character 3 defined more than once"},
        RefusedExclusion{"RestoreNumberBeforeAll", "restore 3 all;",
                         "Character 3 defined more than once"},
        RefusedExclusion{"UnknownCharset", "include evens;",
                         "Could not find a character set called evens"},
        RefusedExclusion{"UnknownTaxon", "delete bats;", "Could not find a taxset called bats"},
        RefusedExclusion{"CharacterTooHigh", "exclude 7;",
                         "Character number 7 is out of range (should be between 1 and 6)"},
        RefusedExclusion{"BadList", "include 1-2-3;", "Improperly formatted include set"},
        RefusedExclusion{"TaxaInSteps", "delete 1-4\\2;",
                         "Expecting '; or - or <name> or <number>'"}),
    [](const auto& test) { return test.param.name; });

TEST_F(ExclusionTest, SaysOnceWhatIsAlreadyDone) {
  // Characters 1 to 3 are already excluded when all are, yet the message comes once; equal first
  // and last positions prove it.
  ASSERT_EQ(Execute("exclude 1-3; exclude all;"), NO_ERROR);
  const std::string once = "   Some characters already excluded\n";
  ASSERT_THAT(printed, HasSubstr(once));
  EXPECT_EQ(printed.find(once), printed.rfind(once));
  // The first include changes the flag, the second finds it changed.
  ASSERT_EQ(Execute("include 1; include 1;"), NO_ERROR);
  EXPECT_EQ(printed,
            "   Including character(s)\n   Including character(s)\n"
            "   Some characters already included\n");
  // Taxa 2 to 4 were not deleted, so restoring all finds them included already.
  ASSERT_EQ(Execute("delete 1; restore all;"), NO_ERROR);
  EXPECT_THAT(printed, StartsWith("   Excluding taxa\n"));
  EXPECT_THAT(printed, HasSubstr("   Restore taxa\n   Some taxa already included\n"));
}

TEST_F(ExclusionTest, WhatComesBackWaitsForTheNextSetUp) {
  ASSERT_EQ(Execute("delete 4; exclude 4;"), NO_ERROR) << printed;
  for (const char* command : {"include 4;", "restore 4;"}) {
    // Set by hand, so that a cleared mark can only come from the command that follows.
    analysis.setUpAnalysisSuccess = YES;
    ASSERT_EQ(Execute(command), NO_ERROR) << printed;
    EXPECT_FALSE(analysis.setUpAnalysisSuccess) << command;
  }
  // All four taxa count again without a set-up in between.
  EXPECT_EQ(localTaxa.numLocalTaxa, 4);
}

// Uses the plain fixture, as ExclusionTest would read a matrix first.
TEST_F(KestrelTest, ExclusionsNeedAMatrix) {
  for (const char* command : {"exclude", "include", "delete", "restore"}) {
    EXPECT_EQ(Execute(std::string(command) + " all;"), ERROR);
    EXPECT_THAT(printed,
                StartsWith(std::string("   A matrix must be specified before you can ") + command));
  }
}

}  // namespace
}  // namespace kestrel
