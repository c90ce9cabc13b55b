/*
 * Arranges a copy of a tree, measures its labels and draws it inside margins. ArrangedTree comes
 * first, because the other two functions work on its updated counts and node list.
 */
#include "ormolu/Burlwood/drawing/tree_picture.hpp"

#include <algorithm>

#include "ormolu/Burlwood/drawing/sparing_surface.hpp"
#include "ormolu/Burlwood/trees/tree_order.hpp"

namespace ormolu {
namespace {

constexpr int kMargin = 20;

}  // namespace

Tree ArrangedTree(const Tree& tree, SubtreeOrder order) {
  Tree arranged(tree);
  arranged.Update();
  arranged.MakeNodeList();
  if (order == ALPHA_ORDER) AlphaOrder(&arranged).Order();
  if (order == LEFT_ORDER) LeftOrder(&arranged).Order();
  if (order == RIGHT_ORDER) RightOrder(&arranged).Order();
  return arranged;
}

// Takes the first GetNumLeaves() entries of the node list to be the leaves.
int LabelWidth(Surface& surface, const Tree& tree) {
  int widest = 0;
  for (int i = 0; i < tree.GetNumLeaves(); ++i) {
    widest = std::max(widest, surface.GetTextExtent(tree[i]->GetLabel()).width);
  }
  return widest;
}

void DrawTree(Surface& surface, Tree& tree, const PictureSettings& settings) {
  const int room = settings.width - 2 * kMargin;
  // Labels as wide as the picture would leave nothing of the tree.
  const int width = settings.labelWidth < room ? room - settings.labelWidth : room / 2;
  const std::unique_ptr<TreeDrawer> drawer = settings.makeDrawer(&tree);
  SparingSurface sparing(surface);
  drawer->SetDC(&sparing);
  // The right edge is where the leaves stand; labels go beyond it. A width of 396 with labels of
  // 56 leaves 300, so the leaves stand at 20 + 300 - 1 = 319.
  drawer->SetRect(kMargin, kMargin, kMargin + width - 1, settings.height - kMargin - 1);
  drawer->CalcCoordinates();
  drawer->SetDrawInternalLabels(settings.internalLabels);
  drawer->Draw();
}

}  // namespace ormolu
