/*
 * Gives characters that are analysed as one unit, a doublet or a codon, the same number in
 * expandedId. CheckExpandedModels clears the old numbers and sends each nucleotide division with a
 * model other than 4by4 to the numbering of doublets or of codons, with one counter running on
 * through the divisions. Codon divisions first pass a chain of checks, in which later checks rely
 * on what earlier ones established. The first division that fails ends the work with a message.
 */
#include "kestrel/model/expanded_models.hpp"

#include <array>
#include <vector>

#include "kestrel/base/printing.hpp"
#include "kestrel/model/division_models.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

// A division whose characters are read in triplets.
struct CodingDivision {
  int division = 0;
  // Counted from 0, with both ends part of the range; messages add 1.
  int first = 0;  // character
  int last = 0;
};

bool IsIncluded(int character) { return !characters.charInfo[character].isExcluded; }

const char* ModelOf(const CodingDivision& coding) {
  return modelParams[coding.division].nucModel.c_str();
}

// Counts included characters only, so seven sites with one excluded pass as six. Characters of
// other divisions may still lie in the range here, as contiguity is checked later, and are
// skipped.
Status CheckLength(const CodingDivision& coding) {
  int count = 0;
  for (int c = coding.first; c <= coding.last; ++c) {
    if (characters.DivisionOf(c) == coding.division && IsIncluded(c)) ++count;
  }
  if (count % 3 == 0) return NO_ERROR;
  if (characters.numCurrentDivisions == 1) {
    PrintMessage("The number of characters is not divisible by three.\n");
    PrintMessage("You specified a %s model which requires triplets\n", ModelOf(coding));
    return Refuse("However, you only have %d characters.\n", count);
  }
  PrintMessage("The number of characters in partition %d is not\n", coding.division + 1);
  PrintMessage("divisible by three. You specified a %s model\n", ModelOf(coding));
  PrintMessage("which requires triplets. \n");
  PrintMessage("However, you only have %d characters in this  \n", count);
  return Refuse("partition \n");
}

// Once this has passed, all characters from first to last belong to the division, and the checks
// that follow step through triplets without asking again.
Status CheckContiguity(const CodingDivision& coding) {
  for (int c = coding.first; c <= coding.last; ++c) {
    if (characters.DivisionOf(c) == coding.division) continue;
    PrintMessage("Partition %d is not contiguous. You specified that\n", coding.division + 1);
    PrintMessage("a %s model be used for this partition. However, there\n", ModelOf(coding));
    PrintMessage("is another partition that is between some of the characters\n");
    return Refuse("in this partition. \n");
  }
  return NO_ERROR;
}

Status CheckBreaks(const CodingDivision& coding) {
  for (int c = coding.first; c <= coding.last; ++c) {
    // Only the third place of a triplet may have a break after it. In a division that starts at 0,
    // a break after character 2 is fine and one after 4 is refused.
    if ((c - coding.first) % 3 == 2 || !characters.charInfo[c].breakAfter) continue;
    PrintMessage("You specified a databreak inside of a coding triplet.\n");
    PrintMessage("This is a problem, as you imply that part of the codon\n");
    return Refuse("lies in one gene and the remainder in another gene. \n");
  }
  return NO_ERROR;
}

// The three sites of a codon must be all in or all out. One or two characters may follow the last
// full triplet; as the included ones are divisible by three in number, these must be excluded, and
// they need no check here.
Status CheckExclusions(const CodingDivision& coding) {
  for (int c = coding.first; c + 2 <= coding.last; c += 3) {
    if (IsIncluded(c) == IsIncluded(c + 1) && IsIncluded(c) == IsIncluded(c + 2)) continue;
    PrintMessage("In excluding characters, you failed to remove all of the\n");
    PrintMessage("sites of at least one codon. If you exclude sites, make \n");
    return Refuse("certain to exclude all of the sites in the codon(s). \n");
  }
  return NO_ERROR;
}

constexpr int kAnyNuc = 15;  // the code that allows all four nucleotides
// A code is a set of bits, one for each nucleotide. Entries outside 1 to 14, such as 0, allow
// everything, so a gap or missing entry can't by itself make a stop codon.
int NucCode(int entry) { return entry > 0 && entry < kAnyNuc ? entry : kAnyNuc; }
// Four bits for each code, which gives 0 to 4095. TRA has the codes 8, 5 and 1 and so the index
// 2048 + 80 + 1 = 2129.
int TripletIndex(int first, int second, int third) { return 256 * first + 16 * second + third; }

// Whether three codes allow stop codons only, by TripletIndex.
std::vector<bool> FindStopTriplets(const std::array<int, 64>& aminoAcids) {
  // The number that the codon table has for a stop.
  constexpr int kStop = 21;
  // Each triplet counts as a stop until one sense codon is found that it allows. A triplet with a
  // code of 0 allows no codon and would stay marked, but NucCode never returns 0.
  std::vector<bool> isStop(4096, YES);
  for (int triplet = 0; triplet < 4096; ++triplet) {
    for (int codon = 0; codon < 64; ++codon) {
      // Each shift brings the bit of the codon's nucleotide at one place down to bit 0, and the
      // triplet allows the codon when all three are set. Index 2129 has bits 11, 6, 4 and 0, which
      // allow TAA (11, 4, 0) and TGA (11, 6, 0). Both are stops in the universal code, so TRA
      // stays marked; where TGA codes for an amino acid it doesn't.
      const bool isPossible = (triplet >> (8 + codon / 16) & triplet >> (4 + codon / 4 % 4) &
                               triplet >> (codon % 4) & 1) != 0;
      if (isPossible && aminoAcids[codon] != kStop) isStop[triplet] = NO;
    }
  }
  return isStop;
}

Status CheckStopCodons(const CodingDivision& coding) {
  const ModelParams& settings = modelParams[coding.division];
  const std::vector<bool> isStop = FindStopTriplets(settings.codon);
  bool foundAny = NO;
  for (int c = coding.first; c + 2 <= coding.last; c += 3) {
    // The first site speaks for the whole codon, since CheckExclusions has made sure that the
    // three agree.
    if (!IsIncluded(c)) continue;
    for (int taxon = 0; taxon < taxa.numTaxa; ++taxon) {
      if (taxa.taxaInfo[taxon].isDeleted) continue;
      const auto code = [&](int place) { return NucCode(characters.Entry(taxon, c + place)); };
      if (!isStop[TripletIndex(code(0), code(1), code(2))]) continue;
      PrintMessage("Stop codon: taxon %s, sites %d to %d (%c%c%c, %s code)\n",
                   taxa.taxaNames[taxon].c_str(), c + 1, c + 3, WhichNuc(code(0)),
                   WhichNuc(code(1)), WhichNuc(code(2)), settings.geneticCode.c_str());
      // The search goes on, so that the user sees all stop codons of the division before it is
      // refused.
      foundAny = YES;
    }
  }
  if (!foundAny) return NO_ERROR;
  PrintMessage("At least one stop codon was found. Stop codons are not\n");
  return Refuse("allowed under the codon models.  \n");
}

// `numUnits` doublets and codons have got numbers so far.
Status NumberCodons(int division, int& numUnits) {
  CodingDivision coding = {division, -1, -1};
  for (int c = 0; c < characters.numChar; ++c) {
    if (characters.DivisionOf(c) != division) continue;
    if (coding.first < 0) coding.first = c;
    coding.last = c;
  }
  // The order matters: the checks after CheckContiguity take the range to be unbroken, and
  // CheckStopCodons also needs exclusions to go by whole codons.
  for (const auto check :
       {CheckLength, CheckContiguity, CheckBreaks, CheckExclusions, CheckStopCodons}) {
    if (check(coding) != NO_ERROR) return ERROR;
  }
  for (int c = coding.first; c <= coding.last; ++c) {
    // A new number starts at every third character from the division's first. Excluded codons get
    // one too, unlike excluded doublet sites.
    if ((c - coding.first) % 3 == 0) ++numUnits;
    characters.charInfo[c].expandedId = numUnits;
  }
  return NO_ERROR;
}

Status RefuseUnpaired(int division) {
  if (characters.numCurrentDivisions == 1) {
    PrintMessage("Found unpaired nucleotide sites. The doublet model\n");
    return Refuse("requires that all sites are paired. \n");
  }
  PrintMessage("Found unpaired nucleotide sites in partition %d.\n", division + 1);
  return Refuse("The doublet model requires that all sites are paired. \n");
}

// Excluded characters stay without a number, so they need no partner.
Status NumberDoublets(int division, int& numUnits) {
  // Pair numbers start at 1, with 0 for an unpaired site, hence the extra element. They must not
  // exceed the number of characters.
  std::vector<int> partner(characters.numChar + 1, -1);  // [pair] its first character
  int numOpen = 0;
  for (int c = 0; c < characters.numChar; ++c) {
    if (characters.DivisionOf(c) != division || !IsIncluded(c)) continue;
    CharInfo& info = characters.charInfo[c];
    if (info.pairNumber == 0) return RefuseUnpaired(division);
    int& first = partner[info.pairNumber];
    // The first site of a pair opens it with a new number, and its partner, which may be anywhere
    // in the division, takes over that number and closes it.
    if (first < 0) {
      first = c;
      info.expandedId = ++numUnits;
      ++numOpen;
    } else {
      info.expandedId = characters.charInfo[first].expandedId;
      --numOpen;
    }
  }
  // A pair is still open when its other site is excluded or in another division.
  return numOpen == 0 ? NO_ERROR : RefuseUnpaired(division);
}

}  // namespace

Status CheckExpandedModels() {
  // Characters that get no number below, such as those of 4by4 divisions, keep this 0, and numbers
  // from an earlier call don't linger.
  for (CharInfo& info : characters.charInfo) info.expandedId = 0;
  int numUnits = 0;
  for (int division = 0; division < characters.numCurrentDivisions; ++division) {
    const ModelParams& settings = modelParams[division];
    if (!IsNucleotide(settings.dataType) || settings.nucModel == "4by4") continue;
    // Every other nucleotide model here reads triplets, so codon and protein models are numbered
    // alike.
    const auto number = settings.nucModel == "Doublet" ? NumberDoublets : NumberCodons;
    if (number(division, numUnits) != NO_ERROR) return ERROR;
  }
  return NO_ERROR;
}

}  // namespace kestrel
