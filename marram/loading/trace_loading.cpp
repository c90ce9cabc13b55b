/*
 * Loads a chromatogram from a binary ABIF or SCF file. Each of the two public functions opens its
 * file, then loads the traces, the calls and what is known of the instrument. Unusable traces end
 * the loading with kInconsistent, while missing calls are only reported. The traces of the
 * chromatogram must be empty beforehand, because LoadTraces takes a filled one for a base named
 * twice. After a failure it may be partly filled.
 */
#include "marram/loading/trace_loading.hpp"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstring>
#include <limits>
#include <optional>
#include <string_view>

#include "marram/trace_files/abif_file.hpp"
#include "marram/trace_files/scf_file.hpp"

namespace marram {
namespace {

constexpr std::uint32_t kFirstTraceNumber = 9;  // of the entries DATA

// A byte that can't be printed comes from a damaged file and would damage the output files too.
char StoredBase(std::uint32_t byte) {
  const int letter = static_cast<int>(byte & 0xff);
  return std::isgraph(letter) != 0 ? static_cast<char>(std::toupper(letter)) : 'N';
}

// The entry's unsigned 16-bit numbers, or nothing when it is missing or holds something else.
std::optional<std::vector<int>> FetchNumbers(const AbifHandle& file, std::string_view name,
                                             std::uint32_t number) {
  const auto tag = get_abi_tag(file, create_tag_name(name), number);
  // Type and size are checked first, since the loop below reads two bytes for each element.
  if (!tag || tag->elementType != kAbifInteger || tag->elementSize != sizeof(std::uint16_t)) {
    return std::nullopt;
  }
  std::vector<int> values;
  values.reserve(tag->count);
  for (std::uint32_t i = 0; i < tag->count; ++i) {
    std::uint16_t value = 0;
    // Copying the bytes works at any address, whereas reading through a cast pointer would need
    // aligned data.
    std::memcpy(&value, &tag->data[i * sizeof(value)], sizeof(value));
    values.push_back(value);
  }
  return values;
}

// A missing entry gives an empty text, so callers can search the result without a check.
std::string FetchText(const AbifHandle& file, std::string_view name, std::uint32_t number) {
  const auto tag = get_abi_tag(file, create_tag_name(name), number);
  if (!tag) return "";
  std::string text(tag->Text());
  if (tag->elementType != kAbifPascalText || text.empty()) return text;
  // A Pascal text begins with its length: the bytes 3, '3', '7', '7' give "377". The cast keeps
  // lengths above 127 positive, and substr stops at the end if the length claims more than there
  // is.
  return text.substr(1, static_cast<unsigned char>(text[0]));
}

bool Contains(const std::string& text, const char* part) {
  return text.find(part) != std::string::npos;
}

bool Refuse(const char* fault) {
  std::printf("%s\n", fault);
  return false;
}

// The filter wheel order names the base of the traces in turn.
bool LoadTraces(const AbifHandle& file, Chromatogram& chromatogram) {
  const std::string wheel = FetchText(file, "FWO_", 1);
  if (wheel.size() < kBaseCount) {
    std::printf("No filter wheel order in %s\n", file.path.c_str());
    return false;
  }
  // The traces are collected here first, so that the chromatogram is touched only once all four
  // are present and equally long.
  Traces data;
  for (int i = 0; i < kBaseCount; ++i) {
    auto values = FetchNumbers(file, "DATA", kFirstTraceNumber + static_cast<std::uint32_t>(i));
    if (!values) return Refuse("some data missing");
    data[i] = std::move(*values);
  }
  // Checking the first is enough: if only another one is empty, the lengths differ and the next
  // check refuses it.
  if (data[0].empty()) return Refuse("no data");
  if (std::ranges::any_of(data, [&](const auto& t) { return t.size() != data[0].size(); })) {
    return Refuse("data not all same length");
  }
  for (int i = 0; i < kBaseCount; ++i) {
    const auto base = std::ranges::find(kBases, wheel[i]) - kBases.begin();
    // A character that isn't a base gives kBaseCount, which must be ruled out before it is used as
    // an index. As no trace is empty at this point, a filled slot means that the base came up
    // before.
    if (base == kBaseCount || !chromatogram.trace[base].empty()) {
      std::printf("Bad char in filter wheel '%c'\n", wheel[i]);
      return false;
    }
    // With the wheel "GATC", the first trace goes to the slot of 'G', whichever index that has in
    // kBases.
    chromatogram.trace[base] = std::move(data[i]);
  }
  return true;
}

void LoadCalls(const AbifHandle& file, Chromatogram& chromatogram) {
  const auto bases = get_abi_tag(file, create_tag_name("PBAS"), 1);
  const auto locations = FetchNumbers(file, "PLOC", 1);
  if (!bases || !locations) {
    std::printf("\nbase call missing\n");
    return;
  }
  // Differing lengths are reported but not refused; the calls are paired up to the end of the
  // shorter list.
  if (bases->data.size() != locations->size()) {
    std::printf("\nploc length does not match pbas length\n");
  }
  const std::size_t count = std::min(bases->data.size(), locations->size());
  for (std::size_t i = 0; i < count; ++i) {
    chromatogram.CALL.push_back({(*locations)[i], StoredBase(bases->data[i])});
  }
}

void LoadInstrument(const AbifHandle& file, Chromatogram& chromatogram, bool verbose) {
  const std::string machine = FetchText(file, "MCHN", 1);
  const std::string model = FetchText(file, "MODL", 1);
  // Either entry may name the model, so both are searched.
  chromatogram.is377Sequencer = Contains(machine, "377") || Contains(model, "377");
  const std::string software = FetchText(file, "SVER", 2);
  // The two version marks are set only for Cimarron software; otherwise they keep the values they
  // had.
  if (Contains(software, "Cimarron")) {
    chromatogram.is164 = Contains(software, "1.64");
    chromatogram.is312 = Contains(software, "3.0012");
  }
  if (!verbose) return;
  std::printf("\nMachine: %s\n", machine.c_str());
  std::printf("\nModel: %s\n", model.c_str());
  if (Contains(software, "Cimarron")) {
    std::printf("\nCimarron : %s  is312=%i is164=%i\n", software.c_str(), chromatogram.is312,
                chromatogram.is164);
  }
}

bool LoadScfTraces(const ScfHandle& file, Chromatogram& chromatogram) {
  for (int i = 0; i < kBaseCount; ++i) {
    // The letters follow the order of kBases, so i names the same base on both sides.
    const auto samples = get_scf_data(file, "acgt"[i]);
    if (!samples) return Refuse("some data missing");
    if (samples->empty()) return Refuse("no data");
    chromatogram.trace[i].assign(samples->begin(), samples->end());
  }
  return true;
}

void LoadScfCalls(const ScfHandle& file, Chromatogram& chromatogram) {
  const auto bases = get_scf_seq_data(file, 's');
  const auto locations = get_scf_seq_data(file, 'p');
  if (!bases || !locations) {
    std::printf("\nbase call missing\n");
    return;
  }
  constexpr std::uint32_t kFurthest = std::numeric_limits<int>::max();
  for (std::size_t i = 0; i < bases->size(); ++i) {
    // Places are unsigned in the file; one above 2147483647 would become negative as an int and is
    // cut to that value.
    const auto location = static_cast<int>(std::min((*locations)[i], kFurthest));
    chromatogram.CALL.push_back({location, StoredBase((*bases)[i])});
  }
}

}  // namespace

LoadStatus read_abi_chrom_direct(const std::string& path, Chromatogram& chromatogram,
                                 bool verbose) {
  if (verbose) std::printf("processing abi-file %s\n", path.c_str());
  const auto file = open_abi_file(path, "r");
  if (!file) {
    std::printf("Can't open %s as ABI trace file", path.c_str());
    return LoadStatus::kNotOpened;
  }
  // Traces come first, because without them the file is refused and the calls are of no use.
  if (!LoadTraces(*file, chromatogram)) return LoadStatus::kInconsistent;
  LoadCalls(*file, chromatogram);
  LoadInstrument(*file, chromatogram, verbose);
  return LoadStatus::kLoaded;
}

LoadStatus read_scf_chrom_direct(const std::string& path, Chromatogram& chromatogram,
                                 bool verbose) {
  if (verbose) std::printf("processing scf-file %s\n", path.c_str());
  const auto file = open_scf_file(path, "r");
  if (!file) {
    std::printf("Can't open %s as SCF trace file", path.c_str());
    return LoadStatus::kNotOpened;
  }
  if (!LoadScfTraces(*file, chromatogram)) return LoadStatus::kInconsistent;
  LoadScfCalls(*file, chromatogram);
  // Runs through the remaining comments until none is left. Those whose name contains "source"
  // tell the model, and the mark for the 377 is only ever set here, not cleared.
  while (const auto comment = next_scf_comment(*file)) {
    if (!Contains(comment->name, "source")) continue;
    if (Contains(comment->value, "377")) chromatogram.is377Sequencer = true;
    if (verbose) std::printf("\nModel: %s\n", comment->value.c_str());
  }
  return LoadStatus::kLoaded;
}

}  // namespace marram
