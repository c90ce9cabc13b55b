#pragma once

#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {

// Derives the model of every division (modelSettings) from its settings and links.activeParams.
// ERROR after a message.
Status SetModelInfo();
void GetNumDivisionChars();

// The data type that a division's model sees: PROTEIN for nucleotides that are translated.
int ModelDataType(const ModelParams& settings);
bool IsNucleotide(int dataType);
// Pairs and codons have no covarion model, even if it is set for all divisions.
bool HasCovarion(const ModelParams& settings);

int NumStates(int division);  // from its settings, -1 for a type without states
int DataType(int division);   // of its first character
int NumNonExcludedChar();

// Flags for the states that a code of the matrix allows.
void GetPossibleNucs(int code, std::span<int, 4> nuc);
void GetPossibleAAs(int code, std::span<int, 20> aa);
void GetPossibleRestrictionSites(int code, std::span<int, 2> sites);

}  // namespace kestrel
