/*
 * Converts between the program's byte strings and the toolkit's text.
 */
#include "ormolu/application/text.hpp"

namespace ormolu {

wxString ToText(const std::string& text) {
  const wxString decoded = wxString::FromUTF8(text);
  // FromUTF8 gives an empty string for bytes that aren't UTF-8.
  return decoded.empty() ? wxString(text.c_str(), wxConvISO8859_1, text.size()) : decoded;
}

std::string ToPath(const wxString& name) { return std::string(name.fn_str()); }

}  // namespace ormolu
