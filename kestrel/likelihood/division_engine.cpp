#include "kestrel/likelihood/division_engine.hpp"

namespace kestrel {

std::vector<std::string> DivisionEngine::ReportNames(SiteReport /*report*/) { return {}; }

void DivisionEngine::AddReportValues(SiteReport /*report*/, int /*chain*/,
                                     std::vector<KesFlt>& /*values*/) {}

}  // namespace kestrel
