#pragma once

#include <deque>
#include <string>
#include <vector>

namespace ormolu {

// A node of a rooted, ordered tree: it knows its first child, its right sibling and its parent.
class Node {
 public:
  Node* GetChild() const { return Child; }
  Node* GetSibling() const { return Sib; }
  Node* GetAnc() const { return Anc; }
  void SetChild(Node* node) { Child = node; }
  void SetSibling(Node* node) { Sib = node; }
  void SetAnc(Node* node) { Anc = node; }

  const std::string& GetLabel() const { return Label; }
  void SetLabel(std::string label) { Label = std::move(label); }
  float GetEdgeLength() const { return Length; }  // of the edge to the parent
  void SetEdgeLength(float length) { Length = length; }
  bool IsLeaf() const { return Leaf; }
  void SetLeaf(bool leaf) { Leaf = leaf; }
  int GetLeafNumber() const { return LeafNumber; }  // from 1, in the order of reading
  void SetLeafNumber(int number) { LeafNumber = number; }

  int GetWeight() const { return Weight; }  // leaves in the subtree
  void SetWeight(int weight) { Weight = weight; }
  void AddWeight(int weight) { Weight += weight; }
  int GetDegree() const { return Degree; }  // children
  void SetDegree(int degree) { Degree = degree; }
  void IncrementDegree() { ++Degree; }

  // Written by those who lay the tree out.
  int GetDepth() const { return Depth; }
  void SetDepth(int depth) { Depth = depth; }
  float GetPathLength() const { return PathLength; }  // from the root
  void SetPathLength(float length) { PathLength = length; }
  int GetIndex() const { return Index; }  // in the tree's node list
  void SetIndex(int index) { Index = index; }

  Node* GetRightMostSibling();

  // What a copy of the node has as well: everything but the links and what Update computes.
  void Copy(Node* target) const;

 private:
  Node* Child = nullptr;
  Node* Sib = nullptr;
  Node* Anc = nullptr;
  std::string Label;
  float Length = 0;
  float PathLength = 0;
  int Weight = 0;
  int Degree = 0;
  int LeafNumber = 0;
  int Depth = 0;
  int Index = 0;
  bool Leaf = false;
};

// A tree that owns its nodes. Trees can be as deep or as wide as they like: nothing here recurses.
class Tree {
 public:
  Tree() = default;
  Tree(const Tree& other);
  Tree(Tree&& other) noexcept = default;
  Tree& operator=(Tree other) noexcept;
  ~Tree() = default;

  // Builds the tree from a description that ends in ';'. 0, or where reading stopped.
  int Parse(const std::string& description);
  int GetError() const { return Error; }
  std::string GetErrorMsg() const;

  // Counts leaves, inner nodes, weights and degrees anew after a change.
  void Update();
  // Lists the nodes: first the leaves by number, the root last. Until the next change.
  void MakeNodeList();
  Node* operator[](int index) const { return Nodes[static_cast<std::size_t>(index)]; }

  Node* GetRoot() const { return Root; }
  void SetRoot(Node* root) { Root = root; }
  int GetNumLeaves() const { return Leaves; }
  int GetNumInternals() const { return Internals; }
  int GetNumNodes() const { return Leaves + Internals; }
  bool GetHasEdgeLengths() const { return EdgeLengths; }
  bool GetHasInternalLabels() const { return InternalLabels; }
  void SetEdgeLengths(bool has) { EdgeLengths = has; }
  void SetInternalLabels(bool has) { InternalLabels = has; }
  const std::string& GetName() const { return Name; }
  void SetName(std::string name) { Name = std::move(name); }
  bool IsRooted() const { return Rooted; }
  void SetRooted(bool rooted) { Rooted = rooted; }
  double GetWeight() const { return Weight; }
  void SetWeight(double weight) { Weight = weight; }

  // Steps that build a tree while it is read, at the current node.
  Node* NewNode() { return &storage_.emplace_back(); }
  Node* GetCurNode() const { return CurNode; }
  void SetCurNode(Node* node) { CurNode = node; }
  void MakeRoot();
  void MakeChild();
  void MakeSibling();
  void MakeCurNodeALeaf();
  // Back to the parent, whose children are complete.
  void FinishChildren();

 private:
  Node* CopyNodes(const Node* source);
  bool HasLeafNumbers() const;
  void NumberLeaves();

  std::deque<Node> storage_;
  Node* Root = nullptr;
  Node* CurNode = nullptr;
  int Leaves = 0;
  int Internals = 0;
  int Error = 0;
  std::string Name;
  std::vector<Node*> Nodes;
  bool InternalLabels = false;
  bool EdgeLengths = false;
  bool Rooted = false;
  double Weight = 1.0;
};

// The label as a token of a NEXUS file: with underscores for blanks, or in quotes.
std::string NEXUSString(const std::string& label);

}  // namespace ormolu
