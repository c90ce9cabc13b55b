#pragma once

#include <functional>
#include <vector>

#include "kestrel/records/tree.hpp"

namespace kestrel {

// All binary topologies on a few taxa, numbered from 0.
class Topologies {
 public:
  Topologies(int numTaxa, bool isRooted) : numTaxa_(numTaxa), isRooted_(isRooted) {}

  int Count() const;
  int NumberOf(const BinaryTree& tree) const;
  TreePtr Make(int number) const;

  // The share of each topology when its probability is proportional to a weight.
  std::vector<double> Shares(const std::function<double(const BinaryTree&)>& weight) const;

 private:
  int FirstTip() const { return isRooted_ ? 2 : 3; }  // that has a choice
  int Choices(int tip) const { return isRooted_ ? 2 * tip - 1 : 2 * tip - 3; }

  int numTaxa_;
  bool isRooted_;
};

bool HasClade(const BinaryTree& tree, const std::vector<int>& tips);  // tips count from 1

}  // namespace kestrel
