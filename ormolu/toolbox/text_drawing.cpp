/*
 * Prints a tree as lines of text, one for each leaf and one below each child that has a right
 * sibling. Each line is built in line_: Start must come first, because it sets the width that the
 * others write into by index. The edge methods then draw the edge itself, and fillInAncestors adds
 * the verticals that cross the line. A null root gives a message instead.
 */
#include "ormolu/toolbox/text_drawing.hpp"

#include <string>

#include "ormolu/Burlwood/trees/node_iterator.hpp"
#include "ormolu/toolbox/node_relations.hpp"

namespace ormolu {
namespace {

// Prints a tree line by line, the leaves in the last column.
class TextDrawing {
 public:
  TextDrawing(const Tree& tree, std::ostream& f) : tree_(tree), f_(f) {}

  void Draw() {
    NodeIterator nodes(tree_.GetRoot());
    for (const Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
      if (node->IsLeaf()) drawPendantEdge(node);
      if (node->GetSibling() != nullptr) drawInteriorEdge(node);
    }
  }

 private:
  // The column of a node.
  std::size_t HeightOf(const Node* node) const {
    // With 4 leaves the root weighs 4 and stands in column 0, an inner node above 3 of them in
    // column 1, and a leaf in column 3.
    return static_cast<std::size_t>(tree_.GetNumLeaves() - node->GetWeight());
  }

  void Start(std::size_t lastColumn) { line_.assign(lastColumn + 1, ' '); }

  void DrawHyphens(std::size_t first, std::size_t end) {
    for (std::size_t column = first; column < end; ++column) line_[column] = '-';
  }

  void drawPendantEdge(const Node* p) {
    const Node* const q = p->GetAnc();
    const std::size_t end = HeightOf(p);
    Start(end);
    if (q == nullptr) {
      line_[0] = '-';
    } else {
      DrawHyphens(HeightOf(q) + 1, end + 1);
      line_[HeightOf(q)] = '+';
      fillInAncestors(p);
    }
    f_ << line_ << ' ' << p->GetLabel() << '\n';
  }

  // The line below a child that has a right sibling.
  void drawInteriorEdge(const Node* p) {
    const Node* const parent = p->GetAnc();
    const std::size_t end = HeightOf(parent);
    Start(end);
    line_[end] = '|';
    if (!IsTheChild(p)) {
      fillInAncestors(p->GetSibling());
    } else if (parent != tree_.GetRoot()) {
      const std::size_t start = HeightOf(parent->GetAnc());
      DrawHyphens(start + 1, end);
      // An only child weighs as much as its parent and shares its column, where the bar must stay.
      line_[start] = start == end ? '|' : '+';
      fillInAncestors(parent);
    }
    f_ << line_ << (IsTheChild(p) ? parent->GetLabel() : "") << '\n';
  }

  // The edges that pass the line on their way to later children.
  void fillInAncestors(const Node* p) {
    const Node* previous = p;
    for (const Node* q = p->GetAnc(); q != tree_.GetRoot(); previous = q, q = q->GetAnc()) {
      // The edge of q meets its parent's vertical in the line below q's first child. Above that
      // line the vertical comes from an earlier sibling, so q mustn't be the first child; further
      // down it is needed only if a later sibling follows.
      const bool passes = IsTheChild(previous) ? !IsTheChild(q) : q->GetSibling() != nullptr;
      if (!passes) continue;
      const std::size_t column = HeightOf(q->GetAnc());
      line_[column] = previous == p && HeightOf(q) == column ? '+' : '|';
    }
  }

  const Tree& tree_;
  std::ostream& f_;
  std::string line_;
};

}  // namespace

void Draw(const Tree& tree, std::ostream& f) {
  if (tree.GetRoot() == nullptr) {
    f << "(No tree)\n";
  } else {
    TextDrawing(tree, f).Draw();
  }
}

}  // namespace ormolu
