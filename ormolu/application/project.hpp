/*
 * Joins a Profile, which holds the trees, with the index of the current one, so that callers can
 * ask about the shown tree without passing a number.
 */
#pragma once

#include "ormolu/Burlwood/collection/profile.hpp"

namespace ormolu {

// The trees of a document and the one that is shown.
class TProject {
 public:
  explicit TProject(Profile::ErrorLog log) : p(std::move(log)) {}

  // Leaves CurrentTree as it was, whatever is read.
  bool ReadTrees(std::istream& f) { return p.ReadTrees(f); }
  bool WriteTrees(std::ostream& f, int format, const char* endOfLine) const {
    return p.WriteTrees(f, format, endOfLine);
  }

  int GetNumTrees() const { return p.GetNumTrees(); }
  std::string GetIthTreeName(int i) const { return p.GetIthTreeName(i); }

  // Only while there are trees.
  Tree GetCurrentTree() const { return p.GetIthTree(CurrentTree); }
  int GetCurrentTreeNumber() const { return CurrentTree; }
  // Not checked here: i must lie between 0 and GetNumTrees() - 1, since the getters above pass it
  // straight on.
  void SetCurrentTreeNumber(int i) { CurrentTree = i; }
  bool CurrentTreeHasEdgeLengths() const { return p.IthTreeHasEdgeLengths(CurrentTree); }
  bool CurrentTreeHasInternallabels() const { return p.IthTreeHasInternalLabels(CurrentTree); }

 private:
  int CurrentTree = 0;
  Profile p;
};

}  // namespace ormolu
