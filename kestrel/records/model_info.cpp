/*
 * Finds the pointer that a division's record keeps for a parameter type, through a table of member
 * pointers indexed by the type's number.
 */
#include "kestrel/records/model_info.hpp"

#include <cassert>

namespace kestrel {

Param*& ParamOfType(ModelInfo& info, int paramType) {
  // In the order of the types; nothing stands for the two that no parameter has.
  static constexpr std::array<Param * ModelInfo::*, kParamTypes> kFields = {
      &ModelInfo::tRatio,
      &ModelInfo::revMat,
      &ModelInfo::omega,
      &ModelInfo::stateFreq,
      &ModelInfo::shape,
      &ModelInfo::pInvar,
      &ModelInfo::correlation,
      &ModelInfo::switchRates,
      &ModelInfo::rateMult,
      &ModelInfo::topology,
      &ModelInfo::brlensParam,
      &ModelInfo::speciationRates,
      &ModelInfo::extinctionRates,
      &ModelInfo::popSize,
      &ModelInfo::aaModelParam,
      nullptr,
      nullptr,
      &ModelInfo::growthRateParam,
      &ModelInfo::cppMultDevParam,
      &ModelInfo::cppRateParam,
      &ModelInfo::tk02VarParam,
      &ModelInfo::cppEventsParam,
      &ModelInfo::tk02BranchRatesParam,
      &ModelInfo::igrVarParam,
      &ModelInfo::igrBranchRatesParam,
      &ModelInfo::clockRateParam,
      &ModelInfo::speciesTreeParam,
      &ModelInfo::geneTreeRateParam,
  };
  // paramType must lie in 0 to 27, as it indexes the table here; 15 and 16 have null entries,
  // which can't be applied to a record.
  assert(kFields[paramType] != nullptr);
  // Refers to the record's own pointer, so assigning through it changes the division's parameter.
  return info.*kFields[paramType];
}

}  // namespace kestrel
