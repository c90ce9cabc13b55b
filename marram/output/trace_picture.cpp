/*
 * Saves a stretch of the traces as tab-separated text and then starts an outside Java program on
 * the saved file. The range of calls is clamped first, because the range of trace points is looked
 * up from it. The text is built whole in memory, and the Java program runs only if saving it
 * worked.
 */
#include "marram/output/trace_picture.hpp"

#include <algorithm>
#include <cstdio>
#include <span>

#include "common/format.hpp"
#include "common/outside_program.hpp"
#include "common/save_file.hpp"

namespace marram {
namespace {

using common::Format;

// Places are written relative to firstPoint, since the traces are cut there too: with firstPoint
// 100, a call at 112 is written as 12. The point endPoint itself is left out.
std::string WriteDump(std::span<const MrmCall> calls, int firstPoint, int endPoint,
                      const Chromatogram& chromatogram) {
  std::string text = "FWO_.1\t" + chromatogram.baseT + '\n';
  for (int k = 0; k < kBaseCount; ++k) {
    text += Format("DATA.%i", k + 9);
    for (int p = firstPoint; p < endPoint; ++p) {
      text += Format("\t%i", std::min(chromatogram.trace[k][p], chromatogram.maxPeakGlobal));
    }
    text += '\n';
  }
  text += "PBAS.2\t";
  for (const MrmCall& call : calls) text += call.base;
  text += "\nPLOC.2";
  for (const MrmCall& call : calls) text += Format("\t%i", call.location - firstPoint);
  text += "\nQSCO";
  for (const MrmCall& call : calls) text += Format("\t%i", static_cast<int>(call.quality));
  return text + '\n';
}

}  // namespace

bool writeABIDump(const std::string& fileName, int first, int end,
                  const Chromatogram& chromatogram) {
  std::printf("writing output to %s\n", fileName.c_str());
  const std::span<const MrmCall> calls(chromatogram.MY_CALL);
  const int count = chromatogram.my_seq_length();
  // The upper bound is held at 0 or more because std::clamp needs ordered bounds. With no calls,
  // both ends become 0.
  first = std::clamp(first, 0, std::max(0, count - 1));
  end = std::clamp(end, first, count);
  const int firstPoint = count > 0 ? calls[first].location : 0;
  // The stretch stops where the first call that is left out lies. When none is left out, it runs
  // to the end of the trace.
  const int endPoint = end < count ? calls[end].location : chromatogram.max_num();
  const auto shown = calls.subspan(first, end - first);
  if (!common::SaveFile(fileName, WriteDump(shown, firstPoint, endPoint, chromatogram))) {
    std::printf("Error in opening %s\n", fileName.c_str());
    return false;
  }
  const char* const name = fileName.c_str();
  std::printf("java Pelorus %s -gif %s -siz 500 300\n", name, name);
  const common::ProgramEnd program =
      common::RunProgram({"java", "Pelorus", fileName, "-gif", fileName, "-siz", "500", "300"});
  if (!program.Succeeded()) std::printf("the picture program failed\n");
  return program.Succeeded();
}

}  // namespace marram
