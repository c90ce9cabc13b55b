#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vexil {

// Picks oligonucleotides of `minimum` to `maximum` bases that start at the places `first` to
// `last`. Left out, with a message on standard error, are those with an ambiguous base, with 15
// bases that pair with others of the same oligonucleotide, and with a hairpin whose stem has `stem`
// bases.
std::vector<std::string> GoodOligos(std::string_view sequence, int stem, int minimum, int maximum,
                                    int first, int last);

}  // namespace vexil
