/*
 * Reads one stream until it has no more trees.
 */
#include "sorrel/toolbox/trees/tree_file.hpp"

#include <gtest/gtest.h>

#include "sorrel/base/files.hpp"

namespace sorrel {
namespace {

TEST(TreeFileTest, ReadsTheTreesOneByOne) {
  const FileStream file(std::tmpfile());
  // Words before the '(' and blanks within a tree are skipped; the second tree ends with the file
  // instead of a ';'.
  std::fputs("first: (a, b,\n c);\n\n(a,(d,\tb), c)", file.get());
  std::rewind(file.get());
  EXPECT_EQ(Read_Tree_File(file.get())->n_taxa, 3);
  EXPECT_EQ(Read_Tree_File(file.get())->nodes[2].name, "b");
  EXPECT_EQ(Read_Tree_File(file.get()), nullptr);
}

}  // namespace
}  // namespace sorrel
