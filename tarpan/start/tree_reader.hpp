#pragma once

#include <cstdio>
#include <string>

#include "tarpan/records/settings.hpp"
#include "tarpan/records/tree_records.hpp"

namespace tarpan {

// Reads the next tree of the file for the mode at hand, and computes its vectors. Branches get
// their default length. Taxa that the tree lacks are added by parsimony, or the run ends with a
// message: always with `requireAllTaxa`. Placement modes want a tree that lacks the taxa to place;
// it comes back as it was read, with the lengths in the file under CLASSIFY_MP.
void treeReadLen(std::FILE* file, treeInstance& tr, const analysisDef& adef, bool requireAllTaxa);

// Reads all trees of a file, so that a broken or incomplete one ends the run before any long work.
// The tree in `tr` is lost.
void CheckTreeSet(treeInstance& tr, const std::string& path);

// Reads the tree file of -t, -r or -g in the same way. Groups (-g) are resolved at random, in each
// run another way (`currentRun`), but always the same with the same seeds. Says in `tr` what the
// constraint is.
void ReadTreeFile(treeInstance& tr, const analysisDef& adef);

}  // namespace tarpan
