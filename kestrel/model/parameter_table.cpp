/*
 * Turns the numbers in links.activeParams into the records in `params`, fills each from the
 * definition of its type and points its divisions' model settings at it. Numbers start at 1, and
 * anything lower marks a division without the parameter. ListParams has to finish first, because
 * resizing `params` later would leave those pointers dangling.
 */
#include "kestrel/model/parameter_table.hpp"

#include <algorithm>

#include "kestrel/model/parameter_types.hpp"
#include "kestrel/records/characters.hpp"

namespace kestrel {
namespace {

// Every parameter gets its number, its type and its divisions.
void ListParams() {
  int numParams = 0;
  for (const std::vector<int>& row : links.activeParams) {
    for (const int number : row) numParams = std::max(numParams, number);
  }
  params.clear();
  params.resize(numParams);
  for (int type = 0; type < kParamTypes; ++type) {
    const std::vector<int>& row = links.activeParams[type];
    for (int division = 0; division < static_cast<int>(row.size()); ++division) {
      if (row[division] < 1) continue;
      // With the entries {1, 2, 1}, divisions 0 and 2 meet in params[0], whose relParts become {0,
      // 2}.
      Param& param = params[row[division] - 1];
      param.index = row[division] - 1;
      param.paramType = type;
      param.relParts.push_back(division);
    }
  }
}

void Define(Param& param) {
  const ParamDefinition& definition = DefinitionOf(param);
  const std::string suffix = FillRelPartsString(param);
  param.name = definition.name + suffix;
  param.paramTypeName = definition.description;
  param.min = definition.min;
  param.max = definition.max;
  for (const int division : param.relParts) {
    ParamOfType(modelSettings[division], param.paramType) = &param;
  }
  // Comes after the general bounds, which it may narrow, and before the suffix, which needs its
  // columns.
  definition.Define(param);
  for (std::string& column : param.paramHeader) {
    if (column.back() != '}') column += suffix;
  }
}

}  // namespace

void SetModelParams() {
  analysis.chainHasAdgamma = NO;
  ListParams();
  for (Param& param : params) Define(param);
}

std::string FillRelPartsString(const Param& param) { return FillRelPartsString(param.relParts); }

std::string FillRelPartsString(const std::vector<int>& divisions) {
  const int numDivisions = characters.numCurrentDivisions;
  if (numDivisions == 1) return "";
  if (static_cast<int>(divisions.size()) == numDivisions) return "{all}";
  std::string text;
  for (const int division : divisions) {
    text += (text.empty() ? "{" : ",") + std::to_string(division + 1);
  }
  return text + "}";
}

}  // namespace kestrel
