#pragma once

#include <string>
#include <string_view>

namespace tarpan {

// The text as it stands between the quotes of a JSON string. Bytes that aren't UTF-8 are taken for
// Latin-1.
std::string JsonText(std::string_view text);

}  // namespace tarpan
