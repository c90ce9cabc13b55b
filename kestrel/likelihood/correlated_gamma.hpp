#pragma once

#include <memory>
#include <vector>

#include "kestrel/likelihood/division_engine.hpp"

namespace kestrel {

// Serves all divisions of a model whose neighbouring sites have similar rates.
std::unique_ptr<DivisionEngine> MakeAdgammaEngine(const std::vector<int>& divisions);

}  // namespace kestrel
