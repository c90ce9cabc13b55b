#pragma once

#include <string>

#include <wx/string.h>

namespace ormolu {

// Text of a tree file: UTF-8, or ISO 8859-1 where it isn't.
wxString ToText(const std::string& text);

// A file's name as the system knows it.
std::string ToPath(const wxString& name);

}  // namespace ormolu
