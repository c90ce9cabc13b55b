#pragma once

#include <span>

#include "kestrel/base/summary_statistics.hpp"
#include "kestrel/base/types.hpp"

namespace kestrel {

// Plots of characters on the screen: one series, or one for each run in a frame.
void PrintPlot(std::span<const KesFlt> x, std::span<const KesFlt> y);
void PrintOverlayPlot(const RunValues& x, const RunValues& y);
void PrintPlotHeader();

}  // namespace kestrel
