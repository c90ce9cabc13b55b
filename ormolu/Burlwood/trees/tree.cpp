/*
 * Builds, copies, counts and numbers trees without recursion. Parse hands the text to
 * DescriptionReader, a state machine that looks one token ahead and calls the Make and Finish
 * steps of the tree, which move CurNode and keep leaf counts, weights and degrees up to date.
 * After other changes Update must recount before MakeNodeList, which sizes its list by the counts.
 * Nodes live in a deque that only grows at its end, so the pointers between them stay valid.
 */
#include "ormolu/Burlwood/trees/tree.hpp"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "ormolu/Burlwood/trees/node_iterator.hpp"
#include "ormolu/Burlwood/trees/number_scanner.hpp"
#include "ormolu/Burlwood/trees/parser.hpp"

namespace ormolu {

Node* Node::GetRightMostSibling() {
  Node* node = this;
  while (node->Sib != nullptr) node = node->Sib;
  return node;
}

// Depth, path length, weight and degree stay as the target has them; of the values written from
// outside while laying out, only the index goes along.
void Node::Copy(Node* target) const {
  target->Leaf = Leaf;
  target->Label = Label;
  target->Index = Index;
  target->LeafNumber = LeafNumber;
  target->Length = Length;
}

Tree::Tree(const Tree& other)
    : Leaves(other.Leaves),
      Internals(other.Internals),
      Name(other.Name),
      InternalLabels(other.InternalLabels),
      EdgeLengths(other.EdgeLengths),
      Rooted(other.Rooted),
      Weight(other.Weight) {
  // The copy starts without a node list, current node or error, and its nodes have weight and
  // degree 0 until Update is called.
  if (other.Root != nullptr) Root = CopyNodes(other.Root);
}

// The nodes keep their places when their storage moves, so the links stay right.
Tree& Tree::operator=(Tree other) noexcept {
  // `other` is already a copy or a moved tree, so nothing can fail from here on; it takes the old
  // nodes along and frees them when it goes.
  storage_.swap(other.storage_);
  Nodes.swap(other.Nodes);
  Name.swap(other.Name);
  Root = other.Root;
  CurNode = other.CurNode;
  Leaves = other.Leaves;
  Internals = other.Internals;
  Error = other.Error;
  InternalLabels = other.InternalLabels;
  EdgeLengths = other.EdgeLengths;
  Rooted = other.Rooted;
  Weight = other.Weight;
  return *this;
}

// Walks the source in preorder with `from` while `to` follows on the same place in the copy.
// Siblings of `source` itself are not copied, since the walk ends when it has climbed back there.
Node* Tree::CopyNodes(const Node* source) {
  Node* const top = NewNode();
  source->Copy(top);
  const Node* from = source;
  Node* to = top;
  while (true) {
    Node* parent = to;
    if (from->GetChild() != nullptr) {
      from = from->GetChild();
      to = NewNode();
      parent->SetChild(to);
    } else {
      // Both pointers climb together until a sibling is left. In ((A,B),C) they go from B up to
      // the inner node, whose sibling C comes next.
      for (; from != source && from->GetSibling() == nullptr; from = from->GetAnc())
        to = to->GetAnc();
      if (from == source) return top;
      from = from->GetSibling();
      parent = to->GetAnc();
      Node* const left = to;
      to = NewNode();
      left->SetSibling(to);
    }
    from->Copy(to);
    to->SetAnc(parent);
  }
}

void Tree::MakeRoot() { Root = CurNode = NewNode(); }

// The new inner node counted here is the current one, which gets its first child; the child may
// still turn out to be a leaf.
void Tree::MakeChild() {
  Node* const child = NewNode();
  child->SetAnc(CurNode);
  CurNode->SetChild(child);
  CurNode->IncrementDegree();
  ++Internals;
  CurNode = child;
}

// The current node is complete once a sibling follows, so its weight goes to the parent now; the
// last child's goes there in FinishChildren. Thus (A,B,C) adds 1 at each comma and 1 at the
// parenthesis, 3 in all. The current node must have a parent.
void Tree::MakeSibling() {
  Node* const sibling = NewNode();
  Node* const parent = CurNode->GetAnc();
  sibling->SetAnc(parent);
  CurNode->SetSibling(sibling);
  parent->AddWeight(CurNode->GetWeight());
  parent->IncrementDegree();
  CurNode = sibling;
}

void Tree::MakeCurNodeALeaf() {
  ++Leaves;
  CurNode->SetLeaf(true);
  CurNode->SetWeight(1);
  CurNode->SetLeafNumber(Leaves);
}

void Tree::FinishChildren() {
  CurNode->GetAnc()->AddWeight(CurNode->GetWeight());
  CurNode = CurNode->GetAnc();
}

namespace {

// The values are indices into kMessages in GetErrorMsg, so both lists must keep the same order and
// length.
enum ParseError {
  kNoError,
  kSyntax,
  kEndOfText,
  kMissingParenthesis,
  kUnbalanced,
  kStackNotEmpty,
  kNoSemicolon
};

// Builds a tree from the tokens of its description.
class DescriptionReader {
 public:
  DescriptionReader(Tree& tree, const std::string& description)
      : tree_(tree), parser_(description) {}

  // `token_` holds the next token not yet dealt with, so one must be fetched before the first
  // step. Some steps change only the state and leave the token to the next one.
  int Read() {
    tree_.MakeRoot();
    Next();
    while (error_ == kNoError && state_ != kAccepted) Step();
    return error_;
  }
  int Position() const { return parser_.GetPos(); }

 private:
  enum State { kGetName, kGetInternode, kNextMove, kFinishChildren, kAccepted };

  // Blanks are skipped but BAD tokens are not, so a `[` ends the reading with a syntax error.
  void Next() {
    do {
      token_ = parser_.NextToken();
    } while (token_ == Parser::SPACE || token_ == Parser::TAB || token_ == Parser::NEWLINE);
  }
  bool IsName() const { return token_ == Parser::STRING || token_ == Parser::NUMBER; }
  bool AtRoot() const { return tree_.GetCurNode() == tree_.GetRoot(); }
  void Fail() { error_ = token_ == Parser::ENDOFSTRING ? kEndOfText : kSyntax; }

  void Step() {
    switch (state_) {
      case kGetName:
        return GetName();
      case kGetInternode:
        return GetInternode();
      case kNextMove:
        return NextMove();
      case kFinishChildren:
        return FinishChildren();
      case kAccepted:
        return;
    }
  }

  void GetName() {
    if (IsName()) {
      tree_.MakeCurNodeALeaf();
      tree_.GetCurNode()->SetLabel(parser_.GetToken());
      Next();
      state_ = kGetInternode;
    } else if (token_ == Parser::LPAR) {
      // The parenthesis is not consumed here: NextMove makes the child and fetches the token
      // behind it.
      state_ = kNextMove;
    } else {
      Fail();
    }
  }

  // A semicolon right behind a leaf name is refused, which makes `A;` a syntax error.
  void GetInternode() {
    if (token_ == Parser::RPAR || token_ == Parser::COMMA || token_ == Parser::COLON) {
      state_ = kNextMove;
    } else {
      Fail();
    }
  }

  void NextMove() {
    switch (token_) {
      case Parser::LPAR:
        // A leaf can come back here after its length, as in `A:1(B,C)`, and must not get children.
        if (tree_.GetCurNode()->IsLeaf()) return Fail();
        tree_.MakeChild();
        Next();
        state_ = kGetName;
        return;
      case Parser::COMMA:
        return TakeComma();
      case Parser::RPAR:
        return CloseParenthesis();
      case Parser::COLON:
        return TakeLength();
      case Parser::SEMICOLON:
        // Each opening parenthesis went one level down and each closing one came back, so being at
        // the root means that they balance.
        if (AtRoot()) {
          state_ = kAccepted;
        } else {
          error_ = kStackNotEmpty;
        }
        return;
      default:
        return Fail();
    }
  }

  // The current node is now the parent whose children were closed. The state stays after a label
  // or a length, so in `(A,B)x:0.5,C` it takes x, then 0.5, and the comma starts the sibling.
  void FinishChildren() {
    if (IsName()) {
      tree_.SetInternalLabels(true);
      tree_.GetCurNode()->SetLabel(parser_.GetToken());
      Next();
    } else if (token_ == Parser::COLON) {
      TakeLength();
    } else if (token_ == Parser::RPAR) {
      CloseParenthesis();
    } else if (token_ == Parser::COMMA) {
      TakeComma();
    } else if (token_ == Parser::SEMICOLON) {
      state_ = kNextMove;
    } else {
      error_ = AtRoot() ? kNoSemicolon : kSyntax;
    }
  }

  void TakeComma() {
    if (AtRoot()) {
      error_ = kMissingParenthesis;
      return;
    }
    tree_.MakeSibling();
    Next();
    state_ = kGetName;
  }

  void CloseParenthesis() {
    if (AtRoot()) {
      error_ = kUnbalanced;
      return;
    }
    tree_.FinishChildren();
    Next();
    state_ = kFinishChildren;
  }

  // The length is read as raw text because NextToken would give BAD for the first character of
  // `.5` or `+.5`. Text that is no number gives 0, as strtof does.
  void TakeLength() {
    tree_.GetCurNode()->SetEdgeLength(std::strtof(parser_.NextLength().c_str(), nullptr));
    tree_.SetEdgeLengths(true);
    Next();
  }

  Tree& tree_;
  Parser parser_;
  Parser::tokentype token_ = Parser::ENDOFSTRING;
  State state_ = kGetName;
  int error_ = kNoError;
};

}  // namespace

// On an error the result is the position behind the token that caused it: `(A,B));` gives 6, for
// the second closing parenthesis. The counters are not reset, so the tree should be new.
int Tree::Parse(const std::string& description) {
  DescriptionReader reader(*this, description);
  Error = reader.Read();
  return Error == kNoError ? 0 : reader.Position();
}

std::string Tree::GetErrorMsg() const {
  constexpr std::array<const char*, 7> kMessages = {"No error",
                                                    "Syntax error",
                                                    "Syntax error",
                                                    "Missing '('",
                                                    "Unbalance parentheses",
                                                    "Stack not empty",
                                                    "Expecting a semicolon"};
  return kMessages[static_cast<std::size_t>(Error)];
}

// All nodes must be zeroed before the second walk, which adds to parents ahead of reaching them.
// An empty tree gets counts of 0.
void Tree::Update() {
  Leaves = Internals = 0;
  PreorderIterator nodes(Root);
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
    node->SetWeight(0);
    node->SetDegree(0);
  }
  // Children come first, so a node's weight is complete when it is passed on to its parent.
  NodeIterator upwards(Root);
  for (Node* node = upwards.begin(); node != nullptr; node = upwards.next()) {
    if (node->IsLeaf()) node->SetWeight(1);
    ++(node->IsLeaf() ? Leaves : Internals);
    if (node == Root) continue;
    node->GetAnc()->AddWeight(node->GetWeight());
    node->GetAnc()->IncrementDegree();
  }
}

// Leaves go to their number less one, inner nodes behind them in the order of the walk. In
// ((A,B),C) the leaves get 0 to 2, the inner node 3 and the root 4.
void Tree::MakeNodeList() {
  Nodes.assign(static_cast<std::size_t>(GetNumNodes()), nullptr);
  if (!HasLeafNumbers()) NumberLeaves();
  int next = Leaves;
  NodeIterator nodes(Root);
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
    node->SetIndex(node->IsLeaf() ? node->GetLeafNumber() - 1 : next++);
    Nodes[static_cast<std::size_t>(node->GetIndex())] = node;
  }
}

// After nodes were added or removed, numbers can be missing or stand twice.
bool Tree::HasLeafNumbers() const {
  std::vector<bool> seen(static_cast<std::size_t>(Leaves));
  NodeIterator nodes(Root);
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
    if (!node->IsLeaf()) continue;
    const int index = node->GetLeafNumber() - 1;
    // A new node has the number 0, which gives the index -1 and so counts as missing.
    if (index < 0 || index >= Leaves || seen[static_cast<std::size_t>(index)]) return false;
    seen[static_cast<std::size_t>(index)] = true;
  }
  return true;
}

void Tree::NumberLeaves() {
  int number = 0;
  NodeIterator nodes(Root);
  for (Node* node = nodes.begin(); node != nullptr; node = nodes.next()) {
    if (node->IsLeaf()) node->SetLeafNumber(++number);
  }
}

std::string NEXUSString(const std::string& label) {
  // Other programs may know no letters outside ASCII.
  const bool bare = !label.empty() && IsLetter(label[0]) && std::ranges::all_of(label, [](char c) {
    // ContinuesName alone would let characters outside ASCII pass, since they count as letters.
    return IsAscii(c) && (c == ' ' || ContinuesName(c));
  });
  std::string text;
  for (const char c : label) {
    if (bare) {
      text += c == ' ' ? '_' : c;
    } else {
      // Quotes within the label are doubled, so it's becomes `'it''s'`; an empty label becomes a
      // pair of quotes.
      text.append(c == '\'' ? 2 : 1, c);
    }
  }
  return bare ? text : "'" + text + "'";
}

}  // namespace ormolu
