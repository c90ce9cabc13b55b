/*
 * Gives tests a slow reference for likelihoods and the random trees and data to try it on.
 * TextbookPruning computes a site by recursion over the tree with full matrix exponentials, while
 * LikelihoodTest writes trees and site patterns into the global records that the engines read.
 * Both start from the same SitePattern sets, which UseSites translates into matrix entries.
 * UseTree must come before the sites, as it sets the number of taxa, and the model before both.
 */
#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "common/format.hpp"
#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/likelihood/testing/model_test.hpp"
#include "kestrel/likelihood/testing/textbook_rates.hpp"
#include "kestrel/records/compressed_data.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/testing/tree_text.hpp"

namespace kestrel {

// What the likelihood of a site follows from, without regard to speed.
struct TextbookModel {
  std::vector<DoubleMatrix> rates;  // of each category
  std::vector<KesFlt> shares;       // of each category
  Frequencies pi;           // of the model's states, which may outnumber the observable ones
  KesFlt invariable = 0.0;  // share of sites that never change, beside the categories
};

using StateSet = std::uint64_t;
using SitePattern = std::vector<StateSet>;  // the states that each taxon can have

// Partial likelihoods go up from the tips: Below multiplies what the two branches under a node
// contribute, Multiply carries one branch through its transition probabilities, and LnLikelihood
// weights the result at the top. Matrices are kept per category and length, so one object should
// serve all sites of a model.
class TextbookPruning {
 public:
  TextbookPruning(const TextbookModel& model, int observableStates)
      : model_(model), observable_(observableStates) {}

  // From now on the node has this state of the model.
  void Force(int node, int state) {
    forcedNode_ = node;
    forcedState_ = state;
  }

  KesFlt LnLikelihood(const BinaryTree& tree, const SitePattern& site) {
    long double like = 0.0;
    for (std::size_t category = 0; category < model_.rates.size(); ++category) {
      const TreeNode& top = *tree.root->left;
      std::vector<long double> partials = Below(top, site, category);
      // The root of an unrooted tree is itself a tip, joined to the top node by that node's
      // branch. The empty partials mark it as a tip.
      if (!tree.isRooted) Multiply(partials, tree.root->index, top.length, {}, site, category);
      for (std::size_t i = 0; i < partials.size(); ++i) {
        like += (1.0 - model_.invariable) * model_.shares[category] * model_.pi[i] * partials[i];
      }
    }
    // An invariable site can only be in a state that all taxa allow. Sets 0101 and 0100 (binary)
    // share only state 2, so its frequency is what the site gets from the invariable share.
    StateSet common = ~StateSet{0};
    for (const StateSet set : site) common &= set;
    for (int i = 0; i < observable_; ++i) {
      if ((common >> i & 1) != 0) like += model_.invariable * model_.pi[i];
    }
    return static_cast<KesFlt>(std::log(like));
  }

 private:
  using Partials = std::vector<long double>;  // far from underflow on any tree of a test

  Partials Below(const TreeNode& node, const SitePattern& site, std::size_t category) {
    Partials partials(model_.pi.size(), 1.0L);
    for (const TreeNode* child : {node.left, node.right}) {
      const bool isTip = child->left == nullptr;
      Multiply(partials, child->index, child->length,
               isTip ? Partials{} : Below(*child, site, category), site, category);
    }
    for (int i = 0; i < static_cast<int>(partials.size()); ++i) {
      // Zeroing the other states leaves the joint probability of the data and the forced state. It
      // works for interior nodes only, as tips never come here.
      if (node.index == forcedNode_ && i != forcedState_) partials[i] = 0.0;
    }
    return partials;
  }

  // `below` is empty for a tip.
  void Multiply(Partials& partials, int index, KesFlt length, Partials below,
                const SitePattern& site, std::size_t category) {
    if (below.empty()) {
      for (std::size_t i = 0; i < partials.size(); ++i) {
        // States beyond the observable ones repeat them: with 8 states and 4 observable, state 5
        // is seen as state 1, so a tip can't tell on from off.
        below.push_back(static_cast<long double>(site[index] >> (i % observable_) & 1));
      }
    }
    const DoubleMatrix& p = Probabilities(category, length);
    for (std::size_t i = 0; i < partials.size(); ++i) {
      long double sum = 0.0;
      // The sum runs over the states at the lower end j, given state i at the upper end.
      for (std::size_t j = 0; j < partials.size(); ++j) sum += p[i][j] * below[j];
      partials[i] *= sum;
    }
  }

  const DoubleMatrix& Probabilities(std::size_t category, KesFlt length) {
    DoubleMatrix& p = known_[{category, length}];
    // A new map entry is an empty matrix, which marks it as not computed yet. References into a
    // map stay valid when more entries are added.
    if (p.Size() == 0) p = Exponential(Times(model_.rates[category], length));
    return p;
  }

  // A copy, so the caller's model may be a temporary.
  TextbookModel model_;
  int observable_;
  int forcedNode_ = -1;
  int forcedState_ = -1;
  std::map<std::pair<std::size_t, KesFlt>, DoubleMatrix> known_;
};

// A division with data and a tree in each slot. A site pattern that belongs to nobody precedes its
// own.
class LikelihoodTest : public ModelTest {
 protected:
  // Two slots, so that a test can notice when an engine mixes up its chains.
  LikelihoodTest() { chainStates.numLocalChains = 2; }
  ~LikelihoodTest() override {
    divisionEngines.clear();
    compressedData = {};
    localTaxa = {};
    chainParams = {};
  }

  static void UseTree(const std::string& text) {
    // The branch lengths have to exist as a parameter before trees are allocated for it.
    Param& brlens = AddParam(PARAM_BRLENS, {});
    brlens.treeIndex = 0;
    chainStates.mcmcTree.Allocate(2, 1);
    for (int slot = 0; slot < 2; ++slot) {
      // Both copies of the tree, current and proposed, start equal in each slot.
      for (int copy = 0; copy < 2; ++copy) {
        TreePtr& tree = chainStates.mcmcTree.Row(slot, copy)[0];
        tree = TreeFrom(text);
        tree->divisions = {0};
      }
    }
    // Every comma in the text separates two clades, and n tips need n - 1 of them: (1,2,(3,4)) has
    // three commas and four tips.
    localTaxa.numLocalTaxa = static_cast<int>(std::ranges::count(text, ',')) + 1;
  }
  static BinaryTree& Tree() { return GetTreeFromIndex(0, kSlot, chainStates.state[kSlot]); }

  // A random tree; its branches have a few different lengths.
  static std::string RandomTree(int tips, bool isRooted, std::mt19937& random) {
    // Five lengths from 0.02 to 0.32, so TextbookPruning can reuse most of its matrices.
    const auto branch = [&random] { return common::Format(":%g", 0.02 * (1 << random() % 5)); };
    std::vector<std::string> clades;
    for (int i = 1; i <= tips; ++i) clades.push_back(std::to_string(i) + branch());
    // An unrooted tree keeps three clades at the top, one of them for the root tip.
    const std::size_t atTop = isRooted ? 2 : 3;
    while (clades.size() > atTop) {
      // Moves a random clade to the end, where it can be taken out cheaply, and then joins it with
      // another random one.
      std::swap(clades[random() % clades.size()], clades.back());
      const std::string last = clades.back();
      clades.pop_back();
      std::string& other = clades[random() % clades.size()];
      other = common::Format("(%s,%s)%s", other.c_str(), last.c_str(), branch().c_str());
    }
    // The root tip of an unrooted tree comes last.
    if (!isRooted) {
      const auto tip =
          std::ranges::find_if(clades, [](const auto& text) { return text[0] != '('; });
      // All three clades can be groups, and then none can serve as root. The generator has moved
      // on, so the next try builds another tree.
      if (tip == clades.end()) return RandomTree(tips, isRooted, random);
      std::swap(*tip, clades.back());
    }
    std::string text;
    for (const std::string& clade : clades) text += (text.empty() ? "(" : ",") + clade;
    return text + ")";
  }

  // Most taxa agree at a site; some show several states, some all.
  static std::vector<SitePattern> RandomSites(int count, std::mt19937& random) {
    const int states = modelSettings[0].numStates;
    // The lowest `states` bits, 1111 for four states. The shift needs 1 to 64 states.
    const StateSet all = ~StateSet{0} >> (64 - states);
    std::vector<SitePattern> sites(count);
    for (SitePattern& site : sites) {
      const StateSet common = StateSet{1} << random() % states;
      for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) {
        const unsigned kind = random() % 10;
        // One in ten taxa shows every state, six in ten the common one, and the rest a random one,
        // which may be the common one too.
        site.push_back(kind == 0 ? all : kind < 7 ? common : StateSet{1} << random() % states);
        // Doublets and codons take several columns, and AddEntries can write only a single state
        // or a missing one for them.
        const bool canBeAmbiguous = modelSettings[0].colsPerChar == 1;
        if (canBeAmbiguous && kind == 1) site.back() |= StateSet{1} << random() % states;
      }
    }
    return sites;
  }

  static void UseSites(const std::vector<SitePattern>& sites) {
    ModelInfo& info = modelSettings[0];
    compressedData = {};
    info.numCompChars = static_cast<int>(sites.size());
    info.firstCompChar = 1;
    info.firstCompCol = info.colsPerChar;
    compressedData.numCompressedChars = info.numCompChars + 1;
    compressedData.compMatrixRowSize = compressedData.numCompressedChars * info.colsPerChar;
    // The foreign pattern weighs 100, so an engine that counts it by mistake is far off.
    compressedData.numSitesOfPat = {100.0F};
    for (int i = 0; i < info.numCompChars; ++i) {
      // Weights run 1, 2, 3, 1 and so on, so that swapped patterns show in the sum. Dummies keep
      // their place but count nothing.
      compressedData.numSitesOfPat.push_back(i < info.numDummyChars ? 0.0F : 1.0F + i % 3);
    }
    for (int taxon = 0; taxon < localTaxa.numLocalTaxa; ++taxon) {
      // The foreign pattern fills the first columns of each row, to which firstCompCol refers.
      for (int i = 0; i < info.colsPerChar; ++i) compressedData.compMatrix.push_back(1);
      for (const SitePattern& site : sites) AddEntries(site[taxon]);
    }
  }

  // Weighted sum over the sites.
  static KesFlt Textbook(const TextbookModel& model, const std::vector<SitePattern>& sites) {
    TextbookPruning pruning(model, modelSettings[0].numStates);
    KesFlt lnL = 0.0;
    for (std::size_t i = 0; i < sites.size(); ++i) {
      // Weight 0 belongs to the foreign pattern, so those of the sites begin one later.
      lnL += compressedData.numSitesOfPat[i + 1] * pruning.LnLikelihood(Tree(), sites[i]);
    }
    return lnL;
  }

 private:
  static void AddEntries(StateSet set) {
    const ModelInfo& info = modelSettings[0];
    std::vector<int>& matrix = compressedData.compMatrix;
    // The lowest state in the set. With several columns it stands for the whole set, which must
    // then be a single state or all of them.
    const int state = std::countr_zero(set);
    if (std::popcount(set) == info.numStates) {
      matrix.insert(matrix.end(), info.colsPerChar, MISSING);
    } else if (info.colsPerChar == 1) {
      // With one column the entry is the bit set itself, ambiguity included.
      matrix.push_back(static_cast<int>(set));
    } else if (info.colsPerChar == 2) {
      matrix.insert(matrix.end(), {doublet[state].first, doublet[state].second});
    } else {
      // Each of the three columns holds one nucleotide as a bit: number 2 becomes 4.
      for (const int nucleotide : modelParams[0].codonNucs[state])
        matrix.push_back(1 << nucleotide);
    }
  }
};

}  // namespace kestrel
