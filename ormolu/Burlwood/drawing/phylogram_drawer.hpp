#pragma once

#include <string>

#include "ormolu/Burlwood/drawing/tree_drawer.hpp"

namespace ormolu {

// A rectangular tree to the scale of its edge lengths, with a scale bar below it. When all leaves
// are equally far from the root, a time axis that counts back from them takes its place.
class PhylogramDrawer : public RectangleTreeDrawer {
 public:
  using RectangleTreeDrawer::RectangleTreeDrawer;
  void CalcCoordinates() override;
  void Draw() override;

 protected:
  void CalcLeaf(Node* p) override;
  void CalcInternal(Node* p) override;
  void DrawRoot() override;

 private:
  struct Scale {
    int exponent;  // a unit is 10 to this power
    float unit;    // in edge lengths
    float pixels;  // of a unit
    std::string LabelOf(float value) const;
  };

  void CalcPathLengths();
  void CalcUltrametric();
  double XOf(const Node* p) const;
  void DrawScaleBar();
  void DrawTimeAxis(const Scale& scale);
  void DrawUnit(const Scale& scale);

  double mMaxPathLength = 0;
  int scalebar_space = 0;  // kept free below the tree
  bool mUltrametric = false;
};

}  // namespace ormolu
