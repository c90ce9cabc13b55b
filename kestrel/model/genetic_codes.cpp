/*
 * Fills a division's codon tables from the name of its genetic code. SetCode writes the universal
 * code, applies the changes listed for the name, and then collects the codons that aren't stops in
 * the order of their index. A name without changes, such as Universal, ends up with the universal
 * code.
 */
#include "kestrel/model/genetic_codes.hpp"

#include <array>
#include <string_view>

#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

constexpr std::string_view kNucleotides = "ACGT";
constexpr std::string_view kAminoAcids = "ARNDCQEGHILKMFPSTWYV*";  // numbered from 1; * is a stop

// The amino acids of AAA, AAC, AAG, AAT, ACA ... TTT.
constexpr std::string_view kUniversal =
    "KNKNTTTTRSRSIIMIQHQHPPPPRRRRLLLLEDEDAAAAGGGGVVVV*Y*YSSSS*CWCLFLF";

// One codon in which a code differs from the universal one.
struct CodeChange {
  std::string_view code, codon;
  char aminoAcid;
};
constexpr auto kChanges = std::to_array<CodeChange>({
    {"Vertmt", "AGA", '*'},
    {"Vertmt", "AGG", '*'},
    {"Vertmt", "ATA", 'M'},
    {"Vertmt", "TGA", 'W'},
    {"Mycoplasma", "TGA", 'W'},
    {"Yeast", "ATA", 'M'},
    {"Yeast", "CTA", 'T'},
    {"Yeast", "CTC", 'T'},
    {"Yeast", "CTG", 'T'},
    {"Yeast", "CTT", 'T'},
    {"Yeast", "TGA", 'W'},
    {"Ciliates", "TAA", 'Q'},
    {"Ciliates", "TAG", 'Q'},
    {"Metmt", "AGA", 'S'},
    {"Metmt", "AGG", 'S'},
    {"Metmt", "ATA", 'M'},
    {"Metmt", "TGA", 'W'},
});

// Gives 1 for A, 20 for V and 21 for the stop.
int AminoAcidNumber(char letter) { return static_cast<int>(kAminoAcids.find(letter)) + 1; }

// Reads the codon as a number in base 4 with A, C, G, T as 0 to 3: ATG is 0 * 16 + 3 * 4 + 2 = 14.
int CodonIndex(std::string_view codon) {
  int index = 0;
  for (const char nucleotide : codon) {
    index = 4 * index + static_cast<int>(kNucleotides.find(nucleotide));
  }
  return index;
}

}  // namespace

void SetCode(int division) {
  ModelParams& params = modelParams[division];
  // Rewrites the whole table, so no change from an earlier code remains.
  for (int i = 0; i < 64; ++i) params.codon[i] = AminoAcidNumber(kUniversal[i]);
  for (const CodeChange& change : kChanges) {
    if (change.code != params.geneticCode) continue;
    params.codon[CodonIndex(change.codon)] = AminoAcidNumber(change.aminoAcid);
  }
  // Counts the sense codons, which are numbered without gaps. Entries behind the last one aren't
  // cleared: the universal code fills 61, Vertmt only 60.
  int sense = 0;
  for (int i = 0; i < 64; ++i) {
    if (params.codon[i] == AminoAcidNumber('*')) continue;
    params.codonNucs[sense] = {i / 16, i / 4 % 4, i % 4};
    params.codonAAs[sense] = params.codon[i];
    ++sense;
  }
}

}  // namespace kestrel
