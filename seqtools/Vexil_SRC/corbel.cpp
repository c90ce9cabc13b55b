// Writes the mask of the alignment columns that every record of a Vexil flat file covers.

#include <cstdio>
#include <exception>
#include <fstream>
#include <iostream>
#include <new>
#include <string_view>
#include <utility>
#include <vector>

#include "seqtools/Vexil_SRC/column_builders.hpp"
#include "seqtools/Vexil_SRC/record_reader.hpp"
#include "seqtools/Vexil_SRC/record_writer.hpp"
#include "seqtools/Vexil_SRC/sequence_functions.hpp"

namespace vexil {
namespace {

AllowedCharacters NucleotideLetters() {
  AllowedCharacters allowed{};
  for (const char letter : std::string_view("ACMGRSVTWYHKDBNUacmgrsvtwyhkdbnu")) {
    allowed[static_cast<std::size_t>(letter)] = true;
  }
  return allowed;
}

struct RecordFile {
  std::vector<VexilRecord> records;
  bool isDamaged = false;  // a record is not there as it was meant
};

RecordFile ReadRecords(std::istream& stream) {
  RecordFile file;
  VexilRecord record;
  bool isCutOff = false;
  for (int result = 0; (result = ReadRecord(stream, record, &isCutOff)) != -1;) {
    file.isDamaged = file.isDamaged || result == 0;
    SeqNormal(record);
    file.records.push_back(std::move(record));
  }
  file.isDamaged = file.isDamaged || isCutOff;
  return file;
}

// The exit status. A mask made of a damaged file is written, but it is no success.
int MakeMask(const char* path) {
  std::ifstream stream(path, std::ios::binary);
  if (!stream) {
    std::fprintf(stderr, "Can't open sequence-file %s.\n", path);
    return 1;
  }
  RecordFile file = ReadRecords(stream);
  if (stream.bad() || file.records.empty()) {
    std::fprintf(stderr, "No record can be read from %s.\n", path);
    return 1;
  }
  VexilRecord mask;
  if (MakePhyloMask(file.records, mask, 0, NucleotideLetters()) == 0) {
    std::fputs("Failed to make consensus.\n", stderr);
    return 1;
  }
  WriteRecord(std::cout, mask);
  if (!std::cout.flush()) {
    std::fputs("The mask could not be written.\n", stderr);
    return 1;
  }
  return file.isDamaged ? 1 : 0;
}

}  // namespace
}  // namespace vexil

int main(int argc, char** argv) {
  try {
    if (argc > 1) return vexil::MakeMask(argv[1]);
    std::fputs("Usage: Corbel sequence-file\n", stderr);
  } catch (const std::bad_alloc&) {
    std::fputs("Error:Cannot allocate memory\n", stderr);
  } catch (const std::exception& error) {
    std::fputs(error.what(), stderr);
  }
  return 1;
}
