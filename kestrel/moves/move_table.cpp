/*
 * Holds the catalogue of proposals: for each, the function that carries it out, the ids of the
 * parameter forms it suits, its default probability and its tuning. Small functions above the
 * table make the tuning entries, and ValueMove puts together whole rows for proposals that change
 * plain numbers. Ranges, EverySecond and Free work out lists of ids. The table is built during
 * static initialisation, so the constants it copies must stand above it. SetUpMoveTypes then
 * copies it to moveTypes for the rest of the program.
 */
#include "kestrel/moves/move_table.hpp"

#include <cmath>
#include <utility>
#include <vector>

#include "kestrel/base/settings.hpp"
#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/moves/branch_slider.hpp"
#include "kestrel/moves/clock_nodes.hpp"
#include "kestrel/moves/clock_spr.hpp"
#include "kestrel/moves/clock_topology.hpp"
#include "kestrel/moves/extending_spr.hpp"
#include "kestrel/moves/gene_trees.hpp"
#include "kestrel/moves/move_choice.hpp"
#include "kestrel/moves/nearest_neighbours.hpp"
#include "kestrel/moves/omega.hpp"
#include "kestrel/moves/parsimony_guided.hpp"
#include "kestrel/moves/rate_groups.hpp"
#include "kestrel/moves/relaxed_clock.hpp"
#include "kestrel/moves/substitution.hpp"
#include "kestrel/moves/subtree_exchange.hpp"
#include "kestrel/moves/tree_process.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/priors.hpp"

namespace kestrel {
namespace {

Tuning Window(KesFlt value, KesFlt minimum, KesFlt maximum) {
  return {"Sliding window size", "delta", value, minimum, maximum};
}
// Differs from Window only in the wording of the long label. The node depth sliders for clock
// trees and for gene trees use it in rows that are written out. Both start at 0.05, but the one
// may grow towards 1 and the other towards 1e7.
Tuning WindowSize(KesFlt value, KesFlt minimum, KesFlt maximum) {
  return {"Window size", "delta", value, minimum, maximum};
}
// Rows give the value as twice a logarithm: 2 ln 1.5 is about 0.81 and 2 ln 1.1 about 0.19.
// Autotuning scales this number itself and not the factor inside the logarithm.
Tuning Multiplier(KesFlt value, KesFlt minimum, KesFlt maximum) {
  return {"Multiplier tuning parameter", "lambda", value, minimum, maximum};
}
// A larger value means smaller steps here, so rows that tune it need AutotuneDirichlet. With one
// of the other functions, a proposal that is accepted too often would get a larger value, take
// smaller steps and be accepted more often still.
Tuning Dirichlet(KesFlt value, KesFlt minimum, KesFlt maximum) {
  return {"Dirichlet parameter", "alpha", value, minimum, maximum};
}
// Stands first in its rows, before the multiplier where there is one. The order of the entries
// matters, because move functions look their values up by position, as Move_SpeciesTree does with
// tuning[0]. The labels play no part in that.
Tuning Extension(KesFlt value, KesFlt minimum, KesFlt maximum) {
  return {"Extension probability", "p_ext", value, minimum, maximum};
}
// Has the short label of Extension, so only the long one tells them apart. The random SPR rows use
// it, start at 0.8 and put a multiplier in second place.
Tuning MoveProbability(KesFlt value, KesFlt minimum, KesFlt maximum) {
  return {"Move probability", "p_ext", value, minimum, maximum};
}
// The bounds depend on the row: 0 to 1 for ParsSPR, but 0.01 to 10 for clock trees and gene trees.
// No row that uses it names an autotune function, so CountTry leaves the value alone.
Tuning Warp(KesFlt value, KesFlt minimum, KesFlt maximum) {
  return {"parsimony warp factor", "warp", value, minimum, maximum};
}
// Comes last in its rows. That makes it tuning[2] for ParsSPR, after the warp and the multiplier,
// but tuning[1] for clock trees and gene trees. The numbers are the same each time, 0.05 within 0
// and 0.3.
Tuning Reweighting(KesFlt value, KesFlt minimum, KesFlt maximum) {
  return {"reweighting probability", "r", value, minimum, maximum};
}

// The usual ways to change numbers.
struct ValueKind {
  const char* name;
  // Not unique in the table. All rows made from one kind share it, so it takes the parameter as
  // well to tell them apart.
  const char* abbreviation;
  // Makes the entry with the labels of this kind. ValueMove calls it with the numbers of the row.
  Tuning (*tuning)(KesFlt value, KesFlt minimum, KesFlt maximum);
  // Must fit the sense of the tuning value: AutotuneDirichlet where a larger one means smaller
  // steps, one of the others where it means wider steps.
  AutotuneFunction autotuneFunction;
};
// Slider and multiplier are tuned alike, as both of their functions widen the steps after too many
// acceptances. The kinds differ in their labels and in the move functions that rows combine them
// with.
constexpr ValueKind kSliderKind = {"Sliding window", "Slider", Window, AutotuneSlider};
constexpr ValueKind kMultiplierKind = {"Multiplier", "Multiplier", Multiplier, AutotuneMultiplier};
// The kind whose tuning runs the other way: too many acceptances make the value smaller.
constexpr ValueKind kDirichletKind = {"Dirichlet proposal", "Dirichlet", Dirichlet,
                                      AutotuneDirichlet};

// Rows fill this by position, so the order counts: first the value to start with, then the two
// bounds. Numbers in the wrong order would still compile.
struct TuningRange {
  KesFlt value, minimum, maximum;
};
// Builds a row from a kind and what is particular to the proposal. For Move_Adgamma, the slider
// kind and {0.5, 0.001, 1.999} give the name "Sliding window", a single tuning entry called delta
// that starts at 0.5, and AutotuneSlider with a target of one acceptance in four. It has no
// arguments for level, usesParsimony or changesSubParams, which keep their defaults. A proposal
// that needs one of them, or a second tuning value, has to be written out in the table.
MoveType ValueMove(const ValueKind& kind, MoveFunction move, std::vector<int> applicableIds,
                   KesFlt defaultProbability, const TuningRange& range,
                   const char* valueLabel = "") {
  // Designated initialisers must follow the order in which MoveType declares its members, and a
  // member left out gets its default. The same goes for the rows in the table.
  return {.name = kind.name,
          .abbreviation = kind.abbreviation,
          .moveFunction = move,
          .applicableIds = std::move(applicableIds),
          .defaultProbability = defaultProbability,
          .tuning = {kind.tuning(range.value, range.minimum, range.maximum)},
          .autotuneFunction = kind.autotuneFunction,
          .targetAcceptance = 0.25,
          .valueLabel = valueLabel};
}

// Ids from first to last, both included.
std::vector<int> Ranges(const std::vector<std::pair<int, int>>& ranges) {
  // Several pairs allow for gaps. The row of Move_OmegaGamma_M takes 0 to 3, 6 to 9 and 12 to 15
  // counted from kOmegaM10, which makes twelve ids without 4, 5, 10 and 11. Overlapping pairs
  // would list an id twice, and a pair whose first is above its last adds nothing. The rows rely
  // on the ids being numbered in sequence, so an id put in between shifts what they cover.
  std::vector<int> ids;
  for (const auto& [first, last] : ranges) {
    for (int id = first; id <= last; ++id) ids.push_back(id);
  }
  return ids;
}
// Keeps the ids at an even distance from the first: 4 to 9 gives 4, 6 and 8. The last is a limit
// and is itself included only if its distance is even. The row of Move_OmegaCat therefore depends
// on the ids from kOmegaNy98 to kOmegaM10Last alternating between those it wants and those it
// doesn't.
std::vector<int> EverySecond(int first, int last) {
  std::vector<int> ids;
  for (int id = first; id <= last; id += 2) ids.push_back(id);
  return ids;
}

// Ids of the forms of a prior that leave the value free.
std::vector<int> Free(const PriorRow& prior) {
  // Runs while kMoveTypes is being initialised, so the priors must have their values by then. A
  // form that is added to a prior with a distribution of its own gets into the rows without a
  // change to the table.
  std::vector<int> ids;
  for (const PriorForm& form : prior.forms) {
    // A fixed value leaves a proposal nothing to change. Forms without any distribution are left
    // out too, so rows that want such an id have to name it themselves. The comparison is by
    // address: a fixed form must point to kFixed itself, as an equal copy would pass for a free
    // one.
    if (form.distribution != nullptr && form.distribution != &kFixed) ids.push_back(form.id);
  }
  return ids;
}

// Shared by most rows for trees without a clock. pEraser1 and the branch slider name
// kTopologyUniform alone and so leave constrained topologies out. Topologies with independent
// branch lengths have ids of their own, which only MultNNI lists.
const std::vector<int> kTopologies = {kTopologyUniform, kTopologyConstrained};
// Only LocalClock uses this shorter list without the relaxed clocks. The row of cSPR is narrower
// still and names just the two uniform ones among these.
const std::vector<int> kStrictClockTopologies = {kClockTopologyUniform, kCalibratedTopologyUniform,
                                                 kClockTopologyConstrained,
                                                 kCalibratedTopologyConstrained};
// The four strict ones and their four relaxed counterparts. A new clock topology has to be added
// here to get ExtSprClock, ExtSsClock, NNIClock and ParsSPRClock. The topology of a gene tree in a
// species tree isn't among them, as it has its own rows with the Move_GeneTree functions.
const std::vector<int> kClockTopologies = {kClockTopologyUniform,
                                           kCalibratedTopologyUniform,
                                           kClockTopologyConstrained,
                                           kCalibratedTopologyConstrained,
                                           kRelaxedTopologyUniform,
                                           kRelaxedTopologyConstrained,
                                           kRelaxedCalibratedTopologyUniform,
                                           kRelaxedCalibratedTopologyConstrained};

// Rows may share a function: Move_NNI stands here for parsimony trees and again for kTopologies,
// where it also sets changesSubParams. usesParsimony lets SetUsedMoves mark the divisions
// concerned. A row with an autotune function needs a tuning entry, because CountTry adjusts the
// first and reads its bounds; rows with two or more entries name no such function. Move_GeneTree3
// hands its tuning on to Move_ParsSPRClock, so both rows must keep the same order, warp before
// reweighting. A proposal with probability 0.0 is used only once some chain gets a larger one.
const std::vector<MoveType> kMoveTypes = {
    {.name = "Uniform random pick",
     .abbreviation = "Uniform",
     .moveFunction = Move_Aamodel,
     .applicableIds = {kAaModelMixed},
     .defaultProbability = 1.0},
    ValueMove(kSliderKind, Move_Adgamma, Free(kRateCorrPr), 1.0, {0.5, 0.001, 1.999}),
    ValueMove(kMultiplierKind, Move_Beta,
              {kSymDirUniform, kSymDirExponential, kSymDirUniformMulti, kSymDirExponentialMulti},
              1.0, {2.0 * std::log(1.5), 0.001, 100.0}),
    {.name = "Random brlen hit with multiplier",
     .abbreviation = "Multiplier",
     .moveFunction = Move_BrLen,
     .applicableIds = Free(kUnconstrainedPr),
     .defaultProbability = 20.0,
     .tuning = {Multiplier(2.0 * std::log(2.0), 1e-5, 1e7)},
     .autotuneFunction = AutotuneMultiplier,
     .targetAcceptance = 0.25},
    ValueMove(kMultiplierKind, Move_ClockRateM, Free(kClockRatePr), 1.0,
              {2.0 * std::log(1.5), 1e-5, 1e7}),
    ValueMove(kSliderKind, Move_Extinction, Free(kExtinctionPr), 1.0, {1.0, 1e-5, 100.0}),
    {.name = "Extending SPR",
     .abbreviation = "ExtSPR",
     .moveFunction = Move_ExtSPR,
     .applicableIds = kTopologies,
     .defaultProbability = 5.0,
     .tuning = {Extension(0.5, 1e-5, 0.99999), Multiplier(2.0 * std::log(1.05), 1e-8, 1e7)},
     .changesSubParams = YES},
    {.name = "Extending SPR for clock trees",
     .abbreviation = "ExtSprClock",
     .moveFunction = Move_ExtSPRClock,
     .applicableIds = kClockTopologies,
     .defaultProbability = 5.0,
     .tuning = {Extension(0.5, 1e-5, 0.99999)},
     .changesSubParams = YES},
    {.name = "Extending subtree swapper",
     .abbreviation = "ExtSS",
     .moveFunction = Move_ExtSS,
     .applicableIds = kTopologies,
     .defaultProbability = 0.0,
     .tuning = {Extension(0.5, 1e-5, 0.99999), Multiplier(2.0 * std::log(1.05), 1e-8, 1e7)},
     .changesSubParams = YES},
    {.name = "Extending subtree swapper",
     .abbreviation = "ExtSsClock",
     .moveFunction = Move_ExtSSClock,
     .applicableIds = kClockTopologies,
     .defaultProbability = 0.0,
     .tuning = {Extension(0.5, 1e-5, 0.99999)},
     .changesSubParams = YES},
    {.name = "Extending TBR",
     .abbreviation = "ExtTBR",
     .moveFunction = Move_ExtTBR,
     .applicableIds = kTopologies,
     .defaultProbability = 5.0,
     .tuning = {Extension(0.5, 1e-5, 0.99), Multiplier(2.0 * std::log(1.05), 1e-5, 1e7)},
     .changesSubParams = YES},
    {.name = "Extending TBR variant 1",
     .abbreviation = "eTBR1",
     .moveFunction = Move_ExtTBR1,
     .applicableIds = kTopologies,
     .defaultProbability = 0.0,
     .tuning = {Extension(0.8, 1e-5, 0.99999), Multiplier(2.0 * std::log(1.6), 1e-8, 1e7)},
     .level = USERLEVEL_DEVELOPER,
     .changesSubParams = YES},
    {.name = "Extending TBR variant 2",
     .abbreviation = "eTBR2",
     .moveFunction = Move_ExtTBR2,
     .applicableIds = kTopologies,
     .defaultProbability = 0.0,
     .tuning = {Extension(0.8, 1e-5, 0.99999), Multiplier(2.0 * std::log(1.6), 1e-8, 1e7)},
     .level = USERLEVEL_DEVELOPER,
     .changesSubParams = YES},
    {.name = "Extending TBR variant 3",
     .abbreviation = "eTBR3",
     .moveFunction = Move_ExtTBR3,
     .applicableIds = kTopologies,
     .defaultProbability = 0.0,
     .tuning = {Extension(0.8, 1e-5, 0.99999), Multiplier(2.0 * std::log(1.6), 1e-8, 1e7)},
     .level = USERLEVEL_DEVELOPER,
     .changesSubParams = YES},
    {.name = "Extending TBR variant 4",
     .abbreviation = "eTBR4",
     .moveFunction = Move_ExtTBR4,
     .applicableIds = kTopologies,
     .defaultProbability = 0.0,
     .tuning = {Extension(0.8, 1e-5, 0.99999), Multiplier(2.0 * std::log(1.6), 1e-8, 1e7)},
     .level = USERLEVEL_DEVELOPER,
     .changesSubParams = YES},
    ValueMove(kMultiplierKind, Move_GammaShape_M, Free(kShapePr), 1.0,
              {2.0 * std::log(1.5), 1e-5, 1e7}),
    ValueMove(kDirichletKind, Move_GeneRate_Dir, {kGeneTreeRate}, 1.0, {1000.0, 0.001, 1e7}),
    {.name = "Extending SPR move for gene trees in species trees",
     .abbreviation = "ExtSPRClockGS",
     .moveFunction = Move_GeneTree1,
     .applicableIds = {kTopologyOfGeneTree},
     .defaultProbability = 10.0,
     .tuning = {{"Extension probability", "prob", 0.5, 1e-5, 1e7}}},
    {.name = "NNI move for gene trees in species trees",
     .abbreviation = "NNIClockGS",
     .moveFunction = Move_GeneTree2,
     .applicableIds = {kTopologyOfGeneTree},
     .defaultProbability = 10.0},
    {.name = "Parsimony-biased SPR for gene trees in species trees",
     .abbreviation = "ParsSPRClockGS",
     .moveFunction = Move_GeneTree3,
     .applicableIds = {kTopologyOfGeneTree},
     .defaultProbability = 5.0,
     .tuning = {Warp(0.1, 0.01, 10.0), Reweighting(0.05, 0.0, 0.3)},
     .usesParsimony = YES,
     .changesSubParams = YES},
    ValueMove(kSliderKind, Move_Growth, Free(kGrowthPr), 1.0, {5.0, -10000.0, 10000.0}),
    {.name = "Local rearrangement of unrooted trees, LOCAL",
     .abbreviation = "Local",
     .moveFunction = Move_Local,
     .applicableIds = kTopologies,
     .defaultProbability = 0.0,
     .tuning = {Multiplier(2.0 * std::log(1.1), 1e-5, 1e7)},
     .changesSubParams = YES},
    {.name = "Modified LOCAL for clock trees",
     .abbreviation = "LocalClock",
     .moveFunction = Move_LocalClock,
     .applicableIds = kStrictClockTopologies,
     .defaultProbability = 0.0,
     .tuning = {Multiplier(2.0 * std::log(2.0), 1e-5, 1e7)},
     .changesSubParams = YES},
    {.name = "NNI move for parsimony trees",
     .abbreviation = "ParsNNI",
     .moveFunction = Move_NNI,
     .applicableIds = {kParsimonyTopologyUniform, kParsimonyTopologyConstrained},
     .defaultProbability = 10.0},
    {.name = "NNI move for clock trees",
     .abbreviation = "NNIClock",
     .moveFunction = Move_NNIClock,
     .applicableIds = kClockTopologies,
     .defaultProbability = 10.0,
     .changesSubParams = YES},
    {.name = "NNI move",
     .abbreviation = "NNI",
     .moveFunction = Move_NNI,
     .applicableIds = kTopologies,
     .defaultProbability = 5.0,
     .changesSubParams = YES},
    {.name = "NNI move for trees with independent brlens",
     .abbreviation = "MultNNI",
     .moveFunction = Move_NNI_Hetero,
     .applicableIds = {kTopologyUniformMany, kTopologyConstrainedMany},
     .defaultProbability = 15.0,
     .changesSubParams = YES},
    {.name = "Node slider (uniform on possible positions)",
     .abbreviation = "Nodeslider",
     .moveFunction = Move_NodeSlider,
     .applicableIds = Free(kUnconstrainedPr),
     .defaultProbability = 5.0,
     .tuning = {Multiplier(2.0 * std::log(1.1), 1e-5, 1e7)}},
    {.name = "Node depth window slider (clock-constrained)",
     .abbreviation = "NodesliderClock",
     .moveFunction = Move_NodeSliderClock,
     .applicableIds = {kBrlensClockUniform, kBrlensClockCoalescence, kBrlensClockBirthDeath},
     .defaultProbability = 20.0,
     .tuning = {WindowSize(0.05, 1e-6, 1.0)},
     .autotuneFunction = AutotuneSlider,
     .targetAcceptance = 0.25},
    {.name = "Node depth slider for gene trees",
     .abbreviation = "Nodeslider",
     .moveFunction = Move_NodeSliderGeneTree,
     .applicableIds = {kBrlensClockSpeciesTree},
     .defaultProbability = 20.0,
     .tuning = {WindowSize(0.05, 1e-8, 1e7)},
     .autotuneFunction = AutotuneSlider,
     .targetAcceptance = 0.25},
    ValueMove(kSliderKind, Move_Omega, Free(kOmegaPr), 1.0, {1.0, 0.0, 100.0}),
    ValueMove(kMultiplierKind, Move_Omega_M, Free(kOmegaPr), 0.0, {2.0 * std::log(1.5), 1e-5, 1e7}),
    ValueMove(kMultiplierKind, Move_OmegaBeta_M, Ranges({{kOmegaM10, kOmegaM10 + 11}}), 1.0,
              {2.0 * std::log(1.1), 1e-8, 1e7}, "Omega_beta_M10"),
    ValueMove(kDirichletKind, Move_OmegaCat, EverySecond(kOmegaNy98, kOmegaM10Last), 1.0,
              {300.0, 0.001, 10000.0}, "Omega_pi"),
    ValueMove(kMultiplierKind, Move_OmegaGamma_M,
              Ranges({{kOmegaM10, kOmegaM10 + 3},
                      {kOmegaM10 + 6, kOmegaM10 + 9},
                      {kOmegaM10 + 12, kOmegaM10 + 15}}),
              1.0, {2.0 * std::log(1.1), 1e-8, 1e7}, "Omega_shape_M10"),
    ValueMove(kSliderKind, Move_OmegaM3, Ranges({{kOmegaM3, kOmegaM3 + 1}}), 1.0, {0.1, 1e-5, 1.0}),
    ValueMove(kSliderKind, Move_OmegaPur, Ranges({{kOmegaNy98, kOmegaNy98 + 5}}), 1.0,
              {0.1, 1e-5, 1.0}, "Omega_pur"),
    ValueMove(kSliderKind, Move_OmegaPos,
              Ranges({{kOmegaNy98, kOmegaNy98 + 3}, {kOmegaNy98 + 6, kOmegaNy98 + 9}}), 1.0,
              {1.0, 1e-5, 100.0}, "Omega_pos"),
    {.name = "Parsimony-biased eraser version 1",
     .abbreviation = "pEraser1",
     .moveFunction = Move_ParsEraser1,
     .applicableIds = {kTopologyUniform},
     .defaultProbability = 0.0,
     .tuning = {Dirichlet(0.5, 1e-5, 10000.0), Warp(0.1, 1e-5, 0.99999)},
     .level = USERLEVEL_DEVELOPER,
     .usesParsimony = YES,
     .changesSubParams = YES},
    {.name = "Parsimony-biased SPR",
     .abbreviation = "ParsSPR",
     .moveFunction = Move_ParsSPR,
     .applicableIds = kTopologies,
     .defaultProbability = 5.0,
     .tuning = {Warp(0.1, 0.0, 1.0),
                {"multiplier tuning parameter", "lambda", 2.0 * std::log(1.05),
                 2.0 * std::log(0.001), 2.0 * std::log(1000.0)},
                Reweighting(0.05, 0.0, 0.3)},
     .usesParsimony = YES,
     .changesSubParams = YES},
    {.name = "Parsimony-biased SPR for clock trees",
     .abbreviation = "ParsSPRClock",
     .moveFunction = Move_ParsSPRClock,
     .applicableIds = kClockTopologies,
     .defaultProbability = 5.0,
     .tuning = {Warp(0.1, 0.01, 10.0), Reweighting(0.05, 0.0, 0.3)},
     .usesParsimony = YES,
     .changesSubParams = YES},
    ValueMove(kSliderKind, Move_Pinvar, Free(kPinvarPr), 1.0, {0.1, 0.001, 0.999}),
    {.name = "Multiplier",
     .abbreviation = "Multiplier",
     .moveFunction = Move_PopSizeM,
     .applicableIds = Free(kPopSizePr),
     .defaultProbability = 1.0,
     .tuning = {Multiplier(2.0 * std::log(1.5), 1e-5, 100.0)},
     .autotuneFunction = AutotuneSlider,
     .targetAcceptance = 0.25},
    {.name = "Random SPR version 1",
     .abbreviation = "rSPR1",
     .moveFunction = Move_RanSPR1,
     .applicableIds = kTopologies,
     .defaultProbability = 0.0,
     .tuning = {MoveProbability(0.8, 1e-5, 0.99999), Multiplier(2.0 * std::log(1.6), 1e-8, 1e7)},
     .level = USERLEVEL_DEVELOPER,
     .changesSubParams = YES},
    {.name = "Random SPR version 2",
     .abbreviation = "rSPR2",
     .moveFunction = Move_RanSPR2,
     .applicableIds = kTopologies,
     .defaultProbability = 0.0,
     .tuning = {MoveProbability(0.8, 1e-5, 0.99999), Multiplier(2.0 * std::log(1.6), 1e-8, 1e7)},
     .level = USERLEVEL_DEVELOPER,
     .changesSubParams = YES},
    {.name = "Random SPR version 3",
     .abbreviation = "rSPR3",
     .moveFunction = Move_RanSPR3,
     .applicableIds = kTopologies,
     .defaultProbability = 0.0,
     .tuning = {MoveProbability(0.8, 1e-5, 0.99999), Multiplier(2.0 * std::log(1.6), 1e-8, 1e7)},
     .level = USERLEVEL_DEVELOPER,
     .changesSubParams = YES},
    {.name = "Random SPR version 4",
     .abbreviation = "rSPR4",
     .moveFunction = Move_RanSPR4,
     .applicableIds = kTopologies,
     .defaultProbability = 0.0,
     .tuning = {MoveProbability(0.8, 1e-5, 0.99999), Multiplier(2.0 * std::log(1.6), 1e-8, 1e7)},
     .level = USERLEVEL_DEVELOPER,
     .changesSubParams = YES},
    ValueMove(kDirichletKind, Move_RateMult_Dir, {kRateMultDirichlet}, 0.5, {50.0, 0.001, 1e7}),
    ValueMove(kSliderKind, Move_RateMult_Slider, {kRateMultDirichlet}, 0.5, {0.05, 1e-5, 1.0}),
    ValueMove(kDirichletKind, Move_Revmat_Dir, Free(kRevMatPr), 0.5, {100.0, 0.001, 10000.0}),
    ValueMove(kDirichletKind, Move_Revmat_DirMix, {kRevmatMixed}, 1.0, {100.0, 0.01, 10000.0}),
    ValueMove(kSliderKind, Move_Revmat_Slider, Free(kRevMatPr), 0.5, {0.15, 1e-5, 1.0}),
    {.name = "Split-merge move 1",
     .abbreviation = "Splitmerge1",
     .moveFunction = Move_Revmat_SplitMerge1,
     .applicableIds = {kRevmatMixed},
     .defaultProbability = 1.0,
     .tuning = {Dirichlet(10.0, 0.5, 100.0)},
     .autotuneFunction = AutotuneDirichlet,
     .targetAcceptance = 0.25},
    {.name = "Split-merge move 2",
     .abbreviation = "Splitmerge2",
     .moveFunction = Move_Revmat_SplitMerge2,
     .applicableIds = {kRevmatMixed},
     .defaultProbability = 1.0,
     .tuning = {Dirichlet(10.0, 0.5, 100.0)},
     .autotuneFunction = AutotuneDirichlet,
     .targetAcceptance = 0.25},
    ValueMove(kSliderKind, Move_Speciation, Free(kSpeciationPr), 1.0, {1.0, 1e-5, 100.0}),
    ValueMove(kMultiplierKind, Move_Speciation_M, Free(kSpeciationPr), 0.0,
              {2.0 * std::log(1.5), 1e-5, 1e7}),
    {.name = "Species tree move",
     .abbreviation = "Distmatrixmove",
     .moveFunction = Move_SpeciesTree,
     .applicableIds = {kSpeciesTree},
     .defaultProbability = 10.0,
     .tuning = {{"Divider of rate of truncated exponential", "lambdadiv", 1.2, 1e-5, 1e7}},
     .autotuneFunction = AutotuneMultiplier,
     .targetAcceptance = 0.25},
    {.name = "Clock-constrained SPR",
     .abbreviation = "cSPR",
     .moveFunction = Move_SPRClock,
     .applicableIds = {kClockTopologyUniform, kCalibratedTopologyUniform},
     .defaultProbability = 0.0,
     .tuning = {Dirichlet(10.0, 1e-5, 10000.0),
                {"Exponential parameter", "lambda", 10.0, 1e-5, 10000.0}},
     .level = USERLEVEL_DEVELOPER,
     .changesSubParams = YES},
    ValueMove(kDirichletKind, Move_Statefreqs, {kStateFreqDirichlet}, 0.5, {100.0, 0.001, 10000.0}),
    ValueMove(kSliderKind, Move_Statefreqs_Slider, {kStateFreqDirichlet}, 0.5, {0.2, 1e-5, 1.0}),
    ValueMove(kDirichletKind, Move_StatefreqsSymDirMultistate,
              {kSymDirFixedMulti, kSymDirUniformMulti, kSymDirExponentialMulti}, 5.0,
              {50.0, 0.001, 1e7}, "Pi_symdir"),
    ValueMove(kSliderKind, Move_SwitchRate, Free(kCovSwitchPr), 1.0, {1.0, 1e-5, 1000.0}),
    ValueMove(kMultiplierKind, Move_SwitchRate_M, Free(kCovSwitchPr), 0.0,
              {2.0 * std::log(1.5), 1e-5, 1e7}),
    ValueMove(kDirichletKind, Move_Tratio_Dir, Free(kTratioPr), 1.0, {50.0, 0.001, 10000.0}),
    {.name = "Tree stretch",
     .abbreviation = "TreeStretch",
     .moveFunction = Move_TreeStretch,
     .applicableIds = {kBrlensClockUniform, kBrlensClockBirthDeath, kBrlensClockCoalescence},
     .defaultProbability = 1.0,
     .tuning = {Multiplier(2.0 * std::log(1.01), 1e-8, 2.0 * std::log(2.0))},
     .autotuneFunction = AutotuneMultiplier,
     .targetAcceptance = 0.25},
    {.name = "Whole treelength hit with multiplier",
     .abbreviation = "TLMultiplier",
     .moveFunction = Move_TreeLen,
     .applicableIds = Free(kUnconstrainedPr),
     .defaultProbability = 2.0,
     .tuning = {Multiplier(2.0 * std::log(2.0), 1e-5, 1e7)},
     .autotuneFunction = AutotuneMultiplier,
     .targetAcceptance = 0.25},
    {.name = "Branch slider",
     .abbreviation = "Bslider",
     .moveFunction = Move_UnrootedSlider,
     .applicableIds = {kTopologyUniform},
     .defaultProbability = 0.0,
     .tuning = {{"Multiplier tuning parameter", "lambda_m", 2.0 * std::log(1.1), 1e-8, 1e7},
                {"Exponential parameter", "lambda_e", 10.0, 1e-5, 10000.0}},
     .level = USERLEVEL_DEVELOPER,
     .changesSubParams = YES},
    {.name = "Random addition/deletion of CPP event",
     .abbreviation = "Add_delete",
     .moveFunction = Move_AddDeleteCPPEvent,
     .applicableIds = {kCppEvents},
     .defaultProbability = 1.0},
    {.name = "Random draw of CPP event position from prior",
     .abbreviation = "Prior_draw_pos",
     .moveFunction = Move_CPPEventPosition,
     .applicableIds = {kCppEvents},
     .defaultProbability = 2.0},
    ValueMove(kMultiplierKind, Move_CPPRate, Free(kCppRatePr), 2.0,
              {2.0 * std::log(1.1), 1e-5, 1e7}),
    {.name = "Random CPP rate multiplier hit with multiplier",
     .abbreviation = "Multiplier",
     .moveFunction = Move_CPPRateMultiplierMult,
     .applicableIds = {kCppEvents},
     .defaultProbability = 0.0,
     .tuning = {Multiplier(2.0 * std::log(1.1), 1e-5, 1e7)},
     .autotuneFunction = AutotuneMultiplier,
     .targetAcceptance = 0.25},
    {.name = "Random draw of CPP rate multiplier from prior",
     .abbreviation = "Prior_draw_mult",
     .moveFunction = Move_CPPRateMultiplierRnd,
     .applicableIds = {kCppEvents},
     .defaultProbability = 2.0},
    ValueMove(kMultiplierKind, Move_Nu, Free(kTk02VarPr), 1.0, {2.0 * std::log(1.1), 1e-5, 1e7}),
    ValueMove(kMultiplierKind, Move_TK02BranchRate, {kTk02BranchRates}, 5.0,
              {2.0 * std::log(1.1), 0.001, 10.0}),
    ValueMove(kMultiplierKind, Move_IgrVar, Free(kIgrVarPr), 1.0, {2.0 * std::log(1.1), 1e-5, 1e7}),
    ValueMove(kMultiplierKind, Move_IgrBranchLen, {kIgrBranchLens}, 5.0,
              {2.0 * std::log(1.2), 0.001, 100.0}),
};

}  // namespace

// Works on a copy, so what is changed in moveTypes later doesn't touch the table, and another call
// brings the defaults back. An McmcMove refers to its type by pointer, so this belongs before the
// moves are made.
void SetUpMoveTypes() { moveTypes = kMoveTypes; }

}  // namespace kestrel
