#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "kestrel/records/user_trees.hpp"

namespace kestrel {

// What the tips of tree descriptions are called: the entries of a translate table or, without one,
// the names of the taxa.
class TipLabels {
 public:
  explicit TipLabels(const TranslateTable& table);

  // The index of the tip with this label, in any case.
  std::optional<int> Find(const std::string& label) const;

  // By tip index. The indices are those of the taxa, or the places in a table with names that no
  // taxon has.
  const std::vector<std::string>& Names() const { return names_; }
  bool IsTranslated() const { return isTranslated_; }

 private:
  void Add(const std::string& label, int index);

  bool isTranslated_;
  std::vector<std::string> names_;
  std::unordered_map<std::string, int> indices_;  // by label in lower case
};

// Adds a name to one side of a translate table, unless it is there already.
Status AddTranslateName(std::vector<std::string>& names, const std::string& name);

// Finds out whether all names of a table that has been read are taxa.
void CompareWithTaxa(TranslateTable& table);

}  // namespace kestrel
