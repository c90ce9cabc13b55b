/*
 * Builds ABIF and SCF files as byte strings from a chromatogram. ListAbifItems turns it into
 * items, which WriteAbif lays out as header, data and directory; WriteScf does the whole job for
 * SCF. All numbers pass through BigEndian, and offsets are taken from the length of what has been
 * collected so far.
 */
#include "marram/testing/trace_file_writers.hpp"

#include <algorithm>

namespace marram {
namespace {

std::string WriteShorts(const std::vector<int>& values) {
  std::string data;
  for (const int value : values) data += BigEndian(static_cast<std::uint32_t>(value), 2);
  return data;
}

// Goes from the back, so that the value before is still the original one: 5, 7, 12 becomes 5, 2,
// 5. A second pass makes that 5, -3, 3, the form that SCF version 3 stores.
std::vector<int> Differences(std::vector<int> values) {
  for (std::size_t i = values.size(); i-- > 1;) values[i] -= values[i - 1];
  return values;
}

}  // namespace

// Keeps the lowest bytes only, highest first: 1023 in two bytes is 03 ff. Negative differences
// keep their two's complement form.
std::string BigEndian(std::uint32_t value, int bytes) {
  std::string text;
  for (int shift = 8 * (bytes - 1); shift >= 0; shift -= 8) {
    text += static_cast<char>(value >> shift & 0xff);
  }
  return text;
}

std::string WriteAbif(const std::vector<AbifItem>& items) {
  // The header's 128 bytes are reserved at once, so the length of data is always the file offset
  // of the next item. The header is written over them at the end.
  std::string data(128, '\xff'), directory;
  for (const AbifItem& item : items) {
    const auto size = static_cast<std::uint32_t>(item.data.size());
    directory += item.name + BigEndian(item.number, 4);
    directory += BigEndian(static_cast<std::uint32_t>(item.type), 2);
    directory += BigEndian(static_cast<std::uint32_t>(item.elementSize), 2);
    directory += BigEndian(size / static_cast<std::uint32_t>(item.elementSize), 4);
    directory += BigEndian(size, 4);
    // Data of up to four bytes stands in the entry itself, where the offset would be, filled up
    // with zeros. The default wheel and model, four letters each, are stored this way.
    if (size <= 4) {
      directory += item.data + std::string(4 - size, '\0');
    } else {
      directory += BigEndian(static_cast<std::uint32_t>(data.size()), 4);
      data += item.data;
    }
    directory += BigEndian(0, 4);
  }
  const auto count = static_cast<std::uint32_t>(items.size());
  const std::string header =
      "ABIF" + BigEndian(101, 2) + "tdir" + BigEndian(1, 4) + BigEndian(1023, 2) +
      BigEndian(28, 2) + BigEndian(count, 4) + BigEndian(28 * count, 4) +
      BigEndian(static_cast<std::uint32_t>(data.size()), 4) + BigEndian(0, 4);
  data.replace(0, header.size(), header);
  return data + directory;
}

std::vector<AbifItem> ListAbifItems(const Chromatogram& chromatogram, const std::string& wheel,
                                    const std::string& model) {
  std::vector<AbifItem> items;
  for (std::uint32_t i = 0; i < kBaseCount; ++i) {
    // With the wheel GATC the trace of G becomes DATA.9 and that of C DATA.12.
    const auto k = std::ranges::find(kBases, wheel[i]) - kBases.begin();
    items.push_back({"DATA", 9 + i, 4, 2, WriteShorts(chromatogram.trace[k])});
  }
  std::string bases;
  std::vector<int> locations;
  for (const ChromCall& call : chromatogram.CALL) {
    bases += call.base;
    locations.push_back(call.location);
  }
  items.push_back({"FWO_", 1, 2, 1, wheel});
  items.push_back({"MODL", 1, 2, 1, model});
  items.push_back({"PBAS", 1, 2, 1, bases});
  items.push_back({"PLOC", 1, 4, 2, WriteShorts(locations)});
  return items;
}

std::string WriteScf(const Chromatogram& chromatogram, const ScfForm& form) {
  const auto pointCount = chromatogram.trace[0].size();
  const auto baseCount = chromatogram.CALL.size();
  std::string samples, bases;
  const auto addSample = [&](int value) {
    samples += BigEndian(static_cast<std::uint32_t>(value), form.sampleSize);
  };
  // Version 3 stores each column for all bases in turn, version 2 all fields of one base together.
  // Both take 12 bytes per base, so the offsets below hold for either.
  if (form.version == 3) {
    for (const auto& trace : chromatogram.trace) {
      for (const int value : Differences(Differences(trace))) addSample(value);
    }
    for (const ChromCall& call : chromatogram.CALL) {
      bases += BigEndian(static_cast<std::uint32_t>(call.location), 4);
    }
    bases += std::string(4 * baseCount, '\x07');
    for (const ChromCall& call : chromatogram.CALL) bases += call.base;
    bases += std::string(3 * baseCount, '\0');
  } else {
    for (std::size_t i = 0; i < pointCount; ++i) {
      for (const auto& trace : chromatogram.trace) addSample(trace[i]);
    }
    for (const ChromCall& call : chromatogram.CALL) {
      bases += BigEndian(static_cast<std::uint32_t>(call.location), 4) + std::string(4, '\x07') +
               call.base + std::string(3, '\0');
    }
  }
  const auto number = [](std::size_t value) {
    return BigEndian(static_cast<std::uint32_t>(value), 4);
  };
  // For 769 points in two-byte samples this is 128 + 769 * 4 * 2 = 6280.
  const std::size_t basesOffset = 128 + samples.size();
  const std::size_t commentsOffset = basesOffset + bases.size();
  std::string header = ".scf" + number(pointCount) + number(128) + number(baseCount) + number(0) +
                       number(0) + number(basesOffset) + number(form.comments.size()) +
                       number(commentsOffset) + (form.version == 3 ? "3.00" : "2.00") +
                       number(static_cast<std::size_t>(form.sampleSize)) + number(0) + number(0) +
                       number(0);
  header.resize(128);
  return header + samples + bases + form.comments;
}

// MacBinary requires zeros at bytes 0, 74 and 82. The others are filled with a letter, so a reader
// can't count on further zeros.
std::string MacBinaryHeader() {
  std::string header(128, 'm');
  for (const std::size_t zero : {0, 74, 82}) header[zero] = '\0';
  return header;
}

}  // namespace marram
