/*
 * Makes random test data and the objects needed to score it. Simulate grows a random tree, evolves
 * letters down it and blanks some of them. MakeAnalysis compresses such sequences and sets up a
 * model for them, and TreeFor or RandomTreeFor then attaches a tree to that analysis. Simulate
 * seeds the shared random generator, so the same settings give the same sequences.
 */
#include "sorrel/testing/simulated_data.hpp"

#include <array>
#include <cmath>

#include "sorrel/alignment/site_patterns.hpp"
#include "sorrel/base/random.hpp"
#include "sorrel/likelihood/parsimony.hpp"
#include "sorrel/likelihood/partial_likelihoods.hpp"
#include "sorrel/models/model_setup.hpp"
#include "sorrel/trees/newick_reader.hpp"
#include "sorrel/trees/random_topology.hpp"
#include "sorrel/trees/tree_building.hpp"

namespace sorrel {
namespace {

// Indexed by the alphabet code, so the order must follow the values of that enum.
constexpr std::array<std::string_view, 2> kLetters{"ACGT", "ARNDCQEGHILKMFPSTWYV"};

// Sequences with the numbers of the nodes; each node's parent comes before it.
void Evolve(const Simulation& simulation, const std::vector<int>& parents,
            std::vector<std::string>& sequences) {
  const std::string_view letters = kLetters[simulation.alphabet];
  const int states = static_cast<int>(letters.size());
  for (int site = 0; site < simulation.sites; ++site) {
    // The mean is (0.1 + 0.6 + 2.3) / 3 = 1, so the rates don't change the mean edge length.
    constexpr std::array<double, 3> kRates{0.1, 0.6, 2.3};
    const double rate = kRates[RandomIndex(3)];
    for (std::size_t node = 0; node < parents.size(); ++node) {
      char letter = letters[RandomIndex(states)];
      // An exponential draw with the given mean, made anew for each site and node. With a mean of
      // 0.1, a draw of 0.5 and rate 2.3 it is about 0.16. The small addend keeps the logarithm
      // finite at 0.
      const double length = -simulation.length * std::log(Uni() + 1e-9) * rate;
      // The parent's letter survives with probability exp(-length); otherwise the fresh letter
      // stays, which may happen to be the same. Node 0 has no parent.
      if (node > 0 && Uni() < std::exp(-length)) letter = sequences[parents[node]][site];
      sequences[node] += letter;
    }
  }
}

std::unique_ptr<Phylo_Tree> Prepare(Analysis& analysis, std::unique_ptr<Phylo_Tree> tree) {
  // Sequences are looked up by tip number later, so both must have the same order.
  Order_Tree_CSeq(TipNames(*tree), *analysis.data);
  Update_Dirs(*tree);
  // The tree borrows these, and they are set before the two calls below, which get nothing but the
  // tree.
  tree->model = analysis.options->model.get();
  tree->data = analysis.data.get();
  tree->options = analysis.options.get();
  Make_Tree_4_Pars(*tree);
  Make_Tree_4_Lk(*tree);
  return tree;
}

}  // namespace

std::vector<Seq_Record> Simulate(const Simulation& simulation) {
  SeedRandom(simulation.seed);
  // A lineage that splits leaves its node and gets two new ones.
  std::vector<int> parents{0};
  std::vector<int> tips{0};
  while (static_cast<int>(tips.size()) < simulation.taxa) {
    const int split = RandomIndex(static_cast<int>(tips.size()));
    const int node = tips[split];
    // The first split turns tips {0} into {1, 2} and parents into {0, 0, 0}. Splitting tip 2 next
    // gives tips {1, 3, 4} and parents {0, 0, 0, 2, 2}.
    tips[split] = static_cast<int>(parents.size());
    tips.push_back(tips[split] + 1);
    parents.insert(parents.end(), 2, node);
  }
  std::vector<std::string> sequences(parents.size());
  Evolve(simulation, parents, sequences);
  std::vector<Seq_Record> records;
  for (const int tip : tips) {
    std::string& sequence = sequences[tip];
    for (char& letter : sequence) {
      // Only finished tip sequences lose characters, so no gap is inherited.
      if (Uni() < simulation.gaps) letter = 'X';
    }
    records.push_back({"taxon" + std::to_string(records.size()), sequence, {}});
  }
  return records;
}

std::string SimulatedFile(const Simulation& simulation) {
  std::string text =
      std::to_string(simulation.taxa) + " " + std::to_string(simulation.sites) + "\n";
  for (const Seq_Record& record : Simulate(simulation)) {
    text += record.name + " " + record.state + "\n";
  }
  return text;
}

Analysis MakeAnalysis(const std::vector<Seq_Record>& sequences, Model_Code code, int rateClasses,
                      double pinvar) {
  Analysis analysis{Make_Input(), nullptr};
  analysis.options->quiet = true;
  Subst_Model& model = *analysis.options->model;
  model.model_code = code;
  model.alphabet = AlphabetOf(code);
  model.n_states = model.alphabet == kAminoAcids ? 20 : 4;
  model.n_rate_classes = rateClasses;
  model.n_taxa = static_cast<int>(sequences.size());
  model.pinvar = pinvar;
  model.invar = pinvar > 0.0;
  model.optim.print = false;
  // Only parameters that the chosen model has are left free.
  model.optim.opt_kappa = code == kK80 || code == kHKY85 || code == kF84 || code == kTN93;
  model.optim.opt_lambda = code == kTN93;
  model.optim.opt_rates = code == kGTR || code == kCustom;
  model.optim.opt_alpha = rateClasses > 1;
  // The sizes set above must be final here, and the data must be compressed before Init_Model can
  // read it.
  Make_Model_Complete(model);
  analysis.data = Compact_Seq(sequences, *analysis.options);
  Init_Model(*analysis.data, model);
  return analysis;
}

std::unique_ptr<Phylo_Tree> TreeFor(Analysis& analysis, const std::string& text) {
  return Prepare(analysis, Read_Tree(text));
}

std::unique_ptr<Phylo_Tree> RandomTreeFor(Analysis& analysis) {
  std::unique_ptr<Phylo_Tree> tree = Make_Tree_From_Scratch(analysis.data->n_taxa, *analysis.data);
  for (Phylo_Node& node : tree->nodes) {
    for (double& length : node.nbr_len) length = 0.01 + 0.2 * Uni();
  }
  Random_Tree(*tree);
  return Prepare(analysis, std::move(tree));
}

}  // namespace sorrel
