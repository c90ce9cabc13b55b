/*
 * Reads a file in blocks through one position, used_, that the methods of a CharacterFile share.
 * Buffered refills the block once it is used up, and the other readers are built on it. A view
 * from Buffered is good only until the next refill.
 */
#include "tarpan/alignment/character_file.hpp"

#include <filesystem>
#include <limits>

#include "common/byte_order_mark.hpp"
#include "tarpan/base/run_end.hpp"

namespace tarpan {
namespace {

constexpr std::size_t kBlockSize = 1 << 18;

std::uint64_t SizeOf(const std::string& path) {
  std::error_code error;
  const bool regular = std::filesystem::is_regular_file(path, error);
  const std::uint64_t size = regular ? std::filesystem::file_size(path, error) : 0;
  return regular && !error ? size : std::numeric_limits<std::uint64_t>::max();
}

}  // namespace

CharacterFile::CharacterFile(const std::string& path)
    : path_(path), file_(myfopen(path, "rb")), size_(SizeOf(path)), block_(kBlockSize) {
  // Buffered goes on from where the stream stands, so this must come before it.
  common::SkipByteOrderMark(file_.get());
}

std::string_view CharacterFile::Buffered() {
  if (used_ == filled_) {
    used_ = 0;
    filled_ = std::fread(block_.data(), 1, block_.size(), file_.get());
    // fread returns 0 at the end and on failure alike; without this a failed read would pass as an
    // end.
    if (std::ferror(file_.get()) != 0) {
      Refuse("The file %s can not be read, exiting ...\n", path_.c_str());
    }
  }
  return {block_.data() + used_, filled_ - used_};
}

int CharacterFile::Peek() {
  const std::string_view text = Buffered();
  // The cast keeps byte 255 from being taken for EOF.
  return text.empty() ? EOF : static_cast<unsigned char>(text[0]);
}

void CharacterFile::SkipWhite() {
  while (whitechar(Peek())) Skip(1);
}

void CharacterFile::SkipLine() {
  for (int character = Peek(); character != EOF; character = Peek()) {
    Skip(1);
    // Of \r\n only the \r is used up, so the next call sees an empty line.
    if (character == '\n' || character == '\r') return;
  }
}

std::string CharacterFile::Word(std::size_t most) {
  std::string word;
  while (word.size() < most && Peek() != EOF && !whitechar(Peek())) {
    word += static_cast<char>(Peek());
    Skip(1);
  }
  return word;
}

std::string WholeText(const std::string& path) {
  CharacterFile file(path);
  std::string text;
  while (file.Peek() != EOF) {
    text += file.Buffered();
    file.Skip(file.Buffered().size());
  }
  return text;
}

}  // namespace tarpan
