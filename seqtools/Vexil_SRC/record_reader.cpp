/*
 * Parses one record of key and value lines between braces into a VexilRecord. A loop over the
 * lines finds where the record begins and ends, and the field table decides whether a line holds a
 * short value or a long text, which may draw further lines from the same stream. Whether the
 * present line ends the record is shared state: the loop sets it, the value readers cut off the
 * closing brace by it, and a quoted text that runs on clears it. Lines with an unknown key are
 * kept as baggage.
 */
#include "seqtools/Vexil_SRC/record_reader.hpp"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>

#include "seqtools/Vexil_SRC/date_text.hpp"
#include "seqtools/Vexil_SRC/field_table.hpp"
#include "seqtools/Vexil_SRC/text_lines.hpp"

namespace vexil {
namespace {

constexpr std::size_t kBraceColumns = 11;  // a '{' further right belongs to a field

void ReportIncomplete() { std::fputs("ReadRecord(): incomplete record.\n", stderr); }

std::string_view TrimStart(std::string_view text) {
  // For a blank text the search gives npos, which substr() would reject with an exception; the
  // minimum turns it into an empty result.
  return text.substr(std::min(text.find_first_not_of(" \t"), text.size()));
}

std::string_view TrimEnd(std::string_view text) {
  // For a blank text npos + 1 wraps to 0, so the result is empty.
  return text.substr(0, text.find_last_not_of(" \t") + 1);
}

// A quoted text, or the next word.
std::string_view ShortValue(std::string_view rest) {
  rest = TrimStart(rest);
  if (!rest.starts_with('"')) return TakeWord(rest);
  rest.remove_prefix(1);
  // Without a closing quote the value runs to the end of the line.
  return rest.substr(0, rest.find('"'));
}

// The value's leading digits, 0 when there are none.
bool ReadNumber(std::string_view value, std::int64_t& number) {
  // Parsing into 32 bits makes a larger value an error although the target has 64. Without digits
  // 0 stays and counts as success: "12ab" gives 12, "ab" gives 0.
  std::int32_t stored = 0;
  // from_chars() accepts a minus sign but no plus sign.
  const std::size_t sign = value.starts_with('+') ? 1 : 0;
  const auto result = std::from_chars(value.data() + sign, value.data() + value.size(), stored);
  number = stored;
  if (result.ec != std::errc::result_out_of_range) return true;
  std::fprintf(stderr, "invalid number %.*s\n", static_cast<int>(value.size()), value.data());
  return false;
}

void ReadDate(std::string_view rest, Date& date) {
  const std::size_t digit = rest.find_first_of("0123456789");
  if (digit == std::string_view::npos) return;
  // Parsing into a copy leaves the record's date as it was when the text is not accepted.
  Date read = date;
  if (strToDate(std::string(rest.substr(digit)) + '\n', read) == 1) date = read;
}

// Reads one record line by line.
class RecordReader {
 public:
  RecordReader(std::istream& stream, VexilRecord& record) : stream_(stream), record_(record) {}

  int Read(bool& cutOff);

 private:
  bool ReadField(std::string_view line);
  bool ReadShortField(const Field& field, std::string_view rest);
  std::string_view WithoutBrace(std::string_view text) const;
  std::optional<std::string> ReadLongText(std::string_view rest, std::string_view lineEnd);

  std::istream& stream_;
  VexilRecord& record_;
  bool closes_ = false;  // the present line ends the record
};

// Cuts at the last '}', which on a closing line is the one that ends the record. A text without a
// brace stays whole.
std::string_view RecordReader::WithoutBrace(std::string_view text) const {
  return closes_ ? text.substr(0, text.rfind('}')) : text;
}

// The quoted text of `rest`, which may go on over the following lines; none when the input ends
// before its closing quote.
std::optional<std::string> RecordReader::ReadLongText(std::string_view rest,
                                                      std::string_view lineEnd) {
  const std::size_t quote = rest.find('"');
  if (quote == std::string_view::npos) return std::string(TrimEnd(TrimStart(WithoutBrace(rest))));
  rest.remove_prefix(quote + 1);
  // The brace goes first, so that a text such as "ACGT"} is seen to end on its own line.
  const std::string_view first = TrimEnd(WithoutBrace(rest));
  if (first.ends_with('"')) return std::string(first.substr(0, first.size() - 1));

  closes_ = false;  // such a brace stands inside the text
  std::string text;
  // Here the uncut `rest` is used, which keeps a brace that belongs to the text. A blank remainder
  // behind the opening quote adds no line.
  if (!TrimEnd(rest).empty()) text.append(rest).append(lineEnd);
  std::string line;
  while (ReadLine(stream_, line)) {
    if (line.find_first_not_of(' ') == std::string::npos) continue;
    const std::string_view trimmed = TrimEnd(line);
    // A quote ends the text only as the last character before trailing blanks; quotes further left
    // are part of it.
    if (trimmed.ends_with('"')) return text.append(trimmed.substr(0, trimmed.size() - 1));
    text.append(line).append(lineEnd);
  }
  return std::nullopt;
}

bool RecordReader::ReadShortField(const Field& field, std::string_view rest) {
  // An unquoted value may touch the closing brace, so the brace must go before the word is taken.
  rest = WithoutBrace(rest);
  if (const auto* text = std::get_if<TextField>(&field.value)) {
    record_.*text->member = ShortValue(rest).substr(0, text->maxLength);
  } else if (const auto* number = std::get_if<NumberField>(&field.value)) {
    return ReadNumber(ShortValue(rest), record_.*number->member);
  } else if (const auto* date = std::get_if<DateField>(&field.value)) {
    ReadDate(rest, record_.*date->member);
  }
  return true;
}

bool RecordReader::ReadField(std::string_view line) {
  std::string_view rest = line.substr(std::min(line.find_first_not_of(" \t{"), line.size()));
  const int number = FindField(TakeWord(rest));
  if (number < 0 || std::holds_alternative<BaggageField>(at[number].value)) {
    // Written back with its brace, the line would close the record in front of later fields.
    record_.baggage.append(WithoutBrace(line)).append("\n");
    return true;
  }
  const bool isSequence = std::holds_alternative<SequenceField>(at[number].value);
  if (!isSequence && !std::holds_alternative<CommentsField>(at[number].value)) {
    return ReadShortField(at[number], rest);
  }
  // Sequence lines are joined without a separator, while comments keep their line breaks.
  std::optional<std::string> text = ReadLongText(rest, isSequence ? "" : "\n");
  if (!text) {
    ReportIncomplete();
    return false;
  }
  if (isSequence) {
    record_.sequence = std::move(*text);
  } else {
    AppendComments(record_, *text);
  }
  return true;
}

int RecordReader::Read(bool& cutOff) {
  bool hasBegun = false;
  std::string line;
  while (ReadLine(stream_, line)) {
    // Trailing blanks and commas don't count when looking for a brace at the end of the line.
    const std::size_t last = line.find_last_not_of(" \t,");
    if (last == std::string::npos) continue;
    const bool isOpening = line[last] == '{';
    if (!hasBegun && !isOpening) continue;
    hasBegun = true;
    // A '{' in column 0 to 10 just opens the record. From column 11 on, the line is read as a
    // field, too.
    if (isOpening && last < kBraceColumns) continue;
    closes_ = line[last] == '}';
    if (closes_ && line.find_first_not_of(" \t") == last) return 1;
    if (!ReadField(line)) return 0;
    // Must be tested after ReadField(), which may have found that the brace was part of a quoted
    // text.
    if (closes_) return 1;
  }
  // Input that ends before any opening brace is a plain end, without a message.
  cutOff = hasBegun;
  if (hasBegun) ReportIncomplete();
  return -1;
}

}  // namespace

int ReadRecord(std::istream& stream, VexilRecord& record, bool* cutOff) {
  InitRecord(record);
  // Makes WriteRecord() write the sequence field even if it stays empty.
  record.hasSequence = true;
  bool isCutOff = false;
  const int result = RecordReader(stream, record).Read(isCutOff);
  if (cutOff != nullptr) *cutOff = isCutOff;
  return result;
}

}  // namespace vexil
