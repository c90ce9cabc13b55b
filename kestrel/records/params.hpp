#pragma once

#include <algorithm>
#include <span>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/records/param_ids.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/tree.hpp"

namespace kestrel {

// The frequencies of a standard character with more than two states.
struct MultistateFreqs {
  int offset = 0;  // of its first frequency in the parameter's row of standard frequencies
  int numStates = 0;
  int ordering = 0;  // an Ordering
};

// A parameter of the analysis. Where its values lie is given for one row; every slot has two rows.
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

  // A new value invalidates every node of its divisions' trees. No run reads this.
  bool updatesTrees = NO;

  int nPrintSubParams() const;
};

// Two rows of equal length for each slot, one for each copy of the state in it.
template <class T>
class StateRows {
 public:
  // Makes all rows anew, every element T().
  void Allocate(int slots, int rowSize) {
    rowSize_ = rowSize;
    elements_.clear();
    elements_.resize(2 * static_cast<std::size_t>(slots) * rowSize);
  }
  int RowSize() const { return rowSize_; }
  std::span<T> Row(int slot, int copy) {
    return {elements_.data() + (2 * static_cast<std::size_t>(slot) + copy) * rowSize_,
            static_cast<std::size_t>(rowSize_)};
  }
  // New slot i takes the rows of old slot oldSlots[i], or empty ones where that is -1.
  void Rearrange(std::span<const int> oldSlots) {
    StateRows old = std::move(*this);
    Allocate(static_cast<int>(oldSlots.size()), old.rowSize_);
    for (int i = 0; i < static_cast<int>(oldSlots.size()); ++i) {
      if (oldSlots[i] < 0) continue;
      for (int copy = 0; copy < 2; ++copy) {
        std::ranges::move(old.Row(oldSlots[i], copy), Row(i, copy).begin());
      }
    }
  }

 private:
  int rowSize_ = 0;
  std::vector<T> elements_;
};

// Everything that the chains sample. Chains are counted over all runs: run * chains per run +
// chain. The state of each lies in a slot. Between runs every process has the slots of all chains,
// and chain and slot have the same number. During a run it uses only the first ones, for the chains
// that it advances.
struct ChainStates {
  int numGlobalChains = 0;
  int numLocalChains = 0;  // slots of this process during a run
  std::vector<int> state;  // [slot] which copy is the current one, 0 or 1
  // [slot] the chain whose state it holds during a run: an accepted swap exchanges two of them. The
  // position within the run, chainId % chains per run, decides heat and site weights.
  std::vector<int> chainId;
  StateRows<KesFlt> paramValues;
  StateRows<int> intValues;
  StateRows<KesFlt> stdStateFreqs;    // of standard characters
  StateRows<TreePtr> mcmcTree;        // by tree index
  StateRows<BranchEvents> cppEvents;  // compound Poisson events, by parameter and node index
  StateRows<int> isGiven;             // by parameter: YES where startvals has set the start
};
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline ChainStates chainStates;

// The parameters of the current analysis. Pointers to them hold until the next set-up.
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
inline std::vector<Param> params;
inline int numTrees() { return chainStates.mcmcTree.RowSize(); }
inline int numParams() { return static_cast<int>(params.size()); }

// A parameter's part of a row; empty where it has none.
std::span<KesFlt> GetParamVals(const Param& param, int slot, int copy);
std::span<KesFlt> GetParamSubVals(const Param& param, int slot, int copy);
std::span<int> GetParamIntVals(const Param& param, int slot, int copy);
std::span<KesFlt> GetParamStdStateFreqs(const Param& param, int slot, int copy);
std::span<BranchEvents> GetParamEvents(const Param& param, int slot, int copy);  // by node index

int& IsGiven(const Param& param, int slot);  // chainStates.isGiven

BinaryTree& GetTree(const Param& param, int slot, int copy);
BinaryTree& GetTreeFromIndex(int treeIndex, int slot, int copy);

}  // namespace kestrel
