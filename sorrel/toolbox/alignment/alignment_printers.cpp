/*
 * Writes alignments as text, either as listings of plain or compressed sequences or as the
 * characters of one pattern. The listings pad or cut names to a fixed width, while Print_Site
 * writes them whole. The data is only read.
 */
#include "sorrel/toolbox/alignment/alignment_printers.hpp"

#include <string>

#include "sorrel/base/console.hpp"
#include "sorrel/base/files.hpp"

namespace sorrel {

void Print_Seq(std::span<const Seq_Record> records) {
  // The first record's length stands for all of them, so there must be at least one record.
  Sorrel_Printf("%d\t%d\n", static_cast<int>(records.size()),
                static_cast<int>(records[0].state.size()));
  for (const Seq_Record& record : records) {
    Sorrel_Printf("%-20.20s%s\n", record.name.c_str(), record.state.c_str());
  }
}

void Print_CSeq(std::FILE* stream, const Compressed_Align& data) {
  Sorrel_Fprintf(stream, "%d\t%d\n", data.n_taxa, data.init_len);
  for (const Seq_Record& sequence : data.seqs) {
    std::string sites;
    for (int pattern = 0; pattern < data.n_patterns; ++pattern) {
      // With weights 2, 0 and 1, "ACG" becomes "AAG": a pattern of weight 0 leaves no character.
      sites.append(data.wght[pattern], sequence.state[pattern]);
    }
    Sorrel_Fprintf(stream, "%-50.50s%s\n", sequence.name.c_str(), sites.c_str());
  }
  Sorrel_Fprintf(stream, "\n");
}

void Print_Site(const Compressed_Align& data, int site, int n_taxa, const char* separator,
                int step) {
  for (int taxon = 0; taxon < n_taxa; ++taxon) {
    const Seq_Record& sequence = data.seqs[taxon];
    Sorrel_Printf("%s   %s%s", sequence.name.c_str(), sequence.state.substr(site, step).c_str(),
                  separator);
  }
  // This closing separator goes to stderr, apart from the taxa.
  std::fputs(separator, stderr);
}

}  // namespace sorrel
