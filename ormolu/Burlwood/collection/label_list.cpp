/*
 * Offers Size() as the index of a new label, so labels_ and indices_ must grow together.
 */
#include "ormolu/Burlwood/collection/label_list.hpp"

namespace ormolu {

int LabelList::Add(const std::string& label) {
  const auto [entry, isNew] = indices_.try_emplace(label, Size());
  if (isNew) labels_.push_back(label);
  return entry->second;
}

}  // namespace ormolu
