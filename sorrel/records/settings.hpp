#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "sorrel/base/files.hpp"

namespace sorrel {

enum Alphabet_Code { kNucleotides = 0, kAminoAcids = 1 };

enum Model_Code {
  kJC69 = 1,
  kK80 = 2,
  kF81 = 3,
  kHKY85 = 4,
  kF84 = 5,
  kTN93 = 6,
  kGTR = 7,
  kCustom = 8,
  kLastNucleotideModel = 10,
  kWAG = 11,
  kDayhoff = 12,
  kJTT = 13,
  kBlosum62 = 14,
  kMtREV = 15,
  kRtREV = 16,
  kCpREV = 17,
  kDCMut = 18,
  kVT = 19,
  kMtMam = 20,
  kMtArt = 21,
  kHIVw = 22,
  kHIVb = 23,
  kRateFile = 24,  // a protein rate matrix that the user's file holds
  kLG = 25,
};

constexpr Alphabet_Code AlphabetOf(Model_Code code) {
  return code > kLastNucleotideModel ? kAminoAcids : kNucleotides;
}

enum Start_Tree_Kind { kStartBioNJ = 0, kStartParsimony = 1, kStartUserTree = 2 };
enum Search_Kind { kSearchNNI = 0, kSearchSPR = 1, kSearchBest = 2 };
// Each has a row in `kSupportTests`.
enum Support_Test_Kind {
  kNoSupport = 0,
  kAlrtStatistic = 1,
  kChi2Support = 2,
  kMinSupport = 3,
  kSHSupport = 4,
  kSupportTestCount
};

inline constexpr double kMinLength = 1e-10;  // of a branch or a distance
inline constexpr double kMaxLength = 100.0;
inline constexpr double kUnsetLnL = -1e10;
inline constexpr double kSmallestPositive = 2.225074e-308;

// What is optimised, and how the search for a tree behaves.
struct Optim_Settings {
  bool print = true;  // the searches print their progress

  bool opt_alpha = true;
  bool opt_kappa = true;
  bool opt_lambda = false;
  bool opt_pinvar = false;
  // Nucleotides: maximum likelihood instead of counted frequencies. Amino acids: counted ones
  // instead of the model's.
  bool opt_freqs = false;
  bool opt_rates = false;
  bool opt_free_param = false;  // some substitution parameter is optimised
  bool opt_bl = true;
  bool opt_topo = true;

  Search_Kind topo_search = kSearchNNI;
  bool rand_start = false;
  int n_rand_starts = 5;
  int brent_it_max = 500;
  bool user_freqs_given = false;
  bool five_branch = true;
  int pars_thresh = 5;  // steps above the current parsimony at which an SPR move is still tried

  double min_diff_lk_local = 1e-4;
  double min_diff_lk_global = 1e-3;
  double min_diff_lk_move = 0.01;  // what a rearrangement must gain
  bool fast_nni = false;
  bool g_pars = false;           // step-matrix instead of bit-set parsimony
  double spr_lnL_window = 50.0;  // how far below the best move another one is still refined

  // Read, but used by the toolbox alone: its exhaustive SPR search.
  int n_rgrft = -1;
  int n_globl = -1;
  int max_dist = -1;
  int n_optim = -1;
  int n_best = -1;
  bool inside_opt = false;

  // Read, but used by nothing.
  bool hybrid = false;
  double p_moves = 0.15;
  bool spr_int_tips = true;
  bool tips_as_doubles = false;
};

// The rate matrix Q of a model as Q = U diag(lambda) U^-1, row by row.
struct Eigen_Work {
  int dim = 0;
  std::vector<double> eigenvalues;  // lambda, the largest (0) first
  std::vector<double> eigval_re;    // exp(lambda); no run reads it
  std::vector<double> rvec_re;      // U
  std::vector<double> lvec;         // U^-1
};

// Hidden rate classes that a lineage can switch between.
struct Covarion_Ext {
  int n_hidden_classes = 0;
  int n_obs_states = 0;
  std::vector<double> multipl;  // rate of each hidden class
  double delta = 0.0;           // switching rate
  double alpha = 0.0;
  std::vector<double> obs_state_freqs;
  std::vector<double> hidden_class_freqs;
};

// The substitution model. Exchangeabilities are in the order AC AG AT CG CT GT, states in the order
// A C G T or A R N D C Q E G H I L K M F P S T W Y V.
struct Subst_Model {
  Optim_Settings optim;
  Eigen_Work eigen;
  std::optional<Covarion_Ext> m4mod;

  std::string model_name = "HKY85";
  std::string custom_string = "000000";  // equal characters share a rate
  std::array<int, 6> rate_map{};         // the rate parameter of each exchangeability
  std::array<int, 6> rate_map_count{};
  int n_diff_rates = 0;

  Model_Code model_code = kHKY85;
  Alphabet_Code alphabet = kNucleotides;
  int n_rate_classes = 4;
  bool invar = false;  // there is a class of invariable sites
  int n_states = 4;
  int step = 1;  // characters per state
  int n_taxa = 0;
  int n_boot = 0;
  bool covarion_on = false;
  bool use_median = false;  // a rate class has the median instead of the mean of its part

  std::vector<double> freqs;
  std::vector<double> freqs_unscaled;
  std::vector<double> gamma_probs;
  std::vector<double> gamma_rates;
  double kappa = 4.0;
  // A fixed ratio that F84 has raised, since it can't be with the frequencies of these data.
  std::optional<double> impossible_kappa;
  double lambda = 1.0;  // purine to pyrimidine transitions
  double alpha = 1.0;
  double pinvar = 0.0;
  std::array<double, 6> gtr_rates{};                           // relative to GT
  std::array<double, 6> gtr_rates_unscaled{1, 1, 1, 1, 1, 1};  // by rate parameter
  std::vector<double> pair_pmat;
  std::array<double, 4> user_freqs{-1.0, -1.0, -1.0, -1.0};
  std::vector<double> qmat;
  std::vector<double> rateFile;  // exchangeabilities and frequencies that the user gave

  // Part of the record, but no run reads them.
  int n_sites = 0;
  double mean_rate = 0.0;  // of `qmat` before it was scaled
  double saved_alpha = 0.0;
  double saved_kappa = 0.0;
  double saved_lambda = 0.0;
  double saved_pinvar = 0.0;

  // Rates of single edges, used by the toolbox alone.
  int n_br_rate_classes = 0;
  double br_rate_shape = 0.1;
  std::vector<double> br_rate_values;
  std::vector<double> br_rate_probs;

  // Changes whenever transition probabilities do, and never takes an old value again.
  std::uint64_t revision = 0;
  std::vector<double> decomposed;  // the parameters that `eigen` was made from
  std::vector<double> classified;  // the same for the rate classes
};

struct Run_Options {
  std::unique_ptr<Subst_Model> model;
  bool interleaved = true;
  Start_Tree_Kind start_tree = kStartBioNJ;

  std::string seq_file_name;
  std::string user_tree_file_name;
  std::string tree_file_name;
  std::string trees_file_name;  // one tree a start
  std::string boot_trees_file_name;
  std::string boot_stats_file_name;
  std::string stats_file_name;
  std::string trace_file_name;
  std::string lk_file_name;  // site likelihoods
  FileStream fp_seq;
  FileStream fp_user_tree;
  OutputFile fp_tree;
  OutputFile fp_trees;
  OutputFile fp_boot_trees;
  OutputFile fp_boot_stats;
  OutputFile fp_stats;
  OutputFile fp_trace;
  OutputFile fp_lk;
  bool print_boot_trees = true;
  Open_Mode stats_open_mode = kOpenToWrite;
  Open_Mode tree_open_mode = kOpenToWrite;

  int n_data_sets = 1;
  int n_trees = 1;
  int curr_data_set = 0;
  Support_Test_Kind alrt_kind = kSHSupport;
  bool ready_to_go = false;
  int curr_interface = 0;      // the page of the menu
  int r_seed = -1;             // negative: the clock's seconds
  bool collapse_boot = false;  // read, but used by nothing
  bool random_boot = true;     // replicates shuffle the order of the sequences
  bool print_trace = false;
  bool print_site_lnl = false;
  bool no_gap = false;  // columns with gaps or ambiguous characters are left out
  bool run_id = false;
  std::string run_id_string;
  bool quiet = false;
};

// Settings with their defaults, and the model that they own.
std::unique_ptr<Run_Options> Make_Input();

// Sizes the arrays that depend on the numbers of states and rate classes.
void Make_Model_Complete(Subst_Model& model);

std::unique_ptr<Subst_Model> Copy_Model(const Subst_Model& model);

// Gives `to` the state of `from`; what is optimised, and the names, stay.
void Record_Model(const Subst_Model& from, Subst_Model& to);

}  // namespace sorrel
