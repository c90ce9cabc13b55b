#include "tarpan/alignment/sequence_rows.hpp"

#include <array>
#include <cstdio>
#include <span>
#include <string_view>

#include "common/format.hpp"
#include "tarpan/alignment/column_types.hpp"
#include "tarpan/base/run_end.hpp"

namespace tarpan {
namespace {

constexpr std::size_t nmlngth = 256;  // a taxon name is shorter than this
constexpr std::uint8_t kNoCode = 255;
constexpr std::size_t kPieceLength = 4096;  // characters that are coded at once

using CodeTable = std::array<std::uint8_t, 256>;  // state code of a character

// The characters that output uses, in either case, and others that are read like one of these.
constexpr CodeTable MakeCodeTable(std::string_view characters, std::string_view undetermined) {
  CodeTable codes{};
  for (std::uint8_t& code : codes) code = kNoCode;
  const auto add = [&](char character, std::size_t code) {
    codes[static_cast<std::uint8_t>(character)] = static_cast<std::uint8_t>(code);
    if (character < 'A' || character > 'Z') return;
    codes[static_cast<std::uint8_t>(character - 'A' + 'a')] = static_cast<std::uint8_t>(code);
  };
  for (std::size_t code = 0; code < characters.size(); ++code) {
    if (characters[code] != '_') add(characters[code], code);
  }
  for (const char character : undetermined) add(character, characters.size() - 1);
  return codes;
}

// By data type. Types of paired columns are never read, and CODON has no characters.
std::array<CodeTable, MAX_MODEL> MakeCodeTables() {
  std::array<CodeTable, MAX_MODEL> tables{};
  tables.fill(MakeCodeTable("", ""));
  const auto fill = [&](int dataType, std::string_view undetermined) {
    tables[dataType] = MakeCodeTable(pLengths[dataType].inverseMeaningTable, undetermined);
  };
  fill(BINARY_DATA, "?");
  fill(DNA_DATA, "?NOX");
  tables[DNA_DATA]['U'] = tables[DNA_DATA]['u'] = tables[DNA_DATA]['T'];
  fill(AA_DATA, "*?X");
  fill(GENERIC_32, "?");
  return tables;
}

[[noreturn]] void FailReading(const std::string& message) {
  std::fputs(message.c_str(), stdout);
  std::puts("Problem reading alignment file ");
  errorExit(1);
}

void checkTaxonName(const std::string& name) {
  constexpr std::string_view kIllegal(" \t\n\r:,();[]'\0", 13);
  const std::size_t position = name.find_first_of(kIllegal);
  if (position == std::string::npos) return;
  Refuse(
      "ERROR: Taxon Name \"%s\" is invalid at position %zu, it contains illegal character %c\n"
      "Illegal characters in taxon-names are: tabulators, carriage returns, spaces, \":\", \",\", "
      "\")\", \"(\", \";\", \"]\", \"[\", \"'\" \nExiting\n",
      name.c_str(), position, name[position]);
}

// The rows come in blocks, each with the next columns of every taxon, or in a single block.
class BlockReader {
 public:
  BlockReader(CharacterFile& file, treeInstance& tr)
      : file_(file), tr_(tr), codes_(MakeCodeTables()), dataTypes_(DataTypesOfColumns(tr)) {
    tr.taxonNames.assign(1, {});
    tr.rdta.y.assign(1, {});
  }

  void Read() {
    while (columnsRead_ < tr_.rdta.sites) {
      int columns = 0;  // of taxon 1 after this block
      for (int taxon = 1; taxon <= tr_.mxtips; ++taxon) {
        if (columnsRead_ == 0) AddTaxon(taxon);
        int end = ReadRow(taxon);
        while (end == columnsRead_) end = ReadRow(taxon);  // an empty line
        if (taxon == 1) columns = end;
        if (end != columns) RefuseLength(taxon, end, columns);
      }
      columnsRead_ = columns;
    }
  }

 private:
  void AddTaxon(int taxon) {
    file_.SkipWhite();
    const std::string name = file_.Word(nmlngth);
    if (name.size() == nmlngth) {
      Refuse(
          "Taxon Name to long at taxon %d, adapt constant nmlngth in\n"
          "tarpan/alignment/sequence_rows.cpp, current setting %zu\n",
          taxon, nmlngth);
    }
    file_.SkipWhite();
    checkTaxonName(name);
    tr_.taxonNames.push_back(name);
    tr_.rdta.y.emplace_back();
    // Room for the whole row, unless the file is too short for what its header says.
    const auto rowLength = static_cast<std::uint64_t>(tr_.rdta.sites);
    if (rowLength * tr_.mxtips <= file_.Size()) tr_.rdta.y.back().reserve(rowLength + 1);
    tr_.rdta.y.back().push_back(0);
  }

  // Reads a line of the row, and returns how many columns the row has then.
  int ReadRow(int taxon) {
    std::vector<std::uint8_t>& row = tr_.rdta.y[taxon];
    while (row.size() < dataTypes_.size()) {
      const std::string_view text = file_.Buffered().substr(0, kPieceLength);
      if (text.empty()) {
        FailReading(
            common::Format("ERROR: End-of-file at site %zu of sequence %d\n", row.size(), taxon));
      }
      const std::size_t used = TakeCodes(text, row);
      file_.Skip(used);
      if (used == text.size() || row.size() == dataTypes_.size()) continue;
      if (!whitechar(text[used])) RefuseBase(text[used], row.size(), taxon);
      file_.Skip(1);
      return static_cast<int>(row.size()) - 1;
    }
    file_.SkipLine();
    return tr_.rdta.sites;
  }

  // Adds the codes of the characters to the row, until it is complete or a character is neither
  // data nor a blank. Returns how many characters that took.
  std::size_t TakeCodes(std::string_view text, std::vector<std::uint8_t>& row) {
    const std::span<const std::uint8_t> dataTypes = std::span(dataTypes_).subspan(row.size());
    std::size_t count = 0, used = 0;
    for (; used < text.size() && count < dataTypes.size(); ++used) {
      const std::uint8_t code = codes_[dataTypes[count]][static_cast<std::uint8_t>(text[used])];
      if (code != kNoCode) {
        piece_[count++] = code;
      } else if (text[used] != ' ' && text[used] != '\t') {
        break;
      }
    }
    row.insert(row.end(), piece_.begin(), piece_.begin() + count);
    return used;
  }

  [[noreturn]] static void RefuseBase(char character, std::size_t site, int taxon) {
    const int shown = character >= 'a' && character <= 'z' ? character - 'a' + 'A' : character;
    FailReading(
        common::Format("ERROR: Bad base (%c) at site %zu of sequence %d\n", shown, site, taxon));
  }

  [[noreturn]] void RefuseLength(int taxon, int end, int expectedEnd) const {
    FailReading(common::Format(
        "ERROR: Sequences out of alignment\n%d (instead of %d) residues read in sequence %d %s\n",
        end - columnsRead_, expectedEnd - columnsRead_, taxon, tr_.taxonNames[taxon].c_str()));
  }

  CharacterFile& file_;
  treeInstance& tr_;
  std::array<CodeTable, MAX_MODEL> codes_;
  std::vector<std::uint8_t> dataTypes_;
  std::array<std::uint8_t, kPieceLength> piece_{};
  int columnsRead_ = 0;  // of every taxon
};

}  // namespace

void getdata(CharacterFile& file, treeInstance& tr) { BlockReader(file, tr).Read(); }

}  // namespace tarpan
