#pragma once

#include <cstdio>
#include <functional>
#include <string>
#include <string_view>

namespace common {

// Makes `text` the whole content of the file. It is written beside the file first and then renamed,
// so a full disk or a crash leaves an older file as it was. False when any of this failed.
[[nodiscard]] bool SaveFile(const std::string& path, std::string_view text);

// The same for what `write` prints, which needn't fit into the memory.
using FileWriter = std::function<void(std::FILE* file)>;
[[nodiscard]] bool SaveFile(const std::string& path, const FileWriter& write);

// Whether the file holds exactly what `write` prints.
[[nodiscard]] bool HoldsFile(const std::string& path, const FileWriter& write);

// Removes what is left beside the file when the program was ended while it saved it.
void RemoveUnfinished(const std::string& path);

}  // namespace common
