#include "kestrel/program/testing/kestrel_test.hpp"

#include <sstream>

#include "common/format.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/language/character_check.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/program/command_table.hpp"
#include "kestrel/program/start_up.hpp"

namespace kestrel {

KestrelTest::KestrelTest() : formerFolder_(std::filesystem::current_path()) {
  std::filesystem::current_path(Folder());
  SetUpParms();
  EXPECT_EQ(InitializeKestrel(), NO_ERROR);
  settings.autoClose = YES;
  settings.noWarn = YES;
}

KestrelTest::~KestrelTest() {
  EXPECT_EQ(InitializeKestrel(), NO_ERROR);
  std::filesystem::current_path(formerFolder_);
}

Status KestrelTest::Execute(const std::string& text) {
  testing::internal::CaptureStdout();
  parser.expecting = Expecting(TOKEN_COMMAND);
  Status status = NO_ERROR;
  std::istringstream lines(text);
  for (std::string line; status == NO_ERROR && std::getline(lines, line);) {
    parser.foundNewLine = YES;
    status = CheckStringValidity(line);
    if (status == NO_ERROR) status = ParseCommand(line);
  }
  printed = testing::internal::GetCapturedStdout();
  return status;
}

std::string KestrelTest::DataBlock(const std::vector<std::string>& rows,
                                   const std::string& format) {
  const std::size_t chars = rows[0].size() - rows[0].rfind(' ') - 1;
  std::string text =
      common::Format("begin data;\ndimensions ntax=%zu nchar=%zu;\nformat %s;\nmatrix\n",
                     rows.size(), chars, format.c_str());
  for (const std::string& row : rows) text += row + "\n";
  return text + ";\nend;\n";
}

}  // namespace kestrel
