#pragma once

#include <cstdio>
#include <span>

#include "sorrel/records/alignment_records.hpp"

namespace sorrel {

// Plain sequences, to the screen.
void Print_Seq(std::span<const Seq_Record> records);

// All sites, those of a pattern next to each other.
void Print_CSeq(std::FILE* stream, const Compressed_Align& data);

// The characters of one pattern by taxon, each followed by the separator.
void Print_Site(const Compressed_Align& data, int site, int n_taxa, const char* separator,
                int step);

}  // namespace sorrel
