/*
 * Runs the manual command through Execute and checks what reaches the manual, the screen and the
 * log file, and that an existing file is refused and left unchanged.
 */
#include "kestrel/help/manual_command.hpp"

#include <string>

#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"

namespace kestrel {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

class ManualCommandTest : public KestrelTest {};

TEST_F(ManualCommandTest, WritesAllPagesIntoTheFileAlone) {
  ASSERT_EQ(Execute("log start filename=log.txt; manual filename=manual.txt; version;"), NO_ERROR)
      << printed;
  const std::string manual = Read("manual.txt");
  // Four blank lines of 81 characters and a line break come first, then six fixed blanks and 15 of
  // centring: the title has 40 characters, and (70 - 40) / 2 = 15.
  EXPECT_EQ(manual.find("Command Reference for Kestrel ver. 3.2.1"), 4 * 82 + 6 + 15u);
  EXPECT_THAT(manual, AllOf(HasSubstr("   *  2. Kestrel commands      "),
                            HasSubstr("Haploid/Diploid/Zlinked"), HasSubstr("   Translate  "),
                            Not(HasSubstr("   Usertree  "))));
  EXPECT_THAT(printed, AllOf(HasSubstr("Successfully produced command reference file"),
                             Not(HasSubstr("Command summary")), HasSubstr("Kestrel v3.2.1")));
  // The version printed after the manual shows that the former log is back in use.
  EXPECT_THAT(Read("log.txt"), AllOf(HasSubstr("Kestrel v3.2.1"), Not(HasSubstr("summary"))));
}

TEST_F(ManualCommandTest, NeverReplacesAFile) {
  Write("mine.txt", "my notes");
  EXPECT_EQ(Execute("manual filename=mine.txt;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("File \"mine.txt\" already exists"));
  EXPECT_EQ(Read("mine.txt"), "my notes");
  // The refused name is still stored in settings, so the bare command fails as well.
  EXPECT_EQ(Execute("manual;"), ERROR);
}

TEST_F(ManualCommandTest, AFullDiskIsAnError) {
  EXPECT_EQ(Execute("set dir=\"/dev/\"; manual filename=full;"), ERROR);
}

}  // namespace
}  // namespace kestrel
