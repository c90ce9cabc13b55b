/*
 * Writes the results of a read as a set of files that share a base name and differ in their
 * endings. One entry point writes plain text, the other packs numbers into single printable
 * characters. Both build each text completely and hand it to a FileSeries, which saves it, reports
 * failures and collects the overall result. The formatting helpers take a function that picks the
 * value from a call, so the same layout serves bases, qualities and locations.
 */
#include "marram/output/sequence_files.hpp"

#include <algorithm>
#include <cstdio>

#include "common/format.hpp"
#include "common/save_file.hpp"
#include "marram/calling/trace_measures.hpp"

namespace marram {
namespace {

using common::Format;

constexpr std::size_t kItemsPerLine = 80;

// Each item as `write` puts it, with a line end after every 80. No further line end follows.
template <class Item, class Write>
std::string WriteLines(const std::vector<Item>& items, Write write) {
  // 81 items give a full line and one more item without a line end. 80 items end in a line end,
  // which callers have to reckon with when they add their own.
  std::string text;
  for (std::size_t i = 0; i < items.size(); ++i) {
    text += write(items[i]);
    if ((i + 1) % kItemsPerLine == 0) text += '\n';
  }
  return text;
}

// Each number is followed by a space and loses its fraction. A line end is added in every case, so
// a multiple of 80 items, or none, ends with an empty line.
template <class Item, class Read>
std::string WriteNumbers(const std::vector<Item>& items, Read read) {
  const auto write = [&](const Item& item) { return Format("%i ", static_cast<int>(read(item))); };
  return WriteLines(items, write) + '\n';
}

// Leaves the last line open unless it is full, so the caller decides how to end it.
template <class Item>
std::string WriteBases(const std::vector<Item>& calls) {
  return WriteLines(calls, [](const Item& call) { return call.base; });
}

// Writes one file after another and remembers whether all of them worked.
class FileSeries {
 public:
  FileSeries(const std::string& baseName, bool verbose) : baseName_(baseName), verbose_(verbose) {}

  // `content` is what a progress message calls the text; without it none is printed.
  bool Save(const char* ending, const std::string& text, const char* content = nullptr) {
    // A failure is printed even when not verbose, and it doesn't keep later files from being
    // saved. The result is about this file alone, for callers that can't go on without it.
    const std::string name = baseName_ + ending;
    if (verbose_ && content != nullptr)
      std::printf("writing %s to file: %s\n", content, name.c_str());
    const bool isSaved = common::SaveFile(name, text);
    if (!isSaved) std::printf("cannot open %s\n\n", name.c_str());
    // Once false it stays false, whatever is saved later.
    allSaved_ = allSaved_ && isSaved;
    return isSaved;
  }
  bool AllSaved() const { return allSaved_; }

 private:
  // Refers to the caller's string, which must outlive this object. A temporary passed to the
  // constructor would be gone by the first Save.
  const std::string& baseName_;
  bool verbose_;
  bool allSaved_ = true;
};

// Shared by the plain and the coded form of the probabilities, so their first lines are the same.
std::string WriteProbabilityHeader(const std::string& name, const Chromatogram& chromatogram) {
  return Format(">%s calls %i by Marram, call and probabilities ACGT\n", name.c_str(),
                chromatogram.my_seq_length());
}

std::string WriteProbabilities(const std::string& name, const Chromatogram& chromatogram) {
  std::string text = WriteProbabilityHeader(name, chromatogram);
  for (const MrmCall& call : chromatogram.MY_CALL) {
    text += call.base;
    // Probabilities are stored in trace order, and order holds the places of A, C, G and T. With
    // traces in the order GATC it is 1, 3, 0, 2.
    for (const int k : chromatogram.order) text += Format(" %.2f", call.probability[k]);
    text += '\n';
  }
  return text;
}

// Takes the series by reference so that a failure here counts in the caller's result.
void SavePhredCalls(FileSeries& files, const char* name, const Chromatogram& chromatogram,
                    bool withQualities) {
  const auto& calls = chromatogram.PHD_CALL;
  files.Save(".phd.fasta", Format(">%s phred\n", name) + WriteBases(calls) + '\n', "phred output");
  if (withQualities) {
    // Takes stageQuality, whereas the program's own calls are written with quality.
    files.Save(".phd.fasta.qual",
               Format(">%s phred q-scores\n", name) +
                   WriteNumbers(calls, [](const MrmCall& call) { return call.stageQuality; }),
               "phred qscores");
  }
  files.Save(".phred.loc.fasta",
             Format(">%s phred locations\n", name) +
                 WriteNumbers(calls, [](const MrmCall& call) { return call.location; }),
             "phred peak locs");
}

// Passes no content to Save, so these files are written without a progress message even when
// verbose.
void SaveStoredCalls(FileSeries& files, const char* name, const Chromatogram& chromatogram) {
  const auto& calls = chromatogram.CALL;
  files.Save(".abi.fasta",
             Format(">%s contained in chromatogram\n", name) + WriteBases(calls) + '\n');
  files.Save(".abi.loc.fasta",
             Format(">%s abi locations\n", name) +
                 WriteNumbers(calls, [](const ChromCall& call) { return call.location; }));
}

// A share of 0 to 1 as one of 94 characters.
char CodeShare(double share) { return convert2char(static_cast<int>(share * 93)); }

// Six characters for each call: its distance from the last one, its base, and four shares.
template <class Share>
std::string CodeCalls(const Chromatogram& chromatogram, Share share) {
  std::string text;
  // The first call is measured from point 0, so its distance is its location.
  int previous = 0;
  for (const MrmCall& call : chromatogram.MY_CALL) {
    // Distances from 92 on all give the same character, and a call that lies before its
    // predecessor gives that of 0. Locations can be added up again only while the steps stay
    // within 0 to 91.
    text += convert2char(call.location - previous);
    text += call.base;
    for (const int k : chromatogram.order) text += CodeShare(share(call, k));
    previous = call.location;
  }
  return text;
}

// The pointer to member lets the same code serve quality and gapQuality.
std::string CodeQualities(const Chromatogram& chromatogram, float MrmCall::*quality) {
  return WriteLines(chromatogram.MY_CALL, [quality](const MrmCall& call) {
    return convert2char(static_cast<int>(call.*quality));
  });
}

// Needs a text that isn't empty, as back() is undefined otherwise; the callers put a header in
// first. The check avoids an empty line after a multiple of 80 items or after a header without
// items.
void EndLine(std::string& text) {
  if (text.back() != '\n') text += '\n';
}

}  // namespace

bool write_trace(const std::string& baseName, const std::string& sequenceName,
                 const Chromatogram& chromatogram, const Settings& settings) {
  const char* const name = sequenceName.c_str();
  const auto& calls = chromatogram.MY_CALL;
  const int count = chromatogram.my_seq_length();
  FileSeries files(baseName, settings.VERBOSE);
  // Comes before the sequence, so this file may exist even if the sequence then fails and ends the
  // function.
  if (settings.SAVE_BASE_PROB) {
    files.Save(".base_prob", WriteProbabilities(sequenceName, chromatogram));
  }
  if (!files.Save(".fasta", Format(">%s Marram %i\n", name, count) + WriteBases(calls) + '\n',
                  "fasta")) {
    return false;
  }
  if (settings.Q_OUTPUT) {
    files.Save(".qscore.fasta",
               Format(">%s Marram Qscores %i\n", name, count) +
                   WriteNumbers(calls, [](const MrmCall& call) { return call.quality; }),
               "qscores");
  }
  if (settings.DRAW_GAP_Q) {
    files.Save(".gap_qscore.fasta",
               Format(">%s Marram Gap Qscores %i\n", name, count) +
                   WriteNumbers(calls, [](const MrmCall& call) { return call.gapQuality; }),
               "gap-qscores");
  }
  if (settings.WRITE_MRM_LOC) {
    // The number in this header is the count of trace points, not that of the calls as in the
    // headers above.
    files.Save(".mrm.loc.fasta",
               Format(">%s %i Marram peak locations\n", name, chromatogram.max_num()) +
                   WriteNumbers(calls, [](const MrmCall& call) { return call.location; }),
               "peak locs");
  }
  // Phred's qualities follow the same setting as the program's own.
  if (settings.PhredCall) SavePhredCalls(files, name, chromatogram, settings.Q_OUTPUT);
  if (settings.WRITEABI_Calls) SaveStoredCalls(files, name, chromatogram);
  return files.AllSaved();
}

bool write_out_ascii_coded(const std::string& baseName, const std::string& sequenceName,
                           const Chromatogram& chromatogram, const Settings& settings) {
  const char* const name = sequenceName.c_str();
  FileSeries files(baseName, settings.VERBOSE);
  if (settings.SAVE_BASE_PROB) {
    files.Save(".base_prob", WriteProbabilityHeader(sequenceName, chromatogram) +
                                 CodeCalls(chromatogram, [](const MrmCall& call, int k) {
                                   return call.probability[k];
                                 }));
  }
  const std::string header =
      Format(">%s calls %i by Marram, location, base, trace values ACGT/max(ACGT)\n", name,
             chromatogram.my_seq_length());
  files.Save(".trace_values", header + CodeCalls(chromatogram, [&](const MrmCall& call, int k) {
                                // Each value is divided by the largest at the same point, so the
                                // strongest base gets a share of 1. Values of 75, 25, 100 and 50
                                // give 0.75, 0.25, 1 and 0.5. Where all are 0, dividing by 1 gives
                                // shares of 0 and avoids 0 / 0. The location indexes the traces
                                // unchecked, so it must lie within them.
                                const int largest =
                                    FindLargestValue(chromatogram.trace, call.location);
                                return chromatogram.trace[k][call.location] /
                                       static_cast<double>(largest == 0 ? 1 : largest);
                              }));

  std::string text = Format(">%s MRM\n", name) + WriteBases(chromatogram.MY_CALL);
  // The next header must start on a line of its own, and WriteBases may or may not have ended the
  // last one.
  EndLine(text);
  text += Format(">%s_Qscore\n", name) + CodeQualities(chromatogram, &MrmCall::quality);
  if (settings.DRAW_GAP_Q) {
    EndLine(text);
    text += Format(">%s_GapQscore\n", name) + CodeQualities(chromatogram, &MrmCall::gapQuality);
  }
  files.Save(".calls_qscores.fasta", text);
  return files.AllSaved();
}

char convert2char(int value) {
  constexpr int kLast = 126;
  // Clamping comes first, so that adding 33 can't overflow. 33 is the first printable character
  // behind the space.
  const int code = std::clamp(value, 0, kLast) + 33;
  // Skips the header mark, code 62: 28 gives 61, but 29 gives 63. The outer limit keeps 93 and
  // above at 126, as 127 isn't printable.
  return static_cast<char>(std::min(kLast, code < '>' ? code : code + 1));
}

}  // namespace marram
