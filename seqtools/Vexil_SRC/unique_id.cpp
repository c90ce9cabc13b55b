/*
 * Builds an identifier from the host's name, a counter and the time in seconds. The counter keeps
 * calls of one process apart within the same second.
 */
#include "seqtools/Vexil_SRC/unique_id.hpp"

#include <array>
#include <ctime>
#include <stdexcept>

#include <unistd.h>

#include "common/format.hpp"

namespace vexil {

std::string uniqueID() {
  constexpr std::size_t kMaxLength = 31;
  static int counter = 0;

  std::array<char, 256> host{};
  // The last byte stays zero, so the name is terminated even when it was cut.
  if (gethostname(host.data(), host.size() - 1) != 0) {
    throw std::runtime_error("UniqueID(): Failed to get host name.\n");
  }
  const std::string name = std::string(host.data()).substr(0, kMaxLength);
  const std::string suffix =
      common::Format(":%d:%ld", counter++, static_cast<long>(std::time(nullptr)));
  const std::string whole = name + suffix;
  // Cuts from the front, since the counter and the time stand at the end.
  return whole.size() <= kMaxLength ? whole : whole.substr(whole.size() - kMaxLength);
}

}  // namespace vexil
