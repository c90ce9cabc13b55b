/*
 * Swaps an edge side's vectors for spares of equal size, pooled in the tree so that later saves
 * can reuse their memory.
 */
#include "sorrel/search/side_saver.hpp"

#include <utility>

namespace sorrel {

void SideSaver::Save(EdgeSide& side) {
  EdgeSide spare;
  if (!tree_.spareSides.empty()) {
    spare = std::move(tree_.spareSides.back());
    tree_.spareSides.pop_back();
  }
  spare.plk.resize(side.plk.size());
  spare.scale.resize(side.scale.size());
  spare.ui.resize(side.ui.size());
  spare.pars.resize(side.pars.size());
  spare.step.resize(side.step.size());
  saved_.push_back({&side, std::exchange(side, std::move(spare))});
}

void SideSaver::Restore() {
  // Newest first: a side saved twice ends with the vectors it had before the first save.
  while (!saved_.empty()) {
    Saved& last = saved_.back();
    tree_.spareSides.push_back(std::exchange(*last.place, std::move(last.own)));
    saved_.pop_back();
  }
}

}  // namespace sorrel
