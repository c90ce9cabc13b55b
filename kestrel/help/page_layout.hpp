#pragma once

#include <string_view>

namespace kestrel {

// Help texts fill lines of 81 characters: three blanks, 75 columns of text, three blanks.
void PrintRule();
void PrintBlankLine();
void PrintTextLine(std::string_view line);  // behind the three blanks, filled up
void PrintCentredTitle(std::string_view title);

// Prints a text of paragraphs between blank lines, each filled anew:
//   "> words"       a line as it stands, indented, for what users type
//   "= Name: words" an option with its description
//   "# words"       a reference, with its further lines indented
void PrintPageText(std::string_view text);

}  // namespace kestrel
