#pragma once

#include <string>
#include <vector>

namespace kestrel {

// The first trees block of a NEXUS text, as other programs see it.
struct NexusTrees {
  struct Tree {
    std::string name;
    bool isRooted = false;
  };
  std::vector<std::string> taxa;
  std::vector<Tree> trees;
};
NexusTrees ReadNexusTrees(const std::string& text);  // throws for a text that isn't valid

}  // namespace kestrel
