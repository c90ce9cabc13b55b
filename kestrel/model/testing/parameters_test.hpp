/*
 * Fills the global tables that parameter code reads, so that tests need settings but no data file.
 * The constructor makes one division; a test may ask for more, change the links and then make the
 * parameters, after which they can be found by type and division.
 */
#pragma once

#include <functional>

#include <gtest/gtest.h>

#include "kestrel/model/division_models.hpp"
#include "kestrel/model/genetic_codes.hpp"
#include "kestrel/model/link_table.hpp"
#include "kestrel/model/parameter_table.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {

// Divisions with default settings and 4 taxa, but without data; all linked.
class ParametersTest : public testing::Test {
 protected:
  ParametersTest() { SetDivisions(1); }
  // The tables outlive the test object, so anything left in them would reach the next test.
  ~ParametersTest() override {
    modelParams.clear();
    modelSettings.clear();
    params.clear();
    links = {};
    analysis = {};
    chainStates = {};
    characters = {};
    compressedData = {};
    localTaxa = {};
    taxa = {};
    constraints = {};
  }

  // Discards earlier settings and links, so changes to them must come afterwards.
  static void SetDivisions(int count) {
    characters.numCurrentDivisions = count;
    localTaxa.numLocalTaxa = 4;
    modelParams.assign(count, {});
    modelSettings.assign(count, {});
    for (std::vector<int>& row : links.linkTable) row.assign(count, 0);
    for (std::vector<int>& row : links.activeParams) row.assign(count, 0);
  }

  // Makes the parameters, after a change of the settings of all divisions.
  static void MakeParams(const std::function<void(ModelParams&)>& set = [](ModelParams&) {}) {
    for (int division = 0; division < characters.numCurrentDivisions; ++division) {
      ModelParams& model = modelParams[division];
      set(model);
      // The genetic code comes first, because the number of codon states depends on its stop
      // codons.
      SetCode(division);
      model.nStates = NumStates(division);
    }
    SetUpLinkTable();
    ASSERT_EQ(SetModelInfo(), NO_ERROR);
    SetModelParams();
  }

  static Param& Find(int paramType, int division = 0) {
    return *ParamOfType(modelSettings[division], paramType);
  }
};

}  // namespace kestrel
