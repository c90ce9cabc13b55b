/*
 * Compresses an alignment into patterns: columns whose characters mean the same become one
 * pattern, with the number of its sites as weight. Compact_Seq builds the columns, lets
 * PatternTable find or add their patterns, and then derives the share of invariant sites and the
 * state frequencies from them. The weights, the shared states and the characters of each taxon
 * have to grow together, as one pattern index serves them all. Check_Ambiguities and
 * Order_Tree_CSeq work on the finished data.
 */
#include "sorrel/alignment/site_patterns.hpp"

#include <algorithm>
#include <bit>
#include <numeric>
#include <string_view>
#include <unordered_map>

#include "sorrel/alignment/character_states.hpp"
#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

// The states that all characters of a column can share, one bit each.
std::int32_t SharedStates(std::string_view column, Alphabet_Code alphabet) {
  std::string distinct;
  for (const char character : column) {
    if (distinct.find(character) == std::string::npos) distinct += character;
  }
  std::int32_t states = -1;
  for (const char first : distinct) {
    for (const char second : distinct) {
      if (!Are_Compatible(first, second, alphabet)) return 0;
    }
    // Agreement in pairs isn't enough: R, M and S (A or G, A or C, C or G) overlap two by two but
    // have no state in common, so the bits end at 0. R and M alone leave 0001, which is A.
    states &= StatesOfCode(Assign_State_With_Ambiguity(first, alphabet), alphabet);
  }
  return states;
}

bool HasAmbiguity(std::string_view column, Alphabet_Code alphabet) {
  return std::ranges::any_of(column,
                             [alphabet](char character) { return Is_Ambigu(character, alphabet); });
}

// Collects columns: equal ones become one pattern.
class PatternTable {
 public:
  PatternTable(Compressed_Align& data, Alphabet_Code alphabet) : data_(data), alphabet_(alphabet) {}

  void AddSite(const std::string& column) {
    // The key is made of codes, not characters, so T and U fall into one pattern, which keeps the
    // characters of its first column.
    std::string codes;
    for (const char character : column) {
      codes += static_cast<char>(Assign_State_With_Ambiguity(character, alphabet_));
    }
    // The index is the number of patterns before AddPattern raises it. The columns AC, AC and AG
    // get the patterns 0, 0 and 1, with weights 2 and 1.
    const auto [entry, isNew] = patterns_.try_emplace(std::move(codes), data_.n_patterns);
    if (isNew) AddPattern(column);
    data_.site_to_pattern.push_back(entry->second);
    ++data_.wght[entry->second];
  }

 private:
  void AddPattern(const std::string& column) {
    for (std::size_t taxon = 0; taxon < column.size(); ++taxon) {
      data_.seqs[taxon].state += column[taxon];
    }
    data_.invar.push_back(SharedStates(column, alphabet_));
    data_.wght.push_back(0);
    ++data_.n_patterns;
  }

  Compressed_Align& data_;
  Alphabet_Code alphabet_;
  std::unordered_map<std::string, int> patterns_;
};

// Sites by character, over all taxa.
std::array<double, 256> CountCharacters(const Compressed_Align& data) {
  std::array<double, 256> counts{};
  for (const Seq_Record& sequence : data.seqs) {
    for (int pattern = 0; pattern < data.n_patterns; ++pattern) {
      counts[static_cast<unsigned char>(sequence.state[pattern])] += data.wght[pattern];
    }
  }
  return counts;
}

// Shares ambiguous characters out among their states, in proportion to the frequencies so far.
void EstimateFrequencies(Compressed_Align& data, Alphabet_Code alphabet, std::string_view symbols) {
  constexpr int kRounds = 8;
  const int states = alphabet == kNucleotides ? 4 : 20;
  const std::array<double, 256> counts = CountCharacters(data);
  std::array<double, 20> freqs{};
  std::fill_n(freqs.begin(), states, 1.0 / states);
  for (int round = 0; round < kRounds; ++round) {
    std::array<double, 20> next{};
    for (const char symbol : symbols) {
      const double count = counts[static_cast<unsigned char>(symbol)];
      // A symbol that doesn't occur must be skipped: its states may all have reached 0, and its
      // shares would be 0 divided by 0. One that occurs gives each of its states a part in every
      // round, so its total stays positive.
      if (count == 0.0) continue;
      const std::int32_t set =
          StatesOfCode(Assign_State_With_Ambiguity(symbol, alphabet), alphabet);
      double total = 0.0;
      for (int state = 0; state < states; ++state) {
        if ((set >> state & 1) != 0) total += freqs[state];
      }
      for (int state = 0; state < states; ++state) {
        // With 6 A, 2 C and 4 M (A or C), the first round halves M, which makes 8 to 4, or 0.667
        // for A. The second splits it 2.667 to 1.333, or 0.722 for A, and further rounds approach
        // 0.75, the share without M.
        if ((set >> state & 1) != 0) next[state] += count * freqs[state] / total;
      }
    }
    const double sum = std::accumulate(next.begin(), next.end(), 0.0);
    for (double& frequency : next) frequency /= sum;
    freqs = next;
  }
  data.base_freqs = freqs;
}

void ReportCompression(const Compressed_Align& data, int removed, bool quiet) {
  if (!quiet) {
    Sorrel_Printf("\n. %d patterns found. (out of a total of %d sites) \n", data.n_patterns,
                  data.init_len);
  }
  if (removed > 0) {
    Sorrel_Printf(
        "\n. Removed %d columns of the alignment as the contain ambiguous characters (e.g., gaps) "
        "\n",
        removed);
  }
  // This has to come before Compact_Seq divides by init_len.
  if (data.init_len == 0) Warn_And_Exit("\n. Err: no column of the alignment is left\n");
}

}  // namespace

std::unique_ptr<Compressed_Align> Make_Cseq(int n_patterns, int init_len,
                                            const std::vector<std::string>& names) {
  auto data = std::make_unique<Compressed_Align>();
  data->n_taxa = static_cast<int>(names.size());
  data->n_patterns = n_patterns;
  data->init_len = init_len;
  for (const std::string& name : names) {
    data->seqs.push_back({name, std::string(n_patterns, 'X'), {}});
    data->seqs.back().is_ambigu.resize(n_patterns);
  }
  data->invar.resize(n_patterns);
  data->wght.resize(n_patterns);
  data->ambigu.resize(n_patterns);
  return data;
}

std::unique_ptr<Compressed_Align> Compact_Seq(const std::vector<Seq_Record>& sequences,
                                              const Run_Options& options) {
  const Alphabet_Code alphabet = options.model->alphabet;
  std::vector<std::string> names;
  for (const Seq_Record& sequence : sequences) names.push_back(sequence.name);
  std::unique_ptr<Compressed_Align> data = Make_Cseq(0, 0, names);

  PatternTable patterns(*data, alphabet);
  std::string column(sequences.size(), ' ');
  const std::size_t sites = sequences[0].state.size();
  int removed = 0;
  for (std::size_t site = 0; site < sites; ++site) {
    for (std::size_t taxon = 0; taxon < column.size(); ++taxon) {
      column[taxon] = sequences[taxon].state[site];
    }
    // A removed column gets no entry in site_to_pattern, so the index there counts the columns
    // that are kept.
    if (options.no_gap && HasAmbiguity(column, alphabet)) {
      ++removed;
    } else {
      patterns.AddSite(column);
    }
  }
  data->init_len = static_cast<int>(sites) - removed;
  ReportCompression(*data, removed, options.quiet);

  int invariant = 0;
  for (int pattern = 0; pattern < data->n_patterns; ++pattern) {
    const auto states = static_cast<std::uint32_t>(data->invar[pattern]);
    // Exactly one common state makes a column invariant. A, A and R share just A and count; a
    // column of X shares all states and doesn't.
    if (std::has_single_bit(states)) invariant += data->wght[pattern];
  }
  data->obs_pinvar = static_cast<double>(invariant) / data->init_len;
  if (!options.quiet) {
    Sorrel_Printf("\n. %d sites without polymorphism (%.2f%c).\n", invariant,
                  100.0 * data->obs_pinvar, '%');
  }
  if (alphabet == kNucleotides) {
    Get_Base_Freqs(*data);
  } else {
    Get_AA_Freqs(*data);
  }
  return data;
}

// Compact_Seq leaves these flags empty, so this has to run before they are read by pattern. One
// ambiguous taxon is enough to flag the whole pattern.
void Check_Ambiguities(Compressed_Align& data, Alphabet_Code alphabet) {
  data.ambigu.assign(data.n_patterns, 0);
  for (Seq_Record& sequence : data.seqs) {
    sequence.is_ambigu.assign(data.n_patterns, 0);
    for (int pattern = 0; pattern < data.n_patterns; ++pattern) {
      if (!Is_Ambigu(sequence.state[pattern], alphabet)) continue;
      sequence.is_ambigu[pattern] = data.ambigu[pattern] = 1;
    }
  }
}

void Get_Base_Freqs(Compressed_Align& data) {
  EstimateFrequencies(data, kNucleotides, "ACGTUMRWSYKBDHV-?NOX");
}

// 'B' and 'N' can be in the same pattern, so they have to count alike.
void Get_AA_Freqs(Compressed_Align& data) {
  EstimateFrequencies(data, kAminoAcids, "ARNDCQEGHILKMFPSTWYVBZ-?X");
}

double InvariableShare(const Compressed_Align& data, int pattern, std::span<const double> freqs) {
  double share = 0.0;
  // Each step clears the lowest set bit: 0101 adds freqs[0], then freqs[2]. A pattern without a
  // shared state gives 0.
  for (auto rest = static_cast<std::uint32_t>(data.invar[pattern]); rest != 0; rest &= rest - 1) {
    share += freqs[std::countr_zero(rest)];
  }
  return share;
}

void Order_Tree_CSeq(const std::vector<std::string>& tipNames, Compressed_Align& data) {
  // With equal counts and no sequence used twice, no sequence can be left out. The loop over the
  // places needs this too, as it indexes the sequences up to the number of tips.
  if (static_cast<int>(tipNames.size()) != data.n_taxa) {
    Warn_And_Exit(
        "\n. The number of tips in the tree is not the same as the number of sequences\n");
  }
  std::unordered_map<std::string, std::size_t> places;
  for (std::size_t taxon = 0; taxon < tipNames.size(); ++taxon) {
    places.emplace(data.seqs[taxon].name, taxon);
  }
  std::vector<Seq_Record> ordered;
  for (const std::string& name : tipNames) {
    const auto place = places.find(name);
    if (place == places.end()) {
      Sorrel_Printf("\n. Err: %s is not found in sequence data set\n", name.c_str());
      Warn_And_Exit("");
    }
    ordered.push_back(std::move(data.seqs[place->second]));
    places.erase(place);  // a second tip of this name finds no sequence
  }
  // Patterns, weights and shared states stay as they are, since they don't depend on the order of
  // the taxa.
  data.seqs = std::move(ordered);
}

}  // namespace sorrel
