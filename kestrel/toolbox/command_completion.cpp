/*
 * Completes command names for an interactive prompt. readline_completion drains command_generator,
 * which walks the command table and keeps its place between calls in a static index, so two walks
 * can't be interleaved.
 */
#include "kestrel/toolbox/command_completion.hpp"

#include "kestrel/base/text.hpp"
#include "kestrel/language/command_tables.hpp"

namespace kestrel {

std::optional<std::string> command_generator(std::string_view prefix, int state) {
  static std::size_t next = 0;
  if (state == 0) next = 0;
  while (next < commandTables.commands.size()) {
    // The index moves on before the test, so the next call resumes behind a match instead of
    // returning it again.
    const char* const name = commandTables.commands[next++].name;
    if (IsConsistentWith(prefix, name)) return name;
  }
  return std::nullopt;
}

std::vector<std::string> readline_completion(std::string_view text, int start) {
  std::vector<std::string> names;
  if (start != 0) return names;
  for (auto name = command_generator(text, 0); name; name = command_generator(text, 1)) {
    names.push_back(*name);
  }
  return names;
}

}  // namespace kestrel
