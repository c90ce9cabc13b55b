/*
 * Writes a record's comments and sequence to a file, replacing its content.
 */
#include "seqtools/Vexil_SRC/toolbox/iq_export.hpp"

#include <fstream>
#include <stdexcept>

namespace vexil {

void VexiltoIQ(const std::string& path, const VexilRecord& record) {
  std::ofstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error("Can't open IQ file: " + path + "\n");
  file << record.comments << "  " << record.sequence << '\n';
  // Closing flushes the buffer, so a failed write may show up only here.
  file.close();
  if (!file) throw std::runtime_error("Can't write IQ file: " + path + "\n");
}

}  // namespace vexil
