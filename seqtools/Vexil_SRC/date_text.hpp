#pragma once

#include <string>

#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

// Reads "month/day/year hour:minute:second", with "am" or "pm" behind it or no time at all. The
// result is 1, or 0 after a message on standard error.
int strToDate(const std::string& text, Date& date);

}  // namespace vexil
