#pragma once

#include "tarpan/records/settings.hpp"

namespace tarpan {

// What becomes of a tree file whose tree lacks taxa of the alignment.
enum class MissingTaxa {
  kAdded,     // by parsimony
  kExpected,  // the same, and a tree with all taxa is refused
  kPlaced,    // the analysis places each one; a tree with all taxa is refused
  kRefused,
};

// What printResult does in an analysis.
enum class ResultFile {
  kNone,      // the analysis never calls it
  kUnwanted,  // it has files of its own
  kTree,      // with branch lengths
  kSearch,    // the latest tree of each search, with branch lengths at its end
};

// What an analysis needs and does.
struct AnalysisTraits {
  analysisMode mode = ML_SEARCH;
  const char* title = "";  // in the head of the report; empty where it depends on the settings

  bool needsTreeSet = false;        // several trees (-z)
  bool needsTree = false;           // a tree that only -t can give
  bool takesConstraints = true;     // -g and -r
  bool buildsTrees = false;         // at random, so it needs -p unless a tree is given
  bool alwaysDrawsTrees = false;    // or in any case
  bool takesBootstrapSeed = false;  // -b and -x
  bool takesModelFile = false;      // -R
  bool takesSiteTables = true;      // -X

  bool checksSequences = true;  // or only their names
  bool computesLikelihood = true;
  bool needsRoot = false;     // the tree must be rooted, and have all taxa
  bool listsColumns = false;  // results for each column of the alignment
  MissingTaxa missingTaxa = MissingTaxa::kAdded;
  ResultFile resultFile = ResultFile::kNone;
};

const AnalysisTraits& TraitsOf(const analysisDef& adef);

}  // namespace tarpan
