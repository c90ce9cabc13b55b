#pragma once

#include <cstdint>
#include <span>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Makes the eigen data and the tip vectors from the exchangeabilities and frequencies. `codeSets`
// has the states of each character code.
void initGeneric(EigenModel& model, std::span<const std::uint32_t> codeSets);

// Brings a partition's eigen data up to date with its exchangeabilities and frequencies, and with
// them the units of branch lengths.
void initReversibleGTR(treeInstance& tr, int model);
// The same for several partitions, shared out among the threads.
void initReversibleGTR(treeInstance& tr, std::span<const int> models);

// The rate of change that the exchangeabilities and frequencies give on average.
double MeanRate(const EigenModel& model);
// The mean of `fracchanges` over all columns, where no partition counts with more than so many
// times that mean. One that only one taxon has says nothing about rates, so it counts only when
// there are no others.
double MeanRateOfColumns(const treeInstance& tr, double mostTimesMean);
// Sets `fracchanges`, the mean rates of the partitions, and `fracchange`, the unit of joint
// lengths.
void updateFracChange(treeInstance& tr);

}  // namespace tarpan
