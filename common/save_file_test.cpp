/*
 * Runs the saving functions on real files in a temporary folder, then reads the files back or
 * counts the folder's entries to see what was left over.
 */
#include "common/save_file.hpp"

#include <filesystem>

#include <gtest/gtest.h>

#include "common/testing/program_test.hpp"

namespace common {
namespace {

namespace fs = std::filesystem;

using SaveFileTest = ProgramTest;

TEST_F(SaveFileTest, ReplacesAFileAndLeavesNothingBeside) {
  Write("old", "a longer text than the new one");
  fs::create_symlink("old", Folder() / "link");
  // Saving through the link must change the file it points to and keep the link, so two entries
  // remain: "old" and "link".
  EXPECT_TRUE(SaveFile(Folder() / "link", "new"));
  EXPECT_EQ(Read("old"), "new");
  EXPECT_TRUE(fs::is_symlink(Folder() / "link"));
  EXPECT_EQ(std::distance(fs::directory_iterator(Folder()), fs::directory_iterator()), 2);
}

TEST_F(SaveFileTest, ComparesAFileWithWhatWouldBePrinted) {
  const std::string text(100'000, 'a');
  Write("file", text);
  const auto holds = [&](const std::string& printed) {
    return HoldsFile(Folder() / "file",
                     [&](std::FILE* file) { std::fputs(printed.c_str(), file); });
  };
  EXPECT_TRUE(holds(text));
  // One byte too many, one too few, then the right length with a wrong first byte.
  EXPECT_FALSE(holds(text + "a"));
  EXPECT_FALSE(holds(text.substr(1)));
  EXPECT_FALSE(holds("b" + text.substr(1)));
}

TEST_F(SaveFileTest, RemovesWhatAnEndedProgramLeft) {
  // Of these five, just "a.new12" is "a", then ".new", then nothing but digits, so four stay.
  for (const char* name : {"a", "a.new12", "a.new", "a.new1b", "aa.new12"}) Write(name, "text");
  RemoveUnfinished(Folder() / "a");
  EXPECT_FALSE(Exists("a.new12"));
  EXPECT_EQ(std::distance(fs::directory_iterator(Folder()), fs::directory_iterator()), 4);
}

TEST_F(SaveFileTest, ReportsWhatCouldNotBeWritten) {
  EXPECT_FALSE(SaveFile(Folder() / "missing" / "file", "text"));
  EXPECT_FALSE(SaveFile(Folder(), "text"));
  // Writing to /dev/full fails as on a full disk, while /dev/null takes anything.
  EXPECT_FALSE(SaveFile("/dev/full", "text"));
  EXPECT_TRUE(SaveFile("/dev/null", "text"));
}

}  // namespace
}  // namespace common
