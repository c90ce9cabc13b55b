#pragma once

namespace kestrel {

// Lists the proposals in use and how often chains pick them: once for all chains that agree.
void ShowMoveSummary();

}  // namespace kestrel
