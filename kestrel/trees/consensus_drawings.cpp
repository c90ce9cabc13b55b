/*
 * Draws consensus trees as text, either as a cladogram, with the leaves of each part lined up at
 * the right, or as a phylogram drawn to scale. Cladogram and Phylogram give each node a column and
 * a text, kept in Place records by memIndex, and Drawing then assigns the rows and renders them
 * from the top down. A cladogram that is too deep is split: subtrees are drawn first and stand as
 * numbered leaves in later parts, so places are worked out anew for each part. The finished text
 * goes to a file or the screen in one piece.
 */
#include "kestrel/trees/consensus_drawings.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/records/user_trees.hpp"

namespace kestrel {
namespace {

using common::Format;

constexpr int kLongestLabel = 20;

// The text is passed as an argument, not as the format, since a label may contain a percent sign.
void Write(std::FILE* file, const std::string& text) {
  if (file == nullptr) {
    KestrelPrint("%s", text.c_str());
  } else {
    KestrelPrintf(file, "%s", text.c_str());
  }
}

// Text that brings its own newline is followed by an empty line.
std::string Line(const std::string& text) { return settings.spacer + ("   " + text) + '\n'; }

int TaxonNumber(const PolyNode& node) {
  if (translateTable.isTranslateDiff) return node.index + 1;
  // Case doesn't matter here. A name that no taxon has falls back to the node's index, counted
  // from 1.
  const auto isName = [&node](const std::string& name) {
    return StrCmpCaseInsensitive(name, node.label) == 0;
  };
  const auto found = std::ranges::find_if(taxa.taxaNames, isName);
  if (found == taxa.taxaNames.end()) return node.index + 1;
  return static_cast<int>(found - taxa.taxaNames.begin()) + 1;
}

void Put(std::string& line, int column, const std::string& text) {
  for (std::size_t i = 0; i < text.size(); ++i) {
    // What falls outside the line is dropped on both sides: column -1 wraps to a huge value for i
    // = 0, and i = 1 lands on 0.
    const std::size_t at = column + i;
    if (at < line.size()) line[at] = text[i];
  }
}

void Dash(std::string& line, int from, int to) {
  // Both ends are included, and nothing is drawn when `to` lies before `from`.
  Put(line, from, std::string(std::max(0, to - from + 1), '-'));
}

// Where a node stands in a drawing.
struct Place {
  int level = 0;  // above the leaves
  int row = 0;
  int column = 0;
  bool isLeaf = NO;
  std::string text;  // of a leaf, or the support of a clade
  int textColumn = 0;
};

// A tree or a part of it, whose nodes have their columns already.
class Drawing {
 public:
  // `places` go by memIndex. `nodes` are in down-pass order, the root last.
  Drawing(std::vector<Place>& places, std::vector<const PolyNode*> nodes, int width)
      : places_(places), nodes_(std::move(nodes)), width_(width), open_(width) {
    int rows = 0;
    for (const PolyNode* node : nodes_) {
      Place& place = At(*node);
      if (place.isLeaf) {
        place.row = rows;
        rows += 2;
        continue;
      }
      const PolyNode* last = node->left;
      while (last->sib != nullptr) last = last->sib;
      // Leaves take the even rows, and a parent stands midway between its first and last child,
      // rounded down the page. Children in rows 0 and 3 put it in row 2. The down-pass order makes
      // their rows known by now.
      place.row = (At(*node->left).row + At(*last).row + 1) / 2;
    }
    // No empty row follows the last leaf, so n leaves take 2n - 1 rows.
    nodesOfRow_.resize(rows - 1);
    for (const PolyNode* node : nodes_) nodesOfRow_[At(*node).row].push_back(node);
  }

  std::string Text() {
    std::string text;
    // open_ carries over from one row to the next, so the rows must be drawn in order.
    for (const std::vector<const PolyNode*>& nodes : nodesOfRow_) {
      std::string line(width_, ' ');
      for (const PolyNode* node : nodes) DrawNode(line, *node);
      for (int i = 0; i < width_; ++i) {
        // Runs after the row's nodes are drawn and fills only blanks, so branches that cross an
        // open fork's column stay whole.
        if (line[i] == ' ' && open_[i] > 0) line[i] = '|';
      }
      text += Line(line);
    }
    return text;
  }

 private:
  Place& At(const PolyNode& node) { return places_[node.memIndex]; }

  void DrawNode(std::string& line, const PolyNode& node) {
    const Place& place = At(node);
    const bool isRoot = &node == nodes_.back();
    // The top of a part has its ancestor in another part, where columns differ, so its branch
    // starts at the left edge.
    const int start = isRoot ? -1 : At(*node.anc).column;
    // The root of the whole tree has no branch.
    if (node.anc != nullptr) Dash(line, start + 1, place.column);
    if (!isRoot) DrawFork(line, node, start);
    // Written after the dashes, whose last one it replaces. A node with no room for its branch
    // stands on its parent's fork, and '|' keeps that line unbroken.
    if (!place.isLeaf) line[place.column] = place.column == start ? '|' : '+';
    Put(line, place.textColumn, place.text);
  }

  // Several forks may share a column, one within the other.
  void DrawFork(std::string& line, const PolyNode& node, int column) {
    // A first child opens its parent's fork and a last child closes it. Only the outermost fork in
    // a column gets the corners '/' and '\', as an inner one would break the line around it.
    int& open = open_[column];
    if (node.anc->left == &node) {
      line[column] = open > 0 ? '|' : '/';
      ++open;
    } else if (node.sib == nullptr) {
      line[column] = open == 1 ? '\\' : '|';
      --open;
    }
  }

  std::vector<Place>& places_;
  std::vector<const PolyNode*> nodes_;
  int width_;
  std::vector<int> open_;  // forks between whose first and last branch the row lies, by column
  std::vector<std::vector<const PolyNode*>> nodesOfRow_;
};

int LabelWidth(const PolyNode& node) {
  // Uses the same arguments as the drawn labels, so that the measured width is the real one.
  return static_cast<int>(Label(node, YES, kLongestLabel).size());
}

// A tree that is drawn in parts when it is too deep: subtrees first, which are leaves later.
class Cladogram {
 public:
  Cladogram(const PolyTree& tree, int width, bool showSupport)
      : tree_(tree),
        width_(width),
        showSupport_(showSupport),
        places_(tree.nodes.size()),
        isDrawn_(tree.nodes.size()),
        numbers_(tree.nodes.size()) {
    // Room for a node number in parentheses: the digits are the whole part of log10 plus 1, and
    // the parentheses add 2. With 19 nodes that is 4, as in "(18)".
    int labelWidth = static_cast<int>(std::log10(tree.nNodes) + 3);
    for (const PolyNode* node : tree.allDownPass) {
      if (node->left == nullptr) labelWidth = std::max(labelWidth, LabelWidth(*node));
    }
    treeWidth_ = width - labelWidth - 1;
    int number = tree.nNodes - tree.nIntNodes;
    for (const PolyNode* node : tree.intDownPass) numbers_[node->memIndex] = number++;
  }

  std::string Text() {
    std::string text;
    // A drawn subtree is a leaf from then on. Each round thus removes at least one interior node,
    // and the loop ends.
    while (const PolyNode* top = FindDeepSubtree()) {
      text += Line(Format("Subtree rooted at node %d:\n", numbers_[top->memIndex]));
      // The extra level makes room for the branch that leads to the top.
      text += DrawPart(*top, At(*top).level + 1);
    }
    if (!text.empty()) text += Line("Root part of tree:\n");
    return text + DrawPart(*tree_.root, At(*tree_.root).level);
  }

 private:
  Place& At(const PolyNode& node) { return places_[node.memIndex]; }
  bool IsDrawn(const PolyNode& node) const { return isDrawn_[node.memIndex]; }

  // Finds the levels of what is left to draw, up to a node that has too many below it. Null when
  // there is none but the root.
  const PolyNode* FindDeepSubtree() {
    for (const PolyNode* node : tree_.allDownPass) {
      if (IsDrawn(*node)) continue;
      Place& place = At(*node);
      // A part takes in all children of its top, so the left one tells whether they are drawn.
      place.isLeaf = node->left == nullptr || IsDrawn(*node->left);
      place.level = 0;
      if (place.isLeaf) continue;
      for (const PolyNode* child = node->left; child != nullptr; child = child->sib) {
        place.level = std::max(place.level, 1 + At(*child).level);
      }
      // Allows about five columns for each level. The root may reach the limit, because it needs
      // no branch to its left. Returning early leaves the levels further on out of date, but the
      // last call, which finds nothing, goes through them all.
      if (place.level >= treeWidth_ / 5 && node != tree_.root) return ChooseChild(*node);
    }
    return nullptr;
  }

  const PolyNode* ChooseChild(const PolyNode& node) {
    const PolyNode* choice = &node;
    for (const PolyNode* child = node.left; child != nullptr; child = child->sib) {
      const int level = At(*child).level;
      // Compares with the latest choice, so with children of levels 3, 2 and 1 under a node of
      // level 4 the choice moves on to the last. Level 0 is a leaf, which would make a part
      // without any branches below it. The node itself is taken only if all its children are
      // leaves.
      if (level > 0 && level == At(*choice).level - 1) choice = child;
    }
    return choice;
  }

  // `levels` fit between the left edge and the leaves.
  std::string DrawPart(const PolyNode& top, int levels) {
    std::vector<const PolyNode*> nodes;
    CollectPart(top, nodes);
    for (const PolyNode* node : nodes) {
      Place& place = At(*node);
      const KesFlt fromLeaves = place.level * (treeWidth_ - 1.0) / levels;
      // With a treeWidth_ of 30 and 3 levels, leaves stand at column 29, level 1 at 19, level 2 at
      // 10 and level 3 at 0.
      place.column = static_cast<int>(treeWidth_ - fromLeaves - 0.5);
    }
    // Needs a loop of its own: support is centred using the ancestor's column, and ancestors come
    // later in `nodes`.
    for (const PolyNode* node : nodes) SetText(*node, node == &top);
    std::string text = Drawing(places_, nodes, width_).Text();
    for (const PolyNode* node : nodes) isDrawn_[node->memIndex] = true;
    if (top.anc != nullptr) isDrawn_[top.memIndex] = false;  // it comes again, as a leaf
    return text;
  }

  void CollectPart(const PolyNode& top, std::vector<const PolyNode*>& nodes) {
    if (!At(top).isLeaf) {
      for (const PolyNode* child = top.left; child != nullptr; child = child->sib) {
        CollectPart(*child, nodes);
      }
    }
    // Adding a node after its children gives the order that Drawing relies on, with the top last.
    nodes.push_back(&top);
  }

  void SetText(const PolyNode& node, bool isTop) {
    Place& place = At(node);
    place.textColumn = treeWidth_ + 1;
    place.text.clear();
    if (place.isLeaf) {
      place.text = node.left == nullptr ? Label(node, YES, kLongestLabel)
                                        : Format("(%d)", numbers_[node.memIndex]);
    } else if (showSupport_ && node.anc != nullptr) {
      place.text = std::to_string(std::lround(100.0 * node.support));
      // In the middle of the branch.
      const int start = isTop ? -1 : At(*node.anc).column;
      const int length = place.column - start - 1;
      const int room = length - static_cast<int>(place.text.size());
      // Between columns 0 and 10 there are 9 dashes. The text "100" leaves 6 of them, so it starts
      // at column 4. A text longer than its branch starts right after the fork.
      place.textColumn = std::max(start + 1, static_cast<int>(start + 1.5 + room / 2.0));
    }
  }

  const PolyTree& tree_;
  int width_;
  int treeWidth_ = 0;
  bool showSupport_;
  std::vector<Place> places_;
  std::vector<bool> isDrawn_;
  std::vector<int> numbers_;  // of interior nodes
};

class Phylogram {
 public:
  Phylogram(const PolyTree& tree, int width)
      : tree_(tree), width_(width), places_(tree.nodes.size()), distances_(tree.nodes.size()) {
    // Goes backwards through the down pass, so that an ancestor's distance is there when its
    // children add to it.
    for (auto node = tree.allDownPass.rbegin(); node != tree.allDownPass.rend(); ++node) {
      distances_[(*node)->memIndex] = DistanceFromRoot(**node);
    }
    for (const PolyNode* node : tree.allDownPass) {
      if (node->left != nullptr) continue;
      // Takes off one column for the blank before the label and one because columns count from 0.
      // The tip that needs the most length per column sets the scale, so all labels fit: distance
      // 0.2 and a label of 5 in a width of 27 give 20 columns of 0.01.
      const int room = width - LabelWidth(*node) - 2;
      const KesFlt perColumn = distances_[node->memIndex] / room;
      if (perColumn <= perColumn_) continue;
      perColumn_ = perColumn;
      columns_ = room;
    }
    if (perColumn_ == 0.0) perColumn_ = 1.0;  // all lengths are 0
  }

  std::string Text() {
    for (const PolyNode* node : tree_.allDownPass) {
      Place& place = places_[node->memIndex];
      const KesFlt column = distances_[node->memIndex] / perColumn_ + 0.5;
      // Keeps the node inside the line, which DrawNode writes to by column without a check.
      place.column = std::clamp(static_cast<int>(column), 0, width_ - 1);
      place.isLeaf = node->left == nullptr;
      if (!place.isLeaf) continue;
      place.text = Label(*node, YES, kLongestLabel);
      place.textColumn = place.column + 2;
    }
    const std::vector<const PolyNode*> nodes(tree_.allDownPass.begin(), tree_.allDownPass.end());
    return Drawing(places_, nodes, width_).Text() + Scale();
  }

 private:
  bool IsCalibrated() const { return tree_.isClock && tree_.clockRateGiven; }

  KesFlt DistanceFromRoot(const PolyNode& node) const {
    if (IsCalibrated()) return tree_.root->age - node.age;
    if (tree_.isClock) return tree_.root->depth - node.depth;
    return node.anc == nullptr ? 0.0 : distances_[node.anc->memIndex] + node.length;
  }

  std::string Scale() const {
    // Starts with the largest power of ten that spans at most 80 columns, then divides it by 5 or
    // 2 if that is still wide, which leaves about 8 to 20 columns. At 0.01 per column the unit is
    // 0.1, or 10 columns.
    KesFlt unit = std::pow(10.0, std::floor(std::log10(80.0 * perColumn_)));
    int columns = static_cast<int>(unit / perColumn_);
    if (columns >= 81) {
      unit *= 0.1;
      columns /= 10;
    } else if (columns > 40) {
      unit *= 0.2;
      columns /= 5;
    } else if (columns > 16) {
      unit *= 0.5;
      columns /= 2;
    }
    if (tree_.isClock) return TimeAxis(unit);
    return Line('|' + std::string(std::max(0, columns - 1), '-') +
                Format("| %1.3lf expected changes per site\n", unit));
  }

  // Ticks with their values below them; the present is at the right end.
  std::string TimeAxis(KesFlt unit) const {
    std::string ticks(columns_ + 1, '-');
    std::string values;
    const KesFlt height = columns_ * perColumn_;
    // Counts down to 0, so the ticks and their values are made from left to right.
    for (int i = static_cast<int>(height / unit); i >= 0; --i) {
      const int tick = columns_ - static_cast<int>(i * unit / perColumn_);
      ticks[tick] = '|';
      // Higher trees get fewer decimals: 2 for a height of 2 and none for 200. From 1000 on the
      // precision would turn negative, so the exponent form takes over.
      const std::string value =
          height >= 0.1 && height < 1000.0
              ? Format("%.*lf", 2 - static_cast<int>(std::log10(height)), i * unit)
              : Format("%.2e", i * unit);
      int start = tick - static_cast<int>(value.size()) / 2;
      // The first value may be centred up to two columns beyond the left edge and is then moved
      // in, as "2.00" is at tick 0.
      if (values.empty() && start >= -2) start = std::max(start, 0);
      // A value that would run into the one before is left out, but its tick stays.
      if (start < static_cast<int>(values.size())) continue;
      values += std::string(start - values.size(), ' ') + value;
    }
    return Line(ticks) + Line(values) + '\n' +
           Line(IsCalibrated() ? "[User-defined time units]\n" : "[Expected changes per site]\n");
  }

  const PolyTree& tree_;
  int width_;
  std::vector<Place> places_;
  std::vector<KesFlt> distances_;  // from the root, by memIndex
  KesFlt perColumn_ = 0.0;
  int columns_ = 0;  // up to the farthest tip
};

}  // namespace

void ShowConTree(std::FILE* file, const PolyTree& tree, int screenWidth, bool showSupport) {
  Write(file, Cladogram(tree, screenWidth, showSupport).Text());
}

void ShowConPhylogram(std::FILE* file, const PolyTree& tree, int screenWidth) {
  Write(file, Phylogram(tree, screenWidth).Text());
}

std::string Label(const PolyNode& node, bool addIndex, int maxLength) {
  const std::string number = addIndex ? Format(" (%d)", TaxonNumber(node)) : "";
  std::string name = node.label;
  // The number is never cut, so only the name gives way, down to nothing. For 12 characters and "
  // (105)", six are left and "Archaeopteryx" becomes "Archa~".
  const std::size_t room = std::max(0, maxLength - static_cast<int>(number.size()));
  if (name.size() > room) {
    name.resize(room);
    if (room > 0) name.back() = '~';
  }
  return name + number;
}

}  // namespace kestrel
