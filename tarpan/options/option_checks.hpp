#pragma once

#include <string>
#include <utility>

#include "tarpan/records/settings.hpp"

namespace tarpan {

// The options of a command line.
class GivenOptions {
 public:
  explicit GivenOptions(std::string letters) : letters_(std::move(letters)) {}
  bool operator()(char letter) const { return letters_.find(letter) != std::string::npos; }

 private:
  std::string letters_;
};

// Ends the run with a message when the options don't fit together, or when one is missing.
// `threaded`: whether the program is the one that heeds -T.
void CheckOptions(const GivenOptions& given, bool threaded, const analysisDef& adef,
                  const treeOptions& options);

}  // namespace tarpan
