/*
 * Maps the labels at the tips of trees to indices, without regard to case. The labels are taxon
 * names or the entries of a translate table, which is built name by name and then compared with
 * the taxa.
 */
#include "kestrel/language/tip_labels.hpp"

#include <algorithm>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {

TipLabels::TipLabels(const TranslateTable& table)
    : isTranslated_(table.isTranslateDef),
      names_(table.isTranslateDiff ? table.transFrom : taxa.taxaNames) {
  for (int i = 0; i < static_cast<int>(names_.size()); ++i) Add(names_[i], i);
  if (!isTranslated_) return;
  // The first pass indexed the names being translated. They now serve to look up the index for
  // each new label, and at() throws if a name isn't among them.
  const std::unordered_map<std::string, int> byName = std::move(indices_);
  indices_.clear();
  for (int i = 0; i < table.numTranslates(); ++i) {
    Add(table.transTo[i], byName.at(Lowered(table.transFrom[i])));
  }
}

void TipLabels::Add(const std::string& label, int index) {
  // Of two labels that differ only in case, the first keeps its index.
  indices_.try_emplace(Lowered(label), index);
}

std::optional<int> TipLabels::Find(const std::string& label) const {
  const auto found = indices_.find(Lowered(label));
  return found == indices_.end() ? std::nullopt : std::optional(found->second);
}

Status AddTranslateName(std::vector<std::string>& names, const std::string& name) {
  int index = 0;
  if (CheckString(names, name, index) == NO_ERROR) {
    return Refuse("Already found name (%s) in list\n", name.c_str());
  }
  names.push_back(name);
  return NO_ERROR;
}

void CompareWithTaxa(TranslateTable& table) {
  const TipLabels taxonNames({});
  // An empty table counts as matching the taxa.
  table.isTranslateDiff = !std::ranges::all_of(
      table.transFrom, [&](const std::string& name) { return taxonNames.Find(name).has_value(); });
}

}  // namespace kestrel
