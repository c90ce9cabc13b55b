#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/numerics/random_variables.hpp"

namespace kestrel {

// Builds the whole analysis from data and settings: local taxa, links, division models, patterns,
// parameters, trees, start values, proposals. After an ERROR nothing derived is left.
Status SetUpAnalysis(Seed& seed);

// Sets up an analysis that failed, or that a data command has left to the next command in need of
// it. Call it first in commands that run, show or change the analysis. ERROR after a message.
Status EnsureAnalysis();

// Roots the unrooted trees of an analysis at taxa.outGroupNum, which has changed.
Status MoveOutgroup();

void SetLocalTaxa();  // renews localTaxa from the deleted flags
void ReportLosses();  // says which of the user's settings a new analysis will lack
void FreeModel();     // releases settings of the divisions and all that the set-up built

}  // namespace kestrel
