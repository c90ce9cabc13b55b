#pragma once

#include <optional>
#include <string>
#include <vector>

#include "marram/base/settings.hpp"

namespace marram {

// What one run is asked to do.
struct Request {
  Settings settings;
  bool wantsHelp = false;
  std::optional<std::string> listFile;      // -if
  std::optional<std::string> chromatogram;  // -c
  std::optional<std::string> sequenceId;    // -a
  std::optional<std::string> dumpFile;      // -d
  std::string outputName = "tmp_seq.calls";
  // What the window is centered on: a stored call, an own call or a trace point.
  std::optional<int> storedCall, ownCall, location;
};

// Sets what the options ask for whose whole name is an argument. False, with a message, when one of
// them can't be followed.
struct OptionWord {
  std::string name;
  std::optional<std::string> value;  // the argument after it, if the option takes one
};
[[nodiscard]] bool ParseOptions(const std::vector<OptionWord>& words, Settings& settings);

// Reads all arguments but the program's name. Nothing, with a message, when one can't be followed.
std::optional<Request> ParseCommandLine(const std::vector<std::string>& arguments);

void usage();

}  // namespace marram
