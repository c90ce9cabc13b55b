/*
 * Orders records by named fields without moving them. CompKey turns a key into a three-way
 * comparison, and hepsort uses it through heapify to rearrange a list of indices in place as a
 * heap sort. The records are only read, and the indices must be valid places in them. Records
 * equal under both keys may end in either order.
 */
#include "seqtools/Vexil_SRC/toolbox/record_order.hpp"

#include <algorithm>
#include <optional>
#include <stdexcept>
#include <string>
#include <tuple>
#include <utility>

#include "common/format.hpp"

namespace vexil {
namespace {

// Needs nothing but <, so it serves strings, numbers and tuples alike and forms no difference that
// could overflow.
template <class Value>
int Compare(const Value& a, const Value& b) {
  return a < b ? -1 : static_cast<int>(b < a);
}

int CompareDates(const Date& a, const Date& b) {
  // The first unequal part decides, from the year down: year 99 comes before 100 whatever the
  // months.
  const auto parts = [](const Date& date) {
    return std::tie(date.year, date.month, date.day, date.hour, date.minute, date.second);
  };
  return Compare(parts(a), parts(b));
}

// The letter and the mark in front of a barcode's number don't count.
std::string_view BarcodeNumber(std::string_view barcode) {
  // min keeps substr from throwing on a bare "P", which gives an empty number. The rest is
  // compared as text, so "99" comes after "122".
  return barcode.starts_with('P') ? barcode.substr(std::min<std::size_t>(2, barcode.size()))
                                  : barcode;
}

std::optional<int> CompareByKey(const VexilRecord& a, const VexilRecord& b, std::string_view key) {
  if (key == "type") return Compare(a.type, b.type);
  if (key == "name") return Compare(a.name, b.name);
  if (key == "sequence-ID") return Compare(a.sequence_id, b.sequence_id);
  if (key == "creator") return Compare(a.creator, b.creator);
  if (key == "film") return Compare(a.film, b.film);
  if (key == "membrane") return Compare(a.membrane, b.membrane);
  if (key == "contig") return Compare(a.contig, b.contig);
  if (key == "offset") return Compare(a.offset, b.offset);
  if (key == "group-ID") return Compare(a.group_id, b.group_id);
  if (key == "seqlen") return Compare(a.seqlen(), b.seqlen());
  if (key == "barcode") return Compare(BarcodeNumber(a.barcode), BarcodeNumber(b.barcode));
  if (key == "creation-date") return CompareDates(a.creation_date, b.creation_date);
  if (key == "probing-date") return CompareDates(a.probing_date, b.probing_date);
  if (key == "autorad-date" || key == "autorad_date") {
    return CompareDates(a.autorad_date, b.autorad_date);
  }
  return std::nullopt;
}

int CompareByKnownKey(const VexilRecord& a, const VexilRecord& b, std::string_view key,
                      const char* rank) {
  const std::optional<int> order = CompareByKey(a, b, key);
  if (order) return *order;
  throw std::runtime_error(
      common::Format("CompKey(): Invalid %s key %s.\n", rank, std::string(key).c_str()));
}

}  // namespace

int CompKey(const VexilRecord& a, const VexilRecord& b, std::string_view primary,
            std::string_view secondary) {
  // The secondary key is looked up only on a tie, so an unknown one throws only then.
  const int order = CompareByKnownKey(a, b, primary, "primary");
  if (order != 0 || secondary.empty()) return order;
  return CompareByKnownKey(a, b, secondary, "secondary");
}

void heapify(std::span<const VexilRecord> records, int last, int i, std::string_view primary,
             std::string_view secondary, std::span<int> indices) {
  for (;;) {
    int largest = i;
    for (const int child : {2 * i + 1, 2 * i + 2}) {
      if (child <= last &&
          CompKey(records[indices[child]], records[indices[largest]], primary, secondary) > 0) {
        largest = child;
      }
    }
    if (largest == i) return;
    std::swap(indices[i], indices[largest]);
    i = largest;
  }
}

void hepsort(std::span<const VexilRecord> records, std::string_view primary,
             std::string_view secondary, std::span<int> indices) {
  const int count = static_cast<int>(indices.size());
  // Builds the heap from the last place that can have a child: 2 for six indices, with its child
  // at 5. With no indices i starts at 0, but `last` is -1 and heapify returns at once.
  for (int i = (count - 1) / 2; i >= 0; --i) {
    heapify(records, count - 1, i, primary, secondary, indices);
  }
  // The largest record left goes to the end and the heap shrinks by one, so the tail stays sorted.
  for (int last = count - 1; last > 0; --last) {
    std::swap(indices[0], indices[last]);
    heapify(records, last - 1, 0, primary, secondary, indices);
  }
}

}  // namespace vexil
