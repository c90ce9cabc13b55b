#pragma once

#include <string>
#include <string_view>

#include "kestrel/base/types.hpp"

namespace kestrel {

// Settings of mcmc, mcmcp, ss and ssp.
Status DoMcmcParm(std::string_view parmName, const std::string& tkn);
Status DoSsParm(std::string_view parmName, const std::string& tkn);
Status DoMcmcp();
Status DoSsp();

// The summaries take the same values for these two.
Status StoreRelburnin(const std::string& text);
Status StoreBurninfrac(const std::string& text);

}  // namespace kestrel
