#pragma once

#include "kestrel/base/types.hpp"

namespace kestrel {

// Fixed texts about the program.
Status DoAbout();
Status DoAcknowledgments();
Status DoCitations();
Status DoDisclaimer();
Status DoVersion();

}  // namespace kestrel
