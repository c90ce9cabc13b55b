#pragma once

#include <string>
#include <vector>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Writes the subtree behind p in nested brackets. enter(node) adds what stands before a node,
// leave(node) what follows its bracket. A tip has none: leave(tip) adds its name as well.
template <class Enter, class Leave>
void WriteNested(nodeptr p, std::string& text, const Enter& enter, const Leave& leave) {
  std::vector<nodeptr> open;  // trees can be as deep as they have taxa
  while (true) {
    enter(p);
    while (p->next != p) {
      text += '(';
      open.push_back(p);
      p = p->next->back;
      enter(p);
    }
    leave(p);
    while (!open.empty() && open.back()->next->next == p->back) {
      text += ')';
      p = open.back();
      open.pop_back();
      leave(p);
    }
    if (open.empty()) return;
    text += ',';
    p = open.back()->next->next->back;
  }
}

}  // namespace tarpan
