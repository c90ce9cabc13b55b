/*
 * Runs the default proposals on one small alignment under a range of models. Each case turns the
 * rows into a data block, adds its own settings and executes both as a single input, and then the
 * bench makes the given number of tries. The cases differ in their settings and, where needed, in
 * data format and number of tries.
 */
#include <algorithm>

#include <gtest/gtest.h>

#include "kestrel/moves/testing/move_bench.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

// Cases are filled in by position, so the order of the fields matters; those that stop after the
// settings get DNA data and 10,000 tries.
struct AnalysisCase {
  std::string name;
  std::string settings;
  std::string format = "datatype=dna gap=- missing=?";
  int tries = 10'000;
};

class DefaultProposalsTest : public KestrelTest,
                             public testing::WithParamInterface<AnalysisCase> {};

// After every try, the likelihood that the chain keeps is that of its state computed from nothing.
TEST_P(DefaultProposalsTest, RecomputeAllThatTheyChange) {
  // Seven taxa with 15 sites, which the settings below rely on: the partitions split them as 1-7
  // and 8-15, the species are made of a to g, and the codon case reads five triplets per row.
  std::vector<std::string> rows = {"a ACGATGTTACATGCA", "b ACGATGTTCCATGCA", "c ACAATGTTACACGCA",
                                   "d GCAATGTTACACGCT", "e GCATTGTGGCACGCT", "f GCATTGTGGAACACT",
                                   "g GCATTGCGGAACACA"};
  // Compares the whole format text, so a standard case with further options in it would keep its
  // letters.
  if (GetParam().format == "datatype=standard") {
    for (std::string& row : rows) {
      // Turns A, C, G, T into 0, 1, 2, 3, so row a becomes 012032330103210. The taxon names are
      // lower case and stay as they are.
      for (int state = 0; state < 4; ++state)
        std::ranges::replace(row, "ACGT"[state], "0123"[state]);
    }
  }
  // A failure ends the test here, before the bench runs, and shows what the program printed.
  ASSERT_EQ(Execute(DataBlock(rows, GetParam().format) + "begin kestrel; " + GetParam().settings +
                    " end;"),
            NO_ERROR)
      << printed;
  MoveBench bench;
  MoveBench::UseDefaults();
  chainParams.runWithData = YES;
  bench.Run(GetParam().tries);
}

// The name of a case becomes part of the test name, so it has to be unique and made of letters,
// digits or underscores.
INSTANTIATE_TEST_SUITE_P(
    Analyses, DefaultProposalsTest,
    testing::Values(
        AnalysisCase{"Nucleotides", "lset nst=6 rates=invgamma;"},
        AnalysisCase{"RateGroups", "lset nst=mixed covarion=yes rates=gamma;"},
        AnalysisCase{"TwoDivisions",
                     "partition halves = 2: 1-7, 8-15; set partition=halves; "
                     "lset applyto=(1) nst=2; unlink statefreq=(all); prset ratepr=variable;"},
        AnalysisCase{"OwnBranchLengths",
                     "partition halves = 2: 1-7, 8-15; set partition=halves; "
                     "unlink brlens=(all);"},
        AnalysisCase{"ClockTree",
                     "constraint inner = b c; prset topologypr=constraints(inner) "
                     "brlenspr=clock:birthdeath clockvarpr=tk02;"},
        AnalysisCase{"SpeciesTree",
                     "speciespartition species = A: a b, B: c, C: d e, D: f g; "
                     "set speciespartition=species; "
                     "partition genes = 2: 1-7, 8-15; set partition=genes; "
                     "unlink topology=(all) brlens=(all); prset topologypr=speciestree "
                     "brlenspr=clock:speciestreecoalescence popvarpr=variable "
                     "clockratepr=exponential(1) clockvarpr=igr;"},
        // Each try decomposes large matrices.
        AnalysisCase{
            .name = "Codons", .settings = "lset nucmodel=codon omegavar=ny98;", .tries = 200},
        AnalysisCase{"AminoAcids", "prset aamodelpr=mixed;", "datatype=protein gap=- missing=?",
                     2000},
        AnalysisCase{"StandardCharacters",
                     "lset rates=gamma coding=variable; ctype ordered: 3 9; "
                     "prset symdirihyperpr=exponential(1);",
                     "datatype=standard", 2000}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace kestrel
