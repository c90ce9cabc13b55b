/*
 * Converts between state numbers, letters, bit sets and probability vectors, and compares states
 * across taxa. A state's number is its place in the alphabet's letter string, and the same number
 * is its bit in a set.
 */
#include "sorrel/toolbox/alignment/state_conversion.hpp"

#include <algorithm>
#include <bit>
#include <string_view>

#include "sorrel/alignment/character_states.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/base/random.hpp"

namespace sorrel {
namespace {

constexpr std::string_view LettersOf(Alphabet_Code alphabet) {
  return alphabet == kNucleotides ? "ACGT" : "ARNDCQEGHILKMFPSTWYV";
}

}  // namespace

void Copy_One_State(const char* from, char* to, int step) { std::copy_n(from, step, to); }

bool Compare_Two_States(const char* a, const char* b, int step) {
  return std::equal(a, a + step, b);
}

bool Is_Invar(int pattern, Alphabet_Code alphabet, const Compressed_Align& data) {
  for (const Seq_Record& first : data.seqs) {
    for (const Seq_Record& second : data.seqs) {
      // Comparing with the first taxon alone wouldn't do: X fits both A and C, but these don't fit
      // each other.
      if (!Are_Compatible(first.state[pattern], second.state[pattern], alphabet)) return false;
    }
  }
  return true;
}

int Get_State_From_P_Lk(std::span<const double> vector, int offset, const Phylo_Tree& tree) {
  for (int state = 0; state < tree.model->n_states; ++state) {
    if (vector[offset + state] > 0.0) return state;
  }
  return -1;
}

int Pick_State(std::span<const double> probabilities) {
  // A state is drawn evenly and kept with a chance equal to its entry, else both draws are
  // repeated. At least one entry must be positive for the loop to end.
  for (;;) {
    const int state = NextRandom() % static_cast<int>(probabilities.size());
    if (probabilities[state] > Uni()) return state;
  }
}

char Reciproc_Assign_State(int code, Alphabet_Code alphabet) {
  if (code < 0) InternalError();
  const std::string_view letters = LettersOf(alphabet);
  // For nucleotides, 5 gives 5 % 4 = 1, the letter C.
  return letters[code % letters.size()];
}

int Get_State_From_Ui(std::int32_t bits, Alphabet_Code alphabet) {
  const auto set = static_cast<std::uint32_t>(bits);
  // The first test refuses 0 and sets of several states, the second a bit beyond the last state,
  // such as 16 for nucleotides.
  if (!std::has_single_bit(set) || set >> LettersOf(alphabet).size() != 0) {
    Sorrel_Printf("\n. ui=%d", bits);
    InternalError();
  }
  return std::countr_zero(set);
}

}  // namespace sorrel
