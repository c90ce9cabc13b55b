#pragma once

#include <span>
#include <string_view>

#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

// Compares two records by a field key, and by the secondary one where they are equal: negative, 0
// or positive. An empty secondary key is none; an unknown key throws the message that ends the
// program.
int CompKey(const VexilRecord& a, const VexilRecord& b, std::string_view primary,
            std::string_view secondary);

// Sinks the index at place `i` into the heap below it, which ends at place `last`.
void heapify(std::span<const VexilRecord> records, int last, int i, std::string_view primary,
             std::string_view secondary, std::span<int> indices);

// Sorts indices of records so that the records ascend.
void hepsort(std::span<const VexilRecord> records, std::string_view primary,
             std::string_view secondary, std::span<int> indices);

}  // namespace vexil
