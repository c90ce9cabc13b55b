#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vexil {

struct VexilCondition {
  std::string comparison;  // "<", ">", "==", "!=", ">=" or "<="
  int field = 0;           // its number
  std::string value;

  bool operator==(const VexilCondition&) const = default;
};

// Reads a condition like `name=="abc"`; the text "null" stands for none. The result is 0 after a
// message on standard error, else 1.
int GetCond(std::string_view text, std::optional<VexilCondition>& condition);

// Reads field keys with commas between them and returns their number. "all" gives 25 and the single
// number -1; the result is 0 after a message on standard error.
int GetFields(std::string_view text, std::vector<int>& numbers);

}  // namespace vexil
