#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

struct Try;

// Changes one parameter of a chain.
using MoveFunction = void (*)(Try& attempt);
// Adjusts a tuning value after a batch of tries.
using AutotuneFunction = void (*)(KesFlt acceptanceRate, KesFlt targetRate, int batch,
                                  KesFlt& tuningParam, KesFlt minTuning, KesFlt maxTuning);

struct Tuning {
  const char* name = "";
  const char* abbreviation = "";  // propset and showmoves call it so
  KesFlt defaultValue = 0.0;
  KesFlt minimum = 0.0;
  KesFlt maximum = 0.0;
};

// A kind of proposal.
struct MoveType {
  const char* name = "";
  const char* abbreviation = "";
  MoveFunction moveFunction = nullptr;
  std::vector<int> applicableIds{};             // ParamIds
  KesFlt defaultProbability = 0.0;              // relative to the other proposals
  std::vector<Tuning> tuning{};                 // up to three
  AutotuneFunction autotuneFunction = nullptr;  // of the first tuning value
  KesFlt targetAcceptance = -1.0;               // -1 without autotuning
  int level = 1;                                // user level from which it is offered
  bool usesParsimony = NO;
  bool changesSubParams = NO;   // also the branch lengths that belong to a topology
  const char* valueLabel = "";  // the part of the values that it changes, "" for all

  int numTuning() const { return static_cast<int>(tuning.size()); }
};
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline std::vector<MoveType> moveTypes;

// How one chain uses a proposal. A swap of two chains swaps these records.
struct ChainMove {
  KesFlt relProposalProb = 0.0;
  KesFlt cumProposalProb = 0.0;  // up to and with this one among the proposals in use
  int nAccepted = 0;             // in this batch
  int nTried = 0;
  int nBatches = 0;
  int nTotAccepted = 0;  // in this run
  int nTotTried = 0;
  KesFlt targetRate = -1.0;
  KesFlt lastAcceptanceRate = 0.0;  // of the last whole batch
  std::array<KesFlt, 3> tuningParam{};
};

// A kind of proposal for one parameter.
struct McmcMove {
  std::string name;
  const MoveType* moveType = nullptr;
  const Param* parm = nullptr;
  std::vector<ChainMove> chains;  // by chainId
};
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline std::vector<std::unique_ptr<McmcMove>> moves;
// Those that some chain may pick, in the same order. Filled for a run.
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline std::vector<McmcMove*> usedMoves;

inline int numApplicableMoves() { return static_cast<int>(moves.size()); }

}  // namespace kestrel
