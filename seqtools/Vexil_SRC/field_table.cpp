/*
 * Holds the table that ties each key of a record file to a member of VexilRecord or to a special
 * kind of field, and searches it from the front. A field's index is also its number, so a new
 * entry in between shifts the numbers behind it.
 */
#include "seqtools/Vexil_SRC/field_table.hpp"

#include <algorithm>

namespace vexil {
namespace {

template <class Condition>
int FindFirst(Condition condition) {
  // Looks at the keys only, and the first match wins.
  const auto found = std::ranges::find_if(at, condition, &Field::key);
  return found == at.end() ? -1 : static_cast<int>(found - at.begin());
}

}  // namespace

// "sequence-ID" must stay in front of "sequence", which is its beginning: otherwise
// FindFieldAtStart would give "sequence" for both. With std::nullopt no value counts as absent, so
// offset and group-ID are written even when 0; laneset is left out at -1.
const std::array<Field, kFieldCount> at = {{
    {"type", "\t\t", TextField{&VexilRecord::type}},
    {"status", "\t\t", TextField{&VexilRecord::status}},
    {"name", "\t\t", TextField{&VexilRecord::name}},
    {"sequence-ID", "\t", TextField{&VexilRecord::sequence_id}},
    {"sequence", "\t", SequenceField{}},
    {"creation-date", "\t", DateField{&VexilRecord::creation_date}},
    {"creator", "\t\t", TextField{&VexilRecord::creator}},
    {"film", "\t\t", TextField{&VexilRecord::film}},
    {"membrane", "\t", TextField{&VexilRecord::membrane}},
    {"laneset", "\t\t", NumberField{&VexilRecord::laneset, -1}},
    {"source-ID", "\t", TextField{&VexilRecord::source_id}},
    {"contig", "\t\t", TextField{&VexilRecord::contig}},
    {"strandedness", "\t", NumberField{&VexilRecord::strandedness}},
    {"direction", "\t", NumberField{&VexilRecord::direction}},
    {"offset", "\t\t", NumberField{&VexilRecord::offset, std::nullopt}},
    {"comments", "\t", CommentsField{}},
    {"baggage", "", BaggageField{}},
    {"group-number", "\t", NumberField{&VexilRecord::group_number}},
    {"barcode", "\t\t", TextField{&VexilRecord::barcode, 15}},
    {"orig_direction", "\t", NumberField{&VexilRecord::orig_direction}},
    {"orig_strand", "\t", NumberField{&VexilRecord::orig_strand}},
    {"probing-date", "\t", DateField{&VexilRecord::probing_date}},
    {"autorad-date", "\t", DateField{&VexilRecord::autorad_date}},
    {"group-ID", "\t", NumberField{&VexilRecord::group_id, std::nullopt}},
    {"walk", "\t\t", TextField{&VexilRecord::walk}},
}};

// The whole key must match: "sequence-" gives -1 here but 4 in FindFieldAtStart.
int FindField(std::string_view key) {
  return FindFirst([key](std::string_view known) { return known == key; });
}

int FindFieldAtStart(std::string_view text) {
  return FindFirst([text](std::string_view known) { return text.starts_with(known); });
}

}  // namespace vexil
