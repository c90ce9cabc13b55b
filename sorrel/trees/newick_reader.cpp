/*
 * Turns Newick text into an unrooted tree in which inner nodes have three neighbours. NewickText
 * first reads the text into a flat list of items, where a group holds the numbers of its members
 * and a tip has none. Large groups are then split by adding items to the list, and a root with two
 * subtrees is dissolved. BuildNodes finally takes the items in order and makes a node and an edge
 * of each. Text that doesn't pass the checks ends the run before a tree is made.
 */
#include "sorrel/trees/newick_reader.hpp"

#include <algorithm>
#include <charconv>
#include <optional>
#include <utility>
#include <vector>

#include "common/format.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

constexpr int kMaxDegree = 50;

// A node of the text, with the edge that leads to it.
struct Item {
  // A view into the caller's text, which must outlive the items.
  std::string_view text;  // its group or name, without labels and length
  // Numbers in the item list, which stay right when the list grows and moves. Empty means a tip.
  std::vector<int> members;
  std::vector<std::string> labels;
  // None differs from a written 0: only a written length sets `has_branch_lengths`.
  std::optional<double> length;
};

[[noreturn]] void RefuseTree(const char* reason) {
  Warn_And_Exit(common::Format("\n. Err: the tree can't be read: %s\n", reason));
}

// Reads the text from left to right. Item 0 is the outermost group.
class NewickText {
 public:
  explicit NewickText(std::string_view text) : text_(text) {
    if (text.empty() || text[0] != '(') RefuseTree("it doesn't begin with '('");
    OpenGroup();
    // Each round begins where a subtree must stand. Behind it come as many ')' as there are, then
    // a ',' if a group is still open. In "((a,b),c)" the first round opens both groups and reads
    // a, the second reads b and closes the inner group, and the third reads c and closes the outer
    // one.
    while (!open_.empty()) {
      ReadSubtree();
      while (!open_.empty() && At(')')) CloseGroup();
      if (!open_.empty()) Expect(',');
    }
  }

  std::vector<Item> items;

 private:
  bool At(char character) const {
    return position_ < text_.size() && text_[position_] == character;
  }
  void Expect(char character) {
    if (!At(character)) {
      RefuseTree(position_ >= text_.size() ? "it ends too early" : "a ',' or ')' is missing");
    }
    ++position_;
  }

  void AddItem() {
    if (!open_.empty()) {
      std::vector<int>& members = items[open_.back().first].members;
      // With 49 members and the edge above it a group has 50 neighbours, so one more ends the run.
      // The outermost group has the same limit.
      if (static_cast<int>(members.size()) == kMaxDegree - 1) RefuseDegree(members);
      // The size before the item is added is its number. This must come first, since `members` may
      // dangle once the list grows.
      members.push_back(static_cast<int>(items.size()));
    }
    items.emplace_back();
  }

  void OpenGroup() {
    // Added before the group counts as open, or it would become its own member.
    AddItem();
    open_.emplace_back(static_cast<int>(items.size()) - 1, position_);
    ++position_;
  }

  void CloseGroup() {
    Expect(')');
    const auto [group, start] = open_.back();
    open_.pop_back();
    // A name behind the ')' goes into the group's text, which is used for messages, but not into
    // the tree.
    SkipName();
    items[group].text = text_.substr(start, position_ - start);
    if (open_.empty()) return;  // what follows the outermost group means nothing
    ReadEdge(items[group]);
  }

  void ReadSubtree() {
    while (At('(')) OpenGroup();
    AddItem();
    const std::size_t start = position_;
    SkipName();
    items.back().text = text_.substr(start, position_ - start);
    if (items.back().text.empty()) RefuseTree("a tip has no name");
    ReadEdge(items.back());
  }

  // When no such character follows, the search gives the largest number, and the minimum makes it
  // the end of the text.
  void SkipName() { position_ = std::min(text_.find_first_of("#(),:", position_), text_.size()); }

  void ReadEdge(Item& item) {
    // "a#x#y:1" gives the labels x and y.
    while (At('#')) {
      const std::size_t start = ++position_;
      position_ = std::min(text_.find_first_of("#:,()", position_), text_.size());
      item.labels.emplace_back(text_.substr(start, position_ - start));
    }
    if (!At(':')) return;
    const std::size_t start = position_ + 1;
    // The whole stretch up to the next ',' or bracket is passed, though only the number at its
    // start counts: "2[x]" is 2.
    position_ = std::min(text_.find_first_of(",()", start), text_.size());
    double length = 0.0;
    const char* const first = text_.data() + start;
    // `from_chars` takes no '+', so it is stepped over. The test of `start` keeps a ':' at the
    // very end from being read past.
    const bool plus = start < text_.size() && *first == '+';
    const auto [rest, error] =
        std::from_chars(first + (plus ? 1 : 0), text_.data() + position_, length);
    // A number too large for a double is refused here too.
    if (error != std::errc()) RefuseTree("a ':' has no length behind it");
    item.length = length;
  }

  [[noreturn]] void RefuseDegree(const std::vector<int>& members) const {
    int number = 0;
    for (const int member : members) {
      Sorrel_Printf("\n. Subtree %d : %s\n", ++number, std::string(items[member].text).c_str());
    }
    Sorrel_Printf("\n. The degree of a node cannot be greater than %d\n", kMaxDegree);
    Warn_And_Exit("\n");
  }

  std::string_view text_;
  std::size_t position_ = 0;
  std::vector<std::pair<int, std::size_t>> open_;  // groups without their ')', with their starts
};

// Groups the first two members again and again until `target` are left. The members keep their
// lengths, the new edges have none.
std::vector<int> Clean_Multifurcation(std::vector<int> members, std::size_t target,
                                      std::vector<Item>& items) {
  // Five members 1 to 5 with a target of 3 become 6,3,4,5 and then 7,4,5, where 6 holds 1 and 2,
  // and 7 holds 6 and 3. `members` is a copy because the caller's list may lie in `items`, which
  // can move here.
  while (members.size() > target) {
    items.push_back({{}, {members[0], members[1]}, {}, {}});
    members.erase(members.begin());
    members[0] = static_cast<int>(items.size()) - 1;
  }
  return members;
}

// The two subtrees at a root become three around one node. The edge that held the root is one edge
// now, so the two parts of its length are added.
std::vector<int> Unroot_Tree(const std::vector<int>& members, std::vector<Item>& items) {
  Sorrel_Printf("\n. Removing the root...\n");
  int dissolved = members[0];
  int kept = members[1];
  // Only a group can be dissolved. With three tips or more, at least one of the two is a group.
  if (items[dissolved].members.empty()) std::swap(dissolved, kept);
  if (items[dissolved].members.empty()) return members;
  std::vector<int> three = Clean_Multifurcation(items[dissolved].members, 2, items);
  // In "((ant:1,bee:2):3,cat:4)" cat gets 4 + 3 = 7. If the dissolved part has no length, the
  // other stays as it is, even without one.
  if (items[dissolved].length) {
    items[kept].length = items[kept].length.value_or(0.0) + *items[dissolved].length;
  }
  three.push_back(kept);
  return three;
}

void ReportLabels(const Phylo_Edge& edge) {
  if (edge.labels.size() == 1) {
    Sorrel_Printf("\n. Found label '%s' on edge %3d.", edge.labels[0].c_str(), edge.num);
  } else if (edge.labels.size() > 1) {
    std::string text = "\n. Found labels ";
    for (const std::string& label : edge.labels) text += "'" + label + "' ";
    Sorrel_Printf("%son edge %3d.", text.c_str(), edge.num);
  }
}

// Builds the nodes behind `top`, each before those behind it.
void BuildNodes(const std::vector<int>& topMembers, std::vector<Item>& items, Phylo_Tree& tree) {
  struct Pending {
    int item;
    Phylo_Node* parent;
    int slot;
  };
  // Tips are numbered from 0 and inner nodes from `n_taxa`, this one first.
  Phylo_Node* const top = &tree.nodes[tree.n_taxa];
  std::vector<Pending> pending;
  // Pushed from last to first, so that the stack gives them back in the order of the text.
  for (int slot = 2; slot >= 0; --slot) pending.push_back({topMembers[slot], top, slot});
  int tips = 0;
  int internals = tree.n_taxa + 1;
  while (!pending.empty()) {
    const auto [number, parent, slot] = pending.back();
    pending.pop_back();
    const bool isTip = items[number].members.empty();
    Phylo_Node* const node = &tree.nodes[isTip ? tips++ : internals++];
    if (isTip) node->name = items[number].text;
    // Slot 0 of a new node leads to its parent, which leaves 1 and 2 for its members.
    LinkNodes(parent, slot, node, 0);
    node->nbr_len[0] = parent->nbr_len[slot] = items[number].length.value_or(0.0);
    tree.has_branch_lengths = tree.has_branch_lengths || items[number].length.has_value();

    Phylo_Edge& edge = tree.edges[tree.next_edge_num];
    Connect_One_Edge_To_Two_Nodes(parent, node, &edge, tree);
    ++tree.next_edge_num;
    edge.labels = items[number].labels;
    ReportLabels(edge);
    if (isTip) continue;
    // The new pairs lie at the end of `items` and get their nodes when their turn comes.
    const std::vector<int> two = Clean_Multifurcation(items[number].members, 2, items);
    pending.push_back({two[1], node, 2});
    pending.push_back({two[0], node, 1});
  }
}

bool IsTip(const Item& item) { return item.members.empty(); }

std::vector<Item> ReadItems(std::string_view text) {
  // NextTreeText drops blanks; text from elsewhere must come without spaces.
  if (text.find(' ') != std::string_view::npos) {
    Warn_And_Exit("\n Err : tree must not contain a ' ' character\n");
  }
  std::vector<Item> items = std::move(NewickText(text).items);
  // Such a group would become a node with only two neighbours.
  if (std::ranges::any_of(items, [](const Item& item) { return item.members.size() == 1; })) {
    RefuseTree("a group has a single member");
  }
  if (std::ranges::count_if(items, IsTip) < 3) RefuseTree("it has fewer than three tips");
  return items;
}

}  // namespace

std::unique_ptr<Phylo_Tree> Read_Tree(std::string_view text) {
  std::vector<Item> items = ReadItems(text);
  const int tips = static_cast<int>(std::ranges::count_if(items, IsTip));
  // Two members stay two here, which marks a rooted text.
  std::vector<int> top = Clean_Multifurcation(items[0].members, 3, items);
  if (top.size() == 2) top = Unroot_Tree(top, items);
  std::unique_ptr<Phylo_Tree> tree = Make_Tree(tips);
  BuildNodes(top, items, *tree);
  return tree;
}

// Blanks are left out, and so is the ';'.
std::optional<std::string> NextTreeText(std::FILE* stream) {
  int character = std::fgetc(stream);
  while (character != '(' && character != EOF) character = std::fgetc(stream);
  if (character == EOF) return std::nullopt;
  std::string text;
  // Reading stops behind the ';', where the next call goes on. A tree cut off by the end of the
  // file is returned as it is, and Read_Tree refuses it.
  for (; character != ';' && character != EOF; character = std::fgetc(stream)) {
    if (std::string_view(" \t\r\n").find(static_cast<char>(character)) == std::string_view::npos) {
      text += static_cast<char>(character);
    }
  }
  return text;
}

std::vector<std::string> TipNamesOfText(std::string_view text) {
  std::vector<std::string> names;
  for (const Item& item : ReadItems(text)) {
    if (IsTip(item)) names.emplace_back(item.text);
  }
  return names;
}

}  // namespace sorrel
