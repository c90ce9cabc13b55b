#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "sorrel/records/alignment_records.hpp"
#include "sorrel/records/settings.hpp"

namespace sorrel {

// The distinct sites of an alignment with their weights, in the order of their first occurrence.
std::unique_ptr<Compressed_Align> Compact_Seq(const std::vector<Seq_Record>& sequences,
                                              const Run_Options& options);

// An alignment of `names` with room for `n_patterns` patterns.
std::unique_ptr<Compressed_Align> Make_Cseq(int n_patterns, int init_len,
                                            const std::vector<std::string>& names);

// Marks the patterns in which some taxon's character is ambiguous, and the taxa themselves.
void Check_Ambiguities(Compressed_Align& data, Alphabet_Code alphabet);

// Estimate the frequencies of the states from the weighted patterns.
void Get_Base_Freqs(Compressed_Align& data);
void Get_AA_Freqs(Compressed_Align& data);

// The probability of a pattern at an invariable site.
double InvariableShare(const Compressed_Align& data, int pattern, std::span<const double> freqs);

// Puts the sequences in the order of `tipNames`, which must name the same taxa.
void Order_Tree_CSeq(const std::vector<std::string>& tipNames, Compressed_Align& data);

}  // namespace sorrel
