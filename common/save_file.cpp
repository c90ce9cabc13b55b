/*
 * Saves files so that the old content stays until the new one is complete: it is written to a
 * second file in the same folder, which then takes the name by a rename. The second file's ending
 * holds the process number, and by this pattern RemoveUnfinished finds what an interrupted save
 * has left. HoldsFile runs the same kind of writer but compares its output with a file instead of
 * storing it.
 */
#include "common/save_file.hpp"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <vector>

#include <unistd.h>

namespace common {
namespace {

namespace fs = std::filesystem;

// On the disk itself, if wanted: otherwise a power failure could leave a renamed file empty.
bool WriteWhole(const fs::path& path, const FileWriter& write, bool toDisk) {
  std::FILE* const file = std::fopen(path.c_str(), "wb");
  if (file == nullptr) return false;
  write(file);
  // The writer returns nothing, so its errors are found through the flag of the stream.
  const bool written =
      std::fflush(file) == 0 && std::ferror(file) == 0 && (!toDisk || fsync(fileno(file)) == 0);
  // Closing comes first in the condition, so that it happens after a failure too.
  return std::fclose(file) == 0 && written;
}

// Where the new content is written, up to the number of the process.
constexpr std::string_view kNewEnding = ".new";

// Keeps RemoveUnfinished to endings such as ".new42"; ".new" and ".newer" are left alone.
bool IsNumber(std::string_view text) {
  return !text.empty() && text.find_first_not_of("0123456789") == std::string_view::npos;
}

}  // namespace

bool SaveFile(const std::string& path, std::string_view text) {
  return SaveFile(path, [&](std::FILE* file) { std::fwrite(text.data(), 1, text.size(), file); });
}

bool SaveFile(const std::string& path, const FileWriter& write) {
  std::error_code error;
  fs::path target = path;
  if (fs::exists(target, error)) {
    // A device or a pipe can't be replaced, a link stays one, and a protected file is left alone.
    if (!fs::is_regular_file(target, error)) return WriteWhole(target, write, false);
    target = fs::canonical(target, error);
    // A rename asks only for rights to the folder, so the file's own protection is checked here.
    if (error || access(target.c_str(), W_OK) != 0) return false;
  }
  // A rename can't cross file systems, hence the same folder. Process 42 writes a.txt to
  // a.txt.new42.
  const fs::path beside = target.string() + std::string(kNewEnding) + std::to_string(getpid());
  if (WriteWhole(beside, write, true)) {
    fs::rename(beside, target, error);
    if (!error) return true;
  }
  fs::remove(beside, error);
  return false;
}

bool HoldsFile(const std::string& path, const FileWriter& write) {
  struct Comparison {
    std::FILE* file;
    std::vector<char> block;
    bool isEqual = true;
  };
  Comparison comparison{std::fopen(path.c_str(), "rb"), {}};
  if (comparison.file == nullptr) return false;
  // Gets the printed text in pieces of any size, and the file's position moves along with them.
  // After a difference nothing more is read.
  const auto compare = [](void* cookie, const char* text, std::size_t size) {
    auto& [file, block, isEqual] = *static_cast<Comparison*>(cookie);
    block.resize(size);
    isEqual = isEqual && std::fread(block.data(), 1, size, file) == size &&
              std::equal(block.begin(), block.end(), text);
    // Reports each piece as written, so the writer sees no error even when the content differs.
    return static_cast<ssize_t>(size);
  };
  std::FILE* const printed = fopencookie(&comparison, "w", {nullptr, compare, nullptr, nullptr});
  if (printed != nullptr) {
    write(printed);
    // Closing hands the last buffered piece to `compare`, so it has to come before the result is
    // read.
    std::fclose(printed);
  }
  // Anything left means that the file is longer than the text.
  const bool isAtEnd = std::fgetc(comparison.file) == EOF;
  std::fclose(comparison.file);
  return printed != nullptr && comparison.isEqual && isAtEnd;
}

void RemoveUnfinished(const std::string& path) {
  std::error_code ignored;
  // Follows links as SaveFile does, but accepts a target that doesn't exist.
  const fs::path target = fs::weakly_canonical(fs::absolute(path, ignored), ignored);
  const std::string start = target.filename().string() + std::string(kNewEnding);
  // Collected first, so that nothing is removed while the folder is being read.
  std::vector<fs::path> unfinished;
  for (fs::directory_iterator entry(target.parent_path(), ignored), end; entry != end;
       entry.increment(ignored)) {
    const std::string name = entry->path().filename().string();
    if (name.starts_with(start) && IsNumber(name.substr(start.size()))) {
      unfinished.push_back(entry->path());
    }
  }
  for (const fs::path& file : unfinished) fs::remove(file, ignored);
}

}  // namespace common
