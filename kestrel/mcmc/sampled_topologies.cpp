/*
 * Counts the topologies that a run samples and hands the oldest ones back in the order of
 * sampling. An added tree waits in memory while memory holds all that were not taken; once one is
 * left out, trees come from the sample file until all have been taken. Both sources share the
 * count of taken trees, by which a read of the file skips what memory has delivered.
 */
#include "kestrel/mcmc/sampled_topologies.hpp"

#include <algorithm>
#include <limits>

#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/trees/newick_reader.hpp"
#include "kestrel/trees/packed_trees.hpp"

namespace kestrel {
namespace {

// How many samples may leave the counts before the end of the run.
int MostTaken() {
  if (chainParams.isSS) return std::numeric_limits<int>::max();
  if (!chainParams.relBurnin) return chainParams.burnin;
  // With 1000 generations, a sample every 100 and a fraction of 0.25 these are 12 samples, of
  // which 3 may leave.
  const int numSamples = chainParams.numGen / chainParams.sampleFreq + 2;
  return static_cast<int>(numSamples * chainParams.burninFrac);
}

bool IsTreeLine(const std::string& line) {
  const std::size_t start = line.find_first_not_of(" \t");
  return start != std::string::npos && line.compare(start, 5, "tree ") == 0;
}

}  // namespace

Status ReadTreeLine(std::string line, BinaryTree& tree) {
  StripComments(line);
  const std::size_t start = std::min(line.find('('), line.size());
  const std::size_t end = std::min(line.find(';'), line.size());
  if (ResetTopology(tree, {line.data() + start, end - start}) == NO_ERROR) return NO_ERROR;
  return Refuse("Could not read a sampled tree: %s\n", line.c_str());
}

void SampledTopologies::Add(const BinaryTree& tree) {
  // The saved trees must follow the taken ones without a gap, or TakeOldest would pass over some.
  const bool areAllSaved = numTaken_ + static_cast<int>(saved_.size()) == numSamples_;
  if (chainParams.saveTrees && areAllSaved && numSamples_ < MostTaken()) {
    AddToTreeList(saved_, tree);
  }
  ++numSamples_;
}

Status SampledTopologies::AddEarlier(BinaryTree& tree, const Visit& visit) {
  const Status status = ReadFile(std::numeric_limits<int>::max(), tree, [&] {
    Add(tree);
    return visit();
  });
  position_ = 0;
  numRead_ = 0;
  return status;
}

Status SampledTopologies::TakeOldest(int count, BinaryTree& tree, const Visit& visit) {
  for (; count > 0 && !saved_.empty(); --count, ++numTaken_) {
    if (GetFromTreeList(saved_, tree) != NO_ERROR || visit() != NO_ERROR) return ERROR;
  }
  if (count == 0) return NO_ERROR;
  // Counted from the first tree in the file: after 5 taken trees, 3 more end at the 8th.
  const int last = numTaken_ + count;
  const Status status = ReadFile(last, tree, visit);
  // Only now, since ReadFile skips trees up to the old value.
  numTaken_ = last;
  if (status != NO_ERROR || numRead_ == last) return status;
  return Refuse("Not enough records in file %s.\n", fileName_.c_str());
}

// Visits the trees that were not taken yet, up to this number. The file grows between two calls.
Status SampledTopologies::ReadFile(int last, BinaryTree& tree, const Visit& visit) {
  const File file = OpenBinaryFileR(fileName_);
  if (!file) return ERROR;
  if (numRead_ == 0) {
    std::fseek(file.get(), LastBlock(file.get()), SEEK_SET);
    position_ = FirstTree(file.get());
  }
  std::fseek(file.get(), position_, SEEK_SET);
  // The limit is tested first, so that no line is consumed beyond it. A line that ends the loop
  // leaves position_ alone and is read again next time.
  for (std::string line; numRead_ < last && ReadLine(file.get(), line) && IsTreeLine(line);) {
    ++numRead_;
    position_ = std::ftell(file.get());
    if (numRead_ <= numTaken_) continue;
    if (ReadTreeLine(line, tree) != NO_ERROR || visit() != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

}  // namespace kestrel
