/*
 * Reads SCF trace files. open_scf_file loads the whole file and decodes its header; the getters
 * then use the header's counts and offsets to pick numbers out of the bytes. Versions starting
 * with '3' store each kind of value as a column of its own, others store one record per sample
 * point or base, and both layouts go through ReadNumbers with a different start and step. Comments
 * are read one at a time from a position kept in the handle.
 */
#include "marram/trace_files/scf_file.hpp"

#include <algorithm>
#include <cstdio>

#include "common/byte_reader.hpp"
#include "marram/trace_files/prefixed_file.hpp"

namespace marram {
namespace {

constexpr std::string_view kMagic = ".scf";
constexpr std::size_t kHeaderBytes = 128;
constexpr std::string_view kTraceBases = "acgt";
constexpr std::uint64_t kBaseRecordBytes = 12;

// Where a column of the base table starts, counted in bytes of one base's record.
std::optional<std::uint64_t> FindColumn(char kind) {
  if (kind == 'p') return 0;
  if (kind == 's') return 8;
  // These are the character codes 9 to 11, not the digits.
  if (kind >= 9 && kind <= 11) return kind;
  const std::size_t base = kTraceBases.find(kind);
  if (base == std::string_view::npos) return std::nullopt;
  // The probabilities stand in the order of kTraceBases, so 'g' is byte 6.
  return 4 + base;
}

// Reads 56 bytes in a fixed order without checks, so the caller must make sure that the header is
// whole.
ScfHeader ReadHeader(common::ByteReader reader) {
  ScfHeader header;
  const auto skip = [&] { (void)reader.U32(); };
  skip();
  header.samples = *reader.U32();
  header.samplesOffset = *reader.U32();
  header.bases = *reader.U32();
  skip();  // the clips aren't used
  skip();
  header.basesOffset = *reader.U32();
  header.commentsSize = *reader.U32();
  header.commentsOffset = *reader.U32();
  const auto version = *reader.Bytes(4);
  header.version.assign(version.begin(), version.end());
  header.sampleSize = *reader.U32();
  header.codeSet = *reader.U32();
  header.privateSize = *reader.U32();
  header.privateOffset = *reader.U32();
  return header;
}

bool HasColumns(const ScfHandle& handle) { return handle.header.version[0] == '3'; }

// Every `step`th number of `width` bytes, or nothing when the file ends before the last one.
template <class Number>
std::optional<std::vector<Number>> ReadNumbers(const ScfHandle& handle, std::uint64_t start,
                                               std::uint32_t count, std::uint64_t width,
                                               std::uint64_t step) {
  // Has to come first, as count - 1 would wrap around for 0.
  if (count == 0) return std::vector<Number>();
  common::ByteReader reader(handle.bytes);
  // Checked before the vector is allocated, so an absurd count in the header costs no memory.
  // Three peak places in 12-byte records need 2 * 12 + 4 = 28 bytes; nothing is required behind
  // the last number.
  if (!reader.Seek(start) || reader.Left() < (count - 1) * step + width) return std::nullopt;
  std::vector<Number> numbers(count);
  for (std::uint32_t i = 0; i < count; ++i) {
    std::uint32_t value = 0;
    for (std::uint64_t k = 0; k < width; ++k) {
      value = value << 8 | handle.bytes[start + i * step + k];
    }
    numbers[i] = static_cast<Number>(value);
  }
  return numbers;
}

// The samples are stored as differences of differences, in numbers of the sample's own size.
void SumTwice(std::vector<std::uint16_t>& samples, std::uint32_t sampleSize) {
  // The sums must wrap at the sample's own size, because negative differences are stored as large
  // numbers. The samples 10, 12, 15 are stored as 10, 0xfff8, 1; the first round gives 10, 2, 3
  // and the second 10, 12, 15.
  const unsigned mask = sampleSize == 1 ? 0xff : 0xffff;
  for (int round = 0; round < 2; ++round) {
    unsigned sum = 0;
    for (std::uint16_t& sample : samples) {
      sum = (sum + sample) & mask;
      sample = static_cast<std::uint16_t>(sum);
    }
  }
}

}  // namespace

bool IsScfFile(const std::string& path) {
  std::vector<std::uint8_t> bytes;
  if (ReadPrefixedFile(path, kMagic, bytes) == FileStart::kMagic) return true;
  // For a file with other magic, bytes holds its start without the prefix; for an unreadable one
  // it is empty, and the answer is false.
  const std::string start(bytes.begin(), bytes.begin() + std::min(bytes.size(), kMagic.size()));
  return start.find("scf") != std::string::npos;
}

std::unique_ptr<ScfHandle> open_scf_file(const std::string& path, std::string_view mode) {
  if (mode != "r") return nullptr;
  auto handle = std::make_unique<ScfHandle>();
  // The size check is what ReadHeader relies on. Offsets and counts in the header aren't checked
  // here but by each getter.
  if (ReadPrefixedFile(path, kMagic, handle->bytes) != FileStart::kMagic ||
      handle->bytes.size() < kHeaderBytes) {
    return nullptr;
  }
  handle->header = ReadHeader(common::ByteReader(handle->bytes));
  return handle;
}

std::optional<std::vector<std::uint16_t>> get_scf_data(const ScfHandle& handle, char base) {
  const ScfHeader& header = handle.header;
  const std::size_t index = kTraceBases.find(base);
  const std::uint64_t size = header.sampleSize;
  // Samples of other sizes, 0 included, give nothing.
  if (index == std::string_view::npos || (size != 1 && size != 2)) return std::nullopt;
  if (!HasColumns(handle)) {
    // Each record holds one sample per base: with 2-byte samples, 'g' starts 4 bytes in and
    // repeats every 8.
    return ReadNumbers<std::uint16_t>(handle, header.samplesOffset + index * size, header.samples,
                                      size, kTraceBases.size() * size);
  }
  // Here each base has its samples in one run: with 100 samples of 2 bytes, 'g' starts 400 bytes
  // in. Only this layout stores differences, so only it is summed.
  auto samples = ReadNumbers<std::uint16_t>(
      handle, header.samplesOffset + index * size * header.samples, header.samples, size, size);
  if (samples) SumTwice(*samples, header.sampleSize);
  return samples;
}

std::optional<std::vector<std::uint32_t>> get_scf_seq_data(const ScfHandle& handle, char kind) {
  const ScfHeader& header = handle.header;
  const auto column = FindColumn(kind);
  if (!column) return std::nullopt;
  // Peak places take four bytes, every other column one.
  const std::uint64_t width = kind == 'p' ? 4 : 1;
  if (!HasColumns(handle)) {
    return ReadNumbers<std::uint32_t>(handle, header.basesOffset + *column, header.bases, width,
                                      kBaseRecordBytes);
  }
  // A column starts behind the earlier ones, each as long as its width times the number of bases:
  // for 10 bases, 's' starts at byte 80.
  return ReadNumbers<std::uint32_t>(handle, header.basesOffset + *column * header.bases,
                                    header.bases, width, width);
}

std::optional<ScfComment> next_scf_comment(ScfHandle& handle) {
  common::ByteReader reader(handle.bytes);
  if (!reader.Seek(handle.header.commentsOffset)) return std::nullopt;
  // A comment size that reaches past the end of the file is cut to what is there.
  const auto block =
      *reader.Bytes(std::min<std::uint64_t>(handle.header.commentsSize, reader.Left()));
  while (handle.commentPosition < block.size()) {
    const auto start = block.begin() + static_cast<std::ptrdiff_t>(handle.commentPosition);
    const auto end =
        std::find_if(start, block.end(), [](auto byte) { return byte == '\n' || byte == 0; });
    const std::string line(start, end);
    // Steps over the line and its terminator, before any decision about the line, so that lines
    // without '=' are passed too. After an unterminated last line the position lies one past the
    // block, which the loop condition allows for.
    handle.commentPosition += line.size() + 1;
    const std::size_t equals = line.find('=');
    if (equals == std::string::npos) continue;
    // Splits at the first '=', so the value may contain more of them: "A = b=c" gives "A" and
    // "b=c".
    ScfComment comment{line.substr(0, equals), line.substr(equals + 1)};
    // If the name is all spaces, the search gives npos, and npos + 1 wraps to 0, which erases it
    // whole.
    comment.name.erase(comment.name.find_last_not_of(' ') + 1);
    comment.value.erase(0, comment.value.find_first_not_of(' '));
    return comment;
  }
  return std::nullopt;
}

void rewind_scf_comment(ScfHandle& handle) { handle.commentPosition = 0; }

// Prints only what the header says, without checking that the blocks are in the file. Null is
// allowed and prints a message instead.
void print_scf_file_info(const ScfHandle* handle) {
  if (handle == nullptr) {
    std::printf("argument is not  an scf_file object");
    return;
  }
  const ScfHeader& header = handle->header;
  std::printf("Version: %.4s\n", header.version.c_str());
  std::printf("Samples: %u entries (of width %u) at 0x%x\n", header.samples, header.sampleSize,
              header.samplesOffset);
  std::printf("Bases: %u entries (code_set %u) at 0x%x\n", header.bases, header.codeSet,
              header.basesOffset);
  std::printf("Comments: %u bytes at 0x%x\n", header.commentsSize, header.commentsOffset);
  std::printf("Private Data: %u bytes at 0x%x\n", header.privateSize, header.privateOffset);
}

// Files are only read here, so closing just frees the memory.
int close_scf_file(std::unique_ptr<ScfHandle>& handle) {
  if (!handle) return -1;
  handle.reset();
  return 0;
}

}  // namespace marram
