#include "sorrel/search/side_saver.hpp"

#include <utility>

namespace sorrel {

void Side_Saver::Save(Edge_Side& side) {
  Edge_Side spare;
  if (!tree_.spare_sides.empty()) {
    spare = std::move(tree_.spare_sides.back());
    tree_.spare_sides.pop_back();
  }
  spare.plk.resize(side.plk.size());
  spare.scale.resize(side.scale.size());
  spare.ui.resize(side.ui.size());
  spare.pars.resize(side.pars.size());
  spare.step.resize(side.step.size());
  saved_.push_back({&side, std::exchange(side, std::move(spare))});
}

void Side_Saver::Restore() {
  while (!saved_.empty()) {
    Saved& last = saved_.back();
    tree_.spare_sides.push_back(std::exchange(*last.place, std::move(last.own)));
    saved_.pop_back();
  }
}

}  // namespace sorrel
