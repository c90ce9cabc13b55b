#include "kestrel/data/character_partitions.hpp"

#include <algorithm>
#include <utility>

#include "kestrel/base/memory.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

int CountDivisions(int partition) {
  int count = 0;
  for (const std::vector<int>& divisions : characters.partitionId) {
    count = std::max(count, divisions[partition]);
  }
  return count;
}

}  // namespace

Status SetPartition(int p) {
  // All of it is there before any of the old goes.
  const int divisions = CountDivisions(p);
  std::vector<ModelParams> newParams;
  std::vector<ModelInfo> newSettings;
  Links newLinks;
  try {
    newParams.resize(divisions);
    newSettings.resize(divisions);
    for (std::vector<int>& row : newLinks.linkTable) row.resize(divisions);
    for (std::vector<int>& row : newLinks.activeParams) row.resize(divisions);
  } catch (const std::exception&) {
    ReportOutOfMemory();
    return Refuse("Could not allocate modelParams or modelSettings\n");
  }
  FreeModel();  // it points into the old records
  characters.partitionNum = p;
  characters.numCurrentDivisions = divisions;
  modelParams = std::move(newParams);
  modelSettings = std::move(newSettings);
  links = std::move(newLinks);
  memAllocs[ALLOC_MODEL] = YES;
  return NO_ERROR;
}

Status CheckDefaultPartition() {
  for (int c = 0; c < static_cast<int>(characters.partitionId.size()); ++c) {
    const int division = characters.partitionId[c][0];
    if (division < 1 || division > characters.numDivisions) {
      return Refuse("The partition for site %d is incorrect\n", c + 1);
    }
  }
  return NO_ERROR;
}

}  // namespace kestrel
