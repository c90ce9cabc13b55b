#pragma once

#include <string>
#include <vector>

namespace kestrel {

// The notes, as "name: value", that earlier versions left in their checkpoints. They are compared
// where a checkpoint has them, but not written any more.
std::vector<std::string> EarlierNotes();

}  // namespace kestrel
