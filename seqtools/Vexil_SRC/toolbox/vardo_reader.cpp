/*
 * Reads sequences from text in which a line with '#' opens one. ReadVardotoVexil collects many
 * records, using ReadHeader for the identifier and AppendElements for the rows below it; ReadVardo
 * takes a single sequence and fills the caller's record directly.
 */
#include "seqtools/Vexil_SRC/toolbox/vardo_reader.hpp"

#include <algorithm>
#include <cstdio>
#include <string>
#include <string_view>

#include "seqtools/Vexil_SRC/text_lines.hpp"

namespace vexil {
namespace {

constexpr std::size_t kMaxTextLength = 31;

void ReadHeader(std::string_view identifier, VexilRecord& record) {
  // Without a mark the direction keeps its default. The mark is removed before the cut to 31
  // characters, so a long identifier doesn't lose it unread.
  if (identifier.ends_with('<') || identifier.ends_with('>')) {
    record.direction = identifier.ends_with('<') ? 2 : 1;
    identifier.remove_suffix(1);
  }
  record.sequence_id = identifier.substr(0, kMaxTextLength);
}

// Gaps in front of the first base only move the sequence.
void AppendElements(std::string_view elements, VexilRecord& record) {
  // This holds across lines: the rows "--" and "-T-" move the offset by 2 and then 1, and the gap
  // after T is kept.
  if (record.seqlen() == 0) {
    const std::size_t gaps = std::min(elements.find_first_not_of('-'), elements.size());
    record.offset += static_cast<std::int64_t>(gaps);
    elements.remove_prefix(gaps);
  }
  record.sequence.append(elements);
}

}  // namespace

int ReadVardotoVexil(std::istream& stream, std::vector<VexilRecord>& records) {
  records.clear();
  std::string line;
  while (ReadLine(stream, line)) {
    // For a line of blanks find_last_not_of gives npos, and npos + 1 is 0, so the whole line goes.
    line.erase(line.find_last_not_of(" \t") + 1);
    if (line.empty() || line == "#") continue;
    if (line[0] == '#') {
      ReadHeader(line.substr(1), records.emplace_back());
    } else if (!records.empty()) {
      AppendElements(line, records.back());
    }
  }
  return static_cast<int>(records.size());
}

int ReadVardo(std::istream& stream, VexilRecord& record) {
  std::string line;
  while (ReadLine(stream, line)) {
    std::string_view rest = line;
    if (line.starts_with("sequence-ID")) {
      TakeWord(rest);
      record.sequence_id = TakeWord(rest).substr(0, kMaxTextLength);
    } else if (line.starts_with('#')) {
      // Without a space the count is npos - 1, which substr limits to the end. The name is copied
      // before the loop below overwrites `line`, which `rest` refers to.
      record.name = rest.substr(1, rest.find(' ') - 1).substr(0, kMaxTextLength);
      // The loop reads to the end of the stream, so a later '#' line is not taken as a header.
      record.sequence.clear();
      while (ReadLine(stream, line)) record.sequence.append(line);
      if (record.seqlen() == 0) {
        std::fputs("\nSequence is empty.\n", stderr);
        return 0;
      }
    }
  }
  return -1;
}

}  // namespace vexil
