#pragma once

#include <algorithm>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/param_ids.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// ln of the density at `value`, and of the ratio of two densities.
using PriorDensity = KesFlt (*)(KesFlt value, std::span<const KesFlt> priorParams);
using PriorRatio = KesFlt (*)(KesFlt newValue, KesFlt oldValue,
                              std::span<const KesFlt> priorParams);

// The frequencies of a standard character with more than two states.
struct MultistateFreqs {
  int offset = 0;  // of its first frequency in the parameter's row of standard frequencies
  int numStates = 0;
  int ordering = 0;  // an Ordering
};

// A parameter of the analysis. Where its values lie is told for one row; every chain has two rows.
struct Param {
  int index = 0;      // in `params`
  int paramType = 0;  // a ParamType
  int paramId = 0;    // a ParamId
  int nValues = 0;
  int nSubValues = 0;
  int nIntValues = 0;
  int nStdStateFreqs = 0;
  int valuesAt = 0;  // first value in a row; the sub-values follow the values
  int intValuesAt = 0;
  int stdStateFreqsAt = 0;
  int eventsAt = 0;  // compound Poisson events: one entry for each node index
  int nEventNodes = 0;
  KesFlt min = 0.0;  // bounds of a value
  KesFlt max = 0.0;

  std::vector<int> relParts;      // the divisions that it serves, ascending
  std::vector<Param*> subParams;  // parameters that hang on this one
  int treeIndex = -1;             // of its tree among those of a chain, -1 for none
  bool checkConstraints = NO;     // its trees must satisfy constraints

  bool hasBinaryStd = NO;              // standard frequencies: some character has two states
  std::vector<MultistateFreqs> sympi;  // and these have more

  bool printParam = NO;  // its values, or its tree, go to the sample files
  std::string name;      // with the division suffix, such as "Tratio{all}"
  const char* paramTypeName = "";
  std::vector<std::string> paramHeader;  // its columns in the .p file

  bool updatesTrees = NO;  // a new value invalidates every node of its divisions' trees
  std::span<const KesFlt> priorParams;  // numbers of the chosen prior, in a division's ModelParams
  PriorDensity LnPriorProb = nullptr;
  PriorRatio LnPriorRatio = nullptr;  // none for a fixed prior

  int nPrintSubParams() const;
};

// Two rows of equal length for each chain, one for each copy of its state.
template <class T>
class StateRows {
 public:
  // Makes all rows anew, every element T().
  void Allocate(int chains, int rowSize) {
    rowSize_ = rowSize;
    elements_.clear();
    elements_.resize(2 * static_cast<std::size_t>(chains) * rowSize);
  }
  int RowSize() const { return rowSize_; }
  std::span<T> Row(int chain, int state) {
    return {elements_.data() + (2 * static_cast<std::size_t>(chain) + state) * rowSize_,
            static_cast<std::size_t>(rowSize_)};
  }
  // New chain c takes the rows of old chain oldChains[c], or empty ones where that is -1.
  void Rearrange(std::span<const int> oldChains) {
    StateRows old = std::move(*this);
    Allocate(static_cast<int>(oldChains.size()), old.rowSize_);
    for (int c = 0; c < static_cast<int>(oldChains.size()); ++c) {
      if (oldChains[c] < 0) continue;
      for (int s = 0; s < 2; ++s) std::ranges::move(old.Row(oldChains[c], s), Row(c, s).begin());
    }
  }

 private:
  int rowSize_ = 0;
  std::vector<T> elements_;
};

// Everything that the chains sample. Chains are counted over all runs: run * chains per run +
// chain.
struct ChainStates {
  int numGlobalChains = 0;
  int numLocalChains = 0;  // held by this process: during a run it uses the first rows only
  std::vector<int> state;  // [chain] which copy is the current one, 0 or 1
  // [local chain] the chain that it plays at the moment: an accepted swap exchanges two of them.
  // The position within the run, chainId % chains per run, decides heat and site weights.
  std::vector<int> chainId;
  StateRows<KesFlt> paramValues;
  StateRows<int> intValues;
  StateRows<KesFlt> stdStateFreqs;    // of standard characters
  StateRows<TreePtr> mcmcTree;        // by tree index
  StateRows<BranchEvents> cppEvents;  // compound Poisson events, by parameter and node index
};
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline ChainStates chainStates;

// The parameters of the current analysis. Pointers to them hold until the next set-up.
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline std::vector<Param> params;
inline int numTrees() { return chainStates.mcmcTree.RowSize(); }
inline int numParams() { return static_cast<int>(params.size()); }

// A parameter's part of a chain's row; empty where it has none.
std::span<KesFlt> GetParamVals(const Param& param, int chain, int state);
std::span<KesFlt> GetParamSubVals(const Param& param, int chain, int state);
std::span<int> GetParamIntVals(const Param& param, int chain, int state);
std::span<KesFlt> GetParamStdStateFreqs(const Param& param, int chain, int state);
std::span<BranchEvents> GetParamEvents(const Param& param, int chain, int state);  // by node index

BinaryTree& GetTree(const Param& param, int chain, int state);
BinaryTree& GetTreeFromIndex(int treeIndex, int chain, int state);

}  // namespace kestrel
