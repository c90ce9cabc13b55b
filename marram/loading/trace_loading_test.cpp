/*
 * Tests the ABIF and SCF loaders on files built in memory and on damaged forms of them. The
 * fixture saves the bytes under one name, calls a loader while standard output is captured, and
 * keeps the chromatogram and the printed text for the checks. Whole files must give back the
 * traces and calls they were built from. Damaged ABIF files come from a table in which one entry
 * is replaced or removed, and SCF files are cut at a byte count.
 */
#include "marram/loading/trace_loading.hpp"

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"
#include "marram/testing/trace_file_writers.hpp"

namespace marram {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Each trace has a value of its own.
Chromatogram MakeChromatogram() {
  // The value 40000 doesn't fit a signed 16-bit number, so it shows that samples come back
  // unsigned. The lower-case g must come back as G.
  Chromatogram chromatogram;
  chromatogram.trace = {{{1, 1, 1}, {2, 2, 2}, {3, 3, 3}, {4, 40000, 4}}};
  chromatogram.CALL = {{0, 'g'}, {2, 'T'}};
  return chromatogram;
}

// The loaders expect an empty chromatogram and loaded_ isn't cleared between loads, so a test that
// loads twice and checks the second result has to reset it first.
class TraceLoadingTest : public common::ProgramTest {
 protected:
  LoadStatus LoadAbif(const std::string& bytes) {
    Write("file", bytes);
    testing::internal::CaptureStdout();
    const LoadStatus status = read_abi_chrom_direct(Folder() / "file", loaded_, false);
    // Replaces the text of the load before, so a test has to check output_ before it loads again.
    output_ = testing::internal::GetCapturedStdout();
    return status;
  }
  LoadStatus LoadScf(const std::string& bytes) {
    Write("file", bytes);
    testing::internal::CaptureStdout();
    const LoadStatus status = read_scf_chrom_direct(Folder() / "file", loaded_, false);
    output_ = testing::internal::GetCapturedStdout();
    return status;
  }
  void ExpectWhole() const {
    EXPECT_EQ(loaded_.trace, MakeChromatogram().trace);
    EXPECT_EQ(calledSequence(loaded_), "GT");
    EXPECT_EQ(loaded_.CALL[1].location, 2);
  }
  Chromatogram loaded_;
  std::string output_;
};

TEST_F(TraceLoadingTest, SortsAbifTracesByTheFilterWheel) {
  // The filter wheel names the bases in another order than ACGT. As the four traces differ, a
  // mix-up would show in the comparison.
  EXPECT_EQ(LoadAbif(WriteAbif(ListAbifItems(MakeChromatogram(), "GATC"))), LoadStatus::kLoaded);
  ExpectWhole();
  EXPECT_FALSE(loaded_.is377Sequencer);
}

TEST_F(TraceLoadingTest, RecognisesInstrumentAndSoftware) {
  auto items = ListAbifItems(MakeChromatogram(), "ACGT", "ABI 377");
  items.push_back({"SVER", 2, 2, 1, "Cimarron 3.0012"});
  EXPECT_EQ(LoadAbif(WriteAbif(items)), LoadStatus::kLoaded);
  EXPECT_TRUE(loaded_.is377Sequencer);
  EXPECT_TRUE(loaded_.is312);
  EXPECT_FALSE(loaded_.is164);
  // Without the reset the flag set by the ABIF file would still be true, and the SCF check below
  // would prove nothing.
  loaded_ = {};
  EXPECT_EQ(LoadScf(WriteScf(MakeChromatogram(), {3, 2, "x_source=377-96\n"})),
            LoadStatus::kLoaded);
  ExpectWhole();
  EXPECT_TRUE(loaded_.is377Sequencer);
}

TEST_F(TraceLoadingTest, NamesTheMachine) {
  auto items = ListAbifItems(MakeChromatogram());
  // The 6 counts the characters of "Nora 2". The escape ends there because N is no hex digit; a
  // name starting with A to F would be swallowed by it.
  items.push_back({"MCHN", 1, 18, 1, "\x06Nora 2"});  // behind its length
  Write("file", WriteAbif(items));
  testing::internal::CaptureStdout();
  // Calls the loader directly because the fixture's helpers pass false for verbose, and the
  // machine is looked for in the verbose output.
  EXPECT_EQ(read_abi_chrom_direct(Folder() / "file", loaded_, true), LoadStatus::kLoaded);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("\nMachine: Nora 2\n"));
}

// An ABIF file with one entry replaced, or removed when the new one has no name.
struct DamageCase {
  // Becomes the last part of the test's name, so it must be unique and consist of letters and
  // digits.
  std::string name;
  int index;  // of ListAbifItems: DATA 9 to 12, FWO_, MODL, PBAS, PLOC
  AbifItem item;
  LoadStatus status;
  // Looked for as a part of the output, so an empty text matches whatever is printed.
  std::string message;
  std::string sequence;
};
class DamagedAbifTest : public TraceLoadingTest, public testing::WithParamInterface<DamageCase> {};

TEST_P(DamagedAbifTest, IsRefusedOrReadAsFarAsItIsSound) {
  auto items = ListAbifItems(MakeChromatogram());
  // The entry is replaced first and then erased at the same index if its new name is empty. The
  // other entries keep their order either way.
  items[GetParam().index] = GetParam().item;
  if (GetParam().item.name.empty()) items.erase(items.begin() + GetParam().index);
  EXPECT_EQ(LoadAbif(WriteAbif(items)), GetParam().status);
  EXPECT_THAT(output_, HasSubstr(GetParam().message));
  EXPECT_EQ(calledSequence(loaded_), GetParam().sequence);
}

// A bad wheel or trace makes the file inconsistent and leaves no calls, while bad calls still
// load. In GATT the second T is refused, since a repeated base leaves another without a trace.
// ShortTrace has 4 bytes of 2-byte samples, so 2 points against 3 in the others. FewerBases has
// one base for two locations and keeps that one call. An unprintable base is read as N.
INSTANTIATE_TEST_SUITE_P(
    Entries, DamagedAbifTest,
    testing::Values(
        DamageCase{"NoWheel", 4, {}, LoadStatus::kInconsistent, "No filter wheel order in ", ""},
        DamageCase{"BadWheel",
                   4,
                   {"FWO_", 1, 2, 1, "GAXC"},
                   LoadStatus::kInconsistent,
                   "Bad char in filter wheel 'X'",
                   ""},
        DamageCase{"WheelWithoutC",
                   4,
                   {"FWO_", 1, 2, 1, "GATT"},
                   LoadStatus::kInconsistent,
                   "Bad char in filter wheel 'T'",
                   ""},
        DamageCase{"NoTrace", 2, {}, LoadStatus::kInconsistent, "some data missing", ""},
        DamageCase{
            "EmptyTrace", 0, {"DATA", 9, 4, 2, ""}, LoadStatus::kInconsistent, "no data", ""},
        DamageCase{"ShortTrace",
                   3,
                   {"DATA", 12, 4, 2, "1234"},
                   LoadStatus::kInconsistent,
                   "data not all same length",
                   ""},
        DamageCase{"NoBases", 6, {}, LoadStatus::kLoaded, "\nbase call missing\n", ""},
        DamageCase{"FewerBases",
                   6,
                   {"PBAS", 1, 2, 1, "G"},
                   LoadStatus::kLoaded,
                   "\nploc length does not match pbas length\n",
                   "G"},
        DamageCase{"UnprintableBase", 6, {"PBAS", 1, 2, 1, "\nt"}, LoadStatus::kLoaded, "", "NT"}),
    [](const auto& test) { return test.param.name; });

TEST_F(TraceLoadingTest, ReadsWhatIsLeftOfAnScfFile) {
  const std::string bytes = WriteScf(MakeChromatogram());
  // The SCF header takes 128 bytes and the samples 4 traces * 3 points * 2 bytes = 24. The file is
  // cut right behind them, so it lacks only its calls and still loads.
  EXPECT_EQ(LoadScf(bytes.substr(0, 128 + 24)), LoadStatus::kLoaded);
  EXPECT_EQ(loaded_.trace, MakeChromatogram().trace);
  EXPECT_EQ(output_, "\nbase call missing\n");
  // One byte less cuts into the last sample, which makes the file inconsistent. The chromatogram
  // still holds the first load, so just the status and the output are checked.
  EXPECT_EQ(LoadScf(bytes.substr(0, 128 + 23)), LoadStatus::kInconsistent);
  EXPECT_EQ(output_, "some data missing\n");
  EXPECT_EQ(LoadScf("text"), LoadStatus::kNotOpened);
  EXPECT_THAT(output_, HasSubstr(" as SCF trace file"));
}

}  // namespace
}  // namespace marram
