/*
 * Prints the matrix, the status of the characters and the status of the taxa from the global
 * records, which it reads without changing them. Each of the three commands first refuses to run
 * without a matrix and then prints its display from top to bottom through the helpers. Columns
 * line up because headers, rules and rows use matching fixed widths, and because the length of the
 * longest taxon name is measured once per display and passed along.
 */
#include "kestrel/data/data_displays.hpp"

#include <algorithm>
#include <array>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "common/format.hpp"
#include "kestrel/base/bit_sets.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

using common::Format;

Status CheckMatrix() {
  return characters.defMatrix ? NO_ERROR : Refuse("A character matrix must be defined first\n");
}

// The result is an int because the * widths of the format strings take one. Without taxa it is 0.
int LongestTaxonName() {
  std::size_t longest = 0;
  for (const std::string& name : taxa.taxaNames) longest = std::max(longest, name.size());
  return static_cast<int>(longest);
}

void AppendEntry(std::string& line, int code, int type) {
  switch (type) {
    case DNA:
    case RNA:
      line += WhichNuc(code);
      break;
    case PROTEIN:
      line += WhichAA(code);
      break;
    case RESTRICTION:
      line += WhichRes(code);
      break;
    case STANDARD:
      line += WhichStand(code);
      break;
    default:
      // A negative value gets one blank less, since its minus sign takes that place: 1.5 gives "
      // 1.50" and -2.25 gives " -2.25", both six wide. The sign is read from the stored code,
      // before WhichCont turns it into the value. Longer numbers such as 10.00 widen the column.
      line += Format(code < 0 ? " %2.2f" : "  %2.2f", WhichCont(code));
  }
}

// Indexed by charType, so the order must follow the type codes; the empty texts fill codes that
// have no label. Labels are six wide to keep the columns straight.
constexpr auto kTypes = std::to_array<const char*>(
    {"", "   DNA", "   RNA", "  Prot", "  Rest", " Stand", "", "  Cont"});
// Indexed by the ordering of a character, so the entries must keep the order of those values.
constexpr auto kOrderings = std::to_array<const char*>({" Unord", "   Ord", " Dollo", " Irrev"});

// Only standard characters carry their own count; for the other types it follows from the type.
// Each text is four wide, as long as a standard count has at most two digits.
std::string NumberOfStates(const CharInfo& info) {
  if (info.charType == CONTINUOUS) return " Inf";
  if (info.charType == STANDARD) return Format("  %2d", info.numStates);
  if (info.charType == PROTEIN) return "  20";
  return info.charType == RESTRICTION ? "   2" : "   4";
}

void ListPartitions() {
  const int count = characters.numDefinedPartitions();
  if (count == 1) {
    PrintMessage("1 character partition defined:\n");
  } else {
    PrintMessage("%d character partitions defined:\n", count);
  }
  for (int p = 0; p < count; ++p) {
    std::unordered_set<int> divisions;
    // partitionId has one row per character and one column per partition. Collecting column p in a
    // set leaves its distinct division numbers, so the size is the number of parts.
    for (const std::vector<int>& division : characters.partitionId) divisions.insert(division[p]);
    const char* const name = characters.partitionNames[p].c_str();
    if (divisions.size() == 1) {
      PrintMessage("   Partition %d (\"%s\") does not divide the characters\n", p + 1, name);
    } else {
      PrintMessage("   Partition %d (\"%s\") divides the characters into %zu parts\n", p + 1, name,
                   divisions.size());
    }
  }
  PrintMessage("   Current partition is \"%s\"\n\n",
               characters.partitionNames[characters.partitionNum].c_str());
}

void PrintCharacterHeader() {
  std::string numbers;
  std::string rule;
  // Each partition adds three places to both texts, matching the " %2d" that PrintCharacter writes
  // per division.
  for (int p = 1; p <= characters.numDefinedPartitions(); ++p) {
    numbers += Format(" %2d", p);
    rule += "---";
  }
  PrintMessage("Showing character status:\n\n");
  PrintMessage("                                                 Partition(s)\n");
  PrintMessage("   #      Type      In/Out    Ambiguity Order  %s\n", numbers.c_str());
  PrintMessage("-----------------------------------------------%s\n", rule.c_str());
}

// The other character of each character's pair, -1 without one.
std::vector<int> FindPartners() {
  std::vector<int> partners(characters.numChar, -1);
  std::unordered_map<int, int> firstOfPair;
  for (int c = 0; c < characters.numChar; ++c) {
    const int pair = characters.charInfo[c].pairNumber;
    if (pair == 0) continue;
    // try_emplace stores c for a new pair number and otherwise returns the character already
    // stored there, so the second of a pair can link both ways. If the characters at indexes 1 and
    // 2 share number 1, partners[2] becomes 1 and partners[1] becomes 2. Pair number 0 means no
    // pair.
    const auto [first, isFirst] = firstOfPair.try_emplace(pair, c);
    if (isFirst) continue;
    partners[c] = first->second;
    partners[first->second] = c;
  }
  return partners;
}

void PrintCharacter(int c, int partner) {
  const CharInfo& info = characters.charInfo[c];
  std::string line =
      Format("%4d -- %s%s%s%s%s  ", c + 1, kTypes[info.charType], NumberOfStates(info).c_str(),
             info.isExcluded ? "  Excluded" : "  Included",
             info.isMissAmbig ? "  MissAmbig" : "       None", kOrderings[info.ordering]);
  for (const int division : characters.partitionId[c]) line += Format(" %2d", division);
  if (partner >= 0) line += Format(" (coupled with %d)", partner + 1);
  PrintMessage("%s\n", line.c_str());
  if (info.breakAfter) PrintMessage("     - - - - - - - - - - - - - - - - - - - -  \n");
}

void PrintConstraintHeader(int width) {
  // Indexed by the constraint type, so the order must match the values of the partial, negative
  // and hard constants.
  constexpr auto kKinds = std::to_array<const char*>({"partial", "negative", "hard"});
  const int count = constraints.numDefinedConstraints();
  for (int i = 0; i < count; ++i) {
    PrintMessage("  %2d -- Trees with '%s' constraint \"%s\" are infinitely\n", i + 1,
                 kKinds[constraints.definedConstraintsType[i]],
                 constraints.constraintNames[i].c_str());
    PrintMessage("        more probable than those without \n");
  }
  if (count > 0) KestrelPrint("\n%*s                             Constraints\n", width, "");
}

void PrintTaxaHeader(int width) {
  const int count = constraints.numDefinedConstraints();
  std::string numbers;
  for (int i = 1; i <= count; ++i) numbers += Format(" %2d", i);
  PrintMessage("  Taxon  %*s   Inclusion   %s\n", width, "", numbers.c_str());
  // The rule grows by three dashes per constraint, as the columns do. With width 6 and 3
  // constraints it has 7 + 6 + 14 + 13 = 40 dashes.
  const int columns = count == 0 ? 0 : 4 + 3 * count;
  PrintMessage("%s\n", std::string(7 + width + 14 + columns, '-').c_str());
}

// The first set is tested before the second, so '+' wins over '-'. The second set is read for
// partial constraints alone, because the other kinds may hold an empty one.
char Membership(int taxon, int constraint) {
  const bool isIn = IsBitSet(taxon, constraints.definedConstraint[constraint]);
  switch (constraints.definedConstraintsType[constraint]) {
    case HARD_CONSTRAINT:
      return isIn ? '*' : '.';
    case NEGATIVE_CONSTRAINT:
      return isIn ? '#' : '.';
    default:
      if (isIn) return '+';
      return IsBitSet(taxon, constraints.definedConstraintTwo[constraint]) ? '-' : '.';
  }
}

void PrintTaxon(int taxon, int width) {
  const std::string& name = taxa.taxaNames[taxon];
  // The padding after the name needs a width no smaller than the name's length, which
  // LongestTaxonName ensures. A negative width would be read as left alignment and still print
  // blanks. "Deleted " has a trailing blank to be as long as "Included".
  std::string line = Format("%s%4d (%s) %*s -- %s    ", taxon == taxa.outGroupNum ? " ->" : "   ",
                            taxon + 1, name.c_str(), width - static_cast<int>(name.size()), "",
                            taxa.taxaInfo[taxon].isDeleted ? "Deleted " : "Included");
  for (int i = 0; i < constraints.numDefinedConstraints(); ++i) {
    line += Format("  %c", Membership(taxon, i));
  }
  KestrelPrint("%s%s\n", settings.spacer, line.c_str());
}

void PrintTaxaLegend() {
  KestrelPrint("\n");
  PrintMessage("'.' indicate that the taxon is not present in the constraint. \n");
  PrintMessage("'*' indicate that the taxon is present in the 'hard' constraint. \n");
  PrintMessage(
      "'+' indicate that the taxon is present in the first groupe of 'partial' constraint. \n");
  PrintMessage(
      "'-' indicate that the taxon is present in the second groupe of 'partial' constraint. \n");
  PrintMessage("'#' indicate that the taxon is present in the 'negative' constraint. \n");
  PrintMessage("Arrow indicates current outgroup. \n");
}

}  // namespace

Status DoShowMatrix() {
  if (CheckMatrix() != NO_ERROR) return ERROR;
  constexpr int kBlockSize = 50;
  const int width = LongestTaxonName();
  for (int start = 0; start < characters.numChar; start += kBlockSize) {
    // The last block may be shorter: 120 characters give blocks of 50, 50 and 20, headed 1, 51 and
    // 101. The heading pads to the same width as the names, so its number stands above the first
    // column.
    const int end = std::min(start + kBlockSize, characters.numChar);
    std::string block = Format("%s   %*s  %d\n", settings.spacer, width, "", start + 1);
    for (int i = 0; i < taxa.numTaxa; ++i) {
      block += Format("%s   %-*s  ", settings.spacer, width, taxa.taxaNames[i].c_str());
      for (int c = start; c < end; ++c) {
        AppendEntry(block, characters.Entry(i, c), characters.charInfo[c].charType);
      }
      block += '\n';
    }
    KestrelPrint("%s\n", block.c_str());
  }
  return NO_ERROR;
}

Status DoCharStat() {
  if (CheckMatrix() != NO_ERROR) return ERROR;
  ListPartitions();
  PrintCharacterHeader();
  const std::vector<int> partners = FindPartners();
  for (int c = 0; c < characters.numChar; ++c) {
    PrintCharacter(c, partners[c]);
    // Pauses after characters 100, 200 and so on, unless autoClose is set. A count that is a
    // multiple of 100 also pauses after its last character.
    if ((c + 1) % 100 == 0 && !settings.autoClose) WaitForReturn();
  }
  return NO_ERROR;
}

Status DoTaxaStat() {
  if (CheckMatrix() != NO_ERROR) return ERROR;
  const int width = LongestTaxonName();
  // Counts the taxa whose isDeleted equals NO. The result has the wider type of a range
  // difference, hence the cast where it is printed with %d.
  const auto included = std::ranges::count(taxa.taxaInfo, NO, &TaxaInfo::isDeleted);
  PrintMessage("Showing taxon status:\n\n");
  if (included == taxa.numTaxa) {
    PrintMessage("  Number of taxa        = %d (all of which are included)\n", taxa.numTaxa);
  } else {
    PrintMessage("  Number of taxa        = %d (of which %d are included)\n", taxa.numTaxa,
                 static_cast<int>(included));
  }
  PrintMessage("  Number of constraints = %d\n\n", constraints.numDefinedConstraints());
  PrintConstraintHeader(width);
  PrintTaxaHeader(width);
  for (int i = 0; i < taxa.numTaxa; ++i) PrintTaxon(i, width);
  PrintTaxaLegend();
  return NO_ERROR;
}

}  // namespace kestrel
