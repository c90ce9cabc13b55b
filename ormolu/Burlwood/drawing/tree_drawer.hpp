#pragma once

#include <string>
#include <vector>

#include "ormolu/Burlwood/drawing/surface.hpp"
#include "ormolu/Burlwood/trees/tree.hpp"

namespace ormolu {

struct point {
  double x = 0, y = 0;
};

// Draws a tree as a slanted cladogram. The tree's counts are current; the drawer lists its nodes
// and writes depths and path lengths into them. Made for one picture: SetDC, SetRect,
// CalcCoordinates, Draw.
class TreeDrawer {
 public:
  explicit TreeDrawer(Tree* tree) : t(tree) {}
  TreeDrawer(const TreeDrawer&) = delete;
  TreeDrawer& operator=(const TreeDrawer&) = delete;
  virtual ~TreeDrawer() = default;

  void SetDC(Surface* surface) { dc = surface; }
  void SetRect(int l, int upper, int r, int b);
  void SetDrawRooted(bool draw) { rooted = draw; }
  void SetDrawInternalLabels(bool draw) { showInternalLabels = draw; }
  void SetDrawLeafLabels(bool draw) { showLeafLabels = draw; }

  virtual void CalcCoordinates();
  virtual void Draw();
  const point& PositionOf(const Node* node) const { return coordinates_[IndexOf(node)]; }

 protected:
  virtual void CalcLeaf(Node* p);
  virtual void CalcInternal(Node* p);
  virtual void DrawLeaf(Node* p);
  virtual void DrawInternal(Node* p);
  virtual void DrawRoot();

  void StartLayout();  // lists the nodes and spaces the leaves
  void PlaceNodes();   // every node after its children
  void MakeRoomForRoot();
  void DrawLine(const point& from, const point& to);
  void DrawText(const point& at, const std::string& text);
  void DrawLeafLabel(const Node* p);
  void DrawInternalLabel(const Node* p);
  point& Position(const Node* node) { return coordinates_[IndexOf(node)]; }
  // Half-way between its first and its last child.
  double MiddleOfChildren(const Node* p) const;

  Tree* t;
  Surface* dc = nullptr;
  double left = 0, top = 0, width = 400, height = 400;
  double leafGap = 0;
  double nodeGap = 0;
  double lastY = 0;
  int leafCount = 0;
  bool rooted = true;
  bool showInternalLabels = true;
  bool showLeafLabels = true;

 private:
  static std::size_t IndexOf(const Node* node) {
    return static_cast<std::size_t>(node->GetIndex());
  }

  std::vector<point> coordinates_;  // by the node's place in the tree's node list
};

// A rectangular cladogram: every inner node stands as far left as its longest way to a leaf is.
class RectangleTreeDrawer : public TreeDrawer {
 public:
  using TreeDrawer::TreeDrawer;
  void CalcCoordinates() override;

 protected:
  void CalcInternal(Node* p) override;
  void DrawLeaf(Node* p) override;
  void DrawInternal(Node* p) override;

  void CalcDepths();

  int maxDepth = 0;
};

}  // namespace ormolu
