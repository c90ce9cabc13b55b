#pragma once

namespace kestrel {

void InitializeLinks();  // all divisions share what they can

// Whether the settings of two divisions let them share the parameter of a type, and whether the
// type applies to each. Link numbers matter for the parameters that this one depends on only.
bool IsModelSame(int paramType, int division1, int division2, bool& isApplic1, bool& isApplic2);

// The option, such as "lset ploidy", that keeps two divisions of one topology from sharing their
// branch lengths. Null when the user has unlinked them.
const char* WhatParts(int division1, int division2);

}  // namespace kestrel
