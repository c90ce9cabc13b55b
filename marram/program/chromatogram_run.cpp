/*
 * Takes one chromatogram from its file through base calling to the output files and the window.
 * Load has to come first, then Call, then WriteFiles or ShowWindow, because Call fills the own
 * calls and the shown range that the later steps use. All of them work on the same chromatogram_.
 * The traces are read either directly or by way of a text dump, and that dump goes through the
 * same reader as one named by the user.
 */
#include "marram/program/chromatogram_run.hpp"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "marram/base/text.hpp"
#include "marram/calling/base_calling.hpp"
#include "marram/calling/quality_scores.hpp"
#include "marram/calling/sequence_search.hpp"
#include "marram/display/trace_window.hpp"
#include "marram/loading/text_loading.hpp"
#include "marram/loading/trace_loading.hpp"
#include "marram/loading/trace_preparation.hpp"
#include "marram/output/phd_file.hpp"
#include "marram/output/sequence_files.hpp"
#include "marram/output/trace_picture.hpp"
#include "marram/program/outside_steps.hpp"
#include "marram/trace_files/scf_file.hpp"

namespace marram {
namespace {

std::string LastComponent(const std::string& path) {
  return std::filesystem::path(path).filename();
}

// A value that is unset, or shorter than three characters once trimmed, gives way to the default:
// " ab " counts as two characters.
std::string FindIndexFile() {
  constexpr const char* kDefaultIndex = "/usr/local/share/marram/chromatograms.fasta";
  constexpr std::size_t kShortest = 3;
  const char* const value = std::getenv("CHROM_INDEX");
  const std::string path = value == nullptr ? "" : trim(value);
  return path.size() < kShortest ? kDefaultIndex : path;
}

// The place of a call, or of the nearest one that exists.
template <class Call>
std::optional<int> FindPlace(const std::vector<Call>& calls, int index) {
  // Without this, the upper bound below would be -1 and lie under the lower one, which std::clamp
  // doesn't allow.
  if (calls.empty()) return std::nullopt;
  return calls[std::clamp<std::ptrdiff_t>(index, 0, std::ssize(calls) - 1)].location;
}

// Of two calls equally near, the earlier one wins: for calls at 10 and 20, location 15 gives index
// 0. The list must not be empty, as the index would then point to no call.
int FindNearest(const std::vector<MrmCall>& calls, int location) {
  const auto nearest = std::ranges::min_element(
      calls, {}, [location](const MrmCall& call) { return std::abs(call.location - location); });
  return static_cast<int>(nearest - calls.begin());
}

std::string SequenceOf(const std::vector<MrmCall>& calls) {
  std::string sequence;
  for (const MrmCall& call : calls) sequence += call.base;
  return sequence;
}

}  // namespace

// settings_ refers to the settings inside request_, so request_ has to stay declared before it.
// What Load changes there stays within this run's own copy.
ChromatogramRun::ChromatogramRun(Request request)
    : request_(std::move(request)), settings_(request_.settings) {}

bool ChromatogramRun::Load() {
  // phred is given path_, which stays empty when only a dump is named.
  if (request_.dumpFile) settings_.PhredCall = settings_.ReadDirectly = false;
  if (request_.chromatogram || request_.sequenceId) {
    if (!FindFile()) return false;
  } else if (!request_.dumpFile) {
    std::printf("no chromatogram found: name one with -c\n");
    return false;
  }
  if (!SparesInputs()) return false;
  if (!Read()) return false;
  pre_process_trace(chromatogram_);
  if (settings_.VERBOSE && settings_.is3700Sequencer) {
    std::printf("using 3700 q-score calibration\n");
  }
  return true;
}

// Whether the files that the user names for the results are others than those that are read.
bool ChromatogramRun::SparesInputs() const {
  for (const std::string& output : {settings_.my_phd_file_name, settings_.abi_gif_name}) {
    for (const auto& input : {request_.chromatogram, request_.dumpFile, request_.listFile}) {
      std::error_code error;
      // The files themselves are compared, so another spelling of the path or a link is caught
      // too. An output that doesn't exist yet gives false, and the error code keeps the call from
      // throwing.
      if (!input || !std::filesystem::equivalent(output, *input, error)) continue;
      std::printf("%s is read, so nothing is written to it\n", output.c_str());
      return false;
    }
  }
  return true;
}

// Leaves the path of a file that can be read, unpacked, and the names that go with it.
bool ChromatogramRun::FindFile() {
  auto path = request_.chromatogram;
  // Load comes here only with a chromatogram or an id, so the id is there whenever the path isn't.
  if (!path) {
    settings_.index_file = FindIndexFile();
    path = LookUpChromatogram(settings_.index_file, *request_.sequenceId, settings_.VERBOSE);
    if (!path) return false;
  }
  if (!std::ifstream(*path)) {
    std::printf("\nchromatogram %s not found...exiting Marram\n", path->c_str());
    return false;
  }
  if (IsPacked(*path)) path = UnpackChromatogram(*path, folder_.Path(), settings_.VERBOSE);
  if (!path) return false;
  path_ = *path;
  fileName_ = name_ = LastComponent(path_);
  // An id of fewer than two characters doesn't replace the file name as the name of the sequence.
  const bool hasId = !request_.chromatogram && request_.sequenceId->size() > 1;
  if (hasId) name_ = *request_.sequenceId;
  return true;
}

bool ChromatogramRun::Read() {
  if (request_.dumpFile) {
    // The sequence takes the whole path as its name, the outputs only the last part, unless
    // FindFile has already set fileName_. For -d runs/x.txt alone, these are runs/x.txt and x.txt.
    name_ = *request_.dumpFile;
    if (fileName_.empty()) fileName_ = LastComponent(name_);
    return ReadDump(name_);
  }
  if (!settings_.ReadDirectly) {
    const auto dump = DumpChromatogram(path_, folder_.Path(), settings_.VERBOSE);
    return dump && ReadDump(*dump);
  }
  const LoadStatus status = IsScfFile(path_)
                                ? read_scf_chrom_direct(path_, chromatogram_, settings_.VERBOSE)
                                : read_abi_chrom_direct(path_, chromatogram_, settings_.VERBOSE);
  if (status == LoadStatus::kInconsistent) {
    std::printf("chromatogram contains inconsistent data...exiting Marram");
  }
  if (status != LoadStatus::kLoaded) std::printf("\n");
  return status == LoadStatus::kLoaded;
}

bool ChromatogramRun::ReadDump(const std::string& path) {
  std::ifstream dump(path);
  if (!dump) {
    std::printf("Error in opening %s\n", path.c_str());
    return false;
  }
  if (read_trace(dump, chromatogram_)) return true;
  std::printf("chromatogram contains inconsistent data...exiting Marram\n");
  return false;
}

bool ChromatogramRun::Call() {
  bool isComplete = true;
  if (settings_.PhredCall) {
    // phred is given the file and not chromatogram_, so its calls are stored before the
    // chromatogram is reversed below. If it fails, the own calling still goes on and only the
    // returned value changes.
    auto calls = RunPhred(path_, folder_.Path());
    isComplete = calls.has_value();
    if (calls) chromatogram_.PHD_CALL = std::move(*calls);
  }
  if (settings_.REV_COMP) {
    reverse_and_complement(chromatogram_);
    if (settings_.VERBOSE) std::printf("generating reverse complement\n");
  }
  if (settings_.MyCall) {
    if (settings_.VERBOSE) std::printf("maximal trace value %i\n", chromatogram_.maxPeakGlobal);
    auto& calls = chromatogram_.MY_CALL;
    // Works on the traces as they stand after the reversal. The scores are then smoothed,
    // calibrated and, if wanted, combined, in that order and even when the list is empty.
    calls = baseCall(chromatogram_, settings_.VERBOSE);
    if (calls.empty()) {
      std::printf("no bases found in %s\n", name_.c_str());
      isComplete = false;
    }
    smoothMRMQscores(calls);
    CalibrateScores(calls, chromatogram_, settings_.is3700Sequencer);
    if (settings_.CombineWithGapQ) combineWithGapScore(calls);
  }
  FindShownCalls();
  return isComplete;
}

void ChromatogramRun::FindShownCalls() {
  shown_ = {0, chromatogram_.seq_length()};
  if (!settings_.findSub) return;
  const std::string& pattern = settings_.search_string;
  const SequenceMatch match = findSubSequence(calledSequence(chromatogram_), pattern);
  const int length = static_cast<int>(pattern.size());
  if (settings_.VERBOSE) {
    // The score is taken as the number of letters that agree: 8 letters with a score of 7 make 1
    // error.
    std::printf("search string found with %i error(s)\n", length - match.score);
  }
  // The count is cut at the end of the sequence: if a pattern of 8 letters matches at 95 of 100
  // calls, 5 are shown.
  shown_ = {match.start, std::min(length, chromatogram_.seq_length() - match.start)};
}

bool ChromatogramRun::WriteSequence() {
  // The folder and the file name are joined without a separator, because ParseOptions refuses a
  // folder that doesn't end with one.
  const std::string outputName =
      settings_.WRITE_FASTA_DIR ? settings_.fasta_dir_name + fileName_ : request_.outputName;
  return settings_.ASCIICODE ? write_out_ascii_coded(outputName, name_, chromatogram_, settings_)
                             : write_trace(outputName, name_, chromatogram_, settings_);
}

std::string ChromatogramRun::FindPhdName() const {
  if (!settings_.DefaultPHDFileName) return settings_.my_phd_file_name;
  // Here the separator is added: read1.ab1 in the folder out gives out/read1.ab1.phd.1.
  const std::string name = fileName_ + ".phd.1";
  return settings_.phd_dir_name.empty() ? name : settings_.phd_dir_name + '/' + name;
}

// The own calls at the places of the shown ones.
ShownCalls ChromatogramRun::FindPicturedCalls() const {
  const auto& calls = chromatogram_.MY_CALL;
  const auto& stored = chromatogram_.CALL;
  const std::string& pattern = settings_.search_string;
  if (pattern.empty() || calls.empty()) return {0, chromatogram_.my_seq_length()};
  // Without stored calls there are no places to go by, so the own calls are searched directly. The
  // count may reach past the last call; writeABIDump clamps it.
  if (stored.empty()) {
    return {findSubSequence(SequenceOf(calls), pattern).start, static_cast<int>(pattern.size())};
  }
  const int last = shown_.start + shown_.count - 1;
  // Stored and own calls can differ in number, so an index of one list means nothing in the other,
  // and only the trace points link them. If stored calls 10 to 14 lie nearest to own calls 11 to
  // 15, the result is {11, 5}.
  const int first = FindNearest(calls, stored[shown_.start].location);
  return {first, FindNearest(calls, stored[last].location) - first + 1};
}

bool ChromatogramRun::WriteFiles() {
  bool isWritten = !settings_.DUMP_OUTPUT || WriteSequence();
  if (settings_.WRITE_PHD_FILE) {
    // The writing stands to the left of && so that it is tried even after an earlier output has
    // failed. The picture below follows the same rule.
    isWritten = writePHDFile(FindPhdName(), fileName_, chromatogram_) && isWritten;
  }
  if (settings_.WRITEABI) {
    const ShownCalls pictured = FindPicturedCalls();
    isWritten = writeABIDump(settings_.abi_gif_name, pictured.start,
                             pictured.start + pictured.count, chromatogram_) &&
                isWritten;
  }
  return isWritten;
}

std::optional<int> ChromatogramRun::FindCenter() const {
  // Once a stored call is asked for, nothing else is tried, even if there are no stored calls and
  // the result is empty. An own call is passed over in favour of the location when own calling is
  // off.
  if (request_.storedCall) return FindPlace(chromatogram_.CALL, *request_.storedCall);
  if (request_.ownCall && settings_.MyCall)
    return FindPlace(chromatogram_.MY_CALL, *request_.ownCall);
  return request_.location;
}

int ChromatogramRun::ShowWindow() {
  const FirstView first = ChooseFirstView(chromatogram_, shown_, FindCenter());
  TraceWindow window(chromatogram_, settings_, first.maxPeak);
  const int height = static_cast<int>(static_cast<float>(first.maxPeak) * kVerticalScale);
  return window.Window_and_Call_Draw("Marram: " + name_, first.left, 0, first.right,
                                     static_cast<float>(height), 500, 300);
}

}  // namespace marram
