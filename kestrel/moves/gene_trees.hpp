#pragma once

#include "kestrel/moves/try.hpp"

namespace kestrel {

// Gene trees and the species tree that holds them.
void Move_SpeciesTree(Try& attempt);
void Move_GeneTree1(Try& attempt);
void Move_GeneTree2(Try& attempt);
void Move_GeneTree3(Try& attempt);
void Move_NodeSliderGeneTree(Try& attempt);

}  // namespace kestrel
