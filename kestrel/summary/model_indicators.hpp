#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kestrel {

// The models that the values 0, 1, ... of a column stand for; none when the column holds a
// parameter.
const std::vector<std::string>& ModelElementsOf(std::string_view header);

}  // namespace kestrel
