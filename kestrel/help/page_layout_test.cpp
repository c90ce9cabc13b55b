/*
 * Captures what PrintPageText writes and compares it with whole padded lines, using one text with
 * every kind of paragraph: plain, usage, option and reference.
 */
#include "kestrel/help/page_layout.hpp"

#include <string>

#include <gtest/gtest.h>

#include "common/format.hpp"

namespace kestrel {
namespace {

std::string Padded(const char* line) { return common::Format("   %-75s   \n", line); }

TEST(PageLayoutTest, FillsTheLinesOfEachParagraph) {
  const std::string words =
      "A paragraph of more than one line is filled anew, whatever its lines were before.\n"
      "> usage   kept\n"
      "= Name: what the option does, in so many words that they need a second line.\n"
      "\n"
      "# A reference that is longer than a line has its further lines indented by three more.";
  testing::internal::CaptureStdout();
  PrintPageText(words);
  // "Name" is padded to 15 characters and followed by "-- ", so the second line of the description
  // starts behind 18 blanks.
  EXPECT_EQ(
      testing::internal::GetCapturedStdout(),
      Padded("A paragraph of more than one line is filled anew, whatever its lines were") +
          Padded("before.") + Padded("   usage   kept") +
          Padded("Name           -- what the option does, in so many words that they need a") +
          Padded("                  second line.") + Padded("") +
          Padded("   A reference that is longer than a line has its further lines indented by") +
          Padded("      three more."));
}

}  // namespace
}  // namespace kestrel
