/*
 * Turns the likelihood vectors at the inner nodes and at the root into probabilities of the
 * states, and writes them with the likeliest states and a labelled tree. For each node
 * AncestralFiles brings the vector up to date, has StatesOfNode collect the patterns from the
 * threads and spreads them over the columns. The root comes last, since RootNode cuts the root's
 * branch in two and joins it again when it goes. The likelihood is then computed anew and checked
 * before the states and the tree are written.
 */
#include "tarpan/analyses/ancestral_states.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <span>
#include <string>
#include <vector>

#include "common/format.hpp"
#include "tarpan/alignment/site_patterns.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/kernels/transition_matrices.hpp"
#include "tarpan/likelihood/evaluation.hpp"
#include "tarpan/likelihood/partition_view.hpp"
#include "tarpan/likelihood/updates.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/nested_text.hpp"
#include "tarpan/trees/newick_tokens.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

// The states of one pattern at a node.
using ancestralSiteState = std::vector<double>;  // their probabilities

// The root, as a node in the middle of its branch while this lives.
class RootNode {
 public:
  explicit RootNode(treeInstance& tr)
      : left_(tr.leftRootNode),
        right_(tr.rightRootNode),
        z_(left_->z, left_->z + tr.numBranches),
        root_(tr.nodep[2 * tr.mxtips - 1]) {
    std::vector<double> half = z_;
    // A branch is kept as z = exp(-length), so half its length is the square root of z: 0.64 gives
    // 0.8 on either side, and 0.8 * 0.8 = 0.64. The clamp keeps the halves between zmin and zmax.
    for (double& z : half) z = std::clamp(std::sqrt(z), zmin, zmax);
    hookup(root_->next, right_, half);
    hookup(root_->next->next, left_, half);
  }
  // Joins the two ends with the lengths saved before the first hookup. The check in
  // computeAncestralStates needs the branch whole again.
  ~RootNode() { hookup(left_, right_, z_); }
  RootNode(const RootNode&) = delete;
  RootNode& operator=(const RootNode&) = delete;
  nodeptr Get() const { return root_; }

 private:
  nodeptr left_, right_;
  std::vector<double> z_;
  nodeptr root_;
};

// The vector of a site has the likelihoods in the form that branches need. At the end of a branch
// without length they are those of the states themselves.
ancestralSiteState StatesOfSite(const double* vector, std::size_t siteLength,
                                std::span<const double> matrix,
                                std::span<const std::size_t> stateOrder) {
  const int states = static_cast<int>(stateOrder.size());
  ancestralSiteState state(states);
  const int padded = PaddedStates(states);
  // One block of `padded` entries for each rate, and the blocks are summed with equal weight. The
  // entries beyond `states` are filler and left out.
  for (std::size_t start = 0; start < siteLength; start += padded) {
    for (int k = 0; k < states; ++k) {
      const double* const column = &matrix[k * padded];
      for (int i = 0; i < states; ++i) state[stateOrder[i]] += vector[start + k] * column[i];
    }
  }
  double sum = 0.0;
  for (double& value : state) sum += value = std::max(value, 0.0);  // rounding can lead below 0
  // A factor common to the whole vector cancels here, so a scaled vector needs no correction.
  for (double& value : state) value /= sum;
  return state;
}

// Of each pattern, at the node of p, whose vector is up to date.
std::vector<ancestralSiteState> StatesOfNode(treeInstance& tr, nodeptr p) {
  std::vector<ancestralSiteState> states(tr.cdta.endsite);
  masterBarrier(tr, [&](SiteShare& share) {
    for (int model = 0; model < tr.NumberOfModels(); ++model) {
      const PartitionSites& own = share.partitions[model];
      if (own.width == 0) continue;
      const PartitionView view(tr, share, model);
      ModelArrays noRates = view.model;
      // Without length there is no change at any rate, so the matrix of one rate serves the blocks
      // of all.
      noRates.rates = view.model.rates.first(1);
      std::vector<double> matrix(MatrixLength(noRates.states));
      makeP(noRates, 0.0, matrix.data());
      FinishVector(tr, share, model, p->number);
      const double* const vector = view.GetSide(p->number).vector;
      for (int i = 0; i < own.width; ++i) {
        // Patterns are dealt to the threads in turn: with 3 threads and a first pattern of 1 these
        // are 1, 4, 7. Each thread fills slots of its own, so no lock is needed.
        states[own.firstPattern + i * tr.threads.Threads()] =
            StatesOfSite(vector + i * view.siteLength, view.siteLength, matrix,
                         tr.partitionData[model].stateOrder);
      }
    }
  });
  return states;
}

// The likeliest state, or '?' when the data don't favour any.
char StateCharacter(const ancestralSiteState& state, int dataType) {
  const double even = 1.0 / static_cast<double>(state.size());
  if (std::ranges::all_of(state, [&](double p) { return std::abs(even - p) < 1e-6; })) return '?';
  const auto best = std::ranges::max_element(state) - state.begin();
  const std::span<const std::uint32_t> sets = getBitVector(dataType);
  // Looks for the code that allows this state alone: for state 2 the set with the value 1 << 2 =
  // 4.
  const auto code = std::ranges::find(sets, 1U << best) - sets.begin();
  return getInverseMeaning(dataType, static_cast<std::uint8_t>(code));
}

class AncestralFiles {
 public:
  AncestralFiles(treeInstance& tr, std::FILE* probabilities)
      : tr_(tr), patterns_(PatternsOfColumns(tr.cdta)), probabilities_(probabilities) {}

  void Add(nodeptr p, const std::string& name) {
    // StatesOfNode reads the vector at p as it is, so it has to be renewed first.
    newviewGeneric(tr_, p);
    const std::vector<ancestralSiteState> states = StatesOfNode(tr_, p);
    std::vector<std::string> lines;
    std::string characters;
    // Each pattern is formatted once; the columns then pick theirs through `patterns_`, so equal
    // columns repeat the same line.
    for (std::size_t i = 0; i < states.size(); ++i) {
      std::string& line = lines.emplace_back();
      for (const double probability : states[i]) line += common::Format("%f ", probability);
      line += '\n';
      const int partition = tr_.cdta.patternPartition[i];
      characters += StateCharacter(states[i], tr_.partitionData[partition].dataType);
    }
    std::fprintf(probabilities_, "%s\n", name.c_str());
    sequences_ += name + ' ';
    for (const int pattern : patterns_) {
      std::fputs(lines[pattern].c_str(), probabilities_);
      sequences_ += characters[pattern];
    }
    std::fputc('\n', probabilities_);
    sequences_ += '\n';
  }
  const std::string& Sequences() const { return sequences_; }

 private:
  treeInstance& tr_;
  std::vector<int> patterns_;  // of the columns
  std::FILE* probabilities_;
  std::string sequences_;
};

// Returns the text of the states file.
std::string WriteProbabilities(treeInstance& tr, std::FILE* file) {
  AncestralFiles files(tr, file);
  for (const nodeptr side : {tr.leftRootNode, tr.rightRootNode}) {
    for (const nodeptr p : PostOrder(side)) {
      if (!isTip(p->number, tr.mxtips)) files.Add(p, std::to_string(p->number));
    }
  }
  // Made after the walk, as the two ends no longer point at each other while it lives.
  const RootNode root(tr);
  files.Add(root.Get(), "ROOT");
  return files.Sequences();
}

std::string LabelNodes(const treeInstance& tr) {
  std::string text = "(";
  for (const nodeptr side : {tr.leftRootNode, tr.rightRootNode}) {
    if (side == tr.rightRootNode) text += ',';
    WriteNested(
        side, text, [](nodeptr /*p*/) {},
        [&](nodeptr p) {
          // The numbers are the names in the other two files, so nodes can be matched.
          text += isTip(p->number, tr.mxtips) ? QuotedName(tr.taxonNames[p->number])
                                              : std::to_string(p->number);
        });
  }
  return text + ")ROOT;\n";
}

}  // namespace

void computeAncestralStates(treeInstance& tr, const analysisDef& /*adef*/, double likelihood) {
  assert(tr.leftRootNode == tr.rightRootNode->back);
  const std::string probabilitiesPath = ResultPath("marginalAncestralProbabilities");
  const std::string statesPath = ResultPath("marginalAncestralStates");
  const std::string treePath = ResultPath("nodeLabelledRootedTree");
  std::string sequences;
  WriteWhole(probabilitiesPath, [&](std::FILE* file) { sequences = WriteProbabilities(tr, file); });
  constexpr double kLargestDifference = 0.5;
  // Checks that the branch is whole again and the vectors still give the tree's likelihood:
  // -1000.0 and -1000.6 differ by 0.6, which is too much.
  if (std::abs(evaluateGeneric(tr, tr.rightRootNode) - likelihood) > kLargestDifference) {
    Refuse(
        "Something suspiciuous is going on with the marginal ancestral probability computations\n");
  }
  WriteWhole(statesPath, sequences);
  WriteWhole(treePath, LabelNodes(tr));
  printBothOpen("Marginal Ancestral Probabilities written to file:\n%s\n\n",
                probabilitiesPath.c_str());
  printBothOpen(
      "Ancestral Sequences based on Marginal Ancestral Probabilities written to file:\n%s\n\n",
      statesPath.c_str());
  printBothOpen("Node-laballed ROOTED tree written to file:\n%s\n", treePath.c_str());
}

}  // namespace tarpan
