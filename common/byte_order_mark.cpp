#include "common/byte_order_mark.hpp"

#include <string_view>

namespace common {

void SkipByteOrderMark(std::istream& file) {
  constexpr std::string_view kMark = "\xEF\xBB\xBF";
  std::size_t taken = 0;
  while (taken < kMark.size() && file.peek() == static_cast<unsigned char>(kMark[taken])) {
    file.get();
    ++taken;
  }
  if (taken == kMark.size()) return;
  for (; taken > 0; --taken) file.unget();
}

}  // namespace common
