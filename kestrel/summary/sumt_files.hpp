#pragma once

#include <string>

#include "kestrel/base/types.hpp"

namespace kestrel {

// What sumt writes for a tree parameter.
struct SumtFiles {
  File fpParts;  // key to the splits
  File fpTstat;  // their frequencies
  File fpVstat;  // values of their nodes
  File fpCon;
  File fpTrees;  // only with Calctreeprobs
};

// The name of an output file without its ending. Tree parameters are counted from 0.
std::string SumtOutputName(int treeNo);

// Before the first files it asks once for each tree parameter that has earlier results; a yes
// switches off further questions. ERROR after a message.
Status OpenSumtFiles(int treeNo, SumtFiles& files);
// ERROR after a message when something wasn't written.
Status CloseSumtFile(File& file, const std::string& name);
Status CloseSumtFiles(int treeNo, SumtFiles& files);

}  // namespace kestrel
