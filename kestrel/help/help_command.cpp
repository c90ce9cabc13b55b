/*
 * Answers the help command, given a word with the page of that command and otherwise with a
 * listing. DoHelpParm resolves the word with FindCommand, GetUserHelp prints the page and, where
 * kEnds has an entry, a table after it, and DoHelp prints the listing if no word came. The two
 * steps meet in parser.foundFirst, which is set after a page and cleared when the command ends.
 */
#include "kestrel/help/help_command.hpp"

#include <algorithm>
#include <array>
#include <initializer_list>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/help/help_pages.hpp"
#include "kestrel/help/page_layout.hpp"
#include "kestrel/help/settings_table.hpp"
#include "kestrel/language/command_tables.hpp"
#include "kestrel/language/parser.hpp"

namespace kestrel {
namespace {

// What follows the text of a page.
struct PageEnd {
  // Compared exactly with the command's name, so it is spelled as in the command table.
  std::string_view name;
  void (*printTable)();
  bool blankLineAfter = true;
  // Off where the table prints the last rule of the page, as PrintConstraintTable does.
  bool ruleAfter = true;
};
constexpr auto kEnds = std::to_array<PageEnd>({
    {"Calibrate", PrintCalibrationTable},
    {"Comparetree", PrintComparetreeTable},
    {"Constraint", PrintConstraintTable, false, false},
    {"Lset", PrintLsetTables, false, false},
    {"Manual", PrintManualTable},
    {"Mcmc", [] { PrintSettings("Mcmc"); }, false},
    {"Mcmcp", [] { PrintSettings("Mcmc"); }, false},
    {"Plot", PrintPlotTable},
    {"Prset", PrintPrsetTables, false, false},
    {"Report", PrintReportTables, false, false},
    {"Set", PrintSetTable},
    {"Speciespartition", PrintSpeciespartitionTable, false, false},
    {"Ss", PrintSsTable},
    {"Ssp", PrintSsTable},
    {"Sump", PrintSumpTable},
    {"Sumss", PrintSumssTable, false},
    {"Sumt", PrintSumtTable},
});

const HelpPage* FindPage(std::string_view name) {
  for (const auto pages : {DataPages(), ModelPages(), RunPages(), GeneralPages()}) {
    const auto page = std::ranges::find(pages, name, &HelpPage::name);
    if (page != pages.end()) return &*page;
  }
  return nullptr;
}

void PrintLogFileName() {
  PrintTextLine("Filename       -- Name of log file (currently, the name of the log");
  PrintTextLine("                  file is \"" + settings.logFileName + "\").");
}

void PrintCommands(int useContext) {
  std::size_t width = 0;
  // Row 0 is left out of the listing. The width is taken over both groups and the hidden rows, so
  // the two listings line up.
  const auto commands = commandTables.commands.subspan(1);
  for (const CommandEntry& row : commands) width = std::max(width, std::string(row.name).size());
  std::string list;
  for (const CommandEntry& row : commands) {
    if (row.useContext != useContext || !row.shownInHelp) continue;
    list += common::Format("   %-*s -- %s\n", static_cast<int>(width), row.name, row.description);
  }
  // Passed as an argument, since a percent sign in a description would otherwise be read as a
  // format.
  KestrelPrint("%s", list.c_str());
}

// The row that the word names, or begins alone.
const CommandEntry* FindCommand(const std::string& word) {
  const CommandEntry* found = nullptr;
  int numMatches = 0;
  for (const CommandEntry& row : commandTables.commands) {
    if (!IsConsistentWith(word, row.name)) continue;
    ++numMatches;
    found = &row;
    // A word of full length wins over longer names: ss begins both Ss and Ssp but picks Ss.
    // Without this rule it would be ambiguous, as l is with Log and Lset.
    if (std::string_view(row.name).size() == word.size()) {
      numMatches = 1;
      break;
    }
  }
  if (numMatches == 1) return found;
  PrintMessage("%s command \"%s\"\n", numMatches == 0 ? "Could not find" : "Ambiguous",
               word.c_str());
  return nullptr;
}

}  // namespace

void PrintCommandListing() {
  PrintRule();
  PrintTextLine("Commands that are available from the command");
  PrintTextLine("line or from a Kestrel block include:");
  PrintBlankLine();
  PrintCommands(0);
  PrintBlankLine();
  PrintTextLine("Commands that should be in a NEXUS file (data");
  KestrelPrint("%-93s\n", "   block, trees block or taxa block) include:");
  PrintBlankLine();
  PrintCommands(1);
  PrintBlankLine();
  PrintTextLine("Note that this program supports the use of the shortest unambiguous");
  PrintTextLine("spelling of the above commands (e.g., \"exe\" instead of \"execute\").");
  PrintRule();
}

Status GetUserHelp(std::string_view name) {
  const HelpPage* const page = FindPage(name);
  // Nothing has been printed at this point, so the caller's message stands alone.
  if (page == nullptr) return ERROR;
  PrintRule();
  PrintTextLine(name);
  PrintPageText(page->text);
  PrintPageText(page->more);
  if (name == "Log") PrintLogFileName();
  const auto end = std::ranges::find(kEnds, name, &PageEnd::name);
  if (end != kEnds.end()) {
    PrintBlankLine();
    end->printTable();
    if (end->blankLineAfter) PrintBlankLine();
    if (!end->ruleAfter) return NO_ERROR;
  }
  PrintRule();
  return NO_ERROR;
}

Status DoHelpParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (parser.expecting != Expecting(TOKEN_WORD)) return ERROR;
  const CommandEntry* const command = FindCommand(tkn);
  if (command == nullptr) return ERROR;
  // A command without a page gets a message, and help still succeeds.
  if (GetUserHelp(command->name) != NO_ERROR) {
    PrintMessage("Problem getting help for command \"%s\"\n", command->name);
  }
  // One word per command: help lset mcmc fails at the second.
  parser.expecting = Expecting(TOKEN_SEMICOLON);
  parser.foundFirst = YES;
  return NO_ERROR;
}

Status DoHelp() {
  if (!parser.foundFirst) PrintCommandListing();
  // Cleared so that the mark of this command's page doesn't suppress a later listing.
  parser.foundFirst = NO;
  return NO_ERROR;
}

}  // namespace kestrel
