/*
 * Writes a record as key and value lines between braces, in the form that ReadRecord() reads. For
 * each chosen field, std::visit picks the overload for its kind, which writes the value or reports
 * that there is none. The opening brace is put off until the first field that has a value, and the
 * closing one depends on the same flag, so a record without values leaves the stream untouched.
 */
#include "seqtools/Vexil_SRC/record_writer.hpp"

#include <algorithm>
#include <array>
#include <numeric>
#include <string_view>

#include "common/format.hpp"
#include "seqtools/Vexil_SRC/field_table.hpp"

namespace vexil {
namespace {

constexpr std::size_t kLineElements = 60;

// Writes the fields of one record. Each call says whether there was anything to write.
class FieldWriter {
 public:
  FieldWriter(std::ostream& stream, const VexilRecord& record, const Field& field, bool isFirst)
      : stream_(stream), record_(record), field_(field), isFirst_(isFirst) {}

  bool operator()(const TextField& text) const {
    const std::string& value = record_.*text.member;
    if (value.empty()) return false;
    StartLine() << '"' << value << '"';
    return true;
  }

  bool operator()(const NumberField& number) const {
    const std::int64_t value = record_.*number.member;
    // Each number field has its own value that stands for a missing number.
    if (value == number.absent) return false;
    StartLine() << std::to_string(value);
    return true;
  }

  bool operator()(const DateField& dateField) const {
    const Date& date = record_.*dateField.member;
    if (date.year == 0) return false;
    StartLine() << common::Format("%d/%d/%d  ", date.month, date.day, date.year);
    // A negative hour marks a date without a time of day.
    if (date.hour >= 0) stream_ << common::Format("%d:%d:%d", date.hour, date.minute, date.second);
    return true;
  }

  bool operator()(const SequenceField& /*field*/) const {
    const std::string_view elements = record_.sequence;
    // An empty sequence is still written, as "", when the record is marked as having one.
    if (elements.empty() && !record_.hasSequence) return false;
    StartLine() << '"' << elements.substr(0, kLineElements);
    // 130 elements give lines of 60, 60 and 10; exactly 60 need no second line.
    for (std::size_t i = kLineElements; i < elements.size(); i += kLineElements) {
      stream_ << '\n' << elements.substr(i, kLineElements);
    }
    stream_ << '"';
    return true;
  }

  bool operator()(const CommentsField& /*field*/) const {
    const std::string_view text = record_.comments;
    if (text.empty()) return false;
    // The text starts on a line of its own. The reader drops the blank rest behind the opening
    // quote, so this line break does not become part of the comments.
    StartLine() << "\"\n" << text.substr(std::min(text.find_first_not_of("\n "), text.size()));
    stream_ << '"';
    return true;
  }

  bool operator()(const BaggageField& /*field*/) const {
    const std::string_view lines = record_.baggage;
    if (lines.empty()) return false;
    // These lines carry their own keys. Their last line breaks are cut because the next field or
    // the closing brace brings one itself.
    StartRecord() << '\n' << lines.substr(0, lines.find_last_not_of('\n') + 1);
    return true;
  }

 private:
  std::ostream& StartRecord() const { return isFirst_ ? stream_ << '{' : stream_; }
  // The line break comes before a field, not behind it, so the end of a sequence or text needs no
  // special care.
  std::ostream& StartLine() const {
    return StartRecord() << '\n' << field_.key << field_.separator;
  }

  std::ostream& stream_;
  const VexilRecord& record_;
  const Field& field_;
  bool isFirst_;
};

}  // namespace

int WriteRecord(std::ostream& stream, const VexilRecord& record, std::span<const int> fields) {
  bool hasWritten = false;
  for (const int number : fields) {
    const Field& field = at.at(number);
    // The flag changes only after a field has really written, so skipped fields in front don't use
    // up the opening brace.
    if (std::visit(FieldWriter(stream, record, field, !hasWritten), field.value)) hasWritten = true;
  }
  if (hasWritten) stream << "\n}\n";
  return hasWritten ? 1 : 0;
}

int WriteRecord(std::ostream& stream, const VexilRecord& record) {
  std::array<int, kFieldCount> all{};
  // Gives the numbers 0 to kFieldCount - 1, the order of the field table.
  std::iota(all.begin(), all.end(), 0);
  return WriteRecord(stream, record, all);
}

}  // namespace vexil
