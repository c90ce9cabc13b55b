#pragma once

#include <string>
#include <vector>

#include "sorrel/base/console.hpp"
#include "sorrel/records/settings.hpp"

namespace sorrel {

// A setting that a page shows, and what its letter does.
struct MenuLine {
  char key;
  const char* label;
  std::string value;
  void (*change)(Run_Options& options);
};

enum MenuPageNumber { kInputPage = 0, kModelPage = 2, kSearchPage = 3, kSupportPage = 4 };

struct MenuPage {
  const char* title;
  int previous;
  int next;
  std::vector<MenuLine> lines{};
  std::vector<MenuLine> hidden{};  // letters that answer although the page doesn't show them
  bool showsDataSet = false;
  const char* beforeQuestion = "\n\n";
};

// Shows a page, reads a key and does what it stands for.
void RunMenuPage(const MenuPage& page, Run_Options& options);

// Clears the screen.
void Clear();

// The first character of a typed line, in upper case; a line break for an empty line.
char AskKey();

bool AskYesOrNo(const char* question, bool yesByDefault);

// Ends the dialogue after this many wrong answers to one question.
inline constexpr int kMaxWrongAnswers = 10;

// Asks until `read` takes the typed line. The run ends with `failure` after too many wrong ones.
template <class Read>
auto AskValue(const char* question, Read read, const char* complaint, const char* failure) {
  Sorrel_Printf("%s", question);
  for (int wrong = 0;; ++wrong) {
    if (const auto value = read(Getstring_Stdin())) return *value;
    if (wrong == kMaxWrongAnswers) Exit(failure);
    Sorrel_Printf("%s\n. Enter a new value > ", complaint);
  }
}

std::string YesOrNo(bool flag);

}  // namespace sorrel
