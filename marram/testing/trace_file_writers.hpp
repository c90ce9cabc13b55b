#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "marram/base/chromatogram.hpp"

namespace marram {

// Writers of their own for the formats that marram reads, so that no fault of its file modules can
// hide. They return the file's bytes.

struct AbifItem {
  std::string name;
  std::uint32_t number = 1;
  int type = 2, elementSize = 1;
  std::string data;  // as it stands in the file
};

std::string BigEndian(std::uint32_t value, int bytes);

// The items in the order of the directory, which follows their data.
std::string WriteAbif(const std::vector<AbifItem>& items);

// A chromatogram as a sequencer would store it. `wheel` names the base of each stored trace.
std::vector<AbifItem> ListAbifItems(const Chromatogram& chromatogram,
                                    const std::string& wheel = "GATC",
                                    const std::string& model = "3730");

struct ScfForm {
  int version = 3;
  int sampleSize = 2;
  std::string comments = "MACH=simulated\n";
};
std::string WriteScf(const Chromatogram& chromatogram, const ScfForm& form = {});

// The 128 bytes that some programs put in front of a file.
std::string MacBinaryHeader();

}  // namespace marram
