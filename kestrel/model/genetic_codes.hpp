#pragma once

namespace kestrel {

void SetCode(int division);  // fills the codon tables of its ModelParams from geneticCode

}  // namespace kestrel
