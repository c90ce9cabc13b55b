/*
 * Reads one alignment after another from the open sequence file and ends the run with a message
 * when one is malformed. Get_Seq takes the two numbers of the header, reads the rows in
 * interleaved or sequential form, checks the taxa and then rewrites characters that mean the same.
 * Both readers hand over rows of exactly the announced length, on which the later steps rely. The
 * position in the file is what links the calls, so a reader has to leave the next header unread.
 */
#include "sorrel/alignment/phylip_reader.hpp"

#include <algorithm>
#include <cstdio>
#include <string>
#include <string_view>
#include <unordered_set>

#include "common/format.hpp"
#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

bool IsLineEnd(int character) { return character == '\n' || character == '\r'; }
bool IsBlank(int character) { return character == ' ' || character == '\t'; }

[[noreturn]] void RefuseFormat() { Warn_And_Exit("\n. Problem with sequence format\n"); }

[[noreturn]] void RefuseSequence(const std::string& name, const char* hint = "") {
  Sorrel_Printf("\n. Err: Problem with species %s's sequence%s\n", name.c_str(), hint);
  Warn_And_Exit("");
}

// The next word, after any blanks and line ends. The character behind it is consumed.
std::string ReadWord(std::FILE* file) {
  int character = std::fgetc(file);
  while (IsBlank(character) || IsLineEnd(character)) character = std::fgetc(file);
  std::string word;
  for (; character != EOF && !IsBlank(character) && !IsLineEnd(character);
       character = std::fgetc(file)) {
    word += static_cast<char>(character);
  }
  // Sequence characters may begin right after a name, so its line end must not get lost.
  if (IsLineEnd(character)) std::ungetc(character, file);
  return word;
}

// The number that a word begins with; 0 when there is none.
int LeadingNumber(const std::string& word) {
  int number = 0;
  for (const char character : word) {
    if (character < '0' || character > '9') break;
    // The bound is 214748363 and is checked before the multiplication: times 10 plus 9 it still
    // fits into an int. 99999999999 is refused at its tenth digit.
    if (number > (2147483647 - 9) / 10) RefuseFormat();
    number = number * 10 + (character - '0');
  }
  return number;
}

// Adds one character in upper case. A '.' stands for the character of the first taxon at the same
// site, so that row has to reach this far already. In the first row itself a '.' passes the first
// check, to get a message of its own. J is not among the symbols.
void Append(int character, std::vector<Seq_Record>& records, Seq_Record& record) {
  constexpr std::string_view kSymbols = "ABCDEFGHIKLMNOPQRSTUVWXYZ?-.";
  char symbol = static_cast<char>(character);
  if (symbol >= 'a' && symbol <= 'z') symbol = static_cast<char>(symbol - 'a' + 'A');
  const std::size_t position = record.state.size();
  if (kSymbols.find(symbol) == std::string_view::npos ||
      (symbol == '.' && &record != &records[0] && position >= records[0].state.size())) {
    Sorrel_Printf("\n. Err: bad symbol: \"%c\" at position %d of species %s\n", symbol,
                  static_cast<int>(position), record.name.c_str());
    Warn_And_Exit("");
  }
  if (symbol == '.') {
    if (&record == &records[0]) {
      Warn_And_Exit("\n. Err: Symbol \".\" should not appear in the first sequence\n");
    }
    symbol = records[0].state[position];
  }
  record.state += symbol;
}

// Appends one line of characters to a taxon's sequence; false when the file ended first.
bool Read_One_Line_Seq(std::vector<Seq_Record>& records, std::size_t taxon, std::FILE* file) {
  bool empty = true;
  for (int character = std::fgetc(file); character != EOF; character = std::fgetc(file)) {
    if (IsLineEnd(character)) {
      // A line end before any character is passed over, which covers empty lines and the '\n' left
      // over from a "\r\n".
      if (!empty) return true;
    } else if (!IsBlank(character)) {
      Append(character, records, records[taxon]);
      empty = false;
    }
  }
  // Characters may still have been added, when the last line has no line end, so the callers go on
  // to check the lengths.
  return false;
}

struct Header {
  int taxa;
  std::size_t sites;
};

std::optional<Header> ReadHeader(std::FILE* file) {
  const std::string taxa = ReadWord(file);
  // No word means that just blanks and line ends were left: the regular end of the file, not an
  // error.
  if (taxa.empty()) return std::nullopt;
  const Header header{LeadingNumber(taxa), static_cast<std::size_t>(LeadingNumber(ReadWord(file)))};
  if (header.taxa <= 0 || header.sites == 0) RefuseFormat();
  return header;
}

void ReadName(std::vector<Seq_Record>& records, std::FILE* file) {
  records.emplace_back().name = ReadWord(file);
  if (records.back().name.empty()) RefuseFormat();
}

// Reads the line between two blocks; false at the end of the file.
bool SkipSeparator(int block, std::FILE* file) {
  // In a file with "\r\n" this is the '\n' that the last row left behind; Read_One_Line_Seq then
  // passes over the empty line itself.
  int character = std::fgetc(file);
  if (character == EOF) return false;
  if (!IsLineEnd(character)) {
    Sorrel_Printf("\n. One or more missing sequences in block %d\n", block);
    Warn_And_Exit("");
  }
  while (character != '\n' && character != EOF) character = std::fgetc(file);
  return true;
}

// Reads a further block; false when the file ended with it.
bool ReadBlock(std::vector<Seq_Record>& records, std::size_t sites, std::FILE* file) {
  for (std::size_t taxon = 0; taxon < records.size(); ++taxon) {
    const Seq_Record& record = records[taxon];
    // Rows aren't measured while they grow, so one that got too long is found at the next block,
    // or by the check behind the loop in Read_Seq_Interleaved.
    if (record.state.size() > sites) {
      Sorrel_Printf("\n. Observed length=%d expected length=%d\n",
                    static_cast<int>(record.state.size()), static_cast<int>(sites));
      RefuseSequence(record.name);
    }
    if (!Read_One_Line_Seq(records, taxon, file)) {
      if (taxon + 1 < records.size()) RefuseSequence(record.name);
      return false;
    }
  }
  return true;
}

std::vector<Seq_Record> Read_Seq_Interleaved(const Header& header, std::FILE* file) {
  std::vector<Seq_Record> records;
  bool more = true;
  for (int taxon = 0; taxon < header.taxa; ++taxon) {
    ReadName(records, file);
    more = Read_One_Line_Seq(records, taxon, file);
    // The file may end with the last row only, since the taxa after any other row would have no
    // names.
    if (!more && taxon + 1 < header.taxa) RefuseSequence(records.back().name);
  }

  const auto isComplete = [&header](const Seq_Record& record) {
    return record.state.size() == header.sites;
  };
  // When the first row is complete there is no further block, and what follows belongs to the next
  // alignment. A row that is shorter than the first is caught below.
  more = more && !isComplete(records[0]);
  for (int block = 1; more; ++block) {
    // The order matters: the separator is consumed first, then complete rows stop the loop before
    // ReadBlock could take the next header for a row.
    more = SkipSeparator(block, file) && !std::ranges::all_of(records, isComplete) &&
           ReadBlock(records, header.sites, file);
  }
  const auto bad = std::ranges::find_if_not(records, isComplete);
  if (bad != records.end()) {
    Sorrel_Printf("\n. Check sequence '%s' length...\n", bad->name.c_str());
    Warn_And_Exit("");
  }
  return records;
}

std::vector<Seq_Record> Read_Seq_Sequential(const Header& header, std::FILE* file) {
  std::vector<Seq_Record> records;
  for (int taxon = 0; taxon < header.taxa; ++taxon) {
    ReadName(records, file);
    bool more = true;
    // Whole lines are read, so a row can overshoot: with 2 sites, the line ACG gives 3 characters,
    // which the comparison below refuses.
    while (more && records.back().state.size() < header.sites) {
      more = Read_One_Line_Seq(records, taxon, file);
    }
    if (records.back().state.size() != header.sites) {
      RefuseSequence(records.back().name, " (check the format)");
    }
  }
  return records;
}

// Gives characters that mean the same the same letter.
void NormaliseCharacters(std::vector<Seq_Record>& records, Alphabet_Code alphabet) {
  for (Seq_Record& record : records) {
    for (char& character : record.state) {
      // X becomes the one mark for an unknown character, and the two reports below look for X
      // alone, so this has to run before them. N stays in proteins, where it is an amino acid.
      if (character == '?' || character == '-' || (character == 'N' && alphabet == kNucleotides)) {
        character = 'X';
      } else if (character == 'U') {
        character = 'T';
      }
    }
  }
}

void ReportUndeterminedSites(const std::vector<Seq_Record>& records, Alphabet_Code alphabet) {
  int undetermined = 0;
  for (std::size_t site = 0; site < records[0].state.size(); ++site) {
    undetermined += std::ranges::all_of(
        records, [site](const Seq_Record& record) { return record.state[site] == 'X'; });
  }
  if (undetermined == 0) return;
  Sorrel_Printf("\n. %d sites are made from completely undetermined states ('X', '-', '?'%s)...\n",
                undetermined, alphabet == kNucleotides ? " or 'N'" : "");
}

void WarnOfEmptySequences(const std::vector<Seq_Record>& records) {
  for (const Seq_Record& record : records) {
    if (record.state.find_first_not_of('X') != std::string::npos) continue;
    Sorrel_Printf(
        "\n. WARNING: the sequence of %s is undetermined: its place in the tree means nothing, "
        "and it can hinder the search\n",
        record.name.c_str());
  }
}

// The trees of the run are written and read as text, where these characters end a name.
void CheckName(const std::string& name) {
  // The length is given because the zero byte belongs to the set; without it the view would end
  // before that byte.
  constexpr std::string_view kNotInTrees("#:(),;\0", 7);
  const std::size_t position = name.find_first_of(kNotInTrees);
  if (position == std::string::npos) return;
  // A zero byte also ends the text for %c and %s, so the message has to put it in words.
  const std::string character =
      name[position] == '\0' ? "a zero byte" : common::Format("'%c'", name[position]);
  Warn_And_Exit(common::Format("\n. Err: the name '%s' can't stand in a tree, since it has %s\n",
                               name.c_str(), character.c_str()));
}

// Taxa are told apart by name, and an unrooted tree needs three of them.
void CheckTaxa(const std::vector<Seq_Record>& records) {
  if (records.size() < 3) {
    Warn_And_Exit(common::Format("\n. Err: the alignment has %d taxa, a tree needs at least 3\n",
                                 static_cast<int>(records.size())));
  }
  // The views point into the names of the records, which stay unchanged while the set is in use.
  std::unordered_set<std::string_view> names;
  for (const Seq_Record& record : records) {
    CheckName(record.name);
    if (names.insert(record.name).second) continue;
    Warn_And_Exit(
        common::Format("\n. Err: two sequences have the name '%s'\n", record.name.c_str()));
  }
}

}  // namespace

std::optional<std::vector<Seq_Record>> Get_Seq(Run_Options& options) {
  std::FILE* const file = options.fp_seq.get();
  const std::optional<Header> header = ReadHeader(file);
  if (!header) return std::nullopt;
  std::vector<Seq_Record> records = options.interleaved ? Read_Seq_Interleaved(*header, file)
                                                        : Read_Seq_Sequential(*header, file);
  CheckTaxa(records);
  options.model->n_taxa = header->taxa;
  NormaliseCharacters(records, options.model->alphabet);
  // Printed even in a quiet run, unlike the count of undetermined sites.
  WarnOfEmptySequences(records);
  if (!options.quiet) ReportUndeterminedSites(records, options.model->alphabet);
  return records;
}

void WarnOfMoreText(std::FILE* file) {
  // ReadWord passes over blanks and line ends, so empty lines at the end cause no warning. It also
  // consumes the word it finds, so this belongs after the last Get_Seq.
  if (ReadWord(file).empty()) return;
  Sorrel_Printf(
      "\n. WARNING: the sequence file goes on behind the sequences that it announces. The rest is "
      "ignored\n");
}

}  // namespace sorrel
