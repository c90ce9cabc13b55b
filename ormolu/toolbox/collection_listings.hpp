#pragma once

#include <map>
#include <ostream>
#include <string>

#include "ormolu/Burlwood/collection/profile.hpp"

namespace ormolu {

int GetNumLabels(const Profile& trees);
int GetIndexOfLabel(const Profile& trees, const std::string& s);  // 0 for an unknown label
std::string GetLabelFromIndex(const Profile& trees, int i);

// How many leaves bear each label, over all trees.
std::map<std::string, int> MakeLabelFreqList(const Profile& trees);

void ShowLabelList(const Profile& trees, std::ostream& f);
void ShowTrees(const Profile& trees, std::ostream& f);

}  // namespace ormolu
