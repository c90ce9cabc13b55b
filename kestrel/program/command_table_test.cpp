/*
 * Checks the rules that the two command tables have to keep for the parser, after SetUpParms has
 * put them in place. Nothing is parsed here; the tests only walk through the rows.
 */
#include "kestrel/program/command_table.hpp"

#include <gtest/gtest.h>

#include "kestrel/base/text.hpp"
#include "kestrel/language/command_tables.hpp"
#include "kestrel/language/tokens.hpp"

namespace kestrel {
namespace {

TEST(CommandTable, HoldsTogether) {
  SetUpParms();
  const auto& [commands, parameters] = commandTables;
  for (const ParamTableEntry& row : parameters) {
    const std::string_view values = row.allowedValues;
    // A list of allowed values ends with the separator, so "Yes|No|" passes and "Yes|No" fails.
    EXPECT_TRUE(values.empty() || values.ends_with('|')) << row.name;
  }
  for (const CommandEntry& command : commands) {
    for (const short row : command.paramIndex) {
      ASSERT_LT(row, static_cast<int>(parameters.size())) << command.name;
    }
    const bool wantsParameter =
        (command.expectAfterName & Expecting(TOKEN_PARAMETER)) != 0 || command.takesAllTokens;
    EXPECT_EQ(wantsParameter, !command.paramIndex.empty()) << command.name;
  }
}

TEST(CommandTable, PutsExactNamesBeforeLongerOnes) {
  SetUpParms();
  const auto& commands = commandTables.commands;
  // The lookup stops at an exact name, so "ss" has to come before "ssp".
  for (std::size_t i = 0; i < commands.size(); ++i) {
    for (std::size_t j = 0; j < i; ++j) {
      // The later name is the one tested as a possible short form of the earlier one, which is why
      // j stays below i.
      EXPECT_FALSE(IsConsistentWith(commands[i].name, commands[j].name)) << commands[i].name;
    }
  }
}

}  // namespace
}  // namespace kestrel
