#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

namespace vexil {

struct Date {
  int year = 0;  // since 1900; 0 stands for no date
  int month = 0;
  int day = 0;
  int hour = 0;  // -1 when not given, like minute and second
  int minute = 0;
  int second = 0;

  bool operator==(const Date&) const = default;
};

// One sequence of an alignment. Files hold numbers of 32 bits; the wider type leaves room for
// offset + length.
struct VexilRecord {
  std::string type = "DNA";
  std::string status;
  std::string name;
  std::string sequence_id;
  std::string sequence;      // one byte for each element, '-' is the gap
  bool hasSequence = false;  // an empty sequence is written, too
  Date creation_date;
  std::string creator;
  std::string film;
  std::string membrane;
  std::int64_t laneset = -1;  // -1: none
  std::string source_id;
  std::string contig;
  std::int64_t strandedness = 1;
  std::int64_t direction = 1;
  std::int64_t offset = 0;  // alignment column of the first element
  std::string comments;
  std::string baggage;  // the lines of unknown fields, each with its line end
  std::int64_t group_number = 0;
  std::int64_t group_id = 0;
  std::string barcode;
  std::int64_t orig_direction = 0;
  std::int64_t orig_strand = 0;
  Date probing_date;
  Date autorad_date;
  std::string walk = "FALSE";

  std::int64_t seqlen() const { return static_cast<std::int64_t>(sequence.size()); }
  std::int64_t EndColumn() const { return offset + seqlen(); }

  bool operator==(const VexilRecord&) const = default;
};

inline constexpr std::size_t kMaxNameLength = 63;

void InitRecord(VexilRecord& record);

// As InitRecord, but what `hasSequence` says stays.
void CleanRecord(VexilRecord& record);

void AppendComments(VexilRecord& record, const std::string& text);

void CopyRecord(VexilRecord& destination, const VexilRecord& source);
void FreeRecord(std::unique_ptr<VexilRecord>& record);  // leaves the caller's pointer null

}  // namespace vexil
