#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/calibration.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// A parameter with its start values; those of relaxed clocks may be left out: every branch then has
// rate 1. Prior densities and the links between parameters are filled in as in a real analysis.
struct BenchParam {
  int type = 0;  // a ParamType
  int id = 0;    // a ParamId
  std::vector<KesFlt> values{};
  std::vector<KesFlt> subValues{};
  std::vector<int> intValues{};
  int tree = -1;  // number of its tree in the model
  std::vector<int> divisions = {0};
  KesFlt min = 0.0;
  KesFlt max = kInfinity;
  std::vector<KesFlt> stdStateFreqs{};
  std::vector<MultistateFreqs> sympi{};
};

// Tips count from 1 here.
struct BenchClade {
  std::vector<int> tips;
  Calibration calibration{};
};

// A model made by hand. Its settings are those of modelParams, which a test changes as it likes
// before it runs the bench.
struct BenchModel {
  // Start trees as trees/testing/tree_text.hpp reads them. Rooted ones are clock trees. Without
  // lengths they get some.
  std::vector<std::string> trees{};
  std::vector<BenchParam> params{};
  std::vector<BenchClade> clades{};     // hard constraints on all trees
  std::vector<BenchClade> datedTips{};  // one tip each; the start tree must have their ages
  // Of each taxon, for proposals that look at the data: nucleotides, N for a missing one.
  std::vector<std::string> sequences{};
};

// An unrooted tree: its topology and its branch lengths.
BenchModel UnrootedTree(const std::string& tree = "((1,2),(3,4),5)",
                        int brlensId = kBrlensExponential);
// A clock tree in the same way, with the prior of its node depths.
BenchModel ClockTree(const std::string& tree = "((1,2),(3,4))", int brlensId = kBrlensClockUniform);

void MakeBenchModel(const BenchModel& model);
void FreeBenchModel();  // leaves the records as at the program's start

}  // namespace kestrel
