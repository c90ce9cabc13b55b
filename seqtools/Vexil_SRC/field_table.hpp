#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

struct TextField {  // not written when empty
  std::string VexilRecord::*member;
  std::size_t maxLength = 31;
};
struct NumberField {
  std::int64_t VexilRecord::*member;
  std::optional<std::int64_t> absent = 0;  // the value that is not written
};
struct DateField {  // not written when its year is 0
  Date VexilRecord::*member;
};
struct SequenceField {};
struct CommentsField {};
struct BaggageField {};

struct Field {
  std::string_view key;
  std::string_view separator;
  std::variant<TextField, NumberField, DateField, SequenceField, CommentsField, BaggageField> value;
};

inline constexpr std::size_t kFieldCount = 25;

// The fields in the order of a written record. A field's place is its number.
extern const std::array<Field, kFieldCount> at;

// The number of the field that has this key, or -1.
int FindField(std::string_view key);

// The number of the first field with whose key the text begins, or -1.
int FindFieldAtStart(std::string_view text);

}  // namespace vexil
