/*
 * Fills the global tables that likelihood code reads, so that a test can work on known parameter
 * values. The constructor sizes the tables and adds a rate multiplier of 1.0, a test adds more
 * with AddParam and reads them through State(), and the destructor empties the tables for the next
 * test.
 */
#pragma once

#include <algorithm>
#include <vector>

#include <gtest/gtest.h>

#include "kestrel/records/chain_state.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// Divisions with hand-made parameters. Only the second slot, in its second copy, has their values.
class ModelTest : public testing::Test {
 protected:
  static constexpr int kSlot = 1;

  explicit ModelTest(int divisions = 1) {
    modelSettings.resize(divisions);
    for (int i = 0; i < divisions; ++i) modelSettings[i].division = i;
    modelParams.resize(divisions);
    // The divisions keep pointers into this vector, so it must not move its elements. That holds
    // for up to 100 parameters.
    params.reserve(100);
    // The second entry puts kSlot in copy 1, the copy that AddParam writes to.
    chainStates.state = {0, 1};
    chainStates.paramValues.Allocate(2, 1000);
    AddParam(PARAM_RATEMULT, {1.0});
  }
  ~ModelTest() override {
    chainStates = {};
    params.clear();
    modelSettings.clear();
    modelParams.clear();
  }

  static ChainState State() { return CurrentState(kSlot); }

  // Gives the divisions a parameter with these values, in place of an earlier one of its type.
  static Param& AddParam(int paramType, const std::vector<KesFlt>& values,
                         const std::vector<KesFlt>& subValues = {},
                         const std::vector<int>& divisions = {0}) {
    // Values are packed without gaps. The rate multiplier from the constructor takes place 0, so
    // the next parameter starts at 1, and if that has four subvalues and no values, the one after
    // it starts at 5.
    const int valuesAt =
        params.empty() ? 0
                       : params.back().valuesAt + params.back().nValues + params.back().nSubValues;
    Param& param = params.emplace_back();
    param.index = numParams() - 1;
    param.paramType = paramType;
    param.valuesAt = valuesAt;
    param.nValues = static_cast<int>(values.size());
    param.nSubValues = static_cast<int>(subValues.size());
    param.relParts = divisions;
    std::ranges::copy(values, GetParamVals(param, kSlot, 1).begin());
    std::ranges::copy(subValues, GetParamSubVals(param, kSlot, 1).begin());
    // An earlier parameter of this type stays in params; the listed divisions just point to the
    // new one.
    for (const int division : divisions) ParamOfType(modelSettings[division], paramType) = &param;
    return param;
  }
};

}  // namespace kestrel
