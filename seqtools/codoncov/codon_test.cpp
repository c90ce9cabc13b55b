/*
 * Checks the potentials of the codons that are not stops against a direct count, made with
 * to_aminoacid over their nine one-letter changes.
 */
#include "seqtools/codoncov/codon.hpp"

#include <string>

#include <gtest/gtest.h>

namespace codoncov {
namespace {

TEST(CodonTest, PotentialsCountTheChangesThatKeepTheAminoAcid) {
  constexpr std::string_view kBases = "TCAG";
  for (const char first : kBases) {
    for (const char second : kBases) {
      for (const char third : kBases) {
        const std::string codon{first, second, third};
        if (to_aminoacid(codon) == 'Z') continue;  // has its own convention
        int kept = 0;
        for (std::size_t site = 0; site < 3; ++site) {
          for (const char base : kBases) {
            std::string changed = codon;
            changed[site] = base;
            // Each site also meets its own base, which is no change and must not count.
            if (changed != codon && to_aminoacid(changed) == to_aminoacid(codon)) ++kept;
          }
        }
        // GGG keeps its amino acid in 3 changes, so 1 site is expected.
        EXPECT_DOUBLE_EQ(to_synPotential(codon), kept / 3.0) << codon;
        EXPECT_DOUBLE_EQ(to_nonsynPotential(codon), 3 - kept / 3.0) << codon;
      }
    }
  }
}

}  // namespace
}  // namespace codoncov
