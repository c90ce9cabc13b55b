#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "common/testing/program_test.hpp"
#include "kestrel/base/types.hpp"

namespace kestrel {

// Runs commands in the test's own process, in a folder of the test's own. Every test starts with
// all records as at the program's start, with seeds 1, and with questions switched off.
class KestrelTest : public common::ProgramTest {
 protected:
  KestrelTest();
  ~KestrelTest() override;

  // Runs commands or a whole NEXUS text, line by line as from a file, up to the first failure.
  // `printed` holds what they print.
  Status Execute(const std::string& text);
  std::string printed;
  using ProgramTest::Run;
  void Run(const std::string& commands);  // as Execute, and the test fails with them

  // A data block for Execute, from rows such as "ape ACGT" without ambiguous entries.
  static std::string DataBlock(const std::vector<std::string>& rows,
                               const std::string& format = "datatype=dna gap=- missing=?");

 private:
  std::filesystem::path formerFolder_;
};

}  // namespace kestrel
