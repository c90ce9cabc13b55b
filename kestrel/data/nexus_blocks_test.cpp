/*
 * Executes begin and end commands and checks the printed course of the blocks and which data
 * survive them. HoldData stands in for an earlier matrix, so no test has to read one.
 */
#include "kestrel/data/nexus_blocks.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/records/user_trees.hpp"

namespace kestrel {
namespace {

class BlocksTest : public KestrelTest {
 protected:
  // Sets the counts that AllocMatrix works from, and captures the output of the allocation to keep
  // it out of the test log.
  void HoldData() {
    taxa.numTaxa = 3;
    taxa.defTaxa = YES;
    characters.numChar = 4;
    characters.defChars = YES;
    testing::internal::CaptureStdout();
    EXPECT_EQ(AllocMatrix(), NO_ERROR);
    testing::internal::GetCapturedStdout();
  }
};

TEST_F(BlocksTest, AreEnteredAndLeft) {
  translateTable.isTranslateDef = YES;
  // The kestrel block lies inside the data block, and the first end must close the inner one.
  ASSERT_EQ(Execute("#nexus\nbegin DATA; begin kestrel; end; end;\n"
                    "begin characters; endblock; begin trees; end; begin Notes; end;\n"),
            NO_ERROR);
  EXPECT_EQ(printed,
            "   Expecting NEXUS formatted file\n"
            "   Reading data block\n   Reading kestrel block\n"
            "   Exiting kestrel block\n   Exiting data block\n"
            "   Reading characters block\n   Exiting characters block\n"
            "   Reading trees block\n   Exiting trees block\n"
            "   Skipping \"Notes\" block\n");
  EXPECT_FALSE(translateTable.isTranslateDef);
}

// Kestrel and trees blocks leave the data alone, a characters block replaces the characters only,
// and a data block replaces the taxa too.
TEST_F(BlocksTest, ReplaceTheDataOfEarlierOnes) {
  HoldData();
  ASSERT_EQ(Execute("begin kestrel; end; begin trees; end;"), NO_ERROR);
  EXPECT_EQ(characters.numChar, 4);
  ASSERT_EQ(Execute("begin characters; end;"), NO_ERROR);
  EXPECT_EQ(characters.numChar, 0);
  EXPECT_EQ(taxa.numTaxa, 3);
  ASSERT_EQ(Execute("begin data; end;"), NO_ERROR);
  EXPECT_EQ(taxa.numTaxa, 0);
}

TEST_F(BlocksTest, KeepNoTaxaWithoutNames) {
  ASSERT_EQ(Execute("begin taxa;"), NO_ERROR);
  // Must follow the begin command, which would release these data. No taxon gets a name, so the
  // end command drops all three.
  HoldData();
  ASSERT_EQ(Execute("end;"), NO_ERROR);
  EXPECT_THAT(printed,
              testing::StartsWith("   Exiting taxa block\n"
                                  "      Leaving taxa block without taxon labels being defined\n"));
  EXPECT_EQ(taxa.numTaxa, 0);
}

}  // namespace
}  // namespace kestrel
