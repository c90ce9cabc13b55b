/*
 * Sends damaged chromatograms in four forms through the whole run, from loading to the layout of
 * the window. All forms are written from one simulated trace, and Damage changes a fresh copy of
 * the bytes in each round. A round may end with a refusal, but a file that loads must also be
 * written out. The counts at the end make sure that both outcomes were reached.
 */
#include <random>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"
#include "marram/program/chromatogram_run.hpp"
#include "marram/testing/simulated_trace.hpp"
#include "marram/testing/trace_file_writers.hpp"

namespace marram {
namespace {

// The name also becomes part of the test's name and decides whether the file is passed as a dump
// or as a chromatogram.
struct FormCase {
  std::string name;
  std::string bytes;
};

// A text dump, as other programs make it.
std::string WriteDump(const Chromatogram& chromatogram) {
  std::string text = "FWO_.1\tACGT\n";
  for (int k = 0; k < kBaseCount; ++k) {
    text += "DATA." + std::to_string(9 + k);
    for (const int value : chromatogram.trace[k]) text += '\t' + std::to_string(value);
    text += '\n';
  }
  text += "PBAS.2\t" + calledSequence(chromatogram) + "\nPLOC.2";
  for (const ChromCall& call : chromatogram.CALL) text += '\t' + std::to_string(call.location);
  return text + '\n';
}

// Replaces, cuts or repeats bytes anywhere. Half of the changes hit the counts and offsets.
std::string Damage(std::string bytes, std::mt19937& random) {
  // Gives a number from 0 to count - 1. The lower bound of 1 avoids a division by zero when count
  // is 0.
  const auto pick = [&](std::size_t count) { return random() % std::max<std::size_t>(1, count); };
  // About one file in five is cut to a shorter length, possibly to nothing.
  if (pick(5) == 0) bytes.resize(pick(bytes.size()));
  for (std::size_t changes = pick(4) + 1; changes > 0 && !bytes.empty(); --changes) {
    std::size_t place = pick(bytes.size());
    // Half of the places move into the first 128 or the last 300 bytes. A remainder is no larger
    // than place itself, so even short files aren't overrun: in 1000 bytes, place 750 becomes 110
    // or 849.
    if (pick(2) == 0) place = pick(2) == 0 ? place % 128 : bytes.size() - 1 - place % 300;
    place = std::min(place, bytes.size() - 1);
    // Besides the edges of signed and unsigned bytes there is a minus sign, which can make numbers
    // in a text dump negative.
    constexpr std::array<char, 6> kExtremes{'\0', '\1', '\x7f', '\x80', '\xff', '-'};
    const char value =
        pick(2) == 0 ? kExtremes[pick(kExtremes.size())] : static_cast<char>(pick(256));
    // Up to four bytes in a row get the same value, so a whole 32-bit field can be overwritten.
    for (std::size_t length = pick(4) + 1; length > 0 && place < bytes.size(); --length) {
      bytes[place++] = value;
    }
  }
  return bytes;
}

class DamagedInputTest : public common::ProgramTest,
                         public testing::WithParamInterface<FormCase> {};

// The sanitizers watch: whatever is in the file, it is called or refused.
TEST_P(DamagedInputTest, IsCalledOrRefused) {
  // The fixed seed gives the same damage in every run, so a failure can be repeated.
  std::mt19937 random(1);
  int callCount = 0, refusedCount = 0;
  testing::internal::CaptureStdout();
  for (int i = 0; i < 400; ++i) {
    // New files each time: many disks are slow at replacing old ones.
    const std::string name = std::to_string(i);
    Write(name, Damage(GetParam().bytes, random));
    Request request;
    (GetParam().name == "Dump" ? request.dumpFile : request.chromatogram) = Folder() / name;
    request.outputName = Folder() / (name + "-result");
    Settings& settings = request.settings;
    // With these outputs turned on, the damaged data reaches more of the code.
    settings.DUMP_OUTPUT = settings.WRITEABI_Calls = settings.DRAW_GAP_Q = true;
    settings.SAVE_BASE_PROB = settings.SHOW_SUM = settings.ShowRect = true;
    // The remainders by 2 and by 3 bring all four combinations of the two settings within six
    // files.
    settings.REV_COMP = i % 2 == 0;
    settings.ASCIICODE = i % 3 == 0;
    ChromatogramRun run(request);
    if (!run.Load()) {
      ++refusedCount;
      continue;
    }
    // Calling may fail, for example when no base is found, but writing the files has to work even
    // then.
    callCount += run.Call() ? 1 : 0;
    EXPECT_TRUE(run.WriteFiles());
    // The layout is worked out as for a window, without opening one.
    ViewRange view;
    view.X2 = static_cast<float>(run.Result().max_num());
    view.Resize(500, 300);
    LayOutTrace(run.Result(), settings, view, 1000, 0);
    ChooseFirstView(run.Result(), {0, run.Result().seq_length()}, {});
  }
  testing::internal::GetCapturedStdout();
  // Without these bounds the test would also pass if every file were refused, or none.
  EXPECT_GT(callCount, 20);
  EXPECT_GT(refusedCount, 20);
}

const Chromatogram kChromatogram =
    SimulateTrace(RandomSequence(30, 1), {12, 3.2, 12, 900, 0.1, 0.03, 5});
INSTANTIATE_TEST_SUITE_P(Forms, DamagedInputTest,
                         testing::Values(FormCase{"Abif", WriteAbif(ListAbifItems(kChromatogram))},
                                         FormCase{"Scf", WriteScf(kChromatogram)},
                                         FormCase{"OldScf", WriteScf(kChromatogram, {2, 2})},
                                         FormCase{"Dump", WriteDump(kChromatogram)}),
                         [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace marram
