#pragma once

#include <string_view>

#include "tarpan/records/settings.hpp"

namespace tarpan {

// Sets the model of a name such as PROTGAMMAIWAGF. Without such a model nothing changes and the
// result is false.
bool modelExists(std::string_view name, analysisDef& adef);

// The names that the models for each kind of data go by.
extern const char* const kModelNames;

}  // namespace tarpan
