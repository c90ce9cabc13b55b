#pragma once

#include <span>

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/matrices.hpp"
#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {

// Rate matrices of a division in this state: one unit of branch length is one expected
// substitution. rA is the omega of a class of codon sites, or the rate of a gamma category under
// the covarion model, else 1. Codon models also give their rates of synonymous and other changes,
// before the matrix is scaled.
void SetNucQMatrix(DoubleMatrix& q, const ModelInfo& info, const ChainState& state, KesFlt rA,
                   KesFlt& nonSynRate, KesFlt& synRate);
Status SetProteinQMatrix(DoubleMatrix& q, const ModelInfo& info, const ChainState& state,
                         KesFlt rA);
void SetStdQMatrix(DoubleMatrix& q, std::span<const KesFlt> freqs, int ordering);
void SetBinaryQMatrix(DoubleMatrix& q, std::span<const KesFlt, 2> freqs);

// All rate multipliers of the division together.
KesFlt GetRate(const ModelInfo& info, const ChainState& state);

}  // namespace kestrel
