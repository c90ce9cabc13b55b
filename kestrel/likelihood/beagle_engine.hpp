#pragma once

#include <memory>

#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/likelihood/site_sums.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {

// Has the BEAGLE library compute the site likelihoods of a division, from which `likelihood` makes
// its value. None after a message when it can't: the program's own kernels then do.
std::unique_ptr<DivisionEngine> MakeBeagleEngine(const ModelInfo& info,
                                                 KesFlt (*likelihood)(const SiteTask& task));

}  // namespace kestrel
