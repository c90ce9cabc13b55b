/*
 * Lays out the transition matrices and state frequencies of standard characters, and fills in
 * their start frequencies. Each compressed character is first described by its ordering and number
 * of states, which together give its kind. With equal frequencies, characters of one kind share
 * matrices and frequencies; otherwise only binary characters share, and each other one gets its
 * own. ProcessStdChars describes all divisions before it lays out the frequencies, since a
 * parameter can cover several divisions, and then allocates one row per chain and fills it.
 */
#include "kestrel/model/standard_characters.hpp"

#include <algorithm>
#include <array>
#include <numeric>
#include <span>
#include <vector>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/model/chain_copies.hpp"
#include "kestrel/model/derived_values.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/state_codes.hpp"

namespace kestrel {
namespace {

// Kinds of matrices as ModelInfo::tiNeeded counts them; there are no irreversible ones.
constexpr int kFirstOrdered = 9;
// Kinds 0 to 8 are unordered with 2 to 10 states, kinds 9 to 12 ordered with 3 to 6 states.
constexpr int kKinds = 13;
using KindFlags = std::array<bool, kKinds>;

int KindOf(const StdCharacter& character) {
  return character.ordering == ORDERED ? kFirstOrdered + character.stateSize - 3
                                       : character.stateSize - 2;
}
int StatesOf(int kind) { return kind < kFirstOrdered ? kind + 2 : kind - kFirstOrdered + 3; }

// Parsimony has no frequencies at all.
bool HasEqualFreqs(const ModelInfo& info) {
  return info.stateFreq == nullptr || info.stateFreq->paramId == kSymDirEqual;
}

bool IsStandardFreqs(const Param& param) {
  return param.paramType == PARAM_STATEFREQ &&
         modelSettings[param.relParts[0]].dataType == STANDARD;
}

int OriginOf(int division, int pattern) {
  return compressedData.origChar[modelSettings[division].firstCompCol + pattern];
}

Status Describe(int division, int pattern, StdCharacter& character) {
  const int origin = OriginOf(division, pattern);
  // Assigning the whole struct also resets the offsets, which ShareMatrices adds to. A pattern
  // without an original character keeps these values.
  character = {.ordering = UNORDERED, .stateSize = 2};
  if (origin < 0) return NO_ERROR;
  character.ordering = characters.charInfo[origin].ordering;
  character.stateSize = characters.charInfo[origin].numStates;
  if (character.stateSize < 2) {
    PrintMessage(
        "WARNING: Compressed character %d (original character %d) of division %d has less \n",
        modelSettings[division].firstCompChar + pattern, origin + 1, division + 1);
    PrintMessage("         than two observed states; it will be assumed to have two states.\n");
    character.stateSize = 2;
  }
  if (character.stateSize > 6 && character.ordering != UNORDERED) {
    return Refuse("Only unordered model supported for characters with more than 6 states\n");
  }
  if (character.ordering == IRREVERSIBLE) return Refuse("Irreversible model not yet supported\n");
  if (character.ordering == DOLLO) return Refuse("Dollo model not yet supported\n");
  // Order means nothing between two states, and KindOf would give an ordered pair 9 + 2 - 3 = 8,
  // the kind of ten unordered states.
  if (character.stateSize == 2) character.ordering = UNORDERED;
  return NO_ERROR;
}

// Characters of one kind share their matrices.
void ShareMatrices(ModelInfo& info) {
  for (StdCharacter& character : info.stdCharacters) {
    // The offset is the space of all needed kinds before this one, so tiNeeded has to be complete.
    // With kinds 0 and 1 needed and 4 gamma categories, kind 1 starts at 2 * 2 * 4 = 16.
    for (int kind = 0; kind < KindOf(character); ++kind) {
      const int n = StatesOf(kind);
      if (info.tiNeeded[kind]) character.tiIndex += n * n * info.numGammaCats;
    }
  }
}

// Each character with more than two states has matrices of its own, after those that the binary
// ones share.
void GiveOwnMatrices(ModelInfo& info) {
  // With 5 beta and 4 gamma categories the binary characters take 4 * 5 * 4 = 80 entries. A
  // character of three states then starts at 80 and the next one at 80 + 36 = 116.
  int offset = info.tiNeeded[0] ? 4 * info.numBetaCats * info.numGammaCats : 0;
  for (StdCharacter& character : info.stdCharacters) {
    const int n = character.stateSize;
    if (n == 2) continue;
    character.tiIndex = offset;
    offset += n * n * info.numGammaCats;
    info.cijkSpaceSize += CijkSize(n);
    ++info.numCijkParts;
  }
}

Status DescribeDivision(int division) {
  ModelInfo& info = modelSettings[division];
  info.stdCharacters.resize(info.numCompChars);
  // GiveOwnMatrices adds to these, so they start from zero on each call.
  info.cijkSpaceSize = info.numCijkParts = 0;
  info.tiNeeded = {};
  for (int pattern = 0; pattern < info.numCompChars; ++pattern) {
    StdCharacter& character = info.stdCharacters[pattern];
    if (Describe(division, pattern, character) != NO_ERROR) return ERROR;
    info.numModelStates = std::max(info.numModelStates, character.stateSize);
    // With unequal frequencies only the shared binary matrices are flagged; the others are counted
    // one by one.
    if (HasEqualFreqs(info) || character.stateSize == 2) info.tiNeeded[KindOf(character)] = YES;
  }
  HasEqualFreqs(info) ? ShareMatrices(info) : GiveOwnMatrices(info);
  return NO_ERROR;
}

KindFlags KindsOf(const Param& param) {
  KindFlags kinds{};
  for (const int division : param.relParts) {
    for (int kind = 0; kind < kKinds; ++kind) kinds[kind] |= modelSettings[division].tiNeeded[kind];
  }
  return kinds;
}

// Characters of one kind share their frequencies.
void ShareEqualFreqs(Param& param) {
  const KindFlags kinds = KindsOf(param);
  std::array<int, kKinds> offsets{};
  for (int kind = 0; kind < kKinds; ++kind) {
    // Offsets follow the order of kinds, and FillEqualFreqs has to write in that same order.
    // Starting from 0, kinds 0 and 1 get the offsets 0 and 2 and take 5 entries.
    offsets[kind] = param.nStdStateFreqs;
    if (kinds[kind]) param.nStdStateFreqs += StatesOf(kind);
  }
  for (const int division : param.relParts) {
    for (StdCharacter& character : modelSettings[division].stdCharacters) {
      character.bsIndex = offsets[KindOf(character)];
    }
  }
}

// Binary characters share a pair for each beta category; every other one has its own frequencies.
void GiveOwnFreqs(Param& param) {
  // The binary pairs come first, so hasBinaryStd must be set by now. With 5 beta categories they
  // take 10 entries, and the first character with more states starts at 10.
  if (param.hasBinaryStd) param.nStdStateFreqs = 2 * modelSettings[param.relParts[0]].numBetaCats;
  for (const int division : param.relParts) {
    std::vector<StdCharacter>& patterns = modelSettings[division].stdCharacters;
    for (int pattern = 0; pattern < static_cast<int>(patterns.size()); ++pattern) {
      StdCharacter& character = patterns[pattern];
      const int n = character.stateSize;
      if (n == 2) continue;
      character.bsIndex = param.nStdStateFreqs;
      param.sympi.push_back({character.bsIndex, n, character.ordering});
      param.nStdStateFreqs += n;
      for (int state = 0; state < n; ++state) {
        // One header for each frequency, in the order of the entries; character numbers start at
        // 1.
        param.paramHeader.push_back(
            common::Format("pi_%d(%d)", OriginOf(division, pattern) + 1, state));
      }
    }
  }
  if (!param.sympi.empty()) param.printParam = YES;
}

void FillEqualFreqs(const Param& param, std::span<KesFlt> freqs) {
  const KindFlags kinds = KindsOf(param);
  auto to = freqs.begin();
  for (int kind = 0; kind < kKinds; ++kind) {
    const int n = StatesOf(kind);
    if (kinds[kind]) to = std::fill_n(to, n, 1.0 / n);
  }
}

void DrawFreqs(KesFlt alpha, std::span<KesFlt> freqs, Seed& seed) {
  constexpr KesFlt kLowest = 0.0001;
  DirichletRandomVariable(std::vector<KesFlt>(freqs.size(), alpha), freqs, seed);
  // Keeps frequencies away from zero. The sum can then exceed 1, so they are scaled again, which
  // may leave the smallest slightly under the bound.
  for (KesFlt& freq : freqs) freq = std::max(freq, kLowest);
  const KesFlt sum = std::accumulate(freqs.begin(), freqs.end(), KesFlt{0.0});
  for (KesFlt& freq : freqs) freq /= sum;
}

}  // namespace

Status ProcessStdChars(Seed& seed) {
  bool hasStandard = NO;
  for (int division = 0; division < static_cast<int>(modelSettings.size()); ++division) {
    if (modelSettings[division].dataType != STANDARD) continue;
    if (DescribeDivision(division) != NO_ERROR) return ERROR;
    hasStandard |= modelSettings[division].numCompChars > 0;
  }
  // Without any standard characters no frequencies are laid out or allocated.
  if (!hasStandard) return NO_ERROR;
  int rowSize = 0;
  for (Param& param : params) {
    if (!IsStandardFreqs(param)) continue;
    param.hasBinaryStd = KindsOf(param)[0];
    param.paramId == kSymDirEqual ? ShareEqualFreqs(param) : GiveOwnFreqs(param);
    // Where the parameter's frequencies start in the row of each chain; parameters follow one
    // another without gaps.
    param.stdStateFreqsAt = rowSize;
    rowSize += param.nStdStateFreqs;
  }
  chainStates.stdStateFreqs.Allocate(chainStates.numGlobalChains, rowSize);
  // Comes after the allocation, as it writes into those rows.
  FillStdStateFreqs(0, chainStates.numGlobalChains, seed);
  return NO_ERROR;
}

void FillStdStateFreqs(int chainFrom, int chainTo, Seed& seed, bool keepGiven) {
  for (int chain = chainFrom; chain < chainTo; ++chain) {
    EditableState state(chain, 0);
    for (const Param& param : params) {
      // With keepGiven set, a parameter whose values were given for this chain keeps its
      // frequencies.
      if (!IsStandardFreqs(param) || (keepGiven && IsGiven(param, chain))) continue;
      const std::span<KesFlt> freqs = state.Change(param).stdStateFreqs;
      if (param.paramId == kSymDirEqual) {
        FillEqualFreqs(param, freqs);
        continue;
      }
      RefreshDerived(param, state);  // those of binary characters
      for (const MultistateFreqs& character : param.sympi) {
        // The parameter's first value is the one alpha for all states of the Dirichlet draw.
        // Offsets count from the start of this parameter's frequencies, not of the row.
        DrawFreqs(state.Values(param)[0], freqs.subspan(character.offset, character.numStates),
                  seed);
      }
    }
  }
}

}  // namespace kestrel
