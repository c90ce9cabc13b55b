/*
 * Runs commands inside the test's process and collects what they print. The constructor moves to
 * the test's folder and resets the global records, Execute feeds the parser line by line, and the
 * destructor resets the records again and returns to the former folder.
 */
#include "kestrel/program/testing/kestrel_test.hpp"

#include <sstream>

#include "common/format.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/language/character_check.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/program/command_table.hpp"
#include "kestrel/program/start_up.hpp"

namespace kestrel {
namespace {

// Ends with its scope, also when a command throws.
class Capture {
 public:
  explicit Capture(std::string& text) : text_(text) { testing::internal::CaptureStdout(); }
  // Runs after the return value is made, so `printed` gets its new text, in place of the old, only
  // when Execute returns.
  ~Capture() { text_ = testing::internal::GetCapturedStdout(); }
  Capture(const Capture&) = delete;
  Capture& operator=(const Capture&) = delete;

 private:
  std::string& text_;
};

}  // namespace

KestrelTest::KestrelTest() : formerFolder_(std::filesystem::current_path()) {
  std::filesystem::current_path(Folder());
  SetUpParms();
  InitializeKestrel();
  // Set after InitializeKestrel, which puts the settings back to their defaults.
  settings.autoClose = YES;
  settings.noWarn = YES;
}

KestrelTest::~KestrelTest() {
  InitializeKestrel();
  std::filesystem::current_path(formerFolder_);
}

Status KestrelTest::Execute(const std::string& text) {
  const Capture capture(printed);
  // A failed command may leave the parser halfway, so each call starts afresh.
  parser = {};
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    parser.foundNewLine = YES;
    if (CheckStringValidity(line) != NO_ERROR) return ERROR;
    const Status status = ParseCommand(line);
    if (status != NO_ERROR) return status;
  }
  return NO_ERROR;
}

void KestrelTest::Run(const std::string& commands) {
  ASSERT_EQ(Execute(commands), NO_ERROR) << commands << "\n" << printed;
}

std::string KestrelTest::DataBlock(const std::vector<std::string>& rows,
                                   const std::string& format) {
  // For "ape ACGT" this is 8 - 3 - 1 = 4. `rows` must not be empty.
  const std::size_t chars = rows[0].size() - rows[0].rfind(' ') - 1;
  std::string text =
      common::Format("begin data;\ndimensions ntax=%zu nchar=%zu;\nformat %s;\nmatrix\n",
                     rows.size(), chars, format.c_str());
  for (const std::string& row : rows) text += row + "\n";
  return text + ";\nend;\n";
}

}  // namespace kestrel
