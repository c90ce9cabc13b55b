#include "tarpan/records/settings.hpp"

namespace tarpan {

bool isCat(const analysisDef& adef) { return adef.modelCode >= 1 && adef.modelCode % 2 == 1; }
bool isGamma(const analysisDef& adef) { return adef.modelCode >= 2 && adef.modelCode % 2 == 0; }

}  // namespace tarpan
