#pragma once

#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/matrices.hpp"

namespace kestrel {

// Rate matrices of a division for the chain's current state: one unit of branch length is one
// expected substitution. rA is the omega of a class of codon sites, or the rate of a gamma category
// under the covarion model, else 1. Codon models also give their rates of synonymous and other
// changes, before the matrix is scaled.
void SetNucQMatrix(DoubleMatrix& q, int division, int chain, KesFlt rA, KesFlt& nonSynRate,
                   KesFlt& synRate);
Status SetProteinQMatrix(DoubleMatrix& q, int division, int chain, KesFlt rA);
void SetStdQMatrix(DoubleMatrix& q, std::span<const KesFlt> freqs, int ordering);
void SetBinaryQMatrix(DoubleMatrix& q, std::span<const KesFlt, 2> freqs);

KesFlt GetRate(int division, int chain);  // all rate multipliers of the division together

}  // namespace kestrel
