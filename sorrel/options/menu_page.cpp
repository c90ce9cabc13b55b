/*
 * Shows a menu page, reads one typed line and applies its first letter to the settings.
 * RunMenuPage handles a single key and returns; a change of page or the wish to start is only
 * noted in curr_interface or ready_to_go, for the caller to act on. Keys are read through AskKey,
 * which ends the run once the input is used up.
 */
#include "sorrel/options/menu_page.hpp"

#include <cctype>

#include "common/format.hpp"
#include "sorrel/trees/progress.hpp"

namespace sorrel {
namespace {

// "Menu : Substitution Model" has 25 characters, so it gets (98 - 25) / 2 = 36 blanks before it
// and 37 after. The text must not be longer than 98 characters, because the subtraction is
// unsigned.
void PrintTitle(const char* title) {
  constexpr int kWidth = 98;
  const std::string text = common::Format("Menu : %s", title);
  const std::string margin((kWidth - text.size()) / 2, ' ');
  const std::string end(kWidth - margin.size() - text.size(), ' ');
  const std::string dots(text.size(), '.');
  for (const std::string& line : {dots, text, dots}) {
    Sorrel_Printf("%s%s%s\n", margin.c_str(), line.c_str(), end.c_str());
  }
}

void ShowPage(const MenuPage& page, const Run_Options& options) {
  Clear();
  Print_Banner(stdout);
  if (page.showsDataSet && options.curr_data_set != 0) Print_Data_Set_Number(options, stdout);
  Sorrel_Printf("\n\n");
  PrintTitle(page.title);
  Sorrel_Printf(
      "\n\n"
      "                [+] .................................... Next sub-menu\n"
      "                [-] ................................ Previous sub-menu\n"
      "                [Y] .............................. Launch the analysis\n\n");
  for (const MenuLine& line : page.lines) {
    Sorrel_Printf("                [%c] %s  %-15s \n", line.key, line.label, line.value.c_str());
  }
  Sorrel_Printf(
      "%s. Are these settings correct ? (type '+', '-', 'Y' or other letter for one to change)  ",
      page.beforeQuestion);
}

}  // namespace

void RunMenuPage(const MenuPage& page, Run_Options& options) {
  ShowPage(page, options);
  const char key = AskKey();
  if (key == '+') options.curr_interface = page.next;
  if (key == '-') options.curr_interface = page.previous;
  if (key == 'Y') options.ready_to_go = true;
  // Shown lines are searched before hidden ones, and the first match ends the search. A letter in
  // neither list changes nothing.
  for (const std::vector<MenuLine>* lines : {&page.lines, &page.hidden}) {
    for (const MenuLine& line : *lines) {
      if (line.key == key) return line.change(options);
    }
  }
}

void Clear() { Sorrel_Printf("\033[2J\033[H"); }

char AskKey() {
  const int key = ReadKey();
  if (key == EOF) Exit("\n");
  // A whole word counts as its first letter; its rest must not answer the next question.
  for (int rest = key; rest != '\n' && rest != EOF;) rest = ReadKey();
  return static_cast<char>(std::toupper(key));
}

// After a wrong answer an empty line means no, whatever was suggested at first. The eleventh wrong
// answer ends the run.
bool AskYesOrNo(const char* question, bool yesByDefault) {
  for (int wrong = 0;; ++wrong) {
    Sorrel_Printf("%s%s ", question, yesByDefault ? "[Y/n]" : "[N/y]");
    const char answer = AskKey();
    if (answer == '\n') return yesByDefault;
    if (answer == 'Y' || answer == 'N') return answer == 'Y';
    if (wrong == kMaxWrongAnswers) Exit("\n. Err : wrong answers !");
    yesByDefault = false;
  }
}

std::string YesOrNo(bool flag) { return flag ? "yes" : "no"; }

}  // namespace sorrel
