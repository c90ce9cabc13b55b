#include "kestrel/data/outgroup_command.hpp"

#include <gtest/gtest.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

TEST_F(KestrelTest, OutgroupIsANameOrANumber) {
  ASSERT_EQ(Execute(DataBlock({"ape A", "3 C", "cat G"})), NO_ERROR) << printed;
  ASSERT_EQ(Execute("outgroup CAT;"), NO_ERROR) << printed;
  EXPECT_EQ(printed, "   Setting outgroup to taxon \"cat\"\n");
  EXPECT_EQ(taxa.outGroupNum, 2);
  ASSERT_EQ(Execute("outgroup 3;"), NO_ERROR) << printed;
  EXPECT_EQ(taxa.outGroupNum, 1);  // names come first
  ASSERT_EQ(Execute("outgroup 1;"), NO_ERROR) << printed;
  EXPECT_EQ(taxa.outGroupNum, 0);
  EXPECT_EQ(Execute("outgroup 4;"), ERROR);
  EXPECT_EQ(printed, "   Taxon number 4 is out of range\n");
  EXPECT_EQ(Execute("outgroup bat;"), ERROR);
  EXPECT_EQ(printed, "   Could not find taxon bat in list of taxa\n");
}

TEST_F(KestrelTest, OutgroupNeedsNamedTaxa) {
  EXPECT_EQ(Execute("begin taxa; dimensions ntax=3; outgroup 2;"), ERROR);
}

}  // namespace
}  // namespace kestrel
