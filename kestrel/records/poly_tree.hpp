#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/calibration.hpp"

namespace kestrel {

struct PolyNode {
  std::string label;
  PolyNode* left = nullptr;  // first child
  PolyNode* sib = nullptr;   // next sibling
  PolyNode* anc = nullptr;
  int x = 0;  // x, y and scratch belong to the algorithm that is working on the tree
  int y = 0;
  bool marked = NO;
  int splitCounter = -1;  // number of the node's split in a summary, -1 for none
  int index = 0;          // tips first, then interior nodes
  int memIndex = 0;       // place in PolyTree::nodes, for good
  bool isLocked = NO;     // node of an active hard constraint
  int lockId = -1;        // that constraint
  bool isDated = NO;
  KesFlt length = 0.0;
  KesFlt depth = 0.0;  // height above the deepest tip
  KesFlt age = -1.0;
  KesFlt support = 0.0;  // posterior probability of the node's split in a consensus tree
  KesFlt scratch = 0.0;
  std::span<BitsLong> split;  // tips below the node; empty unless the tree has split space
  const Calibration* calib = nullptr;
};

// A rate change on a branch.
struct CppEvent {
  KesFlt position = 0.0;  // 0 at the node, 1 at its ancestor; a branch keeps them in this order
  KesFlt rateMult = 1.0;
};
using BranchEvents = std::vector<CppEvent>;

// Values of a relaxed clock that a tree carries under a name, by node index.
struct EventSet {
  std::string name;
  std::vector<BranchEvents> events;
};
struct BranchLengthSet {
  std::string name;
  std::vector<KesFlt> effectiveBrLen;
};

// A tree whose nodes may have any number of children. An unrooted one has a root with at least
// three, the outgroup last.
struct PolyTree {
  std::string name;
  std::vector<PolyNode> nodes;         // never resized
  int nNodes = 0;                      // in use
  int nIntNodes = 0;                   // the root included
  std::vector<PolyNode*> allDownPass;  // children before their ancestor, the root last
  std::vector<PolyNode*> intDownPass;
  PolyNode* root = nullptr;
  std::vector<BitsLong> splitSpace;
  std::vector<EventSet> eSets;
  std::vector<BranchLengthSet> bSets;
  bool hasBrlens = NO;
  bool isRooted = NO;
  bool isClock = NO;
  bool clockRateGiven = NO;
  bool isRelaxed = NO;
  KesFlt clockRate = 0.0;
  bool popSizeSet = NO;
  std::vector<KesFlt> popSize;  // by node index
  std::string popSizeSetName;

  PolyTree() = default;
  PolyTree(const PolyTree&) = delete;  // its nodes point at each other
  PolyTree& operator=(const PolyTree&) = delete;

  int memnodes() const { return static_cast<int>(nodes.size()); }
  int nBSets() const { return static_cast<int>(bSets.size()); }
  int nESets() const { return static_cast<int>(eSets.size()); }
};
using PolyTreePtr = std::unique_ptr<PolyTree>;

}  // namespace kestrel
