#pragma once

#include <memory>
#include <string>
#include <vector>

#include "sorrel/records/tree_records.hpp"

namespace sorrel {

struct Simulation {
  int taxa = 10;
  int sites = 200;
  Alphabet_Code alphabet = kNucleotides;
  double length = 0.1;  // mean length of an edge
  double gaps = 0.0;    // share of characters that are lost
  int seed = 1;
};

// Sequences that have evolved along a random tree, with equal exchangeabilities and three rates.
std::vector<Seq_Record> Simulate(const Simulation& simulation);

// The same as the text of an interleaved file.
std::string SimulatedFile(const Simulation& simulation);

// Quiet settings and an alignment, with the model made for it.
struct Analysis {
  std::unique_ptr<Run_Options> options;
  std::unique_ptr<Compressed_Align> data;
};
Analysis MakeAnalysis(const std::vector<Seq_Record>& sequences, Model_Code code = kHKY85,
                      int rateClasses = 4, double pinvar = 0.0);

// A tree for the analysis, from text or at random, with its likelihood and parsimony arrays.
std::unique_ptr<Phylo_Tree> TreeFor(Analysis& analysis, const std::string& text);
std::unique_ptr<Phylo_Tree> RandomTreeFor(Analysis& analysis);

}  // namespace sorrel
