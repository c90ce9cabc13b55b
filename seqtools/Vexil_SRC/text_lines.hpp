#pragma once

#include <istream>
#include <string>
#include <string_view>

namespace vexil {

// The next line of any length without its line end, "\n" or "\r\n". False when none is left.
bool ReadLine(std::istream& stream, std::string& line);

// Takes the next word, ended by a blank, off the front of the text.
std::string_view TakeWord(std::string_view& text);

}  // namespace vexil
