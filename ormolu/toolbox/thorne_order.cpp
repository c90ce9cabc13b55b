/*
 * Relinks the sibling chain so that the outgroup comes last: with B as the outgroup, A,B,C becomes
 * A,C,B.
 */
#include "ormolu/toolbox/thorne_order.hpp"

#include "ormolu/toolbox/node_relations.hpp"

namespace ormolu {

void ThorneOrder::Order() {
  if (outgroup == nullptr || outgroup->GetSibling() == nullptr) return;
  // Looked up while the outgroup's sibling link still leads there.
  Node* const last = outgroup->GetRightMostSibling();
  if (IsTheChild(outgroup)) {
    t->GetRoot()->SetChild(outgroup->GetSibling());
  } else {
    LeftSiblingOf(outgroup)->SetSibling(outgroup->GetSibling());
  }
  last->SetSibling(outgroup);
  outgroup->SetSibling(nullptr);
}

}  // namespace ormolu
