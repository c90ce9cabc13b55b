#pragma once

#include <optional>
#include <string>

namespace sorrel {

// The number that a text begins with; the rest of the text doesn't matter. Nothing when there is
// none, or when it is too large.
std::optional<int> LeadingInt(const std::string& text);
std::optional<double> LeadingNumber(const std::string& text);

// The same, for settings that have a range.
std::optional<int> PositiveInt(const std::string& text);
std::optional<double> PositiveNumber(const std::string& text);
std::optional<double> Proportion(const std::string& text);  // 0 to 1
std::optional<double> GammaShape(const std::string& text);  // 1e-10 or more

// What ends the name of every output file of the run: at most 99 characters.
std::optional<std::string> RunName(const std::string& text);

}  // namespace sorrel
