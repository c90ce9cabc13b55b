#pragma once

#include <string_view>

namespace codoncov {

// Codons are three upper-case letters T, C, A and G. One with '-', 'N', 'R' or a blank is unknown.

// 16 x second base + 4 x first base + third base, with T, C, A, G as 0 to 3; -1 for an unknown
// codon.
int to_number(std::string_view codon);

// The share of the possible changes of a codon that keep the amino acid, as a number of its three
// sites; -1 for an unknown codon.
double to_synPotential(std::string_view codon);
double to_nonsynPotential(std::string_view codon);  // the same for those that change it

// The amino acid's letter in the standard code, 'Z' for a stop, ' ' for an unknown codon.
char to_aminoacid(std::string_view codon);

// Throws the message that ends the program.
[[noreturn]] void invalid(std::string_view codon);

}  // namespace codoncov
