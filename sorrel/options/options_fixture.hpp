#pragma once

#include <cstdio>
#include <functional>
#include <string>

#include "common/testing/program_test.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/records/settings.hpp"

namespace sorrel {

// What a test expects of the settings, written HOLDS(optim.opt_topo && !run.quiet).
using SettingsCheck = bool (*)(const Run_Options& run, const Subst_Model& model,
                               const Optim_Settings& optim);
#define HOLDS(condition)                                                                      \
  [](const Run_Options& run, const Subst_Model& model, const Optim_Settings& optim) -> bool { \
    return (void)run, (void)model, (void)optim, condition;                                    \
  }

// Reads settings in a folder that holds the alignment "a.phy" and the tree "a.tree". What the user
// types is a text.
class OptionsFixture : public common::ProgramTest {
 protected:
  OptionsFixture() {
    Write("a.phy", "3 4\na ACGT\nb ACGT\nc ACGT\n");
    Write("a.tree", "(a,b,c);\n");
    Type("");
    console = {};
  }

  std::string Path(const std::string& name) const { return (Folder() / name).string(); }

  void Type(const std::string& text) const {
    Write("typed", text);
    ASSERT_NE(std::freopen(Path("typed").c_str(), "r", stdin), nullptr);
  }

  // What the screen shows while `read` works. `end` becomes the message that ended the run.
  static std::string Screen(const std::function<void()>& read, std::string* end = nullptr) {
    testing::internal::CaptureStdout();
    try {
      read();
    } catch (const RunEnd& stop) {
      if (end != nullptr) *end = stop.Message();
      return testing::internal::GetCapturedStdout();
    }
    if (end != nullptr) *end = "the run goes on";
    return testing::internal::GetCapturedStdout();
  }
};

}  // namespace sorrel
