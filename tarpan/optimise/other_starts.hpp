#pragma once

#include "tarpan/optimise/fit_rounds.hpp"
#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Fits the model and the lengths anew from their defaults, and keeps that if it is better.
void TryDefaults(treeInstance& tr, const analysisDef& adef, FitLimits limits);

// The same from a model without invariable sites, which come in only at the end.
void TryWithoutInvariableSites(treeInstance& tr, const analysisDef& adef, const FitLimits& limits);

// Where exchangeabilities have run off to where the likelihood hardly changes, fits again from
// ordinary ones, and keeps that if it is better.
void TryOrdinaryRates(treeInstance& tr, FitLimits limits);

// Where the rates of sites vary much, fits again from longer branches, and keeps that if it is
// better.
void TryLongerBranches(treeInstance& tr, FitLimits limits);

// The same from other lengths, gamma shapes and exchangeabilities, drawn until several have brought
// nothing new.
void TryOtherStarts(treeInstance& tr, const analysisDef& adef, FitLimits limits);

// Fits the branch lengths to the model as it is, from several starts.
void FitLengthsOnly(treeInstance& tr);

}  // namespace tarpan
