#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace marram {

struct ScfHeader {
  std::uint32_t samples = 0;  // points of each trace
  std::uint32_t samplesOffset = 0;
  std::uint32_t bases = 0;
  std::uint32_t basesOffset = 0;
  std::uint32_t commentsSize = 0;
  std::uint32_t commentsOffset = 0;
  std::string version;           // four characters
  std::uint32_t sampleSize = 0;  // bytes
  std::uint32_t codeSet = 0;
  std::uint32_t privateSize = 0;
  std::uint32_t privateOffset = 0;
};

struct ScfHandle {
  std::vector<std::uint8_t> bytes;  // the file from its header on
  ScfHeader header;
  std::size_t commentPosition = 0;  // within the comment block
};

struct ScfComment {
  std::string name;
  std::string value;
};

// True when "scf" is in the file's first four bytes, behind a MacBinary header or not: then it was
// meant as one, whole or not.
bool IsScfFile(const std::string& path);

// Mode "r" is the only one.
std::unique_ptr<ScfHandle> open_scf_file(const std::string& path, std::string_view mode);

// The trace of 'a', 'c', 'g' or 't', or nothing when the file doesn't hold it whole.
std::optional<std::vector<std::uint16_t>> get_scf_data(const ScfHandle& handle, char base);

// A column of the base table, or nothing when the file doesn't hold it whole: the peak places 'p',
// the called bases 's', the probabilities 'a', 'c', 'g', 't' or the spare bytes 9, 10 and 11.
std::optional<std::vector<std::uint32_t>> get_scf_seq_data(const ScfHandle& handle, char kind);

// The next line of the form name=value, or nothing when none is left.
std::optional<ScfComment> next_scf_comment(ScfHandle& handle);
void rewind_scf_comment(ScfHandle& handle);

void print_scf_file_info(const ScfHandle* handle);

// 0, or -1 for no handle; leaves the caller's pointer null.
int close_scf_file(std::unique_ptr<ScfHandle>& handle);

}  // namespace marram
