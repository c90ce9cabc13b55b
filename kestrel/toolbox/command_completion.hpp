#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace kestrel {

// Hands out the command names that begin with the prefix, ignoring case, one for each call and none
// after the last. State 0 starts over.
std::optional<std::string> command_generator(std::string_view prefix, int state);

// What may stand for a word that begins at `start` of a line: a command name at its beginning.
std::vector<std::string> readline_completion(std::string_view text, int start);

}  // namespace kestrel
