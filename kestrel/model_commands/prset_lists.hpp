#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {

// Reads a token of an option's value, from the '=' on, as TakeToken does.
using ValueReader = Status (*)(const std::string& tkn);

// The reader of a prset option with a grammar of its own, null when it has none.
ValueReader FindPriorReader(std::string_view name);

// Renews the Dirichlet parameters of state frequencies from their sum.
void ShareOutDirichlet(ModelParams& settings, int numStates);

// Two of them.
Status TakeTopologyToken(const std::string& tkn);
Status TakeBranchLengthToken(const std::string& tkn);

}  // namespace kestrel
