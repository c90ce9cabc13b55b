#pragma once

#include "kestrel/base/types.hpp"
#include "kestrel/likelihood/division_kernels.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {

// For every division with a likelihood model.
DivisionKernels ChooseKernels(const ModelInfo& info);

// Says which divisions a report keeps from the fastest kernels. ERROR after a message when there
// are none for a division at all.
Status SetLikeFunctions();

// Makes the engines of all divisions. ERROR after a message.
Status InitChainCondLikes();

}  // namespace kestrel
