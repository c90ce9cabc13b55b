#pragma once

#include <functional>
#include <string>

#include "kestrel/base/types.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// The topology that a line of a sample file describes. ERROR after a message.
Status ReadTreeLine(std::string line, BinaryTree& tree);

// The topologies that one run has sampled. Those of the burn-in are needed again, when they leave
// the counts: they wait in memory, if the user wants that, or are read from the sample file.
class SampledTopologies {
 public:
  explicit SampledTopologies(std::string fileName) : fileName_(std::move(fileName)) {}

  using Visit = std::function<Status()>;

  int NumSamples() const { return numSamples_; }
  void Add(const BinaryTree& tree);
  // Reads the samples of an earlier run, which are in the file already, into `tree` and adds them.
  Status AddEarlier(BinaryTree& tree, const Visit& visit);
  // Reads the oldest samples into `tree` and forgets them.
  Status TakeOldest(int count, BinaryTree& tree, const Visit& visit);

 private:
  Status ReadFile(int last, BinaryTree& tree, const Visit& visit);

  std::string fileName_;
  int numSamples_ = 0;
  int numTaken_ = 0;
  TreeList saved_;     // from the oldest one on
  long position_ = 0;  // in the file, after the first numRead_ trees
  int numRead_ = 0;
};

}  // namespace kestrel
