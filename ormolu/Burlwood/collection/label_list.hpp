#pragma once

#include <string>
#include <unordered_map>
#include <vector>

namespace ormolu {

// Labels, each kept once. Their indices count from 0 in the order in which they came.
class LabelList {
 public:
  int Add(const std::string& label);  // its index, an old one if the list has the label
  int Size() const { return static_cast<int>(labels_.size()); }
  const std::string& operator[](int index) const {
    return labels_[static_cast<std::size_t>(index)];
  }

 private:
  std::vector<std::string> labels_;
  std::unordered_map<std::string, int> indices_;
};

}  // namespace ormolu
